import type { AisTarget } from './ais-target.ts';

/** A ship that steams west at 10 knots. */
export const aisTarget = (changes: Partial<AisTarget> = {}): AisTarget => ({
  mmsi: 244_000_001,
  vesselClass: 'A',
  latitude: 0,
  longitude: 0.1,
  sogKnots: 10,
  cogDegreesTrue: 270,
  accuracyFlag: true,
  navigationalStatus: 0,
  name: 'Wexcombe Trader',
  callSign: null,
  isAtRest: false,
  shipType: 70,
  ageMs: 0,
  staleness: 'current',
  ...changes,
});
