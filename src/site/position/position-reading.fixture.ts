import { FIX_QUALITY_TUNING } from '../../instruments/position-fix/fix-quality.ts';
import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import { createValueStore } from '../../lib/value-store.ts';
import type { BoatPosition } from './boat-position.ts';
import type { PositionReading } from './position-reading.ts';
import { steadySource } from './sources/source-in-force.ts';
import { browserVoice } from './words/browser-voice.ts';

/** A boat that is plainly where she is, under way to the east at 5.8 knots. */
export const fixedReading = (
  fix: Partial<FixSample> = {},
  changes: Partial<PositionReading> = {},
): PositionReading => {
  const sample: FixSample = {
    latitude: 0,
    longitude: 0,
    accuracyM: 5,
    speedMps: 3,
    courseDegreesTrue: 90,
    at: 0,
    ...fix,
  };
  return {
    state: { kind: 'fixed', sample },
    quality: { tier: 'ordinary', accuracyM: sample.accuracyM },
    gate: null,
    sample,
    stale: false,
    running: true,
    voice: browserVoice,
    ...changes,
  };
};

/** A position that a test moves by hand. */
export function trialPosition(initial = fixedReading()) {
  const store = createValueStore(initial);
  const position: BoatPosition = {
    ...store,
    comesFrom: 'browser',
    inForce: steadySource(browserVoice),
    tuning: FIX_QUALITY_TUNING,
    ownSwitch: 'on',
    turnOn: () => {},
    turnOff: () => {},
    borrow: () => () => {},
  };
  return { position, set: store.set };
}
