import { readNavigationBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { withinMs } from '../../lib/within-ms.ts';
import {
  endLeaving,
  isLeaving,
  noteLeaving,
  unfinishedLeavings,
} from '../account/deletion/unfinished-leavings.ts';
import { LAST_VIEW_KEY } from '../addresses/chart-address.ts';
import { rememberReturnTo } from '../addresses/return-to.ts';
import { forgetAcknowledgement } from '../auth/acknowledgement.ts';
import type { AccountTrace } from '../auth/session-keeper.ts';
import { SESSION_EVENT } from '../auth/signed-in-identity.ts';
import { forgetKeptCount } from '../records/kept-count.ts';
import { durablePrefs } from '../storage/durable-prefs.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { LEFT_PACKS_KEY } from '../tiles/packs/pack-changes.ts';
import { loadAhead } from '../ui/loaded-later.tsx';
import { deliverNow } from './keep-delivering.ts';

/**
 * What an account leaves on the device and must not outlive its sign-in, in the order in which it
 * goes. Each store of account data puts its own line here. Code that comes on demand can't be had
 * without a network, unless the page has used it before.
 */
export const ACCOUNT_TRACES: readonly AccountTrace[] = [
  // Sent first: it would go with the records.
  { keptBy: 'device', forget: (userId) => userId && deliverNow(userId) },
  {
    keptBy: 'page',
    forget: async () => (await import('../tiles/mirl-tile-token.ts')).clearMirlTileTokens(),
  },
  { keptBy: 'device', forget: forgetRecords },
  { keptBy: 'device', forget: forgetAcknowledgement },
  // A chart that is still open elsewhere may have counted what was left.
  { keptBy: 'page', forget: (userId) => userId && forgetKeptCount(userId) },
  { keptBy: 'page', forget: () => rememberReturnTo(null) },
  { keptBy: 'device', forget: () => durablePrefs.remove(LAST_VIEW_KEY) },
  // The application hands it to the next chart after a power cut, whoever opens that.
  { keptBy: 'device', forget: () => readNavigationBridge()?.keepNavigation(null) },
];

/** However the sign-in ends, other tabs hear of it within this. */
const END_WAIT_MS = 10_000;

const loadTeardown = () => import('../account/deletion/account-teardown.ts');
loadAhead(loadTeardown);

async function forgetRecords(userId: string | null, signal: AbortSignal): Promise<void> {
  if (!userId) return;
  // Its code may never come, and the tab may be closed.
  noteLeaving(userId);
  const { forgetAccountData } = await loadTeardown();
  const isDue = () => !signal.aborted;
  // A tab that still knows of the sign-in would fetch the records again.
  const { ok } = await forgetAccountData(hostPlatform, userId, { isDue, until: signInEnds() });
  // A page that was opened meanwhile took the account for one that is back.
  if (!ok && !signal.aborted) noteLeaving(userId);
}

const signInEnds = (): Promise<unknown> => {
  const ended = new Promise((resolve) =>
    window.addEventListener(SESSION_EVENT, resolve, { once: true }),
  );
  return withinMs(END_WAIT_MS, ended, () => undefined);
};

/** Answers whether something of somebody who has left is still on the device. */
export async function finishLeavings(signedIn: string | null): Promise<boolean> {
  // Nobody could tell what was to go from what is made now, so all of it stays.
  if (signedIn) endLeaving(signedIn);
  await finishLeftPacks().catch((error: unknown) =>
    console.warn('[account] chart files without a record are still here', error),
  );
  const absent = unfinishedLeavings();
  await Promise.all(absent.map(finish));
  return absent.some(isLeaving);
}

const finish = (userId: string): Promise<unknown> =>
  loadTeardown().then(
    ({ forgetAccountData }) =>
      forgetAccountData(hostPlatform, userId, { isDue: () => isLeaving(userId) }),
    (error: unknown) => console.warn('[account] an earlier sign-out is not finished', error),
  );

async function finishLeftPacks(): Promise<void> {
  const left = await hostPlatform.kv.get(LEFT_PACKS_KEY).catch(() => null);
  if (left === null) return;
  const { PackStore } = await import('../tiles/packs/pack-store.ts');
  await new PackStore(hostPlatform).removeLeft();
}
