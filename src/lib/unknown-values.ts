/** How a value of unknown kind is read: from storage, the network, a peer or another process. */

export type Fields = Readonly<Record<string, unknown>>;

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const asRecord = (value: unknown): Fields | null => (isRecord(value) ? value : null);

/** The members of a record; a value of any other kind has none. */
export const membersOf = (value: unknown): Fields => asRecord(value) ?? {};

/** What a JSON text holds, or null when it is none. */
export function parseJson(text: string | null | undefined): unknown {
  if (text === null || text === undefined) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

export const isFilledText = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '';

export const finiteOrNull = (value: unknown): number | null =>
  isFiniteNumber(value) ? value : null;

export const textOrNull = (value: unknown): string | null =>
  typeof value === 'string' ? value : null;

export const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** Each entry that the reader understands; the others are passed over. */
export const readEach = <Entry>(value: unknown, read: (entry: unknown) => Entry | null): Entry[] =>
  listOf(value).flatMap((entry) => read(entry) ?? []) as Entry[];

/** The member of a fixed list that equals the value. */
export const oneOf = <Choice extends string | number>(
  choices: readonly Choice[],
  value: unknown,
): Choice | null => choices.find((choice) => choice === value) ?? null;
