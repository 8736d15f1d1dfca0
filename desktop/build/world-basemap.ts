import { fork } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import {
  fingerprint,
  modulesBehind,
  readBuildNote,
  writeBuildNote,
} from '../../site-build/build-inputs.ts';
import { PROJECT_ROOT } from '../../src/node/project-root.ts';

const BUILDER = 'basemap/build.ts';
const ARCHIVE = join(PROJECT_ROOT, 'basemap', 'ZAVO_BASE.pmtiles');
const NOTE = 'basemap';

/** Builds the world basemap that the application ships, in a process of its own, unless it was made from the same. */
export async function ensureWorldBasemap(): Promise<void> {
  const wanted = fingerprint(await modulesBehind([BUILDER]));
  if (existsSync(ARCHIVE) && readBuildNote(NOTE) === wanted) return;
  const building = fork(join(PROJECT_ROOT, BUILDER), [ARCHIVE], { execArgv: ['--import', 'tsx'] });
  const [code] = await once(building, 'exit');
  if (code === 0) writeBuildNote(NOTE, wanted);
  else console.error('[basemap] the world basemap could not be built');
}
