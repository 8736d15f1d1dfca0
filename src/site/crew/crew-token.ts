import { oneOf } from '../../lib/unknown-values.ts';
import { APP_LINK_SCHEME } from '../addresses/chart-address.ts';

/** What an invitation travels as: a text that can be sent in a link, read aloud and typed. */

export const INVITE_KINDS = ['crew', 'referral'] as const;
/** A crew invitation asks one person to be recorded. A referral link connects nobody. */
export type InviteKind = (typeof INVITE_KINDS)[number];

/** Digits and letters that nobody takes for each other. */
export const INVITE_TOKEN_ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
export const INVITE_TOKEN_LENGTH = 16;
const GROUP_LENGTH = 4;

const MISREAD: Readonly<Record<string, string>> = { I: '1', L: '1', O: '0' };

export function mintInviteToken(
  random: Partial<Pick<Crypto, 'getRandomValues'>> | undefined = globalThis.crypto,
): string {
  if (!random?.getRandomValues) {
    throw new Error(
      '[crew] cannot mint an invitation token: this context has no Web Crypto. A guessable token is the whole of what protects a crew list.',
    );
  }
  const bytes = random.getRandomValues(new Uint8Array(INVITE_TOKEN_LENGTH));
  return Array.from(bytes, (byte) => INVITE_TOKEN_ALPHABET[byte & 31]).join('');
}

/** The symbols of a token in what somebody typed or pasted, however many there are. */
export const normaliseInviteToken = (typed: string): string =>
  Array.from(typed.toUpperCase(), (symbol) => MISREAD[symbol] ?? symbol)
    .filter((symbol) => INVITE_TOKEN_ALPHABET.includes(symbol))
    .join('');

export const isInviteToken = (text: string): boolean =>
  text.length === INVITE_TOKEN_LENGTH && normaliseInviteToken(text) === text;

export const groupInviteToken = (token: string): string =>
  (token.match(new RegExp(`.{1,${GROUP_LENGTH}}`, 'g')) ?? []).join('-');

export const inviteUrl = (origin: string, token: string, kind: InviteKind): string =>
  `${origin.replace(/\/+$/, '')}/crew/${token}?${new URLSearchParams({ k: kind })}`;

export const inviteAppLink = (token: string): string => `${APP_LINK_SCHEME}://crew/${token}`;

/** What a link says of itself; only opening it tells whether that is true. */
export const declaredLinkKind = (query: string): InviteKind | null =>
  oneOf(INVITE_KINDS, new URLSearchParams(query).get('k')?.trim().toLowerCase());
