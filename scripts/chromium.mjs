// Runs before node_modules exists: Node's own modules only.
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fail } from './install.mjs';

const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

const USUAL_PLACES = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
  'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
];

const onPath = (name) =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .map((folder) => join(folder, name))
    .find((path) => existsSync(path));

/** The browser that the tests drive: the setting CHROMIUM, PATH, then the usual places. */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  return BROWSERS.map(onPath).find(Boolean) ?? USUAL_PLACES.find((path) => existsSync(path));
}

/** Installs Chromium, and a display that needs no screen, where Debian's packages can be had. */
export function ensureChromium() {
  const needsDisplay = process.platform === 'linux' && !process.env.DISPLAY && !onPath('Xvfb');
  if (findChromium() && !needsDisplay) return;
  const packages = ['chromium', 'xvfb'];
  if (process.getuid?.() !== 0 || !existsSync('/etc/debian_version') || !onPath('apt-get')) {
    fail(
      process.platform === 'linux'
        ? `The browser tests need Chromium and Xvfb. Install them (on Debian: sudo apt install ${packages.join(' ')}) or name a browser in the setting CHROMIUM.`
        : 'The browser tests need Chromium, Chrome or Edge. Install one, or name it in the setting CHROMIUM.',
    );
  }
  console.log('Installing Chromium…');
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const apt = (...args) => spawnSync('apt-get', args, { env, encoding: 'utf8' });
  apt('update', '-q');
  const done = apt('install', '-y', '-q', '--no-install-recommends', ...packages);
  if (done.status !== 0) {
    fail(`Chromium could not be installed:\n${done.stderr.split('\n').slice(-8).join('\n')}`);
  }
}
