import {
  mkdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statfsSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { isRecord, parseJson } from '../../../src/lib/unknown-values.ts';
import { dataFolderIn } from './data-place.ts';
import { NEW_COPY } from './database-copies.ts';

// What the browser keeps between two launches, put in order before it starts.

const ORPHAN_WAIT_MS = 3_000;

/** Locked by the browser's storage process for as long as it runs. */
export const storageLockIn = (profile: string): string =>
  path.join(dataFolderIn(profile), 'Default', 'Local Storage', 'leveldb', 'LOCK');

/** Where the browser keeps answers of the network, one file for each. */
export const cacheFolderIn = (dataFolder: string): string =>
  path.join(dataFolder, 'Default', 'Cache', 'Cache_Data');

const LEAST_ROOM = 16 * 1024 * 1024;

/** What the browser does without, or makes anew; what is missed least comes first. */
const DISPENSABLE = [
  'BrowserMetrics',
  'BrowserMetrics-spare.pma',
  path.join('Default', 'Code Cache'),
  path.join('Default', 'Cache'),
  NEW_COPY,
];

/**
 * A browser that starts on a full disk throws away what its pages have stored, the sign-in among it, and
 * without a network nobody can sign in again.
 */
export function makeRoom(dataFolder: string): void {
  try {
    for (const name of DISPENSABLE) {
      const { bavail, bsize } = statfsSync(dataFolder);
      if (bavail * bsize >= LEAST_ROOM) return;
      rmSync(path.join(dataFolder, name), { recursive: true, force: true });
    }
  } catch (error) {
    console.error(`[window] no room is made for the browser: ${String(error)}`);
  }
}

/** What a browser would do by itself and an application's windows must not. */
const PREFERENCES = {
  credentials_enable_service: false,
  // The chart's address holds a position: no other place is told it, even where a page asks for that.
  enable_referrers: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  // An application asks where a file shall go, and has no corner in which a browser shows it.
  download: { prompt_for_download: true },
  download_bubble: { partial_view_enabled: false },
  browser: {
    enable_spellchecking: false,
    // Dark, whatever the system is: it shows through when a page has died at night.
    theme: { color_scheme2: 2 },
    // The first message box opens in its own size, like all later ones.
    app_window_placement: {
      'dudariva-box': {
        'localhost_/dialog': {
          html: { left: 400, top: 300, right: 880, bottom: 530, maximized: false },
        },
      },
    },
  },
};

/**
 * Gives a new browser its settings, and one whose settings a power cut has ruined new ones: it would
 * complain about them over the chart. Without room for them it starts as it is.
 */
export function settleSettings(dataFolder: string): void {
  for (const [name, settings] of [
    [path.join('Default', 'Preferences'), PREFERENCES],
    ['Local State', { user_experience_metrics: { reporting_enabled: false } }],
  ] as const) {
    const file = path.join(dataFolder, name);
    if (holdsRecord(file)) continue;
    try {
      rmSync(file, { recursive: true, force: true });
      mkdirSync(path.dirname(file), { recursive: true });
      writeFileSync(file, JSON.stringify(settings));
    } catch (error) {
      console.error(`[window] the browser keeps its own settings: ${String(error)}`);
    }
  }
}

function holdsRecord(file: string): boolean {
  try {
    return isRecord(parseJson(readFileSync(file, 'utf8')));
  } catch {
    return false;
  }
}

/**
 * A browser whose core was killed ends by itself, but not in the same moment. Whoever starts now holds
 * the profile, so a browser still on its data is such a left-over; a new one would join it and end.
 */
export async function endOrphan(dataFolder: string): Promise<void> {
  const until = Date.now() + ORPHAN_WAIT_MS;
  for (let pid = holderOf(dataFolder); pid !== null; pid = holderOf(dataFolder)) {
    if (Date.now() > until) {
      process.kill(pid, 'SIGKILL');
      break;
    }
    await new Promise((resolve) => setTimeout(resolve, 25));
  }
  // A power cut leaves it. On a computer with another name since, new or a copy, the browser would ask
  // about it in place of the chart.
  rmSync(lockIn(dataFolder), { force: true });
}

/**
 * A second browser finds the running one over a folder for temporary files, by a link there that proves it
 * is the right one. Many systems clear that link away after ten days.
 */
export function renewProof(dataFolder: string): void {
  try {
    const [socket, proof] = ['SingletonSocket', 'SingletonCookie'].map((name) =>
      readlinkSync(path.join(dataFolder, name)),
    );
    symlinkSync(proof!, path.join(path.dirname(socket!), 'SingletonCookie'));
  } catch {
    // Still there, as a rule.
  }
}

const lockIn = (dataFolder: string): string => path.join(dataFolder, 'SingletonLock');

function holderOf(dataFolder: string): number | null {
  try {
    const [pid] = /\d+$/.exec(readlinkSync(lockIn(dataFolder))) ?? [];
    if (process.platform !== 'linux') return null;
    // The number may belong to another program by now.
    const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0');
    return command.includes(`--user-data-dir=${dataFolder}`) ? Number(pid) : null;
  } catch {
    return null;
  }
}
