/*
 * Supplies the sentences that tell the user how syncing stands. One function returns a record
 * keyed by sync state, so a caller looks a sentence up instead of branching. The nouns come from
 * the caller, which lets marks and routes share the wording. The remaining words are fixed, apart
 * from two functions that pick singular or plural by a count. Both parts name the device by the
 * same host word, read once when the module loads.
 */
import { hostWords } from '../device/host-words.ts';
import type { RecordSyncState } from '../sync/record-sync.ts';

const { thisHost } = hostWords;

/** What is said of marks, or of routes, and the account. */
export function syncSentences({
  saved,
  items,
  sync,
}: {
  /** The saved items with a capital letter, to open a sentence with. */
  saved: string;
  /**
   * The same noun within a sentence. It follows "these" and takes "have", so it must be a plural.
   */
  items: string;
  sync: string;
}): Readonly<Record<RecordSyncState, string>> {
  // The return type demands an entry for each member of RecordSyncState, so a state added to that
  // union doesn't compile until it has a sentence here.
  return {
    on: `On. ${saved} are uploaded to your DUDAriva account and appear on your other signed-in devices.`,
    off: `Off. ${saved} stay in ${thisHost} and are not uploaded.`,
    'waypoint-sync-off':
      'On, but waypoint sync is off, so nothing is uploaded or downloaded. A route is a list of your marks, and the marks are what waypoint sync carries — turn that on as well and your routes will follow.',
    pending:
      'On, but the record of your decision has not reached our servers yet, so nothing has been uploaded.',
    unreadable: `There is no connection to your account, so we could not check whether ${sync} is on. Nothing has been uploaded or downloaded.`,
    'signed-out': `Sign in to choose whether these ${items} sync to your account.`,
    unavailable: `Not available on this deployment. ${saved} stay in ${thisHost}.`,
    syncing: 'Checking your account… nothing has been uploaded or downloaded yet in this attempt.',
    refused: `Your account could not take all of these ${items}: there are too many, or one is too large. They are still saved in ${thisHost}, and the others are uploaded.`,
    failed: `We could not reach your account, so these ${items} have not been uploaded. They are still saved in ${thisHost}.`,
  };
}

export const SYNC_SECTION_WORDS = {
  head: 'SYNC',
  manage: 'Manage sync in your account',
  unsynced: (count: number): string =>
    count === 1
      ? `1 change on this device has not been uploaded yet. It is saved in ${thisHost}.`
      : `${count} changes on this device have not been uploaded yet. They are saved in ${thisHost}.`,
  // Noun, verb and advice all change with the number, so each form is written out whole. A count
  // of 0 would take the plural form.
  held: (count: number): string =>
    count === 1
      ? '1 of these was also edited on another device, and is held back. Edit it here once more to keep both versions, or delete it here to keep the other one.'
      : `${count} of these were also edited on another device, and are held back. Edit one here once more to keep both versions, or delete it here to keep the other one.`,
  check: 'Check again',
  checkName: 'Check sync again',
};
