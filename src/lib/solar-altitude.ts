const MS_PER_DAY = 86_400_000;
/** Noon of 1 January 2000, from which the sun's path is reckoned. */
const J2000_MS = Date.UTC(2000, 0, 1, 12);

const radians = (degrees: number): number => (degrees * Math.PI) / 180;
const { sin, cos, asin, atan2 } = Math;

/**
 * The height of the sun's centre above the horizon in degrees, without refraction: the Astronomical
 * Almanac's short formula, good to 0.01 degrees until 2050.
 */
export function solarAltitude(ms: number, latitude: number, longitude: number): number {
  const days = (ms - J2000_MS) / MS_PER_DAY;
  const anomaly = radians(357.528 + 0.9856003 * days);
  const path = radians(280.46 + 0.9856474 * days + 1.915 * sin(anomaly) + 0.02 * sin(2 * anomaly));
  const tilt = radians(23.439 - 0.0000004 * days);
  const declination = asin(sin(tilt) * sin(path));
  const rightAscension = atan2(cos(tilt) * sin(path), cos(path));
  const siderealTime = radians(280.46061837 + 360.98564736629 * days + longitude);
  const hourAngle = siderealTime - rightAscension;
  const height =
    sin(radians(latitude)) * sin(declination) +
    cos(radians(latitude)) * cos(declination) * cos(hourAngle);
  return (asin(height) * 180) / Math.PI;
}
