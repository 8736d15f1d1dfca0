import { pageLocalStorage, safeLocalTexts } from '../storage/local-storage.ts';

/** Where the chart screen keeps how many records an account has here, apart from the records. */
export const keptCountKey = (userId: string): string => `dudariva.records.kept.${userId}`;
/** Where it keeps the news of lost records, until the user has read it. */
export const lostRecordsKey = (userId: string): string => `dudariva.records.lost.${userId}`;

/** Records that were taken off the device on purpose must not be missed later. */
export function forgetKeptCount(userId: string): void {
  const texts = safeLocalTexts(pageLocalStorage());
  texts.remove(keptCountKey(userId));
  texts.remove(lostRecordsKey(userId));
}
