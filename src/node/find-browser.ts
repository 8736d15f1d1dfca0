import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import path from 'node:path';

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
];

const PLACES: Partial<Record<NodeJS.Platform, (env: NodeJS.ProcessEnv) => string[]>> = {
  darwin: (env) =>
    ['', env.HOME ?? ''].flatMap((root) => [
      `${root}/Applications/Google Chrome.app/Contents/MacOS/Google Chrome`,
      `${root}/Applications/Chromium.app/Contents/MacOS/Chromium`,
      `${root}/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge`,
    ]),
  win32: (env) =>
    [env.LOCALAPPDATA, env.PROGRAMFILES, env['PROGRAMFILES(X86)']].flatMap((root) =>
      root
        ? [
            path.win32.join(root, 'Google/Chrome/Application/chrome.exe'),
            path.win32.join(root, 'Chromium/Application/chrome.exe'),
            path.win32.join(root, 'Microsoft/Edge/Application/msedge.exe'),
          ]
        : [],
    ),
  linux: () => ['/usr/lib/chromium/chromium', '/opt/google/chrome/chrome', '/snap/bin/chromium'],
};

/** The setting that names the browser's program. */
export const BROWSER_SETTING = 'DUDARIVA_BROWSER';

/**
 * The browser that shows the windows: the one the setting names, else the first one found. A snap comes
 * last, since it can't write where others can.
 */
export function findBrowser(
  env: NodeJS.ProcessEnv = process.env,
  platform: NodeJS.Platform = process.platform,
  isProgram: (file: string) => boolean = canRun,
  isSnap: (file: string) => boolean = (file) => snapOf(file) !== null,
): string {
  const chosen = env[BROWSER_SETTING];
  if (chosen) {
    if (isProgram(chosen)) return chosen;
    throw new Error(`${BROWSER_SETTING} names ${chosen}, which is not a program on this computer.`);
  }
  const suffix = platform === 'win32' ? '.exe' : '';
  const folders = (env.PATH ?? '').split(platform === 'win32' ? ';' : ':').filter(Boolean);
  const onPath = NAMES.flatMap((name) => folders.map((folder) => path.join(folder, name + suffix)));
  const found = [...onPath, ...(PLACES[platform]?.(env) ?? [])].filter(isProgram);
  const best = found.find((file) => !isSnap(file)) ?? found[0];
  if (best) return best;
  throw new Error(
    'DUDAriva shows its windows with Chromium, Chrome or Edge, and none of them is installed here. Install one, then start DUDAriva again.',
  );
}

const SNAP_PROGRAM = /\/snap\/bin\/([\w-]+)/;
const LONGEST_STARTER_BYTES = 10_000;

/** The name of the snap that a program starts; null for any other program. */
export function snapOf(file: string): string | null {
  try {
    const named = SNAP_PROGRAM.exec(file)?.[1];
    if (named) return named;
    const program = realpathSync(file);
    // All programs of snaps are links to the one that runs them.
    if (path.basename(program) === 'snap') return path.basename(file);
    if (statSync(program).size > LONGEST_STARTER_BYTES) return null;
    // Ubuntu leaves a script in the place of the browser that it gave up.
    const script = readFileSync(program, 'latin1');
    return script.startsWith('#!') ? (SNAP_PROGRAM.exec(script)?.[1] ?? null) : null;
  } catch {
    return null;
  }
}

function canRun(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
}
