import { formatBearingTrue, NO_VALUE } from '../../instruments/position-fix/position-formats.ts';

/** How ages, speeds, times and positions are written wherever AIS is shown. */

export function aisAgeText(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000));
  const minutes = Math.floor(seconds / 60);
  if (minutes === 0) return `${seconds} s`;
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${minutes % 60} min`;
}

export const aisSogText = (knots: number | null): string =>
  knots === null ? NO_VALUE : `${knots.toFixed(1)} kn`;

export const aisCogText = formatBearingTrue;

/** 4:07, 1:05:09. Hours go on past a day: this counts what is left, and that may be long. */
export function clockText(ms: number): string {
  const whole = Math.max(0, Math.round(ms / 1000));
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor((whole % 3600) / 60)];
  const seconds = String(whole % 60).padStart(2, '0');
  return hours > 0
    ? `${hours}:${String(minutes).padStart(2, '0')}:${seconds}`
    : `${minutes}:${seconds}`;
}

export const secondsClock = (seconds: number): string => clockText(seconds * 1000);

export const minutesText = (seconds: number): string => `${Math.round(seconds / 60)} min`;

export const aisLatitudeText = (degrees: number): string => coordinateText(degrees, 2, 'N', 'S');
export const aisLongitudeText = (degrees: number): string => coordinateText(degrees, 3, 'E', 'W');
export const aisPositionText = (latitude: number, longitude: number): string =>
  `${aisLatitudeText(latitude)}  ${aisLongitudeText(longitude)}`;

function coordinateText(value: number, digits: number, positive: string, negative: string): string {
  // In thousandths of a minute, so that 59.9999′ becomes the next whole degree.
  const thousandths = Math.round(Math.abs(value) * 60_000);
  const degrees = String(Math.floor(thousandths / 60_000)).padStart(digits, '0');
  const minutes = ((thousandths % 60_000) / 1000).toFixed(3).padStart(6, '0');
  return `${degrees}°${minutes}′${value < 0 ? negative : positive}`;
}
