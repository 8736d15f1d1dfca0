import { forgetAcknowledgement } from '../auth/consent.ts';
import type { AccountTrace } from '../auth/session-keeper.ts';
import { rememberReturnTo } from '../return-to.ts';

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
  { keptBy: 'device', forget: forgetAcknowledgement },
  { keptBy: 'page', forget: () => rememberReturnTo(null) },
];
