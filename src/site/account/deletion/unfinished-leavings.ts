import { listOf, parseJson } from '../../../lib/unknown-values.ts';
import { durablePrefs } from '../../storage/durable-prefs.ts';

/**
 * The accounts that have signed out of this device and may have left something: the tab was closed, or the
 * device refused. It goes as long as they are away. Whoever is back keeps what is here.
 */
const KEY = 'dudariva.account.leaving';

export const unfinishedLeavings = (): string[] =>
  listOf(parseJson(durablePrefs.read(KEY))).filter(
    (userId): userId is string => typeof userId === 'string',
  );

export const isLeaving = (userId: string): boolean => unfinishedLeavings().includes(userId);

export const noteLeaving = (userId: string): void =>
  write([...unfinishedLeavings().filter((each) => each !== userId), userId]);

export const endLeaving = (userId: string): void =>
  write(unfinishedLeavings().filter((each) => each !== userId));

function write(userIds: readonly string[]): void {
  if (userIds.length > 0) durablePrefs.write(KEY, JSON.stringify(userIds));
  else durablePrefs.remove(KEY);
}
