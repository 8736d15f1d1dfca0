import { createHash } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdirSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  unlinkSync,
} from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';
import { snapOf } from '../../../src/node/find-browser.ts';

// The browser's data, the user's marks among it, lies in the profile. A snap may write to no hidden
// folder: its data lies in the one that each snap has for itself, and a link in the profile leads there.

const placeIn = (profile: string): string => path.join(profile, 'browser');

export const dataFolderIn = (profile: string): string =>
  linkTarget(placeIn(profile)) ?? placeIn(profile);

/** Where this application has brought it for a snap, perhaps in a home that had another name. */
const IN_SNAP = /\/snap\/[^/]+\/common\/DUDAriva-[\da-f]{8}$/;

/** The folder that a snap has for itself; null for any other browser. */
export function snapFolderOf(program: string): string | null {
  const snap = snapOf(program);
  return snap === null ? null : path.join(homedir(), 'snap', snap, 'common');
}

/**
 * Brings the data where the browser that was found may write it. Nobody may be using it. A move that was
 * cut short is finished, or begun anew, by the next start.
 */
export function settleDataFolder(profile: string, snapFolder: string | null): string {
  const own = placeIn(profile);
  const link = `${own}.link`;
  settleLink(own, link);
  const now = dataFolderIn(profile);
  if (snapFolder === null) {
    if (now === own) return own;
    if (!IN_SNAP.test(now)) return usersOwn(now);
    try {
      renameSync(own, link);
      if (existsSync(now)) moveFolder(now, own);
      unlinkSync(link);
      return own;
    } catch (error) {
      // This browser can write there as well.
      console.error(`[window] the browser's data stays in ${now}: ${String(error)}`);
      settleLink(own, link);
      return now;
    }
  }
  if (now.startsWith(snapFolder + path.sep)) return now;
  // Other profiles have theirs there, too.
  const mark = createHash('sha256').update(profile).digest('hex').slice(0, 8);
  const away = path.join(snapFolder, `DUDAriva-${mark}`);
  try {
    symlinkSync(away, link);
    if (existsSync(now)) moveFolder(now, away);
    else mkdirSync(away, { recursive: true });
    renameSync(link, own);
    return away;
  } catch (error) {
    // Somewhere else it would begin without the user's marks.
    const sentence = `DUDAriva can't bring its data to ${away}, where ${path.basename(path.dirname(snapFolder))} may write it.`;
    throw new Error(`${sentence} Make room on the disk, then start it again.`, { cause: error });
  }
}

/** Where the user has linked to, on another disk for example; that may be missing. */
function usersOwn(folder: string): string {
  try {
    if (!existsSync(folder)) mkdirSync(folder);
    return folder;
  } catch (cause) {
    const sentence = `DUDAriva's data is kept in ${folder}, and that can't be reached.`;
    throw new Error(`${sentence} Connect its disk, then start DUDAriva again.`, { cause });
  }
}

/** While data is moved, the link has a name of its own: it counts where the data isn't in the profile. */
function settleLink(own: string, link: string): void {
  if (linkTarget(link) === null) return;
  if (existsSync(own)) unlinkSync(link);
  else renameSync(link, own);
}

function moveFolder(from: string, to: string): void {
  mkdirSync(path.dirname(to), { recursive: true });
  // Left by a profile that is gone.
  if (existsSync(to)) renameSync(to, `${to}.replaced-${Date.now()}`);
  try {
    renameSync(from, to);
  } catch (error) {
    if (!(error instanceof Error && 'code' in error && error.code === 'EXDEV')) throw error;
    const part = `${to}.part`;
    rmSync(part, { recursive: true, force: true });
    try {
      cpSync(from, part, { recursive: true, verbatimSymlinks: true, preserveTimestamps: true });
    } catch (failure) {
      // Half a copy would keep a full disk full.
      rmSync(part, { recursive: true, force: true });
      throw failure;
    }
    renameSync(part, to);
    const old = `${from}.old`;
    renameSync(from, old);
    rmSync(old, { recursive: true, force: true });
  }
}

function linkTarget(file: string): string | null {
  try {
    return path.resolve(path.dirname(file), readlinkSync(file));
  } catch {
    return null;
  }
}
