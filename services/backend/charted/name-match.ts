/** How a name answers what was typed, best first. */
export const MATCHES = ['exact', 'prefix', 'all_words', 'substring', 'fuzzy'] as const;
export type Match = (typeof MATCHES)[number];

/** As close as names must be to be offered at all; whoever asked decides whether they serve. */
const LEAST_LIKENESS = 0.3;

const ABBREVIATIONS: Readonly<Record<string, string>> = {
  st: 'saint',
  pt: 'point',
  mt: 'mount',
  hbr: 'harbor',
  harbour: 'harbor',
};

export interface NamePattern {
  words: readonly string[];
  /** The three-letter pieces of the words without abbreviations. */
  pieces: ReadonlySet<string>;
}

export function patternOf(text: string): NamePattern {
  const plain = text.toLowerCase().normalize('NFD').replace(/\p{M}/gu, '').replaceAll('&', ' and ');
  const words = plain.split(/[^a-z0-9]+/).filter((word) => word !== '');
  const whole = words.map((word) => ABBREVIATIONS[word] ?? word);
  return { words, pieces: new Set(whole.flatMap(piecesOf)) };
}

export interface NameMatch {
  kind: Match;
  /** From 0 to 1, for names that are only alike. */
  likeness: number;
}

export function matchOf(typed: NamePattern, name: NamePattern): NameMatch | null {
  const kind = kindOf(typed, name);
  if (kind) return { kind, likeness: 1 };
  const likeness = likenessOf(typed.pieces, name.pieces);
  return likeness >= LEAST_LIKENESS ? { kind: 'fuzzy', likeness } : null;
}

export const byMatch = (one: NameMatch, other: NameMatch): number =>
  MATCHES.indexOf(one.kind) - MATCHES.indexOf(other.kind) || other.likeness - one.likeness;

function kindOf(typed: NamePattern, name: NamePattern): Match | null {
  const asked = typed.words.join(' ');
  const full = name.words.join(' ');
  if (asked === '') return null;
  if (full === asked) return 'exact';
  if (full.startsWith(asked)) return 'prefix';
  if (typed.words.every((word) => name.words.includes(word))) return 'all_words';
  return full.includes(asked) ? 'substring' : null;
}

function piecesOf(word: string): string[] {
  const padded = `  ${word} `;
  return Array.from({ length: padded.length - 2 }, (_, at) => padded.slice(at, at + 3));
}

/** The share of pieces that two names have in common. */
function likenessOf(one: ReadonlySet<string>, other: ReadonlySet<string>): number {
  let common = 0;
  for (const piece of one) if (other.has(piece)) common += 1;
  return common / (one.size + other.size - common);
}
