/*
 * Speaks to the position reader as one or more sources at chosen seconds and checks which source
 * it keeps, what goes into a fix and when there is none. A source's first position only leaves it
 * pending, and a later one that shows progress makes the fix, so many tests open with a position
 * at second 0. The helper owns the clock that the reader sees, which lets a test repeat a second
 * or go back in time. The wording of fix methods is tested directly in the last table.
 */
import { describe, expect, it } from 'vitest';
import type { CycleOutcome } from '../position-fix/fix-sample.ts';
import { formatKnots } from '../position-fix/position-formats.ts';
import { signalKMethodRefusal } from './method-refusal.ts';
import { SIGNALK_PATHS, SignalKPositionReader } from './position-reader.ts';

/**
 * The altitude is there to be passed over: the full sample compared further down has none.
 */
const HERE = { latitude: 54, longitude: 10, altitude: 3 };

type Said = Partial<Record<keyof typeof SIGNALK_PATHS, unknown>>;

/** A reader to which sources speak at a second, each time with that second as the timestamp. */
function server() {
  let now = 0;
  const reader = new SignalKPositionReader(() => now);
  const say = (
    second: number,
    said: Said,
    {
      source = 'gps',
      timestamp = String(second) as string | null,
      context = null as string | null,
    } = {},
  ): CycleOutcome[] => {
    const values = Object.entries(said).map(([name, value]) => ({
      path: SIGNALK_PATHS[name as keyof typeof SIGNALK_PATHS],
      value,
    }));
    const updates = [{ source, timestamp, values }];
    // Set before the delta is handed over, because the reader asks this clock for the time of
    // arrival.
    now = second * 1000;
    return reader.accept({ kind: 'delta', context, updates });
  };
  return { reader, say };
}

const kinds = (outcomes: CycleOutcome[]) => outcomes.map(({ kind }) => kind).join();

describe('a source', () => {
  // Progress means a changed timestamp: the second `b` stays pending and `c` makes a fix again.
  // Without timestamps, a repeated position is enough.
  it.each([
    { timestamps: ['a', 'b', 'b', 'c'], outcomes: ['pending', 'fix', 'pending', 'fix'] },
    { timestamps: [null, null], outcomes: ['pending', 'fix'] },
    { timestamps: ['a', 'a', 'a'], outcomes: ['pending', 'pending', 'pending'] },
  ])('with timestamps $timestamps gives $outcomes', ({ timestamps, outcomes }) => {
    const { say } = server();
    const heard = timestamps.map((timestamp, second) =>
      kinds(say(second, { position: HERE }, { timestamp })),
    );
    expect(heard).toEqual(outcomes);
  });

  it('that is the first to go on is kept for as long as it has a fix', () => {
    const { reader, say } = server();
    say(0, { position: HERE }, { source: 'old', timestamp: 'x' });
    say(0, { position: HERE });
    // `old` repeats the timestamp `x`, so it never goes on, and its speed of 9 must not show up in
    // the fix of `gps`.
    say(1, { position: HERE, sog: 9 }, { source: 'old', timestamp: 'x' });
    expect(say(1, { position: HERE, sog: 2 })).toMatchObject([{ sample: { speedMps: 2 } }]);
    // `old` has now moved on, but `gps` is still held after 4 seconds of silence.
    expect(kinds(say(5, { position: HERE }, { source: 'old' }))).toBe('pending');
    expect([reader.pinnedSource, reader.otherSources]).toEqual(['gps', ['old']]);
    // A null position says that the fix is lost, which frees the place for `old`.
    say(5.5, { position: null });
    expect(kinds(say(6, { position: HERE }, { source: 'old' }))).toBe('fix');
    expect([reader.pinnedSource, reader.otherSources]).toEqual(['old', ['gps']]);
  });

  it('is one of 16 at most', () => {
    const { reader, say } = server();
    for (let source = 0; source < 16; source += 1)
      say(0, { position: HERE, hdop: 1 }, { source: `s${source}` });
    // The seventeenth source gets no place, even with three positions that go on; `s15`, the
    // sixteenth, still has its own.
    for (const second of [1, 2, 3]) say(second, { position: HERE }, { source: 'late' });
    expect(reader.pinnedSource).toBeNull();
    expect(kinds(say(4, { position: HERE }, { source: 's15' }))).toBe('fix');
  });
});

