import * as v from 'valibot';
import { eachOf, finite, orNull, writtenText } from '../../../lib/schema.ts';
import { membersOf } from '../../../lib/unknown-values.ts';

/** What the answers of the backend's functions are made of. */

export const wordsOrNull = orNull(writtenText);
export const wordsOrNone = v.fallback(writtenText, '');
export const numberOrNull = orNull(finite);
export const texts = eachOf(v.string());

/** What went wrong when the backend refused a question, by its status. */
export type RefusalCode = 'unauthenticated' | 'rate' | 'quota' | 'bad_request' | 'upstream';

export function refusalCodeOf(status: number): RefusalCode {
  if (status === 401 || status === 403) return 'unauthenticated';
  if (status === 429) return 'rate';
  if (status === 402) return 'quota';
  return status === 400 ? 'bad_request' : 'upstream';
}

/** What the backend says itself about a refusal. */
export const refusalWords = (body: unknown): string | null =>
  v.parse(wordsOrNull, membersOf(body).message);
