import { finiteOrNull, isFiniteNumber, isRecord } from '../../lib/unknown-values.ts';
import { readDeviceId } from '../storage/device-id.ts';
import type { HostPlatform } from '../storage/platform.ts';

/** What every record that may follow its account carries beside what it is about. */
export interface SyncedRecord {
  /** A lower-case UUID, for life. */
  readonly id: string;
  readonly createdAt: number;
  /** Never goes back, however wrong the clock. */
  readonly updatedAt: number;
  /** A deleted record stays as a mark, so that the deletion can reach other devices. */
  readonly deletedAt: number | null;
  /** The revision: 1 at first, and one more with every write. */
  readonly rev: number;
  /** The device that wrote last. */
  readonly deviceId: string;
  /** The highest revision that the backend has confirmed. */
  readonly syncedRev: number | null;
}

/** Who writes, and when. */
export interface Writer {
  now: number;
  deviceId: string;
}

export const writerOf = async (platform: HostPlatform, now: number): Promise<Writer> => ({
  now,
  deviceId: await readDeviceId(platform.kv),
});

export const newRecord = (id: string, { now, deviceId }: Writer): SyncedRecord => ({
  id: id.toLowerCase(),
  createdAt: now,
  updatedAt: now,
  deletedAt: null,
  rev: 1,
  deviceId,
  syncedRev: null,
});

export const revise = <Kept extends SyncedRecord>(
  record: Kept,
  { now, deviceId }: Writer,
  change: Partial<Omit<Kept, keyof SyncedRecord>>,
): Kept => ({
  ...record,
  ...change,
  rev: record.rev + 1,
  updatedAt: Math.max(now, record.updatedAt),
  deviceId,
});

export const tombstone = <Kept extends SyncedRecord>(record: Kept, writer: Writer): Kept => ({
  ...revise(record, writer, {}),
  deletedAt: record.deletedAt ?? Math.max(writer.now, record.updatedAt),
});

/** After sync was withdrawn: as if the backend had never had it. */
export const forgetSync = <Kept extends SyncedRecord>(record: Kept): Kept => ({
  ...record,
  syncedRev: null,
});

export const isUnsynced = ({ rev, syncedRev }: SyncedRecord): boolean => rev !== syncedRev;

export function parseSynced(value: unknown): SyncedRecord | null {
  if (!isRecord(value)) return null;
  const { id, createdAt, updatedAt, rev, deviceId } = value;
  if (typeof id !== 'string' || id === '' || !isFiniteNumber(rev)) return null;
  if (!isFiniteNumber(createdAt) || !isFiniteNumber(updatedAt)) return null;
  return {
    id,
    createdAt,
    updatedAt,
    rev,
    deletedAt: finiteOrNull(value.deletedAt),
    deviceId: typeof deviceId === 'string' ? deviceId : '',
    syncedRev: finiteOrNull(value.syncedRev),
  };
}
