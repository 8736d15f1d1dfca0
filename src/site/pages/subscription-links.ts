import {
  getSiteFunction,
  postSiteFunction,
  type SiteFunctionResult,
} from './common/site-functions.ts';

/** What became of a link in an e-mail of the mailing list. */
export type LinkState = 'loading' | 'valid' | 'success' | 'already_done' | 'invalid' | 'error';

/** The server functions behind the two kinds of unsubscribe links. */
export type UnsubscribeFunction = 'unsubscribe-marketing' | 'handle-email-unsubscribe';

const confirmations = new Map<string, Promise<LinkState>>();

/** Opening the link confirms, and spends it. Whoever asks again for the same one gets the same answer. */
export function confirmSubscription(token: string): Promise<LinkState> {
  const known = confirmations.get(token);
  if (known) return known;
  const confirmation = postSiteFunction('confirm-marketing-subscription', { token }).then(
    (answer) => {
      if (answer.transportFailed) confirmations.delete(token);
      return readConfirmation(answer);
    },
  );
  confirmations.set(token, confirmation);
  return confirmation;
}

/** Whether the link still does something. */
export async function checkUnsubscribe(
  name: UnsubscribeFunction,
  token: string,
): Promise<LinkState> {
  const { ok, data, transportFailed } = await getSiteFunction(name, { token });
  if (transportFailed) return 'error';
  if (data?.already_unsubscribed === true) return 'already_done';
  return ok && data?.valid === true ? 'valid' : 'invalid';
}

export async function unsubscribe(name: UnsubscribeFunction, token: string): Promise<LinkState> {
  const { data, transportFailed } = await postSiteFunction(name, { token });
  if (transportFailed || data?.success !== true) return 'error';
  return data.already_unsubscribed === true ? 'already_done' : 'success';
}

function readConfirmation({ ok, data, transportFailed }: SiteFunctionResult): LinkState {
  if (transportFailed) return 'error';
  if (!ok || data?.success !== true) return 'invalid';
  return data.already_confirmed === true ? 'already_done' : 'success';
}
