/*
 * Checks how the light of the sun becomes a theme: the limits of the bands, the wait before a new
 * one counts, how long a user's decision stands, and what is then announced. The functions get
 * every time and place as an argument, so the cases need no clock, page or stored preference. The
 * cases of changing light share one situation, in which night is just about to count, and each
 * replaces only what it is about.
 */
import { describe, expect, it } from 'vitest';
import { followSun, NO_BAND, pauseStillHolds, themeBandFor } from '../daylight/sun-band.ts';
import { snapSunPlace, sunPlaceFor } from '../daylight/sun-place.ts';
import { evaluateAutoTheme, type ThemeSituation } from './theme-automation.ts';

// On the equator at an equinox the sun is 6 degrees high at 17:43 and 6 degrees deep at 18:31.
const PLACE = { lat: 0, lon: 0, source: 'fix' } as const;
/**
 * In UTC, which at longitude 0 runs close to the time by the sun.
 */
const at = (time: string, day = 20) => Date.parse(`2024-03-${day}T${time}Z`);
const DAY = at('12:00');
/**
 * Halfway between the two times above, with the sun near the horizon.
 */
const DUSK = at('18:07');
const NIGHT = at('20:00');

// Each limit belongs to the outer band: exactly 6 is still day, and exactly -6 is already night.
it.each([
  [6, 'day'],
  [5.99, 'dusk'],
  [-5.99, 'dusk'],
  [-6, 'night'],
])('%d degrees is %s', (altitude, theme) => expect(themeBandFor(altitude)).toBe(theme));

describe('a new band', () => {
  const follow = (readings: readonly [altitude: number, seconds: number][]) =>
    readings.reduce((band, [altitude, s], index) => {
      // Each look is told when the one before it took place. The first stands as its own
      // predecessor, so no time seems to have passed.
      const [, before] = readings[index - 1] ?? [0, s];
      return followSun(band, altitude, s * 1000, before * 1000);
    }, NO_BAND).committed;

  // Dusk is first seen at 10 seconds, so at 99 it has lasted 89 and must wait, while at 100 it
  // counts. In the last case the day seen at 70 discards that wait; the new one starts at 80 and
  // has lasted only 30 seconds at 110.
  it.each<{ name: string; readings: [number, number][]; theme: string }>([
    { name: 'counts at once when there is none', readings: [[0, 0]], theme: 'dusk' },
    {
      name: 'waits',
      readings: [
        [9, 0],
        [0, 10],
        [0, 99],
      ],
      theme: 'day',
    },
    {
      name: 'counts after 90 seconds',
      readings: [
        [9, 0],
        [0, 10],
        [0, 70],
        [0, 100],
      ],
      theme: 'dusk',
    },
    {
      name: 'counts at once for a device that has slept',
      readings: [
        [0, 0],
        [-20, 9_000],
      ],
      theme: 'night',
    },
    {
      name: 'waits anew after a step back',
      readings: [
        [9, 0],
        [0, 10],
        [9, 70],
        [0, 80],
        [0, 110],
      ],
      theme: 'day',
    },
  ])('$name', ({ readings, theme }) => expect(follow(readings)).toBe(theme));
});

// The third case has the same band on both evenings, so comparing bands is not enough: the day
// between them must end the decision.
it.each([
  ['in the same light', { band: 'night', at: NIGHT } as const, 'night', at('23:00'), true],
  ['until the next band', { band: 'dusk', at: DUSK } as const, 'night', NIGHT, false],
  [
    'not across a whole day',
    { band: 'night', at: NIGHT } as const,
    'night',
    at('20:00', 21),
    false,
  ],
] as const)('a decision stands %s', (_, mark, committed, now, stands) => {
  expect(pauseStillHolds(mark, committed, now, PLACE)).toBe(stands);
});

// Two degrees west, everything comes about 8 minutes later, so night begins near 18:39 there. The
// mark of 18:34 then lies before that night and must still count as part of it.
it('a decision of nightfall stands as she sails west, where the night began later', () => {
  const nightfall = { band: 'night', at: at('18:34') } as const;
  expect(pauseStillHolds(nightfall, 'night', at('23:00'), { lat: 0, lon: -2 })).toBe(true);
});

