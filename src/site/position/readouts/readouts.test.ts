/*
 * Checks the words and decisions of the position readouts: the bar's label and press action, the
 * order of notices, and the spoken speed and course. Each case begins with a good fixed reading
 * from the fixture and overrides only the fields under test, so that a changed result can be
 * traced to those fields. The expected strings are the full wording, and so these tests also pin
 * the word modules that the readouts draw on.
 */
import { describe, expect, it } from 'vitest';
import type { FixSample } from '../../../instruments/position-fix/fix-sample.ts';
import type { OwnSwitch } from '../boat-position.ts';
import { fixedReading } from '../position-reading.fixture.ts';
import type { PositionReading } from '../position-reading.ts';
import type { GateNotice } from '../words/disbelieved-fix-words.ts';
import type { PlaceAtBoat } from '../words/place-words.ts';
import { positionNotices } from './position-notices.ts';
import { MOTION_WORDS } from './readout-words.ts';
import { describeWhereAmI, placeNamingPoint } from './where-am-i.ts';

const HELD: GateNotice = { kind: 'held', heldMs: 9000, ignored: { reason: 'noStatedAccuracy' } };
const UNCERTAIN = { quality: { tier: 'degraded', accuracyM: 45 } } as const;
const CHANNEL: PlaceAtBoat = {
  kind: 'inside',
  place: { name: 'Main Channel', layer: 'FAIRWY', distanceM: 0 },
};
const BLOCKED = { state: { kind: 'waiting', cause: 'windowsFirewall' } } as const;

describe('the position bar', () => {
  // The switch counts as on unless a case says otherwise. Switched off, it offers to turn on only
  // while there is no running, fixed position: the last case but one has a fix, perhaps from
  // elsewhere, and copies it as usual.
  it.each<{
    changes: Partial<PositionReading>;
    ownSwitch?: OwnSwitch;
    label: string;
    action: string | null;
  }>([
    { changes: {}, label: 'MAIN CHANNEL', action: 'copy' },
    { changes: UNCERTAIN, label: 'POSITION · STATES ±45 M', action: 'copy' },
    { changes: { stale: true }, label: 'POSITION NOT UPDATING', action: null },
    { changes: { gate: HELD }, label: 'POSITION · STATES ±5 M', action: null },
    { changes: { running: false }, ownSwitch: 'off', label: 'POSITION OFF', action: 'turnOn' },
    {
      changes: { state: { kind: 'acquiring' } },
      label: 'POSITION · WAITING FOR A FIX',
      action: null,
    },
    {
      changes: { state: { kind: 'acquiring' } },
      ownSwitch: 'off',
      label: 'POSITION · WAITING FOR A FIX',
      action: 'turnOn',
    },
    { changes: {}, ownSwitch: 'off', label: 'MAIN CHANNEL', action: 'copy' },
    {
      changes: BLOCKED,
      label: 'WAITING FOR 10.0.0.5:2000 · BLOCKED BY WINDOWS FIREWALL',
      action: null,
    },
  ])('says $label', ({ changes, ownSwitch = 'on', label, action }) => {
    const model = describeWhereAmI({
      reading: fixedReading({}, changes),
      units: 'metric',
      ownSwitch,
      place: CHANNEL,
      feed: { kind: 'tcp', host: '10.0.0.5', port: 2000 },
    });
    expect([model.label, model.action]).toEqual([label, action]);
    // Nothing that is old, doubtful or too wide can be copied.
    expect(model.coordinates !== null).toBe(action === 'copy');
  });

  it('names the water only where the position can tell one from the next', () => {
    const at = (changes: Partial<PositionReading>) =>
      placeNamingPoint(fixedReading({}, changes)) !== null;
    // The degraded tier and staleness are refused by the function's own conditions. The held gate
    // is refused through the usable fix, since the function does not look at the gate itself.
    expect([at({}), at(UNCERTAIN), at({ stale: true }), at({ gate: HELD })]).toEqual([
      ...[true, false, false, false],
    ]);
  });
});

describe('what is amiss', () => {
  const source = { id: 'serial:/dev/ttyUSB0', label: 'GPS receiver on USB' };
  const switched = { fromLabel: 'plotter', why: 'stopped' };
  const signal = { source, switched, disagree: { label: 'plotter', metres: 556 } };
  // Gives only the rows. Without news there is no signal, loss or chosen source, so that any row
  // comes from the reading alone.
  const rows = (changes: Partial<PositionReading>, news = {}) =>
    positionNotices(
      fixedReading({}, changes),
      { signal: null, loss: null, chosen: null, ...news },
      'metric',
    ).map(({ row }) => row);

  it('is said in its order, and a doubtful position goes before a changed instrument', () => {
    expect(rows({})).toEqual([]);
    expect(rows({}, { signal })).toEqual([
      'TWO POSITION SOURCES DISAGREE BY 556 M',
      'POSITION SOURCE CHANGED',
    ]);
    // This reason picks the wording for a chosen feed, which does not name the plotter in its row.
    // The signal is passed as well, to show that the uncertain reading keeps both of its notices
    // out.
    const loss = { fromLabel: 'plotter', why: 'chosenStopped' };
    expect(rows(UNCERTAIN, { signal, loss })).toEqual([
      'POSITION SOURCE STOPPED — THE FEED YOU CHOSE IS NOT SENDING',
      'POSITION UNCERTAIN · ±45 M',
    ]);
    expect(rows({ state: { kind: 'denied' } })).toEqual(['NO POSITION · LOCATION NOT SHARED']);
  });

  it('counts on without being said again', () => {
    const notice = (heldMs: number) =>
      positionNotices(
        fixedReading({}, { gate: { ...HELD, heldMs } }),
        { signal: null, loss: null, chosen: null },
        'metric',
      )[0]!;
    // Only the held time differs between the two readings, so the rows must count on while the id
    // below stays equal.
    expect([notice(1000).row, notice(2000).row]).toEqual([
      'POSITION HELD · FIX IGNORED 1 S',
      'POSITION HELD · FIX IGNORED 2 S',
    ]);
    expect(notice(1000).id).toBe(notice(2000).id);
  });
});

// 2.5 m/s is 2.5 × 3600 / 1852, about 4.86, spoken as 4.9 knots. A negative speed is treated as
// not supplied, like a null course.
it.each<[Partial<FixSample>, string, string]>([
  [{ speedMps: 2.5 }, 'Speed over ground. 4.9 knots.', 'Course over ground. 090 degrees true.'],
  [
    { speedMps: -1, courseDegreesTrue: null },
    'Speed over ground. Not supplied by this browser.',
    'Course over ground. Not supplied by this browser. It is reported only while moving.',
  ],
])('speaks of %j', (fix, speed, course) => {
  // The defaults are spread first, so a case need name only what it changes: the first keeps the
  // course of 90 and expects 090.
  const { speedMps, courseDegreesTrue } = { speedMps: 0, courseDegreesTrue: 90, ...fix };
  expect(MOTION_WORDS.spokenSpeed(speedMps)).toBe(speed);
  // A match on part of the text, because the spoken course goes on to say that there is no compass
  // heading.
  expect(MOTION_WORDS.spokenCourse(courseDegreesTrue)).toMatch(course);
});
