import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** Runs a system program without a shell and answers what it wrote. */
export type CommandRunner = (file: string, args: readonly string[]) => Promise<string>;

const LONGEST_RUN_MS = 10_000;

/** Fails when the program can't start, ends with an error or runs too long. */
export const runCommand: CommandRunner = async (file, args) => {
  const options = { timeout: LONGEST_RUN_MS, windowsHide: true };
  const { stdout } = await promisify(execFile)(file, args, options);
  return stdout;
};
