import { accountRecords, type NotFound } from '../../records/account-records.ts';
import { type ActionResult, refused } from '../../records/action-result.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { mintRowId } from '../../storage/uuid.ts';
import {
  createMaintenanceEntry,
  deleteMaintenanceEntry,
  editMaintenanceEntry,
  isRecordableEntry,
  type MaintenanceContent,
  type MaintenanceEntry,
  parseMaintenanceEntry,
} from './maintenance-entry.ts';

/** Entries stay on the device; nothing carries them to the account. */
export const maintenanceStore = accountRecords('maintenance', parseMaintenanceEntry);

type Empty = { kind: 'empty' };

export async function createLocalEntry(
  platform: HostPlatform,
  userId: string,
  fields: Pick<MaintenanceEntry, 'boatId' | 'boatName'> & MaintenanceContent,
  now = Date.now(),
): Promise<ActionResult<MaintenanceEntry, Empty | { kind: 'no-boat' }>> {
  if (fields.boatId === '') return refused({ kind: 'no-boat' });
  const entry = createMaintenanceEntry({ ...fields, id: mintRowId() }, now);
  if (!isRecordableEntry(entry)) return refused({ kind: 'empty' });
  await maintenanceStore(platform).put(userId, entry);
  return { ok: true, record: entry };
}

/** The boat that an entry is about, and her name then, never change. */
export const updateLocalEntry = (
  platform: HostPlatform,
  userId: string,
  entryId: string,
  changes: Partial<MaintenanceContent>,
  now = Date.now(),
): Promise<ActionResult<MaintenanceEntry, Empty | NotFound>> =>
  maintenanceStore(platform).edit<Empty | NotFound>(userId, entryId, (entry) => {
    if (entry.deletedAt !== null) return refused({ kind: 'not-found' });
    const record = editMaintenanceEntry(entry, now, changes);
    return isRecordableEntry(record) ? { ok: true, record } : refused({ kind: 'empty' });
  });

export const deleteLocalEntry = (
  platform: HostPlatform,
  userId: string,
  entryId: string,
  now = Date.now(),
): Promise<ActionResult<MaintenanceEntry, NotFound>> =>
  maintenanceStore(platform).edit<NotFound>(userId, entryId, (entry) => ({
    ok: true,
    record: deleteMaintenanceEntry(entry, now),
  }));

/** The entries that were not removed, the newest first. */
export const visibleEntries = (entries: readonly MaintenanceEntry[]): MaintenanceEntry[] =>
  entries
    .filter(({ deletedAt }) => deletedAt === null)
    .sort((one, other) => other.recordedAt - one.recordedAt || (one.id < other.id ? 1 : -1));
