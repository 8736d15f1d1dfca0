// What is kept in "kv" of the passage that an account is recording.

/** The id of the passage that the account is recording. */
export const openKey = (userId: string) => `dudariva.passage.open.${userId}`;
/** Where earlier releases kept its latest points. */
export const tailKey = (userId: string) => `dudariva.passage.tail.${userId}`;
/** By how much the time of that passage is ahead of the device's clock. */
export const aheadKey = (userId: string) => `dudariva.passage.ahead.${userId}`;

export const openPassageTexts = (userId: string): string[] =>
  [openKey, tailKey, aheadKey].map((keyOf) => keyOf(userId));
