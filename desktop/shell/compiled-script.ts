import { join } from 'node:path';
import { ownName, ownPlace } from './own-files.ts';

/** Where the application's build puts the scripts of its pages and windows. */
export const COMPILED_SCRIPTS = ownPlace('dist-desktop');

/** The compiled form of a module, or of a folder of modules. */
export const compiledPlace = (source: string): string =>
  join(COMPILED_SCRIPTS, ownName(source)).replace(/\.ts$/, '.js');