it('makes a fix of a position and what was said beside it up to 3 seconds before', () => {
  const { say } = server();
  // What the server remembers of its last voyage.
  say(0, { position: HERE, sog: 12, cog: 3, hdop: 25, satellites: 3, method: 'no GPS' });
  const alone = { speedMps: null, courseDegreesTrue: null, unstated: { basis: 'NO HDOP' } };
  // What the first delta said beside the position is only 0.9 seconds old, yet none of it counts,
  // not even the method `no GPS`.
  expect(say(0.9, { position: HERE })).toMatchObject([{ sample: alone }]);
  // A negative speed becomes null, while a negative course wraps round: -0.5 rad is -28.648°,
  // hence 331.352°.
  say(1, { sog: -1, cog: -0.5, hdop: 1.2, satellites: 0 });
  const basis = 'HDOP 1.2 · 0 SV AS SENT · NOT USED';
  // Exactly 3 seconds after second 1, so the values still count; one millisecond later they no
  // longer do.
  expect(say(4, { position: HERE })).toEqual([
    {
      kind: 'fix',
      sample: {
        latitude: 54,
        longitude: 10,
        accuracyM: null,
        unstated: { tier: 'ordinary', basis },
        speedMps: null,
        courseDegreesTrue: expect.closeTo(331.352, 3),
        at: 4000,
      },
    },
  ]);
  const late = { courseDegreesTrue: null, unstated: { tier: 'degraded', basis: 'NO HDOP' } };
  expect(say(4.001, { position: HERE })).toMatchObject([{ sample: late }]);
  // When the clock is set back, as much counts as before, and no more.
  say(5, { cog: 1 });
  // One radian in degrees.
  const course = expect.closeTo(57.296, 3);
  // The course survives the jump back of an hour, but 4 seconds later on the new clock it is too
  // old.
  expect(say(-3600, { position: HERE })).toMatchObject([{ sample: { courseDegreesTrue: course } }]);
  expect(say(-3596, { position: HERE })).toMatchObject([{ sample: late }]);
  // The course is said at 60 and the clock then drops to 10. At 61 it must not pass for one second
  // old, and the HDOP from second 10 is too old as well.
  say(60, { cog: 1 });
  say(10, { hdop: 1 });
  expect(say(61, { position: HERE })).toMatchObject([{ sample: late }]);
});

describe('speed and course', () => {
  const motion = { sog: 3, cog: 0 };
  const told = [{ sample: { speedMps: 3, courseDegreesTrue: 0 } }];
  const none = [{ sample: { speedMps: null, courseDegreesTrue: null } }];

  // Another source may supply speed and course if it gives no position, like a log, or lies where
  // the fix is. A hundredth of a degree of latitude, about 1.1 km, is too far off, and a null
  // position rules it out too.
  it.each([
    { of: 'a log', beside: motion, sample: told },
    { of: 'a receiver aboard', beside: { position: HERE, ...motion }, sample: told },
    {
      of: 'one that lies elsewhere',
      beside: { position: { ...HERE, latitude: 54.01 }, ...motion },
    },
    { of: 'one that has lost its fix', beside: { position: null, ...motion } },
  ])('of $of', ({ beside, sample = none }) => {
    const { say } = server();
    say(0, { position: HERE });
    say(0, beside, { source: 'other' });
    // A server begins with what it remembers, however old.
    expect(say(1, { position: HERE })).toMatchObject(none);
    // Said a second time, the values are news and no longer something remembered, so they count
    // from here on.
    say(1, beside, { source: 'other' });
    expect(say(2, { position: HERE })).toMatchObject(sample);
  });
});

