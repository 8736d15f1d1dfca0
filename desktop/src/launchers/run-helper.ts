import { execFile } from 'node:child_process';

const HELPER_MS = 10_000;

export interface RunResult {
  ok: boolean;
  output: string;
  errors: string;
}

/** Runs a program of the system, without a shell; never fails. */
export type Runner = (
  command: string,
  words: readonly string[],
  options?: { timeoutMs?: number; env?: NodeJS.ProcessEnv },
) => Promise<RunResult>;

export const runProgram: Runner = (
  command,
  words,
  { timeoutMs = HELPER_MS, env = helperEnv(process.env) } = {},
) =>
  new Promise((resolve) => {
    execFile(
      command,
      [...words],
      { timeout: timeoutMs, env, windowsHide: true },
      (failure, output, errors) =>
        resolve({ ok: failure === null, output, errors: errors || (failure?.message ?? '') }),
    );
  });

/** The system's programs must not load the libraries that an AppImage brings along. */
export function helperEnv(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const { APPDIR, LD_LIBRARY_PATH, ...rest } = env;
  if (!APPDIR || !LD_LIBRARY_PATH) return env;
  const own = LD_LIBRARY_PATH.split(':').filter(
    (part) => part !== '' && part !== APPDIR && !part.startsWith(`${APPDIR}/`),
  );
  return { ...rest, APPDIR, ...(own.length > 0 && { LD_LIBRARY_PATH: own.join(':') }) };
}
