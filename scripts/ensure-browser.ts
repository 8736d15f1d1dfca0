import { BROWSER_SETTING, findBrowser } from '../src/node/find-browser.ts';
import { canInstallPackages, installPackages, onPath } from './debian-packages.ts';
import { fail } from './install.mjs';

const PACKAGES = ['chromium', 'xvfb'];

/** Installs Chromium, and a display that needs no screen, where Debian's packages can be had. */
export function ensureBrowser(): void {
  const needsDisplay = process.platform === 'linux' && !process.env.DISPLAY && !onPath('Xvfb');
  const problem = problemOf(findBrowser);
  if (!problem && !needsDisplay) return;
  // Another browser wouldn't help against a setting that names none.
  if (problem && process.env[BROWSER_SETTING]) fail(problem);
  if (!canInstallPackages()) {
    fail(
      process.platform === 'linux'
        ? `The browser tests need Chromium and Xvfb. Install them (on Debian: sudo apt install ${PACKAGES.join(' ')}) or name a browser in the setting ${BROWSER_SETTING}.`
        : `The browser tests need Chromium, Chrome or Edge. Install one, or name it in the setting ${BROWSER_SETTING}.`,
    );
  }
  console.log('Installing Chromium…');
  const failure = installPackages(...PACKAGES);
  if (failure) fail(`Chromium could not be installed:\n${failure}`);
}

function problemOf(find: () => string): string | null {
  try {
    find();
    return null;
  } catch (error) {
    return error instanceof Error ? error.message : String(error);
  }
}
