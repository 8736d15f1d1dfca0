import { join, relative } from 'node:path';

const PROJECT = join(import.meta.dirname, '..', '..');

/** Where the application's build puts the scripts of its pages and windows. */
export const COMPILED_SCRIPTS = join(PROJECT, 'dist-desktop');

/** The compiled form of a module, or of a folder of modules. */
export const compiledPlace = (source: string): string =>
  join(COMPILED_SCRIPTS, relative(PROJECT, source)).replace(/\.ts$/, '.js');
