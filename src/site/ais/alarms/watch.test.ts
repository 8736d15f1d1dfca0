import { describe, expect, it } from 'vitest';
import { aisTarget } from '../../../instruments/ais/ais-target.fixture.ts';
import type { AisTarget } from '../../../instruments/ais/ais-target.ts';
import {
  acknowledgeAlert,
  acknowledgeAllAlerts,
  alertKey,
  chooseAlarmTone,
  NO_AIS_ALERTS,
  reduceAisAlerts,
  silenceAlerts,
} from './alerts.ts';
import { type AisOwnShip, assessAisWatch, type WatchInput } from './watch.ts';

const STILL: AisOwnShip = {
  kind: 'current',
  fixAt: 0,
  latitude: 0,
  longitude: 0,
  sogKnots: 0,
  cogDegreesTrue: null,
};
/** Steams at the boat, half a mile off. */
const CLOSE = aisTarget({ longitude: 0.008 });
const FAR = aisTarget({ mmsi: 244_000_002, longitude: 0.5 });
const BEACON = aisTarget({ ...CLOSE, mmsi: 972_000_001, navigationalStatus: 14 });

const watchOf = (changes: Partial<WatchInput> = {}) =>
  assessAisWatch({
    now: 0,
    layerShown: true,
    feedOpen: true,
    lastAisAt: 0,
    hearsOwnTransponder: false,
    own: STILL,
    targets: [CLOSE, FAR],
    limits: { cpaMetres: 926, tcpaSeconds: 600 },
    ...changes,
  });

describe('the watch', () => {
  it.each([
    ['all is well', {}, ['watching'], [CLOSE.mmsi]],
    [
      'the feed is gone',
      { feedOpen: false, own: { kind: 'lost' } },
      ['feedLost', 'ownPositionLost'],
      [],
    ],
    ['no AIS for longer than six minutes', { now: 360_001 }, ['aisSilent'], []],
    ['an old position', { own: { kind: 'stale' } }, ['ownPositionStale'], []],
    ['no course', { own: { ...STILL, sogKnots: 5 } }, ['ownMotionUnknown'], []],
    ['hidden vessels', { layerShown: false, feedOpen: false }, ['layerHidden'], []],
  ] as const)('with %s', (_case, changes, words, alarms) => {
    const { state, problems, rows } = watchOf(changes);
    expect([state, ...problems.slice(1)]).toEqual(words);
    expect(rows.filter((row) => row.meetsAlarm).map(({ target }) => target.mmsi)).toEqual(alarms);
  });

  it('carries on whoever makes way and is heard, and nobody else', () => {
    const old = { ...CLOSE, ageMs: 60_000 };
    const rangeOf = (target: AisTarget) =>
      watchOf({ targets: [target] }).rows[0]!.encounter!.rangeMetres;
    const reported = rangeOf(CLOSE);
    expect(rangeOf(old)).toBeCloseTo(reported - 308.7, 0);
    const others = [{ sogKnots: 0.7 }, { cogDegreesTrue: null }, { staleness: 'stale' }] as const;
    for (const changes of others) expect(rangeOf({ ...old, ...changes })).toBeCloseTo(reported);
    expect(rangeOf({ ...BEACON, ageMs: 60_000 })).toBeCloseTo(reported);
  });

  it('puts first what matters most', () => {
    const near = { ...CLOSE, sogKnots: 0 };
    const sorted: AisTarget[] = [
      BEACON,
      CLOSE,
      FAR,
      { ...near, mmsi: 3, longitude: 0.001 },
      { ...near, mmsi: 5, longitude: 0.002 },
      { ...near, mmsi: 4, longitude: 0.002, cogDegreesTrue: null, sogKnots: 4 },
      { ...near, mmsi: 2, staleness: 'stale' },
    ];
    const { rows } = watchOf({ targets: sorted.toReversed() });
    expect(rows.map(({ target }) => target.mmsi)).toEqual(sorted.map(({ mmsi }) => mmsi));
  });
});

/** What stands and what sounds after each of several looks, a second apart. */
function looks() {
  let alerts = NO_AIS_ALERTS;
  let now = 0;
  return {
    look(changes: Partial<WatchInput> = {}, afterMs = 1000) {
      now += afterMs;
      alerts = reduceAisAlerts(alerts, watchOf({ now, lastAisAt: now, ...changes }), now);
      return [chooseAlarmTone(alerts, now), ...alerts.alerts.map(alertKey)];
    },
    acknowledge(key: string) {
      alerts = acknowledgeAlert(alerts, key);
    },
    acknowledgeAll() {
      alerts = acknowledgeAllAlerts(alerts);
    },
    silence() {
      alerts = silenceAlerts(alerts, now);
    },
  };
}

const approach = `approach:${CLOSE.mmsi}`;
const distress = `distress:${BEACON.mmsi}`;
const contactLost = `contactLost:${CLOSE.mmsi}`;
const LOST: Partial<WatchInput> = { own: { kind: 'lost' } };
const PASSED = { targets: [{ ...CLOSE, cogDegreesTrue: 90 }] };

