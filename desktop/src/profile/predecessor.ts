import { join } from 'node:path';
import type { ProcessTable } from '../sessions/process-table.ts';

const PREDECESSOR_TUNING = {
  /** Wait for an earlier copy to end by itself. */
  graceMs: 15_000,
  termMs: 3000,
  killMs: 3000,
  pollMs: 100,
};

/** Set by the updater in the copy that it starts in place of its parent. */
export const UPDATE_SUCCESSOR_ENV = 'APPIMAGE_SILENT_INSTALL';

type Role = 'updated-from' | 'holds-profile';
type Outcome = 'exited' | 'running' | 'ended-sigterm' | 'ended-sigkill' | 'would-not-end';

export interface PredecessorReport {
  pid: number;
  role: Role;
  outcome: Outcome;
  waitedMs: number;
}

/**
 * Earlier copies that have quit but still hold the pages' storage would leave this one without it.
 * They get time to end, then are ended; a copy that runs is left alone.
 */
export function settlePredecessors(
  profiles: readonly string[],
  processes: ProcessTable,
  environment: NodeJS.ProcessEnv,
  /** The file that is locked while a copy uses a profile's page storage. */
  storageLockIn: (profile: string) => string,
  tuning = PREDECESSOR_TUNING,
): PredecessorReport[] {
  const own = processes.nameOf(processes.pid);
  if (own === null) return [];
  const found = new Map<number, Role>();
  const { parentPid } = processes;
  const replaced =
    environment[UPDATE_SUCCESSOR_ENV] === 'true' &&
    processes.isAlive(parentPid) &&
    processes.nameOf(parentPid) === own;
  if (replaced) found.set(parentPid, 'updated-from');
  for (const profile of profiles) {
    for (const holder of processes.holdersOf(storageLockIn(profile))) {
      const copy = copyOf(holder, own, processes);
      if (copy !== null && copy !== processes.pid && !found.has(copy))
        found.set(copy, 'holds-profile');
    }
  }
  return [...found].map(([pid, role]) => settleOne(pid, role, profiles, processes, tuning));
}

/** The copy of the application that a helper process belongs to, or null when that has ended. */
function copyOf(helper: number, own: string, processes: ProcessTable): number | null {
  for (let pid: number | null = helper; pid !== null && pid > 1; pid = processes.parentOf(pid))
    if (processes.nameOf(pid) === own) return pid;
  return null;
}

function settleOne(
  pid: number,
  role: Role,
  profiles: readonly string[],
  processes: ProcessTable,
  tuning: typeof PREDECESSOR_TUNING,
): PredecessorReport {
  const start = processes.now();
  const report = (outcome: Outcome): PredecessorReport => ({
    pid,
    role,
    outcome,
    waitedMs: processes.now() - start,
  });
  const endsWithin = (ms: number) => {
    const until = processes.now() + ms;
    while (processes.isAlive(pid)) {
      if (processes.now() >= until) return false;
      processes.sleep(tuning.pollMs);
    }
    return true;
  };
  const runs = () =>
    profiles.some((profile) => {
      const target = processes.readLink(join(profile, 'SingletonLock'));
      return target !== null && Number(target.slice(target.lastIndexOf('-') + 1)) === pid;
    });
  if (role === 'holds-profile' && runs()) return report('running');
  if (endsWithin(tuning.graceMs)) return report('exited');
  if (runs()) return report('running');
  processes.signal(pid, 'SIGTERM');
  if (endsWithin(tuning.termMs)) return report('ended-sigterm');
  processes.signal(pid, 'SIGKILL');
  return report(endsWithin(tuning.killMs) ? 'ended-sigkill' : 'would-not-end');
}

export function describePredecessor({ pid, role, outcome, waitedMs }: PredecessorReport): string {
  const who =
    role === 'updated-from'
      ? `the copy this update replaced (pid ${pid})`
      : `a copy still holding this profile (pid ${pid})`;
  const after = `after ${(waitedMs / 1000).toFixed(1)} s`;
  const ended = `${who} had quit but not exited`;
  const sentences: Record<Outcome, string> = {
    exited: `${who} exited ${after}`,
    running: `${who} is running, so it was left alone`,
    'ended-sigterm': `${ended}; ended it with SIGTERM ${after}`,
    'ended-sigkill': `${ended}; ended it with SIGKILL ${after}`,
    'would-not-end': `${ended} and survived SIGKILL; going on ${after}`,
  };
  return sentences[outcome];
}
