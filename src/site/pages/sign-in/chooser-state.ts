/** Carried along on the way to the sign-in page: show the form at once, with this address in it. */
export const chooserState = (email = '') =>
  email ? { account: 'form', email } : { account: 'form' };

export function readChooserState(state: unknown): { chosen: boolean; email: string } {
  if (typeof state !== 'object' || state === null) return { chosen: false, email: '' };
  const email: unknown = Reflect.get(state, 'email');
  return {
    chosen: Reflect.get(state, 'account') === 'form',
    email: typeof email === 'string' ? email : '',
  };
}
