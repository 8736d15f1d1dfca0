/*
 * Checks a downloaded Windows installer and starts it as a process of its own. Judging throws a
 * refusal at the first problem, while installing checks nothing, so it must come after a judgement
 * that passed.
 */
import { spawn } from 'node:child_process';
import type { Runner } from '../launchers/run-helper.ts';
import type { Installer } from './update-client.ts';
import { versionProblem } from './update-policy.ts';
import { refusal } from './update-progress.ts';
import { authenticode, fileVersion, signatureProblem } from './windows-publisher.ts';

/** Has the downloaded installer replace the application, once it is known who signed it. */
export const windowsInstaller = (
  running: string,
  publishers: readonly string[],
  run: Runner,
  start = startApart,
): Installer => ({
  // The installer asks for the rights it needs.
  closedFolder: () => null,
  async judge(file, version) {
    const reason = signatureProblem(await authenticode(file, run), publishers);
    if (reason !== null) throw refusal(version, reason);
    // Read second, because the version means something only once the signature that covers it is
    // accepted.
    const problem = versionProblem(await fileVersion(file, run), { offered: version, running });
    if (problem !== null) throw refusal(version, problem, true);
  },
  install(file, _version, restarts) {
    start(file, ['--updated', '/S', ...(restarts ? ['--force-run'] : [])]);
    // Null tells the updater not to relaunch anything: the installer does that itself when forced
    // to run.
    return { program: null };
  },
});

function startApart(program: string, words: string[]): void {
  // Detached, without shared streams and unreferenced, it can outlive the application it replaces.
  spawn(program, words, { detached: true, stdio: 'ignore' }).unref();
}
