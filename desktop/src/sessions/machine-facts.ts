/*
 * Gathers what tells one boot of the machine from another, its boot id, uptime and clock state,
 * and turns it into sentences for the log. Reading goes through the Machine passed in, and a boot
 * id or command that can't be read becomes null or 'unknown' instead of an error. Describing works
 * on plain values alone. describeMachine writes the boot id in the very wording that
 * lastLoggedBootId searches for, so the two must change together.
 */
import { execFile } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { uptime } from 'node:os';
import { localStamp } from '../log/log-text.ts';

const BOOT_ID_PATH = '/proc/sys/kernel/random/boot_id';
const TIMESYNC_SYNCHRONISED_PATH = '/run/systemd/timesync/synchronized';
/**
 * execFile kills a command that runs longer and reports a failure, so a hanging program holds up
 * the caller only about this long.
 */
const COMMAND_MS = 2500;
/** How far a line may lie ahead before the clock counts as behind. */
export const CLOCK_STEP_MS = 2000;

/** How the facts are read. */
export interface Machine {
  platform: string;
  uptimeMs(): number;
  readText(path: string): string;
  exists(path: string): boolean;
  /** What the command printed; fails when it can't be started, fails itself or takes too long. */
  run(program: string, args: readonly string[]): Promise<string>;
}

export const thisMachine: Machine = {
  platform: process.platform,
  uptimeMs: () => uptime() * 1000,
  readText: (path) => readFileSync(path, 'utf8'),
  exists: existsSync,
  run: (program, args) =>
    new Promise((resolve, reject) =>
      execFile(program, args, { timeout: COMMAND_MS, windowsHide: true }, (failure, output) =>
        failure ? reject(failure) : resolve(output),
      ),
    ),
};

/** Whether the clock follows a time server, and who says so. */
export interface ClockSync {
  synced: 'yes' | 'no' | 'unknown';
  via: 'timesyncd' | 'timedatectl' | null;
}

export interface MachineFacts {
  bootId: string | null;
  uptimeMs: number;
  /** When the facts were taken. */
  at: number;
  /** Null on systems that keep their clock by themselves. */
  sync: ClockSync | null;
}

/**
 * Brings two spellings to one: the kernel writes the id with dashes, the log holds 32 plain
 * digits. Ids are compared as strings, so both sides need this form.
 */
export function parseBootId(text: string): string | null {
  const id = text.trim().toLowerCase().replaceAll('-', '');
  return /^[\da-f]{32}$/.test(id) ? id : null;
}

export function readBootId(machine: Machine): string | null {
  if (machine.platform !== 'linux') return null;
  try {
    return parseBootId(machine.readText(BOOT_ID_PATH));
  } catch {
    return null;
  }
}

export const clockIsSynchronised = (machine: Machine): boolean =>
  machine.exists(TIMESYNC_SYNCHRONISED_PATH);

export async function readClockSync(machine: Machine): Promise<ClockSync | null> {
  if (machine.platform !== 'linux') return null;
  // The file settles it without starting a program. Its absence proves nothing, since another time
  // service may set the clock, so timedatectl is asked next.
  if (clockIsSynchronised(machine)) return { synced: 'yes', via: 'timesyncd' };
  try {
    const output = await machine.run('timedatectl', [
      ...['show', '-p', 'NTPSynchronized', '--value'],
    ]);
    return { synced: parseNtpSynchronized(output), via: 'timedatectl' };
  } catch {
    return { synced: 'unknown', via: null };
  }
}

export function parseNtpSynchronized(output: string): ClockSync['synced'] {
  const word = output.trim().toLowerCase();
  return word === 'yes' || word === 'no' ? word : 'unknown';
}

export function formatDuration(ms: number): string {
  // Rounded before it is split up, so 59,500 ms become 60 s and read "1 m 0 s", not "60 s". The
  // sign is lost: the caller has to tell the direction.
  const seconds = Math.round(Math.abs(ms) / 1000);
  if (seconds < 60) return `${seconds} s`;
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return `${minutes} m ${seconds % 60} s`;
  const hours = Math.floor(minutes / 60);
  return hours < 48
    ? `${hours} h ${minutes % 60} m`
    : `${Math.floor(hours / 24)} d ${hours % 24} h`;
}

export function describeMachine({ bootId, uptimeMs, at, sync }: MachineFacts): string {
  const boot = bootId === null ? '' : `boot ${bootId}, `;
  const booted = localStamp(new Date(at - uptimeMs));
  const up = `machine: ${boot}up ${formatDuration(uptimeMs)} (booted ${booted} by this clock)`;
  if (!sync) return up;
  const synced = sync.synced === 'no' ? 'NO' : sync.synced;
  const via = sync.via === null ? '' : ` (${sync.via})`;
  // An unknown state warns just as a certain no does.
  const early = sync.synced === 'yes' ? '' : " — until it is, this log's times may read early";
  return `${up}, clock synchronised: ${synced}${via}${early}`;
}

/** The boot id that the log's last launch line tells. */
export function lastLoggedBootId(text: string): string | null {
  // Launch lines without an id are passed over, so the id may come from an older launch. The
  // lookahead refuses an id that runs on past 32 digits.
  const found = [...text.matchAll(/ \[launch\] machine: boot ([\da-f]{32})(?!\w)/g)];
  return found.at(-1)?.[1] ?? null;
}

export function describeBootChange(previous: string | null, now: string | null): string | null {
  if (previous === null || now === null) return null;
  return previous === now
    ? 'the previous launch was in THIS boot: the machine did not restart, only DUDAriva did'
    : `the previous launch was in an EARLIER boot (${previous}): the whole machine restarted since`;
}

export function stampOf(line: string): number | null {
  const [, stamp] = /^(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}[+-]\d\d:\d\d) /.exec(line) ?? [];
  // A line that doesn't match and an impossible date, such as month 13, both end as NaN and so as
  // null.
  const at = Date.parse(stamp ?? '');
  return Number.isNaN(at) ? null : at;
}

/** What the last line of the previous session tells about the machine and its clock. */
export function relateToBoot(line: string | null, facts: MachineFacts): string | null {
  const last = line === null ? null : stampOf(line);
  if (last === null) return null;
  const head = `the previous session's last line is stamped ${localStamp(new Date(last))}`;
  const booted = facts.at - facts.uptimeMs;
  // Has to come first: a stamp ahead of now also lies after the boot and would otherwise read as a
  // sign that the machine stayed up. Up to 2000 ms ahead is let pass.
  if (last > facts.at + CLOCK_STEP_MS) {
    const why = facts.sync
      ? ' (a Pi has no real-time clock: after a power loss it restarts from its last save and is early until NTP sets it)'
      : '';
    return `${head}, ${formatDuration(last - facts.at)} AFTER this launch by this clock: this clock is behind by at least that${why}`;
  }
  if (last <= booted)
    return `${head}, ${formatDuration(booted - last)} before this boot began (${localStamp(new Date(booted))} by this clock): the machine restarted after it`;
  const into = `${formatDuration(last - booted)} after this boot began`;
  // An early clock puts the start of the boot too early as well, so a line written before a power
  // cut can seem to fall after it. That is why 'no' and 'unknown' draw no conclusion here.
  return !facts.sync || facts.sync.synced === 'yes'
    ? `${head}, ${into}: the machine did not restart after it, only DUDAriva did`
    : `${head}, ${into} by a clock that is not known to be synchronised — after a power loss it reads early, so this does not show the machine stayed up`;
}
