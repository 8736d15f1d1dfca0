/*
 * Runs Vite as a child process, but only when the result could differ from the last one.
 * `ensureClientBuild` hashes the settings and the source files and compares that hash with the
 * stamp kept for the same output folder. On a mismatch it builds, and it writes the new stamp only
 * after success, so the same sources are built again after a failure.
 */
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

export const PROJECT_ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');

const SOURCES = [
  ...['src', 'public-mirl', 'content', 'index.html', 'vite.config.ts'],
  ...[
    'package-lock.json',
    'desktop/src/channels/channels.ts',
    'desktop/src/channels/channel-values.ts',
  ],
  ...['scripts/site-document.ts', 'scripts/tile-worker.ts'],
];

const LONGEST_WAIT_MS = 120_000;
const LOOK_MS = 500;

export interface ClientBuild {
  outDir: string;
  /** Settings that the client reads at build time, by their names. */
  settings: Record<string, string>;
}

/** Builds the client unless the last build had the same sources and settings. True when it built. */
export async function ensureClientBuild({ outDir, settings }: ClientBuild): Promise<boolean> {
  // Taken before the build: a source edited while Vite runs gives another hash next time, and so
  // another build.
  const wanted = fingerprint(settings);
  // Named by a hash of the output folder, so that builds into different folders keep separate
  // stamps.
  const stampFile = join(
    ...[PROJECT_ROOT, '.local', 'builds'],
    `${createHash('sha256').update(outDir).digest('hex').slice(0, 16)}.txt`,
  );
  const built = existsSync(join(outDir, 'index.html')) && existsSync(stampFile);
  if (built && readFileSync(stampFile, 'utf8') === wanted) return false;
  await viteBuild(outDir, settings);
  mkdirSync(dirname(stampFile), { recursive: true });
  writeFileSync(stampFile, wanted);
  return true;
}

function fingerprint(settings: Record<string, string>): string {
  // Sorted, so that the order in which settings are given makes no difference.
  const hash = createHash('sha256').update(JSON.stringify(Object.entries(settings).sort()));
  for (const source of SOURCES) addTree(join(PROJECT_ROOT, source));
  return hash.digest('hex');

  function addTree(path: string): void {
    const stats = statSync(path, { throwIfNoEntry: false });
    // A missing source adds nothing; creating it later changes the hash.
    if (!stats) return;
    if (!stats.isDirectory()) {
      // Size and modification time stand for the contents, so touching a file is enough for a new
      // build. Tests don't count.
      if (!/\.test\.tsx?$/.test(path)) hash.update(`${path} ${stats.size} ${stats.mtimeMs}\n`);
      return;
    }
    for (const name of readdirSync(path).sort()) addTree(join(path, name));
  }
}

/** Vite builds a project once at a time; a build that finds another one under way waits for its turn. */
async function viteBuild(outDir: string, settings: Record<string, string>): Promise<void> {
  const until = Date.now() + LONGEST_WAIT_MS;
  for (;;) {
    const failure = await runVite(outDir, settings);
    if (failure === null) return;
    // Other failures end the loop at once. The time limit is looked at only after a failed run, so
    // a running build is never cut off.
    if (!failure.includes('Found another Vite build') || Date.now() > until) {
      throw new Error(`The client could not be built.\n${failure}`);
    }
    await sleep(LOOK_MS);
  }
}

/** What the build said when it failed; null when it succeeded. */
function runVite(outDir: string, settings: Record<string, string>): Promise<string | null> {
  return new Promise((resolve) => {
    const child = spawn(
      process.execPath,
      [
        join(PROJECT_ROOT, 'node_modules/vite/bin/vite.js'),
        ...['build', '--outDir', outDir, '--emptyOutDir', '--logLevel', 'warn'],
      ],
      {
        cwd: PROJECT_ROOT,
        env: { ...process.env, ...settings },
        stdio: ['ignore', 'pipe', 'pipe'],
      },
    );
    const output: Buffer[] = [];
    child.stdout.on('data', (bytes: Buffer) => output.push(bytes));
    child.stderr.on('data', (bytes: Buffer) => output.push(bytes));
    // `close` comes after both pipes have ended, so the message is whole. A build ended by a
    // signal has the code null and counts as failed.
    child.on('close', (code) => resolve(code === 0 ? null : Buffer.concat(output).toString()));
  });
}
