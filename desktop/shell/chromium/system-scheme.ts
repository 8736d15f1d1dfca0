import { execFile } from 'node:child_process';

export type ColourScheme = 'light' | 'dark';

const READ_MS = 1_000;

/** What tells the system's choice, and what it prints for the dark one. */
const READERS: Partial<Record<NodeJS.Platform, [program: string, words: string[], dark: RegExp]>> =
  {
    linux: [
      'gdbus',
      [
        ...['call', '--session', '--dest', 'org.freedesktop.portal.Desktop'],
        ...['--object-path', '/org/freedesktop/portal/desktop'],
        ...['--method', 'org.freedesktop.portal.Settings.Read'],
        ...['org.freedesktop.appearance', 'color-scheme'],
      ],
      /uint32 1\b/,
    ],
    darwin: ['defaults', ['read', '-g', 'AppleInterfaceStyle'], /dark/i],
    win32: [
      'reg.exe',
      [
        ...['query', String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Themes\Personalize`],
        ...['/v', 'AppsUseLightTheme'],
      ],
      /0x0\b/,
    ],
  };

/**
 * Whether the system is set to light or dark. Pages follow it; the browser around them is always dark,
 * because it shows through when a window opens and when a page has died.
 */
export function systemScheme(platform = process.platform): Promise<ColourScheme> {
  const reader = READERS[platform];
  if (!reader) return Promise.resolve('light');
  const [program, words, dark] = reader;
  return new Promise((resolve) => {
    execFile(program, words, { timeout: READ_MS, windowsHide: true }, (failure, output) =>
      resolve(!failure && dark.test(output) ? 'dark' : 'light'),
    );
  });
}
