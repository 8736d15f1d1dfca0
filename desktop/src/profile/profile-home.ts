import { lstatSync, readlinkSync, renameSync, rmdirSync, symlinkSync } from 'node:fs';
import { hostname } from 'node:os';
import { dirname, join } from 'node:path';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { pidIsAlive } from '../sessions/last-session.ts';

const PROFILE_DIRNAME = 'DUDAriva';
/** Where a profile lands that is named after the application's package. */
const STRAYED_SEGMENTS = ['@zavoco', 'desktop'] as const;

export interface ProfileFiles {
  /** What stands at a path, without following links; null when nothing does. */
  kindOf(path: string): 'link' | 'dir' | 'other' | null;
  readLink(path: string): string | null;
  rename(from: string, to: string): void;
  /** Makes a link to a folder. */
  linkDir(target: string, path: string): void;
  /** Removes a folder if it is empty. */
  removeDir(path: string): void;
  readonly host: string;
  isAlive(pid: number): boolean;
  /** Another process that holds the profile's page storage. */
  storageHolder(profile: string): number | null;
  now(): number;
}

export type ProfileOutcome =
  | { kind: 'home' }
  | { kind: 'moved'; from: string; aside: string | null; linked: boolean }
  | { kind: 'in-use'; path: string; holder: string }
  | { kind: 'move-failed'; from: string; error: string };

/** Where the profile is now, and how it came there. */
export interface SettledProfile {
  userData: string;
  outcome: ProfileOutcome;
}

/** The folders in which a copy may keep its profile. */
export const profileDirs = (applicationData: string): [home: string, strayed: string] => [
  join(applicationData, PROFILE_DIRNAME),
  join(applicationData, ...STRAYED_SEGMENTS),
];

/** Brings a strayed profile home, unless somebody uses it or the one at home. */
export function settleProfile(applicationData: string, files: ProfileFiles): SettledProfile {
  const [home, strayed] = profileDirs(applicationData);
  if (files.kindOf(strayed) !== 'dir') return { userData: home, outcome: { kind: 'home' } };
  for (const path of [home, strayed]) {
    const holder = liveHolder(path, files);
    if (holder !== null) return { userData: path, outcome: { kind: 'in-use', path, holder } };
  }
  const stay = (failure: unknown) => {
    const error = failureMessage(failure);
    return { userData: strayed, outcome: { kind: 'move-failed', from: strayed, error } as const };
  };
  let aside: string | null = null;
  try {
    if (files.kindOf(home) !== null) {
      const stamp = new Date(files.now()).toISOString().replace(/[:.]/g, '-');
      files.rename(home, `${home}.replaced-${stamp}`);
      aside = `${home}.replaced-${stamp}`;
    }
    files.rename(strayed, home);
  } catch (failure) {
    const { rename } = files;
    if (aside !== null) succeeds(() => rename(`${aside}`, home));
    return stay(failure);
  }
  const linked = succeeds(() => files.linkDir(home, strayed));
  if (!linked) succeeds(() => files.removeDir(dirname(strayed)));
  return { userData: home, outcome: { kind: 'moved', from: strayed, aside, linked } };
}

/** Who uses a profile, in words, or null. */
export function liveHolder(profile: string, files: ProfileFiles): string | null {
  if (files.kindOf(join(profile, 'lockfile')) !== null) return 'lockfile';
  const lock = files.readLink(join(profile, 'SingletonLock'));
  if (lock !== null && !isStale(lock, files)) return lock;
  const pid = files.storageHolder(profile);
  return pid === null ? null : `Local Storage held by pid ${pid}`;
}

/** Whether a lock's "{host}-{pid}" names a process of this machine that has ended. */
function isStale(lock: string, files: ProfileFiles): boolean {
  const [, host, pid] = /^(.+)-(\d+)$/s.exec(lock) ?? [];
  return host === files.host && Number(pid) > 0 && !files.isAlive(Number(pid));
}

export function describeOutcome(outcome: ProfileOutcome): string {
  switch (outcome.kind) {
    case 'home':
      return 'home';
    case 'moved': {
      const kept = outcome.aside && `; the profile already here is kept at ${outcome.aside}`;
      const link = outcome.linked ? '' : '; no link left at the old path';
      return `moved home from ${outcome.from}${kept ?? ''}${link}`;
    }
    case 'in-use':
      return `not moved — ${outcome.path} is in use (${outcome.holder})`;
    case 'move-failed':
      return `NOT MOVED — ${outcome.from} could not be moved home: ${outcome.error}`;
  }
}

export const profileFiles = (storageHolder: ProfileFiles['storageHolder']): ProfileFiles => ({
  kindOf(path) {
    const stats = lstatSync(path, { throwIfNoEntry: false });
    if (!stats) return null;
    return stats.isSymbolicLink() ? 'link' : stats.isDirectory() ? 'dir' : 'other';
  },
  readLink(path) {
    try {
      return readlinkSync(path);
    } catch {
      return null;
    }
  },
  rename: renameSync,
  linkDir: (target, path) => symlinkSync(target, path, 'junction'),
  removeDir: rmdirSync,
  host: hostname(),
  isAlive: pidIsAlive,
  storageHolder,
  now: Date.now,
});

function succeeds(act: () => void): boolean {
  try {
    act();
    return true;
  } catch {
    return false;
  }
}
