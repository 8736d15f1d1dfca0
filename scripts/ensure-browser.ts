import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { BROWSER_SETTING, findBrowser } from '../desktop/shell/chromium/find-browser.ts';
import { fail } from './install.mjs';

const PACKAGES = ['chromium', 'xvfb'];

/** Installs Chromium, and a display that needs no screen, where Debian's packages can be had. */
export function ensureBrowser(): void {
  const needsDisplay = process.platform === 'linux' && !process.env.DISPLAY && !onPath('Xvfb');
  const problem = problemOf(findBrowser);
  if (!problem && !needsDisplay) return;
  // Another browser wouldn't help against a setting that names none.
  if (problem && process.env[BROWSER_SETTING]) fail(problem);
  if (process.getuid?.() !== 0 || !existsSync('/etc/debian_version') || !onPath('apt-get')) {
    fail(
      process.platform === 'linux'
        ? `The browser tests need Chromium and Xvfb. Install them (on Debian: sudo apt install ${PACKAGES.join(' ')}) or name a browser in the setting ${BROWSER_SETTING}.`
        : `The browser tests need Chromium, Chrome or Edge. Install one, or name it in the setting ${BROWSER_SETTING}.`,
    );
  }
  console.log('Installing Chromium…');
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const apt = (...args: string[]) => spawnSync('apt-get', args, { env, encoding: 'utf8' });
  apt('update', '-q');
  const done = apt('install', '-y', '-q', '--no-install-recommends', ...PACKAGES);
  if (done.status !== 0) {
    fail(`Chromium could not be installed:\n${done.stderr.split('\n').slice(-8).join('\n')}`);
  }
}

const onPath = (name: string): boolean =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, name)));

function problemOf(find: () => string): string | null {
  try {
    find();
    return null;
  } catch (error) {
    return error instanceof Error ? error.message : String(error);
  }
}
