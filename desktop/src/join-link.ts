/** What the log shows in place of a link that lets a phone join the boat. */
const JOIN_LINK_WITHHELD = 'dudariva://join (link withheld)';

export const logSafeArgs = (argv: readonly string[]): string =>
  argv.map((word) => (/^dudariva:\/\/join\b/i.test(word) ? JOIN_LINK_WITHHELD : word)).join(' ');
