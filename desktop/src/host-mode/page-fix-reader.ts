import type { QualityTier } from '../../../src/instruments/position-fix/fix-sample.ts';
import { isFiniteNumber, isRecord, oneOf } from '../../../src/lib/unknown-values.ts';

/** The position that the chart page read from a Signal K server. */
export interface PageFixReading {
  /** Host and port of the server. */
  where: string;
  /** Null while the page has no position. */
  fix: PagePosition | null;
}

export interface PagePosition {
  at: number;
  latitude: number;
  longitude: number;
  courseDegreesTrue: number | null;
  speedMps: number | null;
  tier: QualityTier;
  basis: string | null;
  held: boolean;
}

const QUALITY_TIERS = ['ordinary', 'degraded', 'unusable'] as const satisfies QualityTier[];
const LONGEST_HOST = 255;
const LONGEST_BASIS = 128;

export function asPageFix(raw: unknown): PageFixReading | null {
  if (!isRecord(raw) || raw.v !== 1 || !isRecord(raw.server)) return null;
  const { host, port } = raw.server;
  const isPlace =
    typeof host === 'string' &&
    host.length > 0 &&
    host.length <= LONGEST_HOST &&
    Number.isInteger(port) &&
    Number(port) >= 1 &&
    Number(port) <= 65_535;
  if (!isPlace) return null;
  const where = `${host}:${port}`;
  if (raw.fix === null) return { where, fix: null };
  const fix = asPosition(raw.fix);
  return fix && { where, fix };
}

function asPosition(value: unknown): PagePosition | null {
  if (!isRecord(value)) return null;
  const { at, latitude, longitude, courseDegreesTrue, speedMps, basis, held } = value;
  const tier = oneOf(QUALITY_TIERS, value.tier);
  const isWhole =
    isWithin(latitude, 90) &&
    isWithin(longitude, 180) &&
    isFiniteNumber(at) &&
    at > 0 &&
    isNumberOrNull(courseDegreesTrue) &&
    isNumberOrNull(speedMps) &&
    (basis === null || (typeof basis === 'string' && basis.length <= LONGEST_BASIS)) &&
    typeof held === 'boolean';
  return isWhole && tier
    ? { at, latitude, longitude, courseDegreesTrue, speedMps, tier, basis, held }
    : null;
}

const isWithin = (value: unknown, most: number): value is number =>
  isFiniteNumber(value) && Math.abs(value) <= most;

const isNumberOrNull = (value: unknown): value is number | null =>
  value === null || isFiniteNumber(value);
