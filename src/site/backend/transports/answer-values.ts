import { isFilledText, isFiniteNumber, listOf } from '../../../lib/unknown-values.ts';

/** West, south, east and north, in degrees. */
export type Box = readonly [number, number, number, number];

export const filledTextOrNull = (value: unknown): string | null =>
  isFilledText(value) ? value : null;

export const textList = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((each): each is string => typeof each === 'string') : [];

export function readBox(value: unknown): Box | null {
  const [west, south, east, north, ...more] = listOf(value);
  const isBox =
    isFiniteNumber(west) && isFiniteNumber(south) && isFiniteNumber(east) && isFiniteNumber(north);
  return isBox && more.length === 0 ? [west, south, east, north] : null;
}

/** What went wrong when the backend refused a question, by its status. */
export type RefusalCode = 'unauthenticated' | 'rate' | 'quota' | 'bad_request' | 'upstream';

export function refusalCodeOf(status: number): RefusalCode {
  if (status === 401 || status === 403) return 'unauthenticated';
  if (status === 429) return 'rate';
  if (status === 402) return 'quota';
  return status === 400 ? 'bad_request' : 'upstream';
}
