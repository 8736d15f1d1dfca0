/*
 * Prunes old crash dumps at launch, logs what is left and then starts the reporter on the same
 * folder. The listing is sorted newest first, and the choice of what to remove depends on that
 * order, because it cuts the list at a single point. Trouble on the way is logged, not thrown, so
 * a launch goes on even without a crash handler.
 */
import { readdirSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { CrashReports } from '../../shell/shell.ts';

const CRASH_DUMPS_DIRNAME = 'Crashpad';

/**
 * The bytes are those of the .dmp files alone; metadata and attachments are not counted.
 */
const DUMP_RETENTION = { maxReports: 20, maxAgeDays: 90, maxBytes: 64 * 1024 * 1024 };
const DAY_MS = 86_400_000;

const REPORT_DIRS = ['completed', 'pending'];
/**
 * The captured id later becomes part of a path that is removed recursively, so the pattern has to
 * stay this strict.
 */
const REPORT_NAME = /^([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})\.dmp$/;

interface CrashReport {
  id: string;
  path: string;
  mtimeMs: number;
  size: number;
}

/** Keeps reports of crashed processes on this machine, the newest ones only. */
export function startCrashReports(reports: CrashReports, profile: string): void {
  const folder = join(profile, CRASH_DUMPS_DIRNAME);
  try {
    // Pruning hands its error back, so a failure there does not keep the reporter from starting.
    const { error } = pruneCrashDumps(folder);
    if (error !== undefined) console.log(`[crash-dumps] could not prune ${folder}: ${error}`);
    console.log(`[launch] ${describeCrashDumps(folder)}`);
    reports.start(folder);
  } catch (failure) {
    console.log(`[crash-dumps] no crash handler this launch: ${failureMessage(failure)}`);
  }
}

/** The reports in a crash folder, newest first. */
export function listDumps(folder: string): CrashReport[] {
  const reports = REPORT_DIRS.flatMap((dir) =>
    namesIn(join(folder, dir)).flatMap((name): CrashReport[] => {
      const id = REPORT_NAME.exec(name)?.[1];
      const path = join(folder, dir, name);
      // A file may vanish between the listing and this look; it then gives undefined and is left
      // out.
      const stats = statSync(path, { throwIfNoEntry: false });
      if (id === undefined || !stats?.isFile()) return [];
      return [{ id, path, mtimeMs: stats.mtimeMs, size: stats.size }];
    }),
  );
  return reports.sort((one, other) => other.mtimeMs - one.mtimeMs);
}

/** From the first report that is too many, too old or too much, all older ones go; the newest stays. */
export function reportsToPrune(
  reports: readonly CrashReport[],
  now: number,
  { maxReports, maxAgeDays, maxBytes } = DUMP_RETENTION,
): CrashReport[] {
  let bytes = 0;
  const first = reports.findIndex(({ mtimeMs, size }, at) => {
    // Added before the newest is let through, so its size counts: after a newest report of 99 MB
    // the second one already goes.
    bytes += size;
    if (at === 0) return false;
    return at >= maxReports || now - mtimeMs > maxAgeDays * DAY_MS || bytes > maxBytes;
  });
  return first < 0 ? [] : reports.slice(first);
}

export function pruneCrashDumps(
  folder: string,
  now = Date.now(),
): { kept: number; removed: number; error?: string } {
  try {
    const reports = listDumps(folder);
    const old = reportsToPrune(reports, now);
    for (const { id, path } of old) {
      // With force, a part that does not exist is no error.
      for (const part of [path, path.replace(/dmp$/, 'meta'), join(folder, 'attachments', id)])
        rmSync(part, { recursive: true, force: true });
    }
    return { kept: reports.length - old.length, removed: old.length };
  } catch (failure) {
    return { kept: 0, removed: 0, error: failureMessage(failure) };
  }
}

export function describeCrashDumps(folder: string): string {
  const reports = listDumps(folder);
  const [newest] = reports;
  return newest
    ? `crash dumps: ${reports.length} in ${folder}, newest ${new Date(newest.mtimeMs).toISOString()}`
    : `crash dumps: none in ${folder}`;
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    // A folder that cannot be read, or is not there yet, counts as empty.
    return [];
  }
}