// The band never changes here, so only the limit of time can end the decision: seven days exactly
// still hold, six minutes more don't.
it('lets no decision stand for more than a week, where the sun never sets', () => {
  const mark = { band: 'day', at: Date.parse('2024-06-10T12:00Z') } as const;
  const pole = { lat: 89, lon: 0 };
  expect(pauseStillHolds(mark, 'day', Date.parse('2024-06-17T12:00Z'), pole)).toBe(true);
  expect(pauseStillHolds(mark, 'day', Date.parse('2024-06-17T12:06Z'), pole)).toBe(false);
});

describe('as the light changes', () => {
  // One evaluation of this commits night. The pick differs from the dusk on the screen, so that a
  // popup shows which of them it took as the previous theme.
  const situation: ThemeSituation = {
    mode: 'auto',
    readsSky: false,
    nowMs: NIGHT,
    lookedAt: NIGHT - 60_000,
    place: PLACE,
    // Has waited long enough.
    band: { committed: 'dusk', candidate: { theme: 'night', since: NIGHT - 90_000 } },
    pick: 'day',
    pause: null,
    redNight: { isOn: false, act: null },
    announced: null,
  };
  const toDay = {
    nowMs: DAY,
    lookedAt: DAY - 60_000,
    band: { committed: 'dusk', candidate: { theme: 'day', since: DAY - 90_000 } },
  } as const;
  // Made before dawn of the same date, so by noon it no longer protects red night.
  const nightAct = { band: 'night', at: at('04:00') } as const;

  it.each<{ name: string; given: Partial<ThemeSituation>; popup: unknown }>([
    {
      name: 'opens in the palette of the hour without a word',
      given: { band: NO_BAND },
      popup: null,
    },
    {
      name: 'tells of the dark',
      given: {},
      popup: { kind: 'switched', theme: 'night', previous: 'dusk' },
    },
    {
      name: 'ends a pause and tells what it replaces',
      given: { pause: { band: 'dusk', at: DUSK } },
      popup: { kind: 'switched', theme: 'night', previous: 'day' },
    },
    { name: 'tells of one band once', given: { announced: 'night' }, popup: null },
    { name: 'says nothing as it gets lighter', given: toDay, popup: null },
    {
      name: 'asks first when it may only ask',
      given: { mode: 'popupOnly' },
      popup: { kind: 'prompt', theme: 'night' },
    },
    {
      name: 'asks for nothing that is picked already',
      given: { mode: 'popupOnly', pick: 'night' },
      popup: null,
    },
    { name: 'is off', given: { mode: 'off', readsSky: true }, popup: null },
    {
      name: 'turns red night off by day',
      given: { ...toDay, redNight: { isOn: true, act: nightAct } },
      popup: { kind: 'redNightOff' },
    },
    {
      name: 'leaves red night to who switched it on by day',
      given: {
        ...toDay,
        nowMs: DAY,
        redNight: { isOn: true, act: { band: 'day', at: DAY - 60_000 } },
      },
      popup: null,
    },
  ])('$name', ({ given, popup }) => {
    const decision = evaluateAutoTheme({ ...situation, ...given });
    expect(decision.popup).toEqual(popup);
    // Holds for “is off” too, because `readsSky` keeps the band followed while the mode is off.
    expect(decision.band.committed).toBe(given.nowMs === DAY ? 'day' : 'night');
    expect(decision.pause).toBeNull();
  });
});

// Offsets are minutes behind UTC, four to a degree: 300 gives 75 west. The larger of the two is
// the one without summer time, and the month of the smaller one tells the hemisphere; equal
// offsets give latitude 20.
it.each([
  { offsets: { january: 300, july: 240 }, place: { lat: 40, lon: -75 } },
  { offsets: { january: -660, july: -600 }, place: { lat: -35, lon: 150 } },
  { offsets: { january: 0, july: 0 }, place: { lat: 20, lon: 0 } },
])('guesses $place from the clock', ({ offsets, place }) => {
  expect(sunPlaceFor(null, null, offsets)).toEqual({ ...place, source: 'clock' });
});

// `toEqual` tells 0 from minus zero, so -0.2 must come out as a plain 0.
it('remembers a place no closer than half a degree', () => {
  expect(snapSunPlace({ lat: -0.2, lon: 5.26 })).toEqual({ lat: 0, lon: 5.5 });
});
