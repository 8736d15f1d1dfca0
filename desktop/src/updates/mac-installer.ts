/*
 * Unpacks a downloaded application, checks it and swaps it for the running one. `judge` has to
 * succeed before `install`: it leaves the path of the approved bundle in `successor`, which
 * `install` then moves into place. The checks ask the system's own tools, through the `run` that
 * is passed in, and the swap is made of renames, so that a failure can be undone.
 */
import { existsSync, renameSync, rmSync } from 'node:fs';
import { mkdir, readdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { Runner } from '../launchers/run-helper.ts';
import { unlessWritable } from './appimage-updater.ts';
import { bundleOf } from './signed-detection.ts';
import type { Installer } from './update-client.ts';
import { versionProblem } from './update-policy.ts';
import { refusal } from './update-progress.ts';

const CHECK_MS = 60_000;

/** Replaces the application's folder by one that the same maker signed, unpacked beside it. */
export function macInstaller(running: string, execPath: string, run: Runner): Installer {
  const bundle = bundleOf(execPath);
  // Next to the bundle, so that both are normally on one volume: a rename can't cross volumes.
  const unpacked = join(dirname(bundle), '.DUDAriva-update');
  let successor: string | null = null;
  return {
    // The parent folder matters, because the swap renames entries in it.
    closedFolder: () => unlessWritable(dirname(bundle)),
    async judge(file, version) {
      // Forgets an earlier approval first, so that a refusal leaves nothing for `install` to take.
      successor = null;
      // Never returns normally: it clears the unpacked files and throws, so `return refuse(…)`
      // ends the judgement.
      const refuse = async (reason: string, isSigned = false) => {
        await rm(unpacked, { recursive: true, force: true });
        throw refusal(version, reason, isSigned);
      };
      await rm(unpacked, { recursive: true, force: true });
      await mkdir(unpacked);
      const ditto = await run('ditto', ['-x', '-k', file, unpacked], { timeoutMs: CHECK_MS });
      const name = (await readdir(unpacked)).find((each) => each.endsWith('.app'));
      if (!ditto.ok || !name) return refuse('it holds no application');
      // Asks the running application for its signing requirement, which the new one then has to
      // meet. Both output streams are searched. From 'designated => anchor' the requirement is
      // 'anchor', passed on as '-R=anchor'.
      const own = await run('codesign', ['-d', '-r-', bundle], { timeoutMs: CHECK_MS });
      const maker = /designated => (.+)/.exec(own.output + own.errors)?.[1];
      if (!maker) return refuse('the running application does not say who signed it');
      const found = join(unpacked, name);
      const words = ['--verify', '--strict', '--deep', `-R=${maker}`, found];
      const check = await run('codesign', words, { timeoutMs: CHECK_MS });
      if (!check.ok) return refuse(check.errors.trim() || 'it is not signed');
      const facts = join(found, 'Contents', 'Info.plist');
      const plutil = ['-extract', 'CFBundleShortVersionString', 'raw', facts];
      const says = await run('plutil', plutil, { timeoutMs: CHECK_MS });
      // The bundle's own version is compared, after the signature check has covered it. If
      // `plutil` fails or prints nothing, the version is null.
      const problem = versionProblem((says.ok && says.output.trim()) || null, {
        offered: version,
        running,
      });
      if (problem !== null) return refuse(problem, true);
      successor = found;
    },
    install() {
      if (!successor || !existsSync(successor)) throw new Error('the new application is gone');
      const old = join(unpacked, 'old.app');
      try {
        // The old application is moved, not deleted, so that it can come back if the second rename
        // fails.
        renameSync(bundle, old);
        try {
          renameSync(successor, bundle);
        } catch (failure) {
          renameSync(old, bundle);
          throw failure;
        }
      } catch (failure) {
        console.error(`[updater] the application stays as it is: ${failureMessage(failure)}`);
        throw failure;
      }
      // This also deletes the old application, so it must come after both renames.
      rmSync(unpacked, { recursive: true, force: true });
      return { program: execPath };
    },
  };
}
