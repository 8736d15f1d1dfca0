/** How times, bearings, ranges and coordinates are written beside the boat's position. */

import { KNOTS_PER_MPS, normalizeDegrees } from '../../lib/geodesy.ts';
import { type DistanceUnits, formatDistanceNm } from '../../lib/units.ts';

/** Stands wherever there is no value. */
export const NO_VALUE = '—';

const twoDigits = (value: number): string => String(value).padStart(2, '0');

export function formatElapsedClock(seconds: number): string {
  if (!Number.isFinite(seconds)) return NO_VALUE;
  const whole = Math.floor(Math.max(0, seconds));
  const days = Math.floor(whole / 86_400);
  const hours = Math.floor(whole / 3600) % 24;
  const minutes = Math.floor(whole / 60) % 60;
  const lastDigits = twoDigits(whole % 60);
  if (days > 0) return `${days}d ${twoDigits(hours)}:${twoDigits(minutes)}:${lastDigits}`;
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${lastDigits}` : `${minutes}:${lastDigits}`;
}

export function formatDurationWords(seconds: number): string {
  if (!Number.isFinite(seconds)) return 'An unknown time';
  const whole = Math.floor(Math.max(0, seconds));
  if (whole < 60) return counted(whole, 'second');
  const minutes = Math.floor(whole / 60);
  if (minutes < 60) return counted(minutes, 'minute');
  const hours = counted(Math.floor(minutes / 60), 'hour');
  return minutes % 60 === 0 ? hours : `${hours} ${counted(minutes % 60, 'minute')}`;
}

const counted = (count: number, unit: string): string =>
  `${count} ${unit}${count === 1 ? '' : 's'}`;

export const formatBearingTrue = (degrees: number | null): string =>
  degrees === null || !Number.isFinite(degrees)
    ? NO_VALUE
    : `${String(Math.round(degrees) % 360).padStart(3, '0')}°T`;

/** A speed in knots, without its unit. No boat makes a thousand, and nothing has room for more digits. */
export function formatKnots(metresPerSecond: number | null): string {
  const knots = (metresPerSecond ?? Number.NaN) * KNOTS_PER_MPS;
  return knots >= 0 && knots < 1000 ? knots.toFixed(1) : NO_VALUE;
}

/** A course in whole degrees, without its unit. */
export const formatCourse = (degrees: number | null): string =>
  degrees !== null && Number.isFinite(degrees)
    ? String(Math.round(normalizeDegrees(degrees)) % 360).padStart(3, '0')
    : NO_VALUE;

export const formatRange = (metres: number | null, units: DistanceUnits): string =>
  metres === null || !Number.isFinite(metres) ? NO_VALUE : formatDistanceNm(metres, units);

export function formatFixAge(ms: number): string {
  const seconds = Math.round(Math.max(0, ms) / 1000);
  if (seconds < 90) return `${seconds} s`;
  const minutes = Math.round(seconds / 60);
  return minutes < 90 ? `${minutes} min` : `${Math.round(minutes / 60)} h`;
}

export const formatLatitudeText = (degrees: number): string => coordinateText(degrees, 'N', 'S');
export const formatLongitudeText = (degrees: number): string => coordinateText(degrees, 'E', 'W');

const coordinateText = (degrees: number, positive: string, negative: string): string =>
  `${Math.abs(degrees).toFixed(5)}° ${degrees < 0 ? negative : positive}`;

export const formatPositionText = (latitude: number, longitude: number): string =>
  `${formatLatitudeText(latitude)}  ${formatLongitudeText(longitude)}`;

/** A coordinate as an input field takes it. */
export const formatCoordinateField = (degrees: number): string => degrees.toFixed(5);

const HEMISPHERES = { lat: ['N', 'S'], lon: ['E', 'W'] } as const;
const WHOLE_POSITION = /^([^NSEW]+[NS])[\s,;/]*([^NSEW]+[EW])$/i;
/** Other devices put the letters first, and maps have none: nobody sees from the text that it ends there. */
const UNENDED_POSITIONS = [
  /^([NS][^NSEW]+?)[\s,;/]*([EW][^NSEW]+)$/i,
  /^\(?(-?\d+[.,]\d+)°?(?:\s*[,;/]\s*|\s+)(-?\d+[.,]\d+)°?\)?$/,
];
/** Degrees, then perhaps minutes and seconds. Only the last of them has decimals. */
const ANGLE =
  /^(?!.*\..*[^\d.]\d)(\d+(?:\.\d+)?)(?:[°\s]+(\d+(?:\.\d+)?))?(?:['′’\s]+(\d+(?:\.\d+)?))?[°'′’"″”\s]*$/;

/** What each of two fields takes of a whole position; null for anything else, and for one that is still typed. */
export function splitPosition(
  text: string,
  { isTyped = true } = {},
): Record<'lat' | 'lon', string> | null {
  const forms = [WHOLE_POSITION, ...(isTyped ? [] : UNENDED_POSITIONS)];
  const [, lat, lon] = forms.map((form) => form.exec(text.trim())).find((found) => found) ?? [];
  if (lat === undefined || lon === undefined) return null;
  const read = [parseCoordinateField(lat, 'lat'), parseCoordinateField(lon, 'lon')];
  return read.includes(null) ? null : { lat, lon };
}

/**
 * A number of degrees, or a coordinate as mariners write it and this application shows it: 70°55.3′ W.
 * Of a whole position, the part that belongs to the field. Null for anything else.
 */
export function parseCoordinateField(text: string, field: 'lat' | 'lon'): number | null {
  const written = (splitPosition(text)?.[field] ?? text)
    .trim()
    .toUpperCase()
    .replace('−', '-')
    // Keyboards have signs that look like it.
    .replace(/[º˚]/g, '°')
    .replace(/,(?=\d)/, '.');
  if (written === '') return null;
  const number = Number(written);
  if (Number.isFinite(number)) return number;
  const [positive, negative] = HEMISPHERES[field];
  const [, first, sign, angle = '', last] = /^([NSEW]?)\s*(-?)(.*?)([NSEW]?)$/.exec(written) ?? [];
  const letter = `${first}${last}`;
  if (letter && (sign || (letter !== positive && letter !== negative))) return null;
  const degrees = degreesOf(angle);
  return degrees !== null && (sign || letter === negative) ? -degrees : degrees;
}

function degreesOf(angle: string): number | null {
  const [, degrees, minutes = '0', seconds = '0'] = ANGLE.exec(angle) ?? [];
  if (degrees === undefined || Number(minutes) >= 60 || Number(seconds) >= 60) return null;
  return Number(degrees) + Number(minutes) / 60 + Number(seconds) / 3600;
}