it('leaves a source with poor satellites for one with a good fix', () => {
  const { reader, say } = server();
  for (let second = 0; second < 9; second += 1) {
    // The poor source speaks first in each round, so order alone would favour it.
    say(second, { position: HERE, hdop: 25, satellites: 4 });
    say(second, { position: HERE, hdop: 1, satellites: 9 }, { source: 'good' });
  }
  expect(reader.pinnedSource).toBe('good');
  expect(say(9, { position: HERE, hdop: 1, satellites: 9 }, { source: 'good' })).toMatchObject([
    { sample: { unstated: { tier: 'ordinary' } } },
  ]);
});

// The numbers are near the ends of what a double holds, where converting units can overflow or
// shrink to nothing; the others have the wrong type.
it.each([1e308, -1e308, 5e-324, {}, [], 'north', true])('reads on when a value is %j', (value) => {
  const { say } = server();
  say(0, { position: HERE });
  const beside = { cog: value, sog: value, hdop: value, satellites: value, method: value };
  const [outcome] = say(1, { position: HERE, ...beside });
  // Fails the test if the odd values cost the fix, and narrows the type for the lines below.
  if (outcome?.kind !== 'fix') throw new Error('no fix');
  const { courseDegreesTrue, speedMps } = outcome.sample;
  expect(Number.isNaN(courseDegreesTrue)).toBe(false);
  // The speed is either left out, shown as a dash, or so small that it rounds to 0.0.
  expect(formatKnots(speedMps)).toMatch(/^(—|0\.0)$/);
});

it('tells that there is no fix, and passes over what is none', () => {
  const { reader, say } = server();
  say(0, { position: HERE });
  // A latitude of 91 is out of range, so this position neither makes the fix nor pins the source.
  expect(kinds(say(1, { position: { latitude: 91, longitude: 0 } }))).toBe('pending');
  expect(reader.pinnedSource).toBeNull();
  // Null is a clear statement that there is no fix, unlike the malformed positions, which leave
  // the source pending.
  expect(say(2, { position: null })).toEqual([{ kind: 'noFix' }]);
  expect(say(3, { position: HERE, method: 'Simulator mode' })).toEqual([
    { kind: 'noFix', said: 'simulated' },
  ]);
  // The method was said at second 3, so at 6.001 it has just passed the 3 seconds for which it
  // counts.
  expect(kinds(say(6.001, { position: HERE }))).toBe('fix');
  expect(kinds(say(7, { position: '54 N' }))).toBe('pending');
  // The latitude of 91 and the text `54 N`; the null position is not counted.
  expect(reader.malformedPositions).toBe(2);
});

it('reads one vessel: its own, by the name that the server gave', () => {
  const { reader, say } = server();
  const context = 'vessels.urn:boat';
  say(0, { position: HERE }, { context: 'vessels.self' });
  // Until the hello has named the boat, only `vessels.self` is known to be it, so its full name is
  // ignored and counted.
  expect(say(1, { position: HERE }, { context })).toEqual([]);
  expect(reader.ignoredContexts).toBe(1);
  reader.accept({ kind: 'hello', self: context, name: null, version: null });
  expect(kinds(say(2, { position: HERE }, { context }))).toBe('fix');
});

// A single system with an unknown or good method is enough to let the fix pass; when all refuse,
// the worst word wins, here `simulated` over `manual`. Members that are not text, like the count,
// are left out.
it.each([
  ['no GPS', { said: null }],
  ['Estimated (DR) mode', { said: 'estimated' }],
  ['GNSS Fix', null],
  [{ GPS: 'Manual', GLONASS: 'Simulator' }, { said: 'simulated' }],
  [{ GPS: 'Manual', GLONASS: 'Autonomous' }, null],
  [{ GPS: 'No Valid Fix', count: 3 }, { said: null }],
  [{ count: 3 }, null],
  [['Manual'], null],
  [null, null],
])('the method %j refuses a fix as %j', (method, refusal) => {
  expect(signalKMethodRefusal(method)).toEqual(refusal);
});
