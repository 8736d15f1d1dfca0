// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { NMEA_FIX_QUALITY_TUNING } from '../../instruments/nmea/nmea-tuning.ts';
import { FIX_QUALITY_TUNING } from '../../instruments/position-fix/fix-quality.ts';
import type { PositionListener } from '../../instruments/position-fix/position-state.ts';
import { createValueStore } from '../../lib/value-store.ts';
import { BoatLocator } from '../position/boat-locator.ts';
import { feedInForce } from '../position/sources/source-in-force.ts';
import {
  keepPassage,
  newPassage,
  passageTuningFor,
  recordPassageFix,
  stopPassage,
} from './passage-model.ts';

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2027, 5, 1, 12) }));
afterEach(() => void vi.useRealTimers());

it('records what the computer tells every ten seconds while there are no instruments', async () => {
  let say: PositionListener = () => {};
  const inForce = createValueStore(feedInForce({ chosen: null, isAutomatic: true, status: null }));
  const locator = new BoatLocator({
    kind: 'instrument',
    tuning: NMEA_FIX_QUALITY_TUNING,
    tickMs: 1000,
    inForce,
    launch: { kind: 'feed' },
    source: { start: (tell) => tell({ kind: 'waiting' }), stop() {} },
    standIn: {
      kind: 'browser',
      tuning: FIX_QUALITY_TUNING,
      tickMs: 5000,
      inForce,
      launch: { kind: 'remembered' },
      source: {
        start(tell) {
          say = tell;
        },
        stop() {},
      },
    },
  });
  const end = locator.start({});
  locator.turnOn();
  let passage = newPassage('a', Date.now());
  for (let fix = 0; fix < 360; fix += 1) {
    await vi.advanceTimersByTimeAsync(10_000);
    const place = { latitude: 42 + fix / 4000, longitude: -71, accuracyM: 20 };
    say({ kind: 'fixed', sample: { ...place, speedMps: 3, courseDegreesTrue: 0, at: Date.now() } });
    await vi.advanceTimersByTimeAsync(0);
    const { sample } = locator.get();
    const point = { ...place, at: sample!.at, sogKnots: null, cogDegreesTrue: null };
    passage = recordPassageFix(passage, point, passageTuningFor(locator.tuning));
  }
  const ended = stopPassage(passage, Date.now(), passageTuningFor(locator.tuning));
  end();
  expect(ended.pauses).toEqual([]);
  expect(keepPassage(ended)).toEqual({ keep: true });
});
