import { membersOf, textOrNull } from '../../../lib/unknown-values.ts';

/** Carried along on the way to the sign-in page: show the form at once, with this address in it. */
export const chooserState = (email = '') =>
  email ? { account: 'form', email } : { account: 'form' };

export function readChooserState(state: unknown): { chosen: boolean; email: string } {
  const { account, email } = membersOf(state);
  return { chosen: account === 'form', email: textOrNull(email) ?? '' };
}