describe('alerts', () => {
  it('tell of an approach once, and of a ship that goes silent meanwhile', () => {
    const { look, acknowledge } = looks();
    expect(look()).toEqual(['approach', approach]);
    acknowledge(approach);
    expect(look()).toEqual([null, approach]);
    expect(look({ targets: [{ ...CLOSE, staleness: 'stale' }] })).toEqual(['lost', contactLost]);
    expect(look()).toEqual(['approach', approach]);
  });

  it('wait for a ship that was not listened to, before they tell that she is silent', () => {
    const { look } = looks();
    const stale = { targets: [{ ...CLOSE, staleness: 'stale' as const, ageMs: 60_000 }] };
    look();
    expect(look({ ...stale, ...LOST })).toEqual(['lost', 'watchLost', approach]);
    expect(look(stale)).toEqual([null, approach]);
    expect(look(stale, 90_000)).toEqual([null, approach]);
    expect(look(stale)).toEqual(['lost', contactLost]);
    const slept = { targets: [{ ...stale.targets[0]!, ageMs: 600_001 }] };
    look();
    expect(look(slept)).toEqual([null]);
  });

  it('remember an acknowledged approach for a minute after it has cleared', () => {
    const { look, acknowledge } = looks();
    look();
    acknowledge(approach);
    expect(look(PASSED)).toEqual([null, approach]);
    expect(look({}, 59_000)).toEqual([null, approach]);
    look(PASSED);
    expect(look(PASSED, 60_000)).toEqual([null]);
    expect(look()).toEqual(['approach', approach]);
  });

  it('tell once that the watch is lost, until it has run again', () => {
    const { look, acknowledge } = looks();
    look();
    expect(look(LOST)).toEqual(['lost', 'watchLost', approach]);
    // What stood when the watch was lost stands until it runs again, however long that takes.
    expect(look({ own: { kind: 'stale' } }, 61_000)).toEqual(['lost', 'watchLost', approach]);
    acknowledge('watchLost');
    expect(look(LOST)).toEqual([null, approach]);
    expect(look()).toEqual(['approach', approach]);
    expect(look(LOST)).toEqual(['lost', 'watchLost', approach]);
    expect(look({ layerShown: false })).toEqual([null]);
    expect(look(LOST)).toEqual([null]);
  });

  it('break the silence for a beacon alone that was heard after it was asked for', () => {
    const { look, silence, acknowledgeAll, acknowledge } = looks();
    look({ targets: [] });
    silence();
    expect(look()).toEqual([null, approach]);
    expect(look({ targets: [CLOSE, BEACON] })).toEqual(['distress', distress, approach]);
    acknowledgeAll();
    expect(look({ targets: [CLOSE, BEACON] })[0]).toBe('distress');
    silence();
    expect(look({ targets: [CLOSE, BEACON] }, 299_999)[0]).toBeNull();
    expect(look({ targets: [CLOSE, BEACON] }, 1)[0]).toBe('distress');
    acknowledge(distress);
    expect(look({ layerShown: false, targets: [BEACON] })).toEqual([null, distress]);
    expect(look({ layerShown: false, targets: [] })).toEqual([null]);
    expect(look({ layerShown: false, targets: [BEACON] })).toEqual(['distress', distress]);
    expect(look({ layerShown: false, targets: [] })).toEqual(['distress', distress]);
  });

  it('keep a beacon that falls silent until somebody has taken note of it, and tell when it is heard again', () => {
    const { look, acknowledge } = looks();
    const silent = { targets: [{ ...BEACON, staleness: 'stale' as const }] };
    look({ targets: [BEACON] });
    acknowledge(distress);
    expect(look(silent, 3_600_000)).toEqual([null, distress]);
    expect(look({ targets: [BEACON] })).toEqual(['distress', distress]);
    look(silent);
    acknowledge(distress);
    expect(look(silent)).toEqual([null]);
    expect(look({ targets: [BEACON] })).toEqual(['distress', distress]);
  });

  it('are silent about a sea without ships while the own transponder is heard, and about nothing else', () => {
    const { look } = looks();
    const alone = { targets: [], lastAisAt: -400_000 };
    look({ targets: [] });
    expect(look({ ...alone, hearsOwnTransponder: true })).toEqual([null]);
    expect(look({ ...alone, ...LOST, hearsOwnTransponder: true })).toEqual(['lost', 'watchLost']);
    expect(look({ ...alone, hearsOwnTransponder: true })).toEqual([null]);
    expect(look(alone)).toEqual(['lost', 'watchLost']);
  });

  it('say nothing of a beacon under test', () => {
    const test = { ...BEACON, navigationalStatus: 15 };
    expect(looks().look({ targets: [test] })).toEqual([null]);
  });
});
