import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { NMEA_FIX_QUALITY_TUNING } from '../../instruments/nmea/nmea-tuning.ts';
import { FIX_QUALITY_TUNING } from '../../instruments/position-fix/fix-quality.ts';
import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import type { PositionListener } from '../../instruments/position-fix/position-state.ts';
import { SILENT_AFTER_MS } from '../../instruments/silent-after.ts';
import { createValueStore } from '../../lib/value-store.ts';
import { PositionReader } from './position-reader.ts';
import { courseUpBearing, currentFix, usableFix } from './position-reading.ts';
import { type SourceWatch, steadySource } from './sources/source-in-force.ts';
import { browserVoice } from './words/browser-voice.ts';

const START = Date.UTC(2027, 5, 1, 12);
const FAR_AWAY = { latitude: 42.6 };

let say: PositionListener;

beforeEach(() => void vi.useFakeTimers({ now: START }));
afterEach(() => void vi.useRealTimers());

function openReader(
  tuning = NMEA_FIX_QUALITY_TUNING,
  tickMs = 1000,
  inForce: SourceWatch = steadySource(browserVoice),
) {
  const source = { start: vi.fn((listener: PositionListener) => (say = listener)), stop: vi.fn() };
  const reader = new PositionReader({ source, tuning, tickMs, inForce });
  reader.start();
  return reader;
}

function hear(fix: Partial<FixSample> = {}): FixSample {
  const sample: FixSample = {
    latitude: 42.35,
    longitude: -71,
    accuracyM: 5,
    speedMps: 3,
    courseDegreesTrue: 90,
    at: Date.now(),
    ...fix,
  };
  say({ kind: 'fixed', sample });
  return sample;
}

function hearForSeconds(seconds: number): void {
  for (let second = 0; second < seconds; second += 1) {
    hear();
    vi.advanceTimersByTime(1000);
  }
}

describe('a position that can not be', () => {
  it('is held back until fixes make sense again, and told of for half a minute', () => {
    const reader = openReader();
    hearForSeconds(2);
    const good = hear();
    vi.advanceTimersByTime(1000);
    hear(FAR_AWAY);
    vi.advanceTimersByTime(2000);
    expect(reader.get()).toMatchObject({
      state: { kind: 'fixed', sample: good },
      gate: { kind: 'held', heldMs: 3000, ignored: { reason: 'jump' } },
    });
    expect(usableFix(reader.get())).toBeNull();
    expect(courseUpBearing(reader.get())).toBe(90);
    // Whatever else the source says, the boat is not let out of hold.
    say({ kind: 'waiting' });
    expect(reader.get()).toMatchObject({ state: { kind: 'waiting' }, gate: { kind: 'held' } });

    hear();
    expect(reader.get().gate).toMatchObject({ kind: 'ignored' });
    expect(currentFix(reader.get())).not.toBeNull();
    vi.advanceTimersByTime(30_000);
    expect(reader.get().gate).not.toBeNull();
    vi.advanceTimersByTime(1000);
    expect(reader.get().gate).toBeNull();
  });

  it('is taken when it lasts, and the user is told how long the boat was lost', () => {
    const reader = openReader();
    hear();
    vi.advanceTimersByTime(46_000);
    hear({ ...FAR_AWAY, latitude: 47, accuracyM: 20 });
    expect(reader.get().gate).toEqual({ kind: 'reacquired', afterMs: 46_000 });
    vi.setSystemTime(START - 3_600_000);
    vi.advanceTimersByTime(1000);
    expect(reader.get().gate).toBeNull();
  });

  it('is not found again by a fix that is too uncertain to be shown', () => {
    const reader = openReader();
    hear();
    vi.advanceTimersByTime(46_000);
    hear({ accuracyM: 5000 });
    expect(reader.get()).toMatchObject({ gate: null, quality: { tier: 'unusable' } });
  });

  it('has not stopped arriving, however long it is not believed', () => {
    const reader = openReader();
    hearForSeconds(60);
    for (let second = 0; second < 30; second += 1) {
      hear({ latitude: 42.35 + second });
      vi.advanceTimersByTime(1000);
    }
    expect(reader.get()).toMatchObject({ stale: false, gate: { kind: 'held' } });
    vi.advanceTimersByTime(SILENT_AFTER_MS);
    expect(reader.get().stale).toBe(true);
  });

  it('is that of the instrument that gave the fixes before, and of no other', () => {
    const inForce = createValueStore(steadySource(browserVoice).get());
    const reader = openReader(NMEA_FIX_QUALITY_TUNING, 1000, inForce);
    hear({ accuracyM: 40 });
    vi.advanceTimersByTime(2000);
    hear(FAR_AWAY);
    expect(reader.get().gate).toMatchObject({ kind: 'held' });
    inForce.set({ ...inForce.get(), id: 'tcp:plotter' });
    expect(reader.get().quality).toMatchObject({ tier: 'degraded' });
    // 20 m would not clear the first one of doubt.
    const fix = hear({ ...FAR_AWAY, accuracyM: 20 });
    expect(reader.get()).toMatchObject({ gate: null, quality: { tier: 'ordinary' } });
    expect(currentFix(reader.get())).toBe(fix);
  });

  it('is not shown though it is the first', () => {
    const reader = openReader();
    say({ kind: 'acquiring' });
    hear({ accuracyM: 0 });
    expect(reader.get()).toMatchObject({
      state: { kind: 'acquiring' },
      sample: null,
      quality: null,
      gate: { kind: 'held', heldMs: 0 },
    });
  });
});

it('goes stale when an instrument falls silent, and keeps the last fix when it is stopped', () => {
  const reader = openReader();
  hearForSeconds(60);
  const last = hear();
  vi.advanceTimersByTime(SILENT_AFTER_MS - 1000);
  expect(reader.get().stale).toBe(false);
  vi.advanceTimersByTime(1000);
  expect(reader.get().stale).toBe(true);
  expect(currentFix(reader.get())).toBeNull();
  expect(usableFix(reader.get())).toBe(last);

  reader.stop();
  expect(reader.get()).toMatchObject({
    state: { kind: 'idle' },
    stale: false,
    running: false,
    gate: null,
    sample: last,
    quality: { tier: 'ordinary' },
  });
});

it("a device's location may rest for a night while nobody looks", () => {
  const reader = openReader(FIX_QUALITY_TUNING, 5000);
  hearForSeconds(60);
  reader.noteHidden(true);
  vi.advanceTimersByTime(8 * 3_600_000);
  reader.noteHidden(false);
  expect(reader.get().stale).toBe(false);
  vi.advanceTimersByTime(95_000);
  expect(reader.get().stale).toBe(true);
});

it('tells nobody of a second in which nothing changed', () => {
  const reader = openReader();
  hear();
  const heard = vi.fn();
  reader.subscribe(heard);
  vi.advanceTimersByTime(3000);
  expect(heard).not.toHaveBeenCalled();
});
