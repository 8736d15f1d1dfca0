import { isAppLink } from './chart-link.ts';

/** What the log shows in place of a link that lets a phone join the boat. */
const JOIN_LINK_WITHHELD = 'dudariva://join (link withheld)';

/** A link by which a phone connects to a boat; this application never does. */
export const isJoinLink = (value: unknown): boolean => isAppLink(value, 'join');

export const joinLinkIn = (argv: readonly string[]): boolean => argv.some(isJoinLink);

/** A damaged link may still hold its secret. */
const looksLikeJoinLink = (word: string): boolean =>
  isJoinLink(word) || /^dudariva:\/\/join\b/i.test(word);

export const logSafeArgs = (argv: readonly string[]): string =>
  argv.map((word) => (looksLikeJoinLink(word) ? JOIN_LINK_WITHHELD : word)).join(' ');
