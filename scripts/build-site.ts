import { join } from 'node:path';
import { build } from 'vite';
import { takeSnapshots } from '../services/site/snapshots.ts';
import { needSettings } from '../site-build/site-document.ts';
import { BROWSER_SETTING, findBrowser } from '../src/node/find-browser.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';

// `npm run build`: the whole public site, as any web host can serve it.

const FOLDER = join(PROJECT_ROOT, 'dist-site');

try {
  needSettings(process.env);
  needBrowser();
  await build({
    root: PROJECT_ROOT,
    logLevel: 'warn',
    build: { outDir: FOLDER, emptyOutDir: true },
  });
  await takeSnapshots(FOLDER);
  console.log(`The site is in ${FOLDER}`);
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}

/** Half a site would be left behind if it were missed at the end. */
function needBrowser(): void {
  try {
    findBrowser();
  } catch (error) {
    if (process.env[BROWSER_SETTING]) throw error;
    throw new Error(
      `A browser writes down the site's pages for readers without scripts. Install Chromium, Chrome or Edge, or name its program in ${BROWSER_SETTING}.`,
    );
  }
}
