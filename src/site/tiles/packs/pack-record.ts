import * as v from 'valibot';
import { filledText, finite, orNull, readerOf, record } from '../../../lib/schema.ts';
import { membersOf } from '../../../lib/unknown-values.ts';

/** What stands in a record that was made before the service had named a build. */
export const UNKNOWN_BUILD = 'unknown';

export type PackFailure =
  | { kind: 'unreachable' }
  | { kind: 'not-started'; detail: string }
  | { kind: 'refused'; status: number; code: string | null }
  | { kind: 'short'; got: number; expected: number }
  | { kind: 'no-digest' }
  | { kind: 'digest-mismatch'; got: string; expected: string }
  | { kind: 'storage'; message: string }
  /** The device ran full; so many more bytes of room are needed. */
  | { kind: 'full'; missing: number }
  /** The file of a ready pack is gone, or no longer what it was. */
  | { kind: 'evicted'; expected: number; found: number | null }
  /** The page ended while it was loading the pack. */
  | { kind: 'interrupted'; kept: number };

const packFormat = v.picklist(['pmtiles', 'mbtiles']);
export type PackFormat = v.InferOutput<typeof packFormat>;

const number = v.fallback(finite, 0);

/** What is known of one chart pack that an account has on this device, or is getting. */
const packRecord = v.pipe(
  record({
    /** The region and the build, joined. */
    id: filledText,
    region: filledText,
    /** The tile set that the pack serves; earlier releases had none but the region's own. */
    source: orNull(v.string()),
    buildId: filledText,
    /** Equal to the tile service's own tag while both have the same build. */
    buildTag: v.fallback(v.string(), UNKNOWN_BUILD),
    format: packFormat,
    path: filledText,
    expectedBytes: number,
    expectedSha256: orNull(v.string()),
    state: v.picklist(['downloading', 'partial', 'ready', 'failed']),
    writtenBytes: number,
    /** In milliseconds since the epoch. */
    updatedAt: number,
    /** Why it failed, or stopped half way. */
    failure: orNull(v.custom<PackFailure>((value) => typeof membersOf(value).kind === 'string')),
  }),
  v.transform((pack) => ({ ...pack, source: pack.source || pack.region })),
);
export type PackRecord = v.InferOutput<typeof packRecord>;

/** Reads what an earlier release may have left; null when a pack can't be found by it. */
export const readPackRecord = readerOf(packRecord);

export const packId = (region: string, buildId: string): string => `${region}:${buildId}`;

/** Accounts on one device share the file of a build. */
export const packPath = (region: string, buildId: string, format: PackFormat): string =>
  `packs/${region}/${buildId}.${format}`;

export const noticePath = (region: string, buildId: string): string =>
  `packs/${region}/${buildId}.tiles.json`;

export interface NewPack {
  region: string;
  /** The region itself when the service names none. */
  source?: string | null;
  buildId: string;
  buildTag: string;
  format: PackFormat;
  expectedBytes: number;
  expectedSha256: string | null;
}

export function newPackRecord({ source, ...pack }: NewPack, now: number): PackRecord {
  const { region, buildId, format } = pack;
  return {
    ...pack,
    id: packId(region, buildId),
    source: source ?? region,
    path: packPath(region, buildId, format),
    state: 'downloading',
    writtenBytes: 0,
    updatedAt: now,
    failure: null,
  };
}

export const markWritten = (record: PackRecord, bytes: number, now: number): PackRecord => ({
  ...record,
  writtenBytes: bytes,
  updatedAt: now,
});

export const markFailed = (record: PackRecord, failure: PackFailure, now: number): PackRecord => ({
  ...record,
  state: 'failed',
  failure,
  updatedAt: now,
});

export const markPartial = (
  record: PackRecord,
  bytes: number,
  failure: PackFailure | null,
  now: number,
): PackRecord => ({ ...markWritten(record, bytes, now), state: 'partial', failure });

/** Ready only when the file is, to the last byte, what the service has published. */
export function verifyPack(
  record: PackRecord,
  measured: { bytes: number; sha256: string | null },
  now: number,
): PackRecord {
  const { expectedBytes, expectedSha256: expected } = record;
  const written = markWritten(record, measured.bytes, now);
  if (measured.bytes !== expectedBytes) {
    const failure = { kind: 'short', got: measured.bytes, expected: expectedBytes } as const;
    return markFailed(written, failure, now);
  }
  if (expected === null) return markFailed(written, { kind: 'no-digest' }, now);
  const got = measured.sha256?.toLowerCase() ?? '';
  if (got !== expected.toLowerCase()) {
    return markFailed(written, { kind: 'digest-mismatch', got, expected }, now);
  }
  return { ...written, state: 'ready', failure: null };
}

/** The very same record while the file has its size; null is the size of a missing one. */
export function checkPackOnDisk(record: PackRecord, size: number | null, now: number): PackRecord {
  const { expectedBytes: expected } = record;
  return size === expected
    ? record
    : markFailed(record, { kind: 'evicted', expected, found: size }, now);
}

/** Whether a download of the answer's build can go on after the bytes that are kept. */
export const isResumable = (
  stored: PackRecord | null,
  answer: { buildId: string; bytes: number; sha256: string | null },
  kept: number,
): stored is PackRecord =>
  stored?.state === 'partial' &&
  stored.buildId === answer.buildId &&
  stored.expectedBytes === answer.bytes &&
  stored.expectedSha256 === answer.sha256 &&
  kept > 0 &&
  kept < answer.bytes;

export const isUsablePack = ({ state }: PackRecord): boolean => state === 'ready';
