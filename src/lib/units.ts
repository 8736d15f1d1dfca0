import { FEET_PER_METRE, METRES_PER_NM } from './geodesy.ts';

export { FEET_PER_METRE };

/** How depths and distances, always kept in metres, are written for this device. */
export const DISTANCE_UNITS = ['metric', 'imperial'] as const;
export type DistanceUnits = (typeof DISTANCE_UNITS)[number];

const METRES_PER_KM = 1000;

export const isImperial = (units: DistanceUnits): boolean => units === 'imperial';

/** Whole metres stand without a decimal, so that a charted 2 m does not read as a measured 2.0 m. */
export function formatDepth(metres: number, units: DistanceUnits): string {
  if (!Number.isFinite(metres)) return '—';
  if (isImperial(units)) return `${decimal(metres * FEET_PER_METRE, 1)} ft`;
  const whole = Math.round(metres);
  return `${Math.abs(metres - whole) <= 0.05 ? decimal(whole, 0) : decimal(metres, 1)} m`;
}

export function formatLength(metres: number, units: DistanceUnits, decimals: number): string {
  if (!Number.isFinite(metres)) return '—';
  return `${lengthIn(metres, units, decimals)} ${isImperial(units) ? 'ft' : 'm'}`;
}

export function formatLengthWords(metres: number, units: DistanceUnits, decimals: number): string {
  const unit = isImperial(units) ? 'feet' : 'metres';
  if (!Number.isFinite(metres)) return `an unstated number of ${unit}`;
  return `${lengthIn(metres, units, decimals)} ${unit}`;
}

export function formatDistance(metres: number, units: DistanceUnits): string {
  if (!Number.isFinite(metres)) return '—';
  if (isImperial(units)) {
    return metres >= METRES_PER_NM
      ? `${decimal(metres / METRES_PER_NM, 1)} nm`
      : shortDistance(metres, units);
  }
  return metres >= METRES_PER_KM
    ? `${decimal(metres / METRES_PER_KM, 1)} km`
    : shortDistance(metres, units);
}

export function formatDistanceWords(metres: number, units: DistanceUnits): string {
  if (!Number.isFinite(metres)) return 'an unstated distance';
  return isImperial(units)
    ? `${Math.round(metres * FEET_PER_METRE)} feet`
    : `${Math.round(metres)} metres`;
}

/** For distances at sea, which are always given in nautical miles from half a mile up. */
export function formatDistanceNm(metres: number, units: DistanceUnits): string {
  const miles = metres / METRES_PER_NM;
  if (miles < 0.5) return shortDistance(metres, units);
  return miles < 10 ? `${decimal(miles, 2)} nm` : `${Math.round(miles)} nm`;
}

const shortDistance = (metres: number, units: DistanceUnits): string =>
  isImperial(units) ? `${Math.round(metres * FEET_PER_METRE)} ft` : `${Math.round(metres)} m`;

const lengthIn = (metres: number, units: DistanceUnits, decimals: number): string =>
  decimal(isImperial(units) ? metres * FEET_PER_METRE : metres, decimals);

/** Ties go away from zero, and nothing that rounds to zero keeps a minus sign. */
const decimal = (value: number, decimals: number): string =>
  value.toFixed(decimals).replace(/^-(?=0(\.0+)?$)/, '');
