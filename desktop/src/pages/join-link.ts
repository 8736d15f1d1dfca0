import { isAppLink } from './chart-link.ts';

/** A link by which a phone connects to a boat; this application never does. */
export const isJoinLink = (value: unknown): boolean => isAppLink(value, 'join');

export const joinLinkIn = (argv: readonly string[]): boolean => argv.some(isJoinLink);

/** Links that carry a secret: a phone joins the boat by one, a person a crew by the other. */
const SECRET_LINK = /^dudariva:\/\/(join|crew)\b/i;

/** A damaged link may still hold its secret. */
const logSafe = (word: string): string => {
  const place = isJoinLink(word) ? 'join' : SECRET_LINK.exec(word)?.[1]?.toLowerCase();
  return place ? `dudariva://${place} (link withheld)` : word;
};

export const logSafeArgs = (argv: readonly string[]): string => argv.map(logSafe).join(' ');
