/**
 * The attributes of a charted feature as the vector tiles carry them. A list attribute may be a
 * number, a real list, a JSON list in a text, or codes separated by commas or semicolons.
 */
export type FeatureAttributes = Readonly<Record<string, unknown>>;

/** An attribute as a number; null when it is missing, empty or no number. */
export function readNumber(value: unknown): number | null {
  if (value == null || String(value).trim() === '') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

/** An attribute as text without the blanks around it; null when it is missing or empty. */
export function readText(value: unknown): string | null {
  return value == null ? null : String(value).trim() || null;
}

/** The numbers of a list attribute, repeats and order kept; an empty piece reads as 0. */
export function parseNumberList(value: unknown): number[] {
  if (value == null) return [];
  return listPieces(String(value)).map(Number).filter(isNumber);
}

/** The codes of a list attribute: its numbers above 0, repeats and order kept. */
export function parseCodeList(value: unknown): number[] {
  if (value == null) return [];
  const pieces = Array.isArray(value) ? value : listPieces(String(value));
  return pieces.map(Number).filter((code) => code > 0);
}

/** The first code of a list attribute; an empty value reads as 0, which means no code. */
export function firstListCode(value: unknown): number | null {
  if (value == null) return null;
  let text = String(value).trim();
  const parsed = parseJsonList(text);
  if (parsed?.length === 0) return null;
  if (parsed) text = String(parsed[0]);
  const code = Number(text.split(/[,;]/, 1)[0]);
  return isNumber(code) ? code : null;
}

/** The names of a list attribute's codes, each once, in the order in which the list has them. */
export function codeListNames(value: unknown, names: Readonly<Record<number, string>>): string[] {
  const known = parseCodeList(value).map((code) => names[code]);
  return [...new Set(known.filter((name) => name !== undefined))];
}

/** The long names (LNAM) of the features that a structure refers to. */
export function readLnamList(value: unknown): string[] {
  if (value == null) return [];
  const pieces = Array.isArray(value) ? value : listPieces(String(value));
  return pieces.map((piece) => String(piece).trim()).filter((name) => name !== '');
}

/** The flash counts of a signal group such as (2+1), or null when it can't be read. */
export function parseSignalGroup(value: unknown): number[] | null {
  if (value == null) return null;
  const text = String(value).trim();
  const counts = /^\(?([\d+]+)\)?$/.exec(text)?.[1]?.split('+').map(Number);
  if (counts?.every((count) => count > 0)) return counts;
  const single = Number(text);
  return single > 0 ? [single] : null;
}

/**
 * The part (topmark, daymark, light) that belongs to a structure: the one it refers to, or the
 * nearest when it refers to none. A structure that names its parts never takes a stranger.
 */
export function pickLinkedFeature<Feature extends { properties: FeatureAttributes | null }>(
  structure: FeatureAttributes,
  candidates: readonly Feature[],
  distanceOf: (candidate: Feature) => number,
): Feature | null {
  const references = new Set(readLnamList(structure.LNAM_REFS).map((name) => name.toUpperCase()));
  if (references.size > 0) {
    const isReferredTo = ({ properties }: Feature) =>
      properties?.LNAM != null && references.has(String(properties.LNAM).trim().toUpperCase());
    return candidates.find(isReferredTo) ?? null;
  }
  return candidates.toSorted((a, b) => distanceOf(a) - distanceOf(b))[0] ?? null;
}

function isNumber(value: number): boolean {
  return !Number.isNaN(value);
}

function listPieces(raw: string): string[] {
  const text = raw.trim();
  return parseJsonList(text)?.map(String) ?? text.split(/[,;]/);
}

/** The entries of a list written as JSON; null for a text that is none. */
export function parseJsonList(text: string): unknown[] | null {
  if (!text.startsWith('[')) return null;
  try {
    return JSON.parse(text) as unknown[];
  } catch {
    return null;
  }
}
