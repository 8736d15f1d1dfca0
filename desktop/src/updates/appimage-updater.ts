import {
  accessSync,
  chmodSync,
  closeSync,
  constants,
  copyFileSync,
  fsyncSync,
  openSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { type AppImageVerdict, verifyAppImage, verifyAppImageSync } from './appimage-signature.ts';
import type { PinnedKey } from './openpgp-signature.ts';
import type { Installer } from './update-client.ts';
import { versionProblem } from './update-policy.ts';
import { refusal } from './update-progress.ts';

/** Why a file may not take the running one's place, or null. `versions`: the feed's for it, and the running one. */
export function successorProblem(
  verdict: AppImageVerdict,
  versions: { offered: string; running: string },
): string | null {
  switch (verdict.kind) {
    case 'signed':
      return versionProblem(verdict.version, versions);
    case 'unsigned':
      return 'it is not signed';
    case 'rejected':
      return verdict.detail;
    case 'unverifiable':
      return `its signature could not be checked — ${verdict.detail}`;
  }
}

export interface RunningAppImage {
  path: string;
  version: string;
  keys: readonly PinnedKey[];
  /** The application lies under another name now; entries that start it have to follow. */
  onMoved(from: string, to: string): void;
}

/** Replaces the running AppImage by one that a pinned key signed. */
export class VerifyingAppImageUpdater implements Installer {
  readonly #running: RunningAppImage;

  constructor(running: RunningAppImage) {
    this.#running = running;
  }

  get copiesTo(): string {
    return dirname(this.#running.path);
  }

  closedFolder(): string | null {
    return unlessWritable(this.copiesTo);
  }

  async judge(file: string, version: string): Promise<void> {
    const verdict = await verifyAppImage(file, this.#running.keys);
    const reason = this.#problemOf(verdict, version);
    if (reason !== null) throw refusal(version, reason, verdict.kind === 'signed');
  }

  #problemOf(verdict: AppImageVerdict, offered: string): string | null {
    return successorProblem(verdict, { offered, running: this.#running.version });
  }

  /**
   * What is verified is the very file that then takes the place: a copy beside the running one. Until
   * the last step the old application is whole, after it the new one is, whenever the power is cut.
   */
  install(file: string, version: string): { program: string } {
    const { path, keys } = this.#running;
    const copy = copyBeside(path);
    const program = this.#placeFor(version);
    try {
      copyFileSync(file, copy, constants.COPYFILE_FICLONE);
      const reason = this.#problemOf(verifyAppImageSync(copy, keys), version);
      if (reason !== null) throw new Error(reason);
      chmodSync(copy, statSync(path).mode | 0o111);
      flush(copy);
      renameSync(copy, program);
    } catch (failure) {
      removeQuietly(copy);
      console.error(
        `[updater] Refusing to replace the running AppImage: ${failureMessage(failure)}`,
      );
      console.error(`[updater] ${path} stays; the next check offers ${version} again`);
      throw failure;
    }
    this.#tidy(program, file);
    return { program };
  }

  /** A name that tells the version tells the new one's. */
  #placeFor(version: string): string {
    const { path, version: own } = this.#running;
    return join(
      dirname(path),
      basename(path).replace(own, () => version),
    );
  }

  /** The new application is in its place already; none of this can take it away. */
  #tidy(program: string, download: string): void {
    const { path, onMoved } = this.#running;
    try {
      flush(dirname(program));
      rmSync(download, { force: true });
      if (program === path) return;
      onMoved(path, program);
      rmSync(path, { force: true });
    } catch (failure) {
      console.warn(`[updater] after the install: ${failureMessage(failure)}`);
    }
  }
}

/** The folder, when this account may not change it or nobody can. */
export function unlessWritable(folder: string): string | null {
  try {
    accessSync(folder, constants.W_OK);
    return null;
  } catch {
    return folder;
  }
}

/** On a disk that takes no change any more it stays, and the next launch removes it. */
function removeQuietly(file: string): void {
  try {
    rmSync(file, { force: true });
  } catch {
    // The failure that led here is already reported.
  }
}

/** Where the successor stands until it takes the place. */
export const copyBeside = (path: string): string => `${path}.new`;

/** Everything written so far survives a power cut. */
function flush(path: string): void {
  const open = openSync(path, 'r');
  try {
    fsyncSync(open);
  } finally {
    closeSync(open);
  }
}
