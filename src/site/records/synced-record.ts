import * as v from 'valibot';
import { eachOf, filledText, finite, orNull, readerOf, record } from '../../lib/schema.ts';
import { readDeviceId } from '../storage/device-id.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { Sha256 } from '../storage/sha256.ts';

/** What every record that may follow its account carries beside what it is about. */
export const SYNCED_MEMBERS = {
  /** A lower-case UUID, for life. */
  id: filledText,
  createdAt: finite,
  /** Never goes back, however wrong the clock. */
  updatedAt: finite,
  /** A deleted record stays as a mark, so that the deletion can reach other devices. */
  deletedAt: orNull(finite),
  /** The revision: 1 at first, and one more with every write. */
  rev: finite,
  /** The device that wrote last. */
  deviceId: v.fallback(v.string(), ''),
  /** The highest revision that the backend has confirmed. */
  syncedRev: orNull(finite),
  /** The revision that its user wrote last: null for this one, 0 for none since the account had it. */
  editedRev: orNull(finite),
  /** Digests of what it said before, by which an older copy is known when it comes back from elsewhere. */
  past: v.pipe(eachOf(v.string()), v.readonly()),
};

const PAST_MAX = 20;

const SYNCED = record(SYNCED_MEMBERS);

export type SyncedRecord = Readonly<v.InferOutput<typeof SYNCED>>;

export const parseSynced: (value: unknown) => SyncedRecord | null = readerOf(SYNCED);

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
  editedRev: null,
  past: [],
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
  editedRev: null,
  past: pastWith(record),
});

/** A change that follows from another one, and is no word of the user's about this record. */
export const adjust = <Kept extends SyncedRecord>(
  record: Kept,
  writer: Writer,
  change: Partial<Omit<Kept, keyof SyncedRecord>>,
): Kept => ({
  ...revise(record, writer, change),
  deviceId: record.deviceId,
  editedRev: isEdited(record) ? editedRev(record) : 0,
});

export const tombstone = <Kept extends SyncedRecord>(record: Kept, writer: Writer): Kept => ({
  ...revise(record, writer, {}),
  deletedAt: record.deletedAt ?? Math.max(writer.now, record.updatedAt),
});

/** After sync was withdrawn: as if the backend had never had it. */
export const forgetSync = <Kept extends SyncedRecord>(record: Kept): Kept => ({
  ...record,
  syncedRev: null,
  editedRev: isEdited(record) ? record.editedRev : 0,
});

export const isUnsynced = ({ rev, syncedRev }: SyncedRecord): boolean => rev !== syncedRev;

export const editedRev = ({ rev, editedRev }: SyncedRecord): number => editedRev ?? rev;

/** Whether its user has written it since the account had it: an untouched copy may wait to be sent, too. */
export const isEdited = (record: SyncedRecord): boolean =>
  isUnsynced(record) && editedRev(record) > (record.syncedRev ?? 0);

/** What a record has said until now, for the version that comes after it. */
export const pastWith = <Kept extends SyncedRecord>(record: Kept): readonly string[] =>
  [...record.past, digestOf(record)].slice(-PAST_MAX);

/** Whether this device's record once said what the other one says. */
export const isPast = (other: SyncedRecord, record: SyncedRecord): boolean =>
  record.past.includes(digestOf(other));

/** Of what the user has said of it; what was never said counts as cleared. */
function digestOf(record: SyncedRecord): string {
  const said = Object.entries(record)
    .filter(([name, value]) => !(name in SYNCED_MEMBERS) && value !== null)
    .sort(([one], [other]) => (one < other ? -1 : 1));
  const text = new TextEncoder().encode(JSON.stringify(said));
  return new Sha256().update(text).hex().slice(0, 16);
}
