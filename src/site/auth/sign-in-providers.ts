import { listed } from '../../lib/listed.ts';
import { BUILD_SETTINGS } from '../build-settings.ts';

export type Provider = 'apple' | 'google';

const ALL: readonly { id: Provider; name: string }[] = [
  { id: 'apple', name: 'Apple' },
  { id: 'google', name: 'Google' },
];

/** Who this site's operator lets people sign in with, beside e-mail and password. */
export const SIGN_IN_PROVIDERS = ALL.filter(({ id }) =>
  BUILD_SETTINGS.signInProviders.includes(id),
);

/** As in "You sign in with an email address and a password, with Apple or with Google." */
export const SIGN_IN_WAYS = listed(
  ['with an email address and a password', ...SIGN_IN_PROVIDERS.map(({ name }) => `with ${name}`)],
  'or',
);
