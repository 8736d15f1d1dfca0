import {
  formatBearingTrue,
  formatRange,
} from '../../../instruments/position-fix/position-formats.ts';
import type { DistanceUnits } from '../../../lib/units.ts';

export interface ChartedPlace {
  /** The charted name. */
  name: string;
  layer: string;
  /** The distance to the edge of the water; 0 for a boat in it. */
  distanceM: number;
  bearingDeg?: number | null;
}

/** The name of the water at the boat. */
export type PlaceAtBoat =
  | { kind: 'inside' | 'nearest'; place: ChartedPlace }
  /** The water is charted, but has no name. */
  | { kind: 'noName' }
  | { kind: 'noTile' }
  | { kind: 'noSource' };

export const PLACE_WORDS = {
  near: 'NEAR',
  noTile: 'NO CHART NAME HERE',
  noSource: 'NO CHART SOURCE',
  spokenIn: 'In',
  spokenNear: 'Near',
  spokenNoTile: 'No chart name available here',
  spokenNoSource: 'No chart source to read a name from',
} as const;

/** Null when there is nothing to say. */
export function waterAreaLine(at: PlaceAtBoat, units: DistanceUnits): string | null {
  switch (at.kind) {
    case 'inside':
      return at.place.name.toUpperCase();
    case 'nearest':
      return nearestLine(at.place, units);
    case 'noName':
      return null;
    default:
      return PLACE_WORDS[at.kind];
  }
}

function nearestLine({ name, distanceM, bearingDeg }: ChartedPlace, units: DistanceUnits): string {
  const where = `${PLACE_WORDS.near} ${name} · ${formatRange(distanceM, units)}`.toUpperCase();
  const isKnown = bearingDeg !== null && bearingDeg !== undefined;
  return isKnown ? `${where} @ ${formatBearingTrue(bearingDeg)}` : where;
}

export function spokenPlace(at: PlaceAtBoat): string | null {
  switch (at.kind) {
    case 'inside':
      return `${PLACE_WORDS.spokenIn} ${at.place.name}`;
    case 'nearest':
      return `${PLACE_WORDS.spokenNear} ${at.place.name}`;
    case 'noName':
      return null;
    case 'noTile':
      return PLACE_WORDS.spokenNoTile;
    case 'noSource':
      return PLACE_WORDS.spokenNoSource;
  }
}
