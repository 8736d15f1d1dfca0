import { readdirSync, readFileSync, readlinkSync, statSync } from 'node:fs';
import { pidIsAlive } from './last-session.ts';

/** What the system tells about running programs. Off Linux it tells next to nothing. */
export interface ProcessTable {
  readonly pid: number;
  readonly parentPid: number;
  /** The name under which a process runs, at most 15 characters of it. */
  nameOf(pid: number): string | null;
  parentOf(pid: number): number | null;
  isAlive(pid: number): boolean;
  /** Processes that hold a lock on a file. */
  holdersOf(path: string): number[];
  /** The target of a link. */
  readLink(path: string): string | null;
  /** Ignores a process that is gone. */
  signal(pid: number, signal: 'SIGTERM' | 'SIGKILL'): void;
  /** Waits so long; this whole process stands still meanwhile. */
  sleep(ms: number): void;
  now(): number;
}

export const processTable: ProcessTable = {
  pid: process.pid,
  parentPid: process.ppid,
  nameOf: (pid) => tryTo(() => readFileSync(`/proc/${pid}/comm`, 'utf8').trimEnd()),
  parentOf: (pid) => Number(stateOf(pid)?.[1]) || null,
  // A process that has ended may still be listed until its parent hears of it.
  isAlive: (pid) => pidIsAlive(pid) && !/[ZX]/.test(stateOf(pid)?.[0] ?? ''),
  holdersOf(path) {
    const table = tryTo(() => readFileSync('/proc/locks', 'utf8'));
    const inode = tryTo(() => statSync(path).ino);
    if (table === null || inode === null) return [];
    // Files on other disks may have the number too: the holder also has this one open.
    return lockHolders(table, inode).filter((pid) => hasOpen(pid, path));
  },
  readLink: (path) => tryTo(() => readlinkSync(path)),
  signal(pid, signal) {
    tryTo(() => process.kill(pid, signal));
  },
  sleep: (ms) => void Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms),
  now: Date.now,
};

/** Who holds locks on an inode, from the system's table: "1: POSIX ADVISORY WRITE 42 08:01:99 0 EOF". */
export function lockHolders(table: string, inode: number): number[] {
  const holders = table.split('\n').flatMap((line) => {
    const [, type, , , pid, place = ''] = line.trim().split(/\s+/);
    const holds = type !== '->' && Number(pid) > 0 && place.split(':')[2] === String(inode);
    return holds ? Number(pid) : [];
  });
  return [...new Set(holders)];
}

function hasOpen(pid: number, path: string): boolean {
  const wanted = tryTo(() => statSync(path));
  const files = tryTo(() => readdirSync(`/proc/${pid}/fd`)) ?? [];
  return files.some((file) => {
    const open = tryTo(() => statSync(`/proc/${pid}/fd/${file}`));
    return wanted !== null && open?.ino === wanted.ino && open.dev === wanted.dev;
  });
}

/** State and parent; the name before them may hold blanks and brackets. */
function stateOf(pid: number): string[] | null {
  const stat = tryTo(() => readFileSync(`/proc/${pid}/stat`, 'utf8'));
  return stat?.slice(stat.lastIndexOf(')') + 2).split(' ') ?? null;
}

function tryTo<Value>(act: () => Value): Value | null {
  try {
    return act();
  } catch {
    return null;
  }
}
