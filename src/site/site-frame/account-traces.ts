import { withinMs } from '../../lib/within-ms.ts';
import {
  endLeaving,
  isLeaving,
  noteLeaving,
  unfinishedLeavings,
} from '../account/unfinished-leavings.ts';
import { rememberReturnTo } from '../addresses/return-to.ts';
import { forgetAcknowledgement } from '../auth/acknowledgement.ts';
import type { AccountTrace } from '../auth/session-keeper.ts';
import { forgetKeptCount } from '../records/kept-count.ts';
import { hostPlatform } from '../storage/host-platform.ts';

/**
 * What an account leaves on the device and must not outlive its sign-in, in the order in which it
 * goes. Each store of account data puts its own line here. Code that comes on demand can't be had
 * without a network, unless the page has used it before.
 */
export const ACCOUNT_TRACES: readonly AccountTrace[] = [
  {
    keptBy: 'page',
    forget: async () => (await import('../tiles/mirl-tile-token.ts')).clearMirlTileTokens(),
  },
  { keptBy: 'device', forget: forgetRecords },
  { keptBy: 'device', forget: forgetAcknowledgement },
  // A chart that is still open elsewhere may have counted what was left.
  { keptBy: 'page', forget: (userId) => userId && forgetKeptCount(userId) },
  { keptBy: 'page', forget: () => rememberReturnTo(null) },
];

/** Nobody waits longer for their own chart than this. */
const SETTLE_WAIT_MS = 10_000;

const loadTeardown = () => import('../account/account-teardown.ts');

async function forgetRecords(userId: string | null): Promise<void> {
  if (!userId) return;
  // Its code may never come, and the tab may be closed.
  noteLeaving(userId);
  await (await loadTeardown()).forgetAccountData(hostPlatform, userId);
}

/**
 * An account comes back before everything of it had gone. The rest goes first; what still can't go stays
 * hers, for nobody could tell it from what she adds now.
 */
export function settleAccount(userId: string): Promise<unknown> | null {
  if (!isLeaving(userId)) return null;
  return withinMs(SETTLE_WAIT_MS, finish(userId), () => {}).finally(() => endLeaving(userId));
}

/** Answers whether something of somebody who has left is still on the device. */
export async function finishLeavings(signedIn: string | null): Promise<boolean> {
  const absent = unfinishedLeavings().filter((userId) => userId !== signedIn);
  await Promise.all(absent.map(finish));
  return absent.some(isLeaving);
}

const finish = (userId: string): Promise<void> =>
  loadTeardown().then(
    ({ finishLeaving }) => finishLeaving(hostPlatform, userId),
    (error: unknown) => console.warn('[account] an earlier sign-out is not finished', error),
  );
