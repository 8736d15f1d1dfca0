import type { SiteFunctionResult } from './common/site-functions.ts';

/** How far a link from one of the mailing list's letters has come. */
export type SubscriptionState =
  'loading' | 'valid' | 'success' | 'already_done' | 'invalid' | 'error';

export function afterConfirming({ ok, data, transportFailed }: SiteFunctionResult) {
  if (transportFailed) return 'error';
  if (!ok || data?.success !== true) return 'invalid';
  return data.already_confirmed === true ? 'already_done' : 'success';
}

/** Who has left the list already is told so, whatever else is true of the link. */
export function afterCheck({ ok, data, transportFailed }: SiteFunctionResult) {
  if (transportFailed) return 'error';
  if (data?.already_unsubscribed === true) return 'already_done';
  return ok && data?.valid === true ? 'valid' : 'invalid';
}

/** The link was good a moment ago, so a refusal is a fault of ours. */
export function afterAction({ data, transportFailed }: SiteFunctionResult) {
  if (transportFailed || data?.success !== true) return 'error';
  return data.already_unsubscribed === true ? 'already_done' : 'success';
}
