import { createValueStore, type ReadStore } from '../../lib/value-store.ts';
import type { ActionResult } from '../records/action-result.ts';
import { type ChangeAnswer, changeAnswer } from '../records/change-answer.ts';
import type { LiveRecords } from '../records/live-records.ts';
import { isUnsynced, type SyncedRecord } from '../records/synced-record.ts';
import type { RecordSync, RecordSyncState } from '../sync/record-sync.ts';
import { AccountExchange } from './account-exchange.ts';

export const RECORDS_LOAD_DEADLINE_MS = 10_000;

export type RecordsActivity = 'loading' | 'loaded' | 'failed' | null;

/** What the device holds of the user's marks or routes. */
interface ReadRecords<Kept> {
  /** Those that exist, in the order in which they are listed. */
  records: readonly Kept[];
  /** Ids of deleted ones, as far as this device has heard of them. */
  deletedIds: ReadonlySet<string>;
  /** The device has given them once. */
  wasRead: boolean;
  activity: RecordsActivity;
}

/** The user's marks or routes, and how they stand with the account. */
export interface SavedRecords<Kept> extends ReadRecords<Kept> {
  syncState: RecordSyncState;
  /** Null while nothing has been asked for. */
  syncActivity: RecordSyncState | null;
  heldConflictIds: readonly string[];
  /** Those of the deleted ones that no edit on another device can bring back any more. */
  goneIds: ReadonlySet<string>;
  /** Whether changes wait for the account at all: they don't while sync is off. */
  isShared: boolean;
  /** Changes that wait for the account, deletions among them. */
  unsyncedCount: number;
}

export interface SavedListDeps<Kept> {
  userId: string;
  live: LiveRecords<Kept>;
  /** Those that exist, in the order in which they are listed. */
  visible(records: readonly Kept[]): readonly Kept[];
  account: RecordSync;
}

const NOTHING_READ = {
  records: [],
  deletedIds: new Set<string>(),
  sentDeletedIds: new Set<string>(),
  wasRead: false,
  activity: null,
  unsent: 0,
  wasSent: false,
};

/**
 * One kind of the user's records, for all of the chart screen. They are written on this device first, and
 * only then offered to the account.
 */
export class SavedList<Kept extends SyncedRecord> implements ReadStore<SavedRecords<Kept>> {
  readonly #deps: SavedListDeps<Kept>;
  readonly #exchange: AccountExchange;
  readonly #told;
  #read: ReadRecords<Kept> & {
    sentDeletedIds: ReadonlySet<string>;
    unsent: number;
    wasSent: boolean;
  } = NOTHING_READ;
  #deadline: ReturnType<typeof setTimeout> | undefined;

  constructor(deps: SavedListDeps<Kept>) {
    this.#deps = deps;
    this.#exchange = new AccountExchange(deps.account);
    this.#told = createValueStore(this.#describe());
  }

  readonly get = (): SavedRecords<Kept> => this.#told.get();
  readonly subscribe = (listener: () => void): (() => void) => this.#told.subscribe(listener);

  /** Follows the records from the moment they are wanted. Returns the end of that. */
  start(): () => void {
    const { live } = this.#deps;
    const ends = [
      live.subscribe(this.#hear),
      this.#exchange.subscribe(this.#tell),
      this.#exchange.end,
    ];
    this.#hear();
    return () => {
      clearTimeout(this.#deadline);
      for (const end of ends) end();
    };
  }

  /** Has them read. */
  want(): void {
    this.#deps.live.want();
  }

  /** Has them read, and exchanged with the account from now on. */
  share(): void {
    this.want();
    this.#exchange.begin();
  }

  readonly sync = (): Promise<void> => this.#exchange.ask();

  /** Exchanges them if there is anything new on either side, or a switch was turned elsewhere. */
  readonly look = (): Promise<void> => this.#exchange.review();

  /** Changes the user's records, and lets the account know afterwards. */
  async change(
    act: (userId: string) => Promise<ActionResult<{ id: string }>>,
  ): Promise<ChangeAnswer> {
    const answer = await changeAnswer(() => act(this.#deps.userId));
    if (answer.ok) void this.sync();
    return answer;
  }

  readonly #hear = (): void => {
    const list = this.#deps.live.get();
    clearTimeout(this.#deadline);
    if (!list) return;
    const { state, records } = list;
    const deleted = records.filter(({ deletedAt }) => deletedAt !== null);
    const idsOf = (some: readonly Kept[]) => new Set(some.map(({ id }) => id));
    this.#read = {
      records: this.#deps.visible(records),
      deletedIds: idsOf(deleted),
      sentDeletedIds: idsOf(deleted.filter((each) => !isUnsynced(each))),
      wasRead: this.#read.wasRead || state === 'read',
      activity: ({ unread: 'loading', read: 'loaded', failed: 'failed' } as const)[state],
      unsent: records.filter(isUnsynced).length,
      wasSent: records.some(({ syncedRev }) => syncedRev !== null),
    };
    if (state === 'unread') {
      // A list that is long in coming is reported as failed until it comes.
      this.#deadline = setTimeout(() => {
        this.#read = { ...this.#read, activity: 'failed' };
        this.#tell();
      }, RECORDS_LOAD_DEADLINE_MS);
    }
    this.#tell();
  };

  readonly #tell = (): void => this.#told.set(this.#describe());

  #describe(): SavedRecords<Kept> {
    const { unsent, wasSent, sentDeletedIds, ...read } = this.#read;
    const { state, conflicts, isAsked } = this.#exchange.get();
    const isShared = SHARED[state] ?? wasSent;
    return {
      ...read,
      syncState: state,
      syncActivity: isAsked ? state : null,
      heldConflictIds: conflicts,
      goneIds: isShared ? sentDeletedIds : read.deletedIds,
      isShared,
      unsyncedCount: isShared ? unsent : 0,
    };
  }
}

/** Null where it isn't known yet whether the user wants it: then it counts that the account has had some. */
const SHARED: Readonly<Record<RecordSyncState, boolean | null>> = {
  on: true,
  pending: true,
  failed: true,
  refused: true,
  syncing: null,
  unreadable: null,
  off: false,
  'waypoint-sync-off': false,
  'signed-out': false,
  unavailable: false,
};
