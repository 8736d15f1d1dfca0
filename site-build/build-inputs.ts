import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { build } from 'esbuild';
import { PROJECT_ROOT } from '../src/node/project-root.ts';

/** Every module of the project that these import, themselves included. */
export async function modulesBehind(entries: readonly string[]): Promise<string[]> {
  const { metafile } = await build({
    absWorkingDir: PROJECT_ROOT,
    entryPoints: [...entries],
    outdir: 'unwritten',
    bundle: true,
    write: false,
    metafile: true,
    logLevel: 'silent',
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  return Object.keys(metafile.inputs).map((path) => join(PROJECT_ROOT, path));
}

/** A hash of the files, installed packages and settings that a build depends on. */
export function fingerprint(files: readonly string[], settings: unknown = null): string {
  const hash = createHash('sha256').update(JSON.stringify(settings));
  for (const file of new Set([...files, join(PROJECT_ROOT, 'package-lock.json')].sort())) {
    hash.update(`\n${relative(PROJECT_ROOT, file)}\n`).update(readIfThere(file) ?? 'gone');
  }
  return hash.digest('hex');
}

/** What was noted of a build when it was made. */
export const readBuildNote = (name: string): string | null =>
  readIfThere(noteFile(name))?.toString() ?? null;

export function writeBuildNote(name: string, note: string): void {
  mkdirSync(dirname(noteFile(name)), { recursive: true });
  writeFileSync(noteFile(name), note);
}

const noteFile = (name: string) => join(PROJECT_ROOT, '.local', 'builds', `${name}.json`);

/** Of a folder, the names in it. */
function readIfThere(file: string): Buffer | string | null {
  try {
    return readFileSync(file);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === 'ENOENT') return null;
    if (code === 'EISDIR') return readdirSync(file).sort().join('\n');
    throw error;
  }
}
