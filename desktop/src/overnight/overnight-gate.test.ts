/*
 * Pins down the rules for overnight downloads. A reducer takes a job, an event and a time and
 * gives the next job; a gate takes the conditions and a time and names what holds a job back.
 * Times are passed in, so no test depends on the clock. The tables cover the phase changes, what a
 * restart does to a job, which job goes next, and hours that cross midnight.
 */
import { describe, expect, it } from 'vitest';
import type { OvernightPhase } from '../../../src/desktop-bridge/overnight-jobs.ts';
import {
  type Conditions,
  holdFor,
  isJob,
  isValidWindow,
  type JobEvent,
  newJob,
  nextRunnable,
  type OvernightJob,
  reduceJob,
  reviveJob,
} from './overnight-gate.ts';

/**
 * A job made at time 1 and put into the given phase. The note 'earlier' shows whether a step
 * keeps, replaces or clears it; `change` is spread last and wins.
 */
const jobIn = (phase: OvernightPhase, change: Partial<OvernightJob> = {}): OvernightJob => ({
  ...newJob({ userId: 'u', bundle: 'bay', format: 'pmtiles' }, 1),
  phase,
  note: 'earlier',
  ...change,
});
/**
 * `resumeFrom` is 4 of 9 bytes, so a granted job has to start at 4 bytes on disk, not at 0.
 */
const grant = { buildId: 'b', path: 'p', bytes: 9, sha256: null, resumeFrom: 4 };
const interrupted = (why: 'power' | 'expired' | 'user'): JobEvent => ({
  type: 'interrupted',
  why,
  bytesOnDisk: 5,
});

describe('a job', () => {
  // A row holds a phase, an event and the fields expected afterwards. An event that doesn't belong
  // to the phase changes nothing: 'settled' counts while checking but not while downloading. A
  // paused job is moved by neither conditions nor a grant.
  it.each<[OvernightPhase, JobEvent, Partial<OvernightJob> | 'unchanged']>([
    ['queued', { type: 'conditions', hold: 'window' }, { phase: 'waiting-window' }],
    ['waiting-power', { type: 'conditions', hold: 'power' }, 'unchanged'],
    ['waiting-app', { type: 'conditions', hold: null }, { phase: 'queued', note: 'earlier' }],
    ['paused', { type: 'conditions', hold: 'power' }, 'unchanged'],
    ['queued', { type: 'no-app' }, { phase: 'waiting-app' }],
    ['queued', { type: 'deferred', note: 'later' }, { phase: 'queued', note: 'later' }],
    [
      'queued',
      { type: 'granted', grant },
      { phase: 'downloading', expectedBytes: 9, bytesOnDisk: 4, note: null },
    ],
    ['paused', { type: 'granted', grant }, 'unchanged'],
    ['downloading', { type: 'progress', bytesOnDisk: 7 }, { bytesOnDisk: 7 }],
    [
      'downloading',
      interrupted('power'),
      { phase: 'queued', bytesOnDisk: 5, note: 'Paused when the power was disconnected.' },
    ],
    ['downloading', interrupted('expired'), { phase: 'queued', note: 'earlier' }],
    ['downloading', interrupted('user'), { phase: 'paused', note: null }],
    ['queued', interrupted('user'), 'unchanged'],
    ['downloading', { type: 'transferred', bytesOnDisk: 9 }, { phase: 'checking', note: null }],
    ['checking', { type: 'settled', ok: true, note: null }, { phase: 'verified', note: null }],
    [
      'checking',
      { type: 'settled', ok: false, note: null },
      { phase: 'failed', note: 'The download did not verify.' },
    ],
    ['downloading', { type: 'settled', ok: true, note: null }, 'unchanged'],
    ['checking', { type: 'failed', note: 'no' }, { phase: 'failed', note: 'no' }],
    ['verified', { type: 'failed', note: 'no' }, 'unchanged'],
    ['failed', { type: 'resume' }, { phase: 'queued', note: null }],
    ['checking', { type: 'resume' }, 'unchanged'],
  ])('that is %s, after %o', (phase, event, expected) => {
    const job = jobIn(phase);
    // Time 2 differs from the time 1 of the new job, so `updatedAt` shows that a change was
    // stamped.
    const next = reduceJob(job, event, 2);
    // toBe compares identity: an event without effect has to return the very same job, not an
    // equal copy with a new time.
    if (expected === 'unchanged') expect(next).toBe(job);
    else expect(next).toMatchObject({ ...expected, updatedAt: 2 });
  });

  it('goes on after a start, but does not trust the end of its part', () => {
    const started = { path: 'p', bytesOnDisk: 5 };
    // Both jobs with a part on disk are marked unclean. Only the downloading one changes its
    // phase; the paused one stays paused and doesn't resume by itself.
    expect(reviveJob(jobIn('downloading', started), 2)).toMatchObject({
      phase: 'queued',
      note: 'Paused when the app closed.',
      unclean: true,
    });
    expect(reviveJob(jobIn('paused', started), 2)).toMatchObject({
      phase: 'paused',
      unclean: true,
    });
    // A job without a part on disk must lack the property altogether, not carry it as false.
    expect(reviveJob(jobIn('queued'), 2)).not.toHaveProperty('unclean');
    // The check looks at values as well as shape: 'zip' is refused as a format, and null gives
    // false instead of an exception.
    expect([jobIn('queued'), { ...jobIn('queued'), format: 'zip' }, null].map(isJob)).toEqual([
      ...[true, false, false],
    ]);
  });

  it('waits while another one is at work', () => {
    const [first, second] = [jobIn('paused'), jobIn('waiting-app')];
    // The paused job is passed over although it comes first, while one that waits for the app can
    // be picked. Next to a job that is downloading, the same one has to wait.
    expect(nextRunnable([first, second])).toBe(second);
    expect(nextRunnable([jobIn('downloading'), second])).toBeNull();
  });
});

