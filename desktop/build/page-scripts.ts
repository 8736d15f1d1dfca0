import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { build, type Metafile } from 'esbuild';
import { PROJECT_ROOT } from '../../src/node/project-root.ts';
import { COMPILED_SCRIPTS } from '../shell/compiled-script.ts';

const WINDOW_SCRIPTS = ['page-world', 'window-script'].map(
  (name) => `desktop/shell/chromium/page/${name}.ts`,
);

/**
 * Makes one script for each of the desktop's own pages, each bridge and the windows themselves, and
 * answers by their places from the project's folder what came of what. A module that can't be compiled
 * ends it with an error that names the place.
 */
export async function compilePageScripts(more: readonly string[] = []): Promise<Metafile> {
  const { metafile } = await build({
    absWorkingDir: PROJECT_ROOT,
    entryPoints: [
      ...WINDOW_SCRIPTS,
      ...modulesIn('desktop/_desktop', /(?<!\.test)\.ts$/),
      ...modulesIn('desktop/src/bridges', /-bridge\.ts$/),
      ...more,
    ],
    outdir: COMPILED_SCRIPTS,
    outbase: PROJECT_ROOT,
    bundle: true,
    format: 'iife',
    target: 'chrome120',
    charset: 'utf8',
    logLevel: 'silent',
    metafile: true,
  });
  return metafile;
}

const modulesIn = (folder: string, names: RegExp): string[] =>
  readdirSync(join(PROJECT_ROOT, folder))
    .filter((name) => names.test(name))
    .map((name) => `${folder}/${name}`);
