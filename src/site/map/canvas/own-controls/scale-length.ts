import { FEET_PER_METRE } from '../../../../lib/geodesy.ts';
import type { DistanceUnits } from '../../../../lib/units.ts';

const METRES_PER_MILE = 1609.344;

/** A round distance to draw a scale with. */
export interface ScaleLength {
  meters: number;
  label: string;
  /** The leading digit of the round value: 1, 2 or 5. */
  lead: number;
  unit: 'm' | 'km' | 'ft' | 'mi';
  niceValue: number;
}

/** The longest round distance that fits into the given one. */
export function pickScaleLength(meters: number, units: DistanceUnits): ScaleLength {
  if (!(meters > 0)) return { meters: 0, label: '', lead: 1, unit: 'm', niceValue: 0 };
  const [unit, unitMetres] = unitFor(meters, units);
  const value = meters / unitMetres;
  const magnitude = 10 ** Math.floor(Math.log10(value));
  const digit = value / magnitude;
  const lead = digit < 2 ? 1 : digit < 5 ? 2 : 5;
  const niceValue = lead * magnitude;
  const decimals = niceValue < 1 ? 2 : niceValue < 10 ? 1 : 0;
  const number = niceValue.toLocaleString(undefined, { maximumFractionDigits: decimals });
  return { meters: niceValue * unitMetres, label: `${number} ${unit}`, lead, unit, niceValue };
}

function unitFor(meters: number, units: DistanceUnits) {
  if (units === 'imperial') {
    return meters >= METRES_PER_MILE
      ? (['mi', METRES_PER_MILE] as const)
      : (['ft', 1 / FEET_PER_METRE] as const);
  }
  return meters >= 1000 ? (['km', 1000] as const) : (['m', 1] as const);
}

/** A mile is cut into quarters, everything else so that each part is a round distance. */
export const scaleSegments = ({ lead, unit, niceValue }: ScaleLength): number =>
  lead === 2 || (unit === 'mi' && niceValue === 1) ? 4 : 5;
