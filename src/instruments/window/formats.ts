/** How the Instruments window writes figures, so that they stand still while they change. */

export function duration(ms: number): string {
  const seconds = Math.max(0, ms) / 1000;
  if (seconds < 10) return `${seconds.toFixed(1)} s`;
  return seconds < 120 ? `${Math.round(seconds)} s` : `${Math.round(seconds / 60)} min`;
}

export const rate = (perSecond: number): string =>
  perSecond >= 10 ? String(Math.round(perSecond)) : perSecond.toFixed(1);

export const statedMetres = (value: number): string =>
  value >= 10 ? String(Math.round(value)) : value.toFixed(1);

/** 5 is "005.0°". */
export const angle = (degrees: number): string => `${degrees.toFixed(1).padStart(5, '0')}°`;

export const position = (latitude: number, longitude: number): string =>
  `${coordinate(latitude, 2, 'NS')} ${coordinate(longitude, 3, 'EW')}`;

function coordinate(degrees: number, digits: number, letters: string): string {
  // In thousandths of a minute, so that 59.9996′ becomes the next whole degree.
  const thousandths = Math.round(Math.abs(degrees) * 60_000);
  const whole = String(Math.floor(thousandths / 60_000)).padStart(digits, '0');
  const minutes = ((thousandths % 60_000) / 1000).toFixed(3).padStart(6, '0');
  return `${whole}°${minutes}′ ${letters[degrees < 0 ? 1 : 0]}`;
}

/** By the clock on the wall, to the tenth of a second. */
export function clock(at: number): string {
  const time = new Date(at);
  const parts = [time.getHours(), time.getMinutes(), time.getSeconds()];
  const tenths = Math.floor(time.getMilliseconds() / 100);
  return `${parts.map((part) => String(part).padStart(2, '0')).join(':')}.${tenths}`;
}

/** A connection that fails again and again is not followed by number. */
export const attemptShown = (number: number): string => (number > 10 ? '10+' : String(number));

export const upperFirst = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);
