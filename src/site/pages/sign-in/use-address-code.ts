import { useEffect, useState } from 'react';
import { membersOf } from '../../../lib/unknown-values.ts';
import { withinMs } from '../../../lib/within-ms.ts';
import { isUnanswered } from '../../auth/auth-operations.ts';
import { loadBackend } from '../../auth/backend-access.ts';

/**
 * What became of the one-time code that the link of a letter, or a provider, puts into the address. The
 * backend's client takes it out once it has brought a session; until then, whoever is signed in here was
 * so before.
 */
export type AddressCode =
  | 'checking'
  /** Redeemed, or there never was one. */
  | 'none'
  /** It belongs to a sign-up or a question of another browser. */
  | 'foreign'
  | 'unanswered'
  | 'refused';

/** A harbour's network may take a request and never answer it. */
const ANSWER_WAIT_MS = 20_000;

const isInAddress = () => new URLSearchParams(location.search).has('code');

export function useAddressCode(): AddressCode {
  const [code, setCode] = useState<AddressCode>(() => (isInAddress() ? 'checking' : 'none'));
  useEffect(() => {
    if (!isInAddress()) return;
    let left = false;
    const follow = (state: AddressCode) => {
      if (!left) setCode(state);
    };
    const redeeming = redeemed();
    void withinMs<AddressCode>(ANSWER_WAIT_MS, redeeming, () => 'unanswered').then(follow);
    void redeeming.then(follow);
    return () => {
      left = true;
    };
  }, []);
  return code;
}

/** Its client redeems a code as soon as it is there, and then tells how that went. */
async function redeemed(): Promise<AddressCode> {
  try {
    const answer = await (await loadBackend())?.auth.initialize();
    if (!isInAddress()) return 'none';
    const error = answer?.error;
    if (!error || membersOf(error).code === 'bad_code_verifier') return 'foreign';
    return isUnanswered(error) ? 'unanswered' : 'refused';
  } catch {
    return 'unanswered';
  }
}
