/*
 * Checks the log sentences that relate one launch to the one before it: whether the previous
 * session still runs, which boot it belonged to, whether the clock can be believed and what the
 * power supply reports. The describing functions get plain values built around one fixed instant.
 * Those that ask the system get a fake Machine whose command answers or fails as the case needs.
 * The clock watch is one instance driven tick by tick, so each of its expectations depends on the
 * ticks before it.
 */
import { describe, expect, it } from 'vitest';
import { localStamp } from '../log/log-text.ts';
import { ClockWatch } from './clock-watch.ts';
import { describePrevious, readMark, writeMark } from './last-session.ts';
import {
  type ClockSync,
  describeBootChange,
  describeMachine,
  formatDuration,
  lastLoggedBootId,
  type Machine,
  parseBootId,
  readClockSync,
  relateToBoot,
} from './machine-facts.ts';
import { describeThrottled, readThrottled } from './power-supply.ts';

const BOOT = '0123456789abcdef0123456789abcdef';
const OTHER = 'f'.repeat(32);
const AT = Date.parse('2026-05-01T12:00:00Z');

describe('the session before this one', () => {
  const mark = { pid: 4242, version: '0.11.2', startedAt: 'then', bootId: BOOT };
  const who = 'the previous session (pid 4242, 0.11.2, started then)';
  const died = `${who} ended WITHOUT A QUIT — no will-quit ran; `;

  it.each([
    [
      'runs still',
      { pid: 1, bootId: BOOT, alive: true },
      `${who} has not quit and is still running`,
    ],
    ['was killed', { pid: 1, bootId: BOOT, alive: false }, `${died}its last line: bye`],
    // After a power cut its number belongs to somebody else.
    ['ended with the machine', { pid: 1, bootId: OTHER, alive: true }, `${died}its last line: bye`],
    ['had this number', { pid: 4242, bootId: null, alive: true }, `${died}its last line: bye`],
  ])('%s', (_, { pid, bootId, alive }, sentence) => {
    // In the last two cases isAlive says true and yet the session counts as ended: in one the boot
    // id differs, in the other this process itself bears pid 4242.
    expect(describePrevious(mark, { pid, bootId, isAlive: () => alive }, 'bye')).toBe(sentence);
  });

  it('is known by its mark alone', () => {
    expect(readMark(writeMark(mark))).toEqual(mark);
    expect(readMark(writeMark({ ...mark, bootId: 'odd' }))).toEqual({ ...mark, bootId: null });
    // Text that does not hold a whole mark gives null instead of throwing; the last one is valid
    // JSON, but its pid is a string.
    for (const text of [null, '', '[]', '{"pid":"12","version":"1","startedAt":""}'])
      expect(readMark(text)).toBeNull();
    const now = { pid: 1, bootId: null, isAlive: () => true };
    expect(describePrevious(null, now, 'x')).toBeNull();
  });
});

