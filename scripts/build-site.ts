import { join } from 'node:path';
import { build } from 'vite';
import { takeSnapshots } from '../services/site/snapshots.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';

// `npm run build`: the whole public site, as any web host can serve it.

const FOLDER = join(PROJECT_ROOT, 'dist-site');

try {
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
