import { accessSync, constants, statSync } from 'node:fs';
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

/** The browser that shows the windows: the one the setting names, else the first one found. */
export function findBrowser(
  env: NodeJS.ProcessEnv = process.env,
  platform: NodeJS.Platform = process.platform,
  isProgram: (file: string) => boolean = canRun,
): string {
  const chosen = env[BROWSER_SETTING];
  if (chosen) {
    if (isProgram(chosen)) return chosen;
    throw new Error(`${BROWSER_SETTING} names ${chosen}, which is not a program on this computer.`);
  }
  const suffix = platform === 'win32' ? '.exe' : '';
  const folders = (env.PATH ?? '').split(platform === 'win32' ? ';' : ':').filter(Boolean);
  const onPath = NAMES.flatMap((name) => folders.map((folder) => path.join(folder, name + suffix)));
  const found = [...onPath, ...(PLACES[platform]?.(env) ?? [])].find(isProgram);
  if (found) return found;
  throw new Error(
    'DUDAriva shows its windows with Chromium, Chrome or Edge, and none of them is installed here. Install one, then start DUDAriva again.',
  );
}

function canRun(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile();
  } catch {
    return false;
  }
}
