import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { fingerprint, readBuildNote, writeBuildNote } from './build-inputs.ts';
import { INPUTS_FILE } from './client-inputs.ts';

const LONGEST_WAIT_MS = 120_000;
const LOOK_MS = 500;

export interface ClientBuild {
  outDir: string;
  /** Settings that the client reads at build time, by their names. */
  settings: Record<string, string>;
}

/** Builds the client unless the last build had the same sources and settings. True when it built. */
export async function ensureClientBuild({ outDir, settings }: ClientBuild): Promise<boolean> {
  const name = `client-${createHash('sha256').update(outDir).digest('hex').slice(0, 16)}`;
  const note = readBuildNote(name);
  if (note && existsSync(join(outDir, 'index.html'))) {
    const { inputs, made } = JSON.parse(note) as BuildNote;
    if (fingerprint(inputs, settings) === made) return false;
  }
  const startedAt = Date.now();
  const inputs = await viteBuild(outDir, settings);
  // A file that was changed during the build may have been read before the change.
  const isSure = inputs.every((file) => statSync(file).mtimeMs < startedAt);
  const made = isSure ? fingerprint(inputs, settings) : '';
  writeBuildNote(name, JSON.stringify({ inputs, made } satisfies BuildNote));
  return true;
}

/** What the bundler read for the last build, and the fingerprint of all that. */
interface BuildNote {
  inputs: string[];
  made: string;
}

/**
 * Answers what the client was built from. Vite builds a project once at a time; a build that finds
 * another one under way waits for its turn.
 */
async function viteBuild(outDir: string, settings: Record<string, string>): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'client-build-'));
  const inputsFile = join(folder, 'inputs.json');
  const until = Date.now() + LONGEST_WAIT_MS;
  try {
    for (;;) {
      const failure = await runVite(outDir, { ...settings, [INPUTS_FILE]: inputsFile });
      if (failure === null) return JSON.parse(readFileSync(inputsFile, 'utf8'));
      if (!failure.includes('Found another Vite build') || Date.now() > until) {
        throw new Error(`The client could not be built.\n${failure}`);
      }
      await sleep(LOOK_MS);
    }
  } finally {
    rmSync(folder, { recursive: true });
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
    child.on('close', (code) => resolve(code === 0 ? null : Buffer.concat(output).toString()));
  });
}
