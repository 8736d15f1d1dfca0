import { fork } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const FOLDER = fileURLToPath(new URL('../basemap/', import.meta.url));
const ARCHIVE = join(FOLDER, 'ZAVO_BASE.pmtiles');

/** Builds the world basemap that the application ships, in a process of its own, unless it is newer than its builder. */
export async function ensureWorldBasemap(): Promise<void> {
  const builder = readdirSync(FOLDER).filter((name) => /(?<!\.test)\.ts$/.test(name));
  const builtAt = changedAt(ARCHIVE);
  if (builder.every((name) => changedAt(join(FOLDER, name)) < builtAt)) return;
  const building = fork(join(FOLDER, 'build.ts'), [ARCHIVE], { execArgv: ['--import', 'tsx'] });
  const [code] = await once(building, 'exit');
  if (code !== 0) console.error('[basemap] the world basemap could not be built');
}

const changedAt = (path: string): number => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
