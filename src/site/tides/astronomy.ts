import { normalizeDegrees, toDegrees, toRadians } from '../../lib/geodesy.ts';

/** Where moon and sun stand at one instant, in degrees. */
export interface AstronomicalArguments {
  /** Hour angle of the mean sun at Greenwich: 180 at 00:00 UTC. */
  T: number;
  /** Mean longitudes of moon and sun. */
  s: number;
  h: number;
  /** Longitudes of the lunar and the solar perigee. */
  p: number;
  p1: number;
  /** Obliquity of the moon's orbit to the equator. */
  I: number;
  /** The nodal angles of the lunar terms, of K1 and of K2. */
  nu: number;
  xi: number;
  nuPrime: number;
  nuDoublePrime: number;
}

const MOON_ORBIT_INCLINATION = 5.145;
const ECLIPTIC_OBLIQUITY = 23.4523;

const DAY_MS = 86_400_000;
const CENTURY_MS = 36_525 * DAY_MS;
/** Noon at Greenwich on the last day of 1899, from which the mean longitudes are counted. */
const EPOCH_MS = Date.UTC(1899, 11, 31, 12);

/** Mean longitudes in seconds of arc: their value at the epoch, and what a century adds. */
const MEAN_LONGITUDES: Record<'s' | 'h' | 'p' | 'p1' | 'node', readonly number[]> = {
  s: [973_574.72, 1_732_564_411.2, 9.09, 0.0068],
  h: [1_006_908.04, 129_602_768.13, 1.089, 0],
  p: [1_203_580.87, 14_648_515.94, -37.24, -0.045],
  p1: [1_012_395, 6_189.03, 1.63, 0.012],
  node: [933_057.12, -6_962_912.63, 7.58, 0.008],
};

export function astronomicalArguments(instant: number): AstronomicalArguments {
  const centuries = (instant - EPOCH_MS) / CENTURY_MS;
  const longitude = (name: keyof typeof MEAN_LONGITUDES) => {
    const seconds = MEAN_LONGITUDES[name].reduceRight((sum, term) => sum * centuries + term, 0);
    return normalizeDegrees(seconds / 3600);
  };
  return {
    T: normalizeDegrees((instant / DAY_MS) * 360 + 180),
    s: longitude('s'),
    h: longitude('h'),
    p: longitude('p'),
    p1: longitude('p1'),
    ...nodalAngles(toRadians(longitude('node'))),
  };
}

/** How the moon's orbit lies to the equator, by the longitude of its ascending node. */
function nodalAngles(node: number) {
  const inclination = toRadians(MOON_ORBIT_INCLINATION);
  const obliquity = toRadians(ECLIPTIC_OBLIQUITY);
  const I = Math.acos(
    Math.cos(inclination) * Math.cos(obliquity) -
      Math.sin(inclination) * Math.sin(obliquity) * Math.cos(node),
  );
  // From -180 to 180, so that the half angles stay on their branch.
  const half = Math.atan2(Math.sin(node), Math.cos(node)) / 2;
  const [sum, difference] = [(obliquity + inclination) / 2, (obliquity - inclination) / 2];
  const plus = Math.atan((Math.cos(difference) / Math.cos(sum)) * Math.tan(half));
  const minus = Math.atan((Math.sin(difference) / Math.sin(sum)) * Math.tan(half));
  const nu = plus - minus;
  const xi = 2 * half - plus - minus;
  const nuPrime = Math.atan2(
    Math.sin(2 * I) * Math.sin(nu),
    Math.sin(2 * I) * Math.cos(nu) + 0.3347,
  );
  const twiceNuDoublePrime = Math.atan2(
    Math.sin(I) ** 2 * Math.sin(2 * nu),
    Math.sin(I) ** 2 * Math.cos(2 * nu) + 0.0727,
  );
  return {
    I: toDegrees(I),
    nu: toDegrees(nu),
    xi: toDegrees(xi),
    nuPrime: toDegrees(nuPrime),
    nuDoublePrime: toDegrees(twiceNuDoublePrime / 2),
  };
}
