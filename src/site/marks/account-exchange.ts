import { createValueStore, type ReadStore } from '../../lib/value-store.ts';
import { isPageHidden, onPageVisible } from '../device/page-hidden.ts';
import { attemptSync, type RecordSync, type RecordSyncState } from '../sync/record-sync.ts';

/** How marks or routes stand with the account. */
export interface AccountStanding {
  state: RecordSyncState;
  /** Ids of records that were edited elsewhere too, and are held back. */
  conflicts: readonly string[];
  /** Whether anything has been asked for yet. */
  isAsked: boolean;
}

/** What is said of a sync that is on, apart from that. */
const UNDER_CONSENT: Partial<Record<RecordSyncState, RecordSyncState>> = {
  'waypoint-sync-off': 'on',
  refused: 'on',
  failed: 'on',
};

const NO_NEWS = { toTake: false, toSend: false };

/** A router stays up while its line to the shore is gone: no event tells when that is back. */
const NEXT_TRY_MS = [30_000, 60_000, 120_000, 300_000];

/** Two devices lie side by side, and one shows what is marked on the other. */
const LOOK_MS = 60_000;

/**
 * Asks the account from the moment it is begun: then, and whenever the page comes back or the line changes.
 * In between it looks whether there is anything to ask for.
 */
export class AccountExchange implements ReadStore<AccountStanding> {
  readonly #account: RecordSync;
  readonly #standing = createValueStore<AccountStanding>({
    state: 'syncing',
    conflicts: [],
    isAsked: false,
  });
  #end: (() => void) | null = null;
  #nextTry: ReturnType<typeof setTimeout> | undefined;
  #failures = 0;

  constructor(account: RecordSync) {
    this.#account = account;
  }

  readonly get = (): AccountStanding => this.#standing.get();
  readonly subscribe = (listener: () => void): (() => void) => this.#standing.subscribe(listener);

  readonly begin = (): void => {
    if (this.#end) return;
    const ask = () => void this.ask();
    const endVisible = onPageVisible(ask);
    const looking = setInterval(() => {
      if (!isPageHidden()) void this.look();
    }, LOOK_MS);
    const lineChanges = ['online', 'offline'];
    for (const event of lineChanges) window.addEventListener(event, ask);
    this.#end = () => {
      endVisible();
      clearInterval(looking);
      for (const event of lineChanges) window.removeEventListener(event, ask);
    };
    ask();
  };

  readonly end = (): void => {
    clearTimeout(this.#nextTry);
    this.#end?.();
    this.#end = null;
  };

  readonly ask = async (): Promise<void> => {
    const tell = (change: Partial<AccountStanding>) =>
      this.#standing.set({ ...this.get(), isAsked: true, ...change });
    const outcome = await attemptSync(this.#account, (state) => tell({ state }));
    if (outcome) tell({ conflicts: outcome.conflicts });
    this.#planNextTry();
  };

  /** For whoever is about to read how it stands: another device may have turned the sync on or off. */
  readonly review = async (): Promise<void> => {
    if (!this.#end || this.get().state === 'syncing') return;
    const consent = await this.#account.consent().catch(() => null);
    const status = consent?.withdrawalPending ? 'off' : consent?.status;
    const { state } = this.get();
    const isNew = status && status !== 'unreadable' && status !== (UNDER_CONSENT[state] ?? state);
    await (isNew && state !== 'syncing' ? this.ask() : this.look());
  };

  /** Asks once there is something to take or to send: nobody is to see a check that finds nothing. */
  readonly look = async (): Promise<void> => {
    const { state } = this.get();
    if (!this.#end || state === 'syncing') return;
    const { toTake, toSend } = await this.#account.news().catch(() => NO_NEWS);
    // While sync is off, everything here would be there to send.
    if (toTake || (toSend && state === 'on')) await this.ask();
  };

  #planNextTry(): void {
    clearTimeout(this.#nextTry);
    const { state } = this.get();
    const hasFailed = state === 'failed' || state === 'unreadable';
    if (!hasFailed || !this.#end) {
      this.#failures = 0;
      return;
    }
    const wait = NEXT_TRY_MS[Math.min(this.#failures, NEXT_TRY_MS.length - 1)];
    this.#failures += 1;
    this.#nextTry = setTimeout(() => {
      // A page that nobody sees asks when it comes back.
      if (!isPageHidden()) void this.ask();
    }, wait);
  }
}