describe('the machine', () => {
  const facts = (sync: ClockSync | null, uptimeMs = 3_600_000) => ({
    bootId: BOOT,
    at: AT,
    uptimeMs,
    sync,
  });
  const synced: ClockSync = { synced: 'yes', via: 'timesyncd' };
  const unknown: ClockSync = { synced: 'unknown', via: null };
  // The blank after the stamp matters: stampOf takes a stamp only at the start of the line and
  // with a blank behind it.
  const line = (ms: number) => `${localStamp(new Date(AT + ms))} 7 [quit] x`;

  it('tells its boot and whether its clock is right', () => {
    const up = `machine: boot ${BOOT}, up 1 h 0 m (booted ${localStamp(new Date(AT - 3_600_000))} by this clock)`;
    expect(describeMachine(facts(null))).toBe(up);
    expect(describeMachine(facts(synced))).toBe(`${up}, clock synchronised: yes (timesyncd)`);
    expect(describeMachine(facts({ synced: 'no', via: 'timedatectl' }))).toBe(
      `${up}, clock synchronised: NO (timedatectl) — until it is, this log's times may read early`,
    );
    // The later launch line names no boot, so the one before it counts.
    expect(lastLoggedBootId(`x [launch] ${up}\ny [launch] machine: up 1 s`)).toBe(BOOT);
    expect(parseBootId('01234567-89AB-cdef-0123-456789abcdef\n')).toBe(BOOT);
    expect(describeBootChange(BOOT, BOOT)).toContain('in THIS boot');
    expect(describeBootChange(OTHER, BOOT)).toContain(`EARLIER boot (${OTHER})`);
    expect(describeBootChange(null, BOOT)).toBeNull();
  });

  // The boot began at -3,600,000 ms. 1500 lies within CLOCK_STEP_MS and so is not taken as ahead:
  // 3,601,500 ms after the boot read 1 h 0 m. -60,000 is 3,540,000 ms after it, and -7,200,000 is
  // 3,600,000 ms before it.
  it.each([
    [5000, synced, /, 5 s AFTER this launch by this clock.*a Pi has no real-time clock/],
    [5000, null, /behind by at least that$/],
    [1500, synced, /, 1 h 0 m after this boot began: the machine did not restart/],
    [-60_000, unknown, /, 59 m 0 s after this boot began by a clock that is not known/],
    [-7_200_000, synced, /, 1 h 0 m before this boot began \(.*\): the machine restarted after it/],
  ])('relates a last line %s ms from now to its boot', (ms, sync, sentence) => {
    expect(relateToBoot(line(ms), facts(sync))).toMatch(sentence);
  });

  it('says nothing about a line without a time', () => {
    expect(relateToBoot('no stamp', facts(null))).toBeNull();
    expect(relateToBoot(null, facts(null))).toBeNull();
  });

  const machine = (run: Machine['run'], exists = false): Machine => ({
    platform: 'linux',
    uptimeMs: () => 0,
    readText: () => '',
    exists: () => exists,
    run,
  });
  // Fails as execFile does: the code is a string such as ENOENT when the program can't be started,
  // and a number when it exits with that status.
  const fails = (code: string | number) => async () => {
    throw Object.assign(new Error('no'), { code });
  };

  it('asks who keeps its clock, and its power supply', async () => {
    expect(await readClockSync(machine(fails(1), true))).toEqual(synced);
    expect(await readClockSync(machine(async () => 'no\n'))).toEqual({
      synced: 'no',
      via: 'timedatectl',
    });
    expect(await readClockSync(machine(fails('ENOENT')))).toEqual(unknown);
    expect(await readClockSync({ ...machine(fails(1)), platform: 'darwin' })).toBeNull();
    expect(await readThrottled(machine(fails('ENOENT')))).toBeNull();
    expect(await readThrottled(machine(fails(255)))).toBe(
      'power: vcgencmd get_throttled gave no answer (255)',
    );
    // 0x5 sets bits 0 and 2, and 0x50000 sets bits 16 and 18: the same two names on both sides.
    expect(describeThrottled('throttled=0x50005')).toBe(
      "power: get_throttled 0x50005 — now: under-voltage, throttled; since boot: under-voltage, throttled (under-voltage: the supply sagged below what the board needs — a power fault, not the app's)",
    );
    expect(describeThrottled('throttled=0x80000')).toBe(
      'power: get_throttled 0x80000 — now: none; since boot: soft temperature limit',
    );
    expect(describeThrottled('throttled=0x0')).toContain('no under-voltage');
    expect(describeThrottled('what?')).toBeNull();
  });
});

// The values sit at the borders between units: 172,799 s are still told in hours, one second more
// makes 2 days. A negative span reads like a positive one, and 90.5 s round up to 91.
it.each([
  [400, '0 s'],
  [59_500, '1 m 0 s'],
  [3_599_999, '1 h 0 m'],
  [172_799_000, '47 h 59 m'],
  [172_800_000, '2 d 0 h'],
  [-90_500, '1 m 31 s'],
])('%s ms are %s', (ms, words) => {
  expect(formatDuration(ms)).toBe(words);
});

it('tells the jumps of a clock until it is right', () => {
  const watch = new ClockWatch({ now: AT, uptimeMs: 1000 });
  let [now, uptimeMs] = [AT, 1000];
  // Both clocks advance 15 s, but only the wall clock takes the jump, so the watch can see it as
  // the difference between them.
  const tick = (jump: number, synced = false) => {
    now += 15_000 + jump;
    uptimeMs += 15_000;
    return watch.observe({ now, uptimeMs, synced });
  };
  expect(tick(1900)).toBeNull();
  expect(tick(3 * 3_600_000)).toMatch(/stepped forward by 3 h 0 m, .* read up to that much early$/);
  expect(tick(-5000)).toMatch(/stepped back by 5 s, .* late$/);
  // Two steps were told above, so three more make five; the sixth is silent.
  expect([1, 2, 3, 4].map(() => tick(5000) !== null)).toEqual([true, true, true, false]);
  // The steps that were not told still count: 1900 + 10,800,000 - 5000 + 4 × 5000 = 10,816,900 ms,
  // rounded to 10817 s.
  expect(tick(0, true)).toMatch(
    /^synchronised; was off by 10817 s \(it was 3 h 0 m behind: .* early\)$/,
  );
  expect(watch.done).toBe(true);
  expect(tick(99_000)).toBeNull();
});
