import type { TideStationBundle } from './station-bundle.ts';
import { judgeTideBasis, type NoDataReason } from './tide-basis.ts';
import type { TideBasis, TideSample } from './tide-sample.ts';

/** How far the station is from the place that is asked about. */
export type TideProximity = 'nearby' | 'distant' | 'far' | 'outOfRange';

/** What is known of the tide at a place. */
export interface TideReading {
  state: 'loading' | 'greatLakes' | 'noStationNearby' | 'noData' | 'reading' | 'unreachable';
  bundle: TideStationBundle | null;
  basis: TideBasis | null;
  /** The tide now; null also where a station's known turns don't reach around the present. */
  sample: TideSample | null;
  proximity: TideProximity | null;
  noDataReason: NoDataReason | null;
  /** Nobody has told that this station is the nearest: it is one that the device knows. */
  isKept?: boolean;
}

/** What the backend's answer says, before the tide is computed from it. */
export type TideStanding = Omit<TideReading, 'sample'>;

export const tideStanding = (state: TideStanding['state']): TideStanding => ({
  state,
  bundle: null,
  basis: null,
  proximity: null,
  noDataReason: null,
});

function tideProximity(distanceMeters: number): TideProximity {
  if (distanceMeters <= 20_000) return 'nearby';
  if (distanceMeters <= 40_000) return 'distant';
  return distanceMeters <= 100_000 ? 'far' : 'outOfRange';
}

export function standingOf(bundle: TideStationBundle | null): TideStanding {
  if (!bundle) return tideStanding('noStationNearby');
  const proximity = tideProximity(bundle.distM);
  const known = { ...tideStanding('noStationNearby'), bundle, proximity };
  if (proximity === 'outOfRange') return known;
  const verdict = judgeTideBasis(bundle);
  switch (verdict.kind) {
    case 'greatLakes':
      return { ...known, state: 'greatLakes' };
    case 'noData':
      return { ...known, state: 'noData', noDataReason: verdict.reason };
    case 'predictable':
      return { ...known, state: 'reading', basis: verdict.basis };
  }
}