/**
 * Local time, with 59 seconds to show that whole minutes count: 21:59:59 is still before a window
 * that opens at 22:00, and 05:59:59 still inside one that ends at 06:00.
 */
const at = (hours: number, minutes: number) => new Date(2027, 0, 1, hours, minutes, 59).getTime();
/**
 * Minutes since midnight: 1320 is 22 × 60, so 22:00, and 360 is 06:00. The start is the larger
 * number, so the window runs over midnight.
 */
const NIGHT = { startMinute: 1320, endMinute: 360 };
/**
 * Null for `metered` and `constrained` means unknown, which doesn't hold a job back. A null window
 * allows any hour.
 */
const free: Conditions = {
  onBattery: false,
  network: { online: true, metered: null, constrained: null, basis: 'unknown' },
  window: null,
};

// The window includes its start and excludes its end: minute 1320 runs, minute 360 is held. When
// battery and network both stand in the way, 'power' is the one named.
it.each([
  ['mains and an unknown network', free, at(12, 0), null],
  [
    'battery, and no network either',
    { ...free, onBattery: true, network: { ...free.network, online: false } },
    at(12, 0),
    'power',
  ],
  [
    'a metered network',
    { ...free, network: { ...free.network, metered: true } },
    at(12, 0),
    'network',
  ],
  [
    'a data limit',
    { ...free, network: { ...free.network, constrained: true } },
    at(12, 0),
    'network',
  ],
  ['21:59 by night', { ...free, window: NIGHT }, at(21, 59), 'window'],
  ['22:00 by night', { ...free, window: NIGHT }, at(22, 0), null],
  ['05:59 by night', { ...free, window: NIGHT }, at(5, 59), null],
  ['06:00 by night', { ...free, window: NIGHT }, at(6, 0), 'window'],
  ['noon by day', { ...free, window: { startMinute: 360, endMinute: 1320 } }, at(12, 0), null],
] as const)('with %s', (_, conditions, now, hold) => {
  expect(holdFor(conditions, now)).toBe(hold);
});

// In turn: a window of no length, a minute past the last one of the day (1439), a negative minute
// and a fraction.
it.each([
  [1320, 1320],
  [1440, 0],
  [-1, 5],
  [90.5, 5],
])('no hours are %f to %f', (startMinute, endMinute) => {
  expect(isValidWindow({ startMinute, endMinute })).toBe(false);
});
