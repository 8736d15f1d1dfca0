/** How the boats on this device stand to those on the account. */
export type GarageSyncStatus =
  | { kind: 'current'; awaitingConsent: boolean; tooLarge: boolean }
  | { kind: 'off' | 'offline' | 'unreachable' | 'stopping' | 'unavailable' };

/** What is known soon, and what is known in the end. Neither ever fails. */
export interface GarageSyncCheck {
  first: Promise<GarageSyncStatus>;
  settled: Promise<GarageSyncStatus>;
}

/** Nothing carries boats to the account yet. */
export function checkGarageSync(): GarageSyncCheck {
  const answer = Promise.resolve<GarageSyncStatus>({ kind: 'unavailable' });
  return { first: answer, settled: answer };
}
