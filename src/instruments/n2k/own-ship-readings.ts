import { normalizeDegrees, type Position, toDegrees } from '../../lib/geodesy.ts';
import { saidLately } from '../position-fix/said-lately.ts';
import { READ_SET } from './canboat/read-set.ts';
import { readNumber } from './decode.ts';

/** What comes beside a position. Readings of one moment carry the same `sid`, if any. */
export interface Motion {
  sid: number | null;
  sogMps: number | null;
  cogRadians: number | null;
  reference: number | null;
}

/** Standard deviations of the position's error. */
export interface Noise {
  sid: number | null;
  latitudeSigmaM: number | null;
  longitudeSigmaM: number | null;
}

/** A full position, and what the device says of the fix. */
export interface GnssReading {
  sid: number | null;
  method: number | null;
  hdop: number | null;
  satellites: number | null;
  position: Position | null;
}

const RAPID = READ_SET[129025];
const GNSS = READ_SET[129029];
const MOTION = READ_SET[129026];
const NOISE = READ_SET[129542];

export const readMotion = (data: Uint8Array): Motion => ({
  sid: readNumber(data, MOTION.sid),
  sogMps: readNumber(data, MOTION.sog),
  cogRadians: readNumber(data, MOTION.cog),
  reference: readNumber(data, MOTION.cogReference),
});

export const readNoise = (data: Uint8Array): Noise => ({
  sid: readNumber(data, NOISE.sid),
  latitudeSigmaM: readNumber(data, NOISE.stdOfLatError),
  longitudeSigmaM: readNumber(data, NOISE.stdOfLonError),
});

export function readGnss(data: Uint8Array): GnssReading {
  const hdop = readNumber(data, GNSS.hdop);
  return {
    sid: readNumber(data, GNSS.sid),
    method: readNumber(data, GNSS.method),
    hdop: hdop !== null && hdop < 0 ? null : hdop,
    satellites: readNumber(data, GNSS.numberOfSvs),
    position: onEarth(readNumber(data, GNSS.latitude), readNumber(data, GNSS.longitude)),
  };
}

export const readRapidPosition = (data: Uint8Array): Position | null =>
  onEarth(readNumber(data, RAPID.latitude), readNumber(data, RAPID.longitude));

function onEarth(latitude: number | null, longitude: number | null): Position | null {
  if (latitude === null || longitude === null) return null;
  return Math.abs(latitude) > 90 || Math.abs(longitude) > 180 ? null : { latitude, longitude };
}

export interface Course {
  degrees: number | null;
  /** Why a course that was sent is not used. */
  notRead: 'magnetic' | 'noReference' | null;
}

const TRUE_NORTH = 0;
const MAGNETIC_NORTH = 1;

export function courseOf(motion: Motion | null): Course {
  if (!motion || motion.cogRadians === null) return { degrees: null, notRead: null };
  if (motion.reference === MAGNETIC_NORTH) return { degrees: null, notRead: 'magnetic' };
  if (motion.reference !== TRUE_NORTH) return { degrees: null, notRead: 'noReference' };
  return { degrees: normalizeDegrees(toDegrees(motion.cogRadians)), notRead: null };
}

/** More readings than arrive between two positions, even where positions are rare. */
const MAX_READINGS = 64;

/** The readings of one kind until they are cleared, the latest last. */
export class CycleReadings<Reading extends { sid: number | null }> {
  readonly #readings: { reading: Reading; at: number }[] = [];

  add(reading: Reading, at: number): void {
    this.#readings.push({ reading, at });
    if (this.#readings.length > MAX_READINGS) this.#readings.shift();
  }

  latest(now: number): Reading | null {
    return saidLately(this.#readings.at(-1), now)?.reading ?? null;
  }

  /** The reading with this sequence id, which is of the same moment. */
  ofMoment(sid: number | null, now: number): Reading | null {
    if (sid === null) return null;
    return (
      saidLately(
        this.#readings.findLast(({ reading }) => reading.sid === sid),
        now,
      )?.reading ?? null
    );
  }

  clear(): void {
    this.#readings.length = 0;
  }
}
