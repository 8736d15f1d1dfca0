import type { MatchKind, SearchResult } from '../backend/transports/search-answer.ts';

const ABBREVIATIONS: Readonly<Record<string, string>> = {
  st: 'saint',
  pt: 'point',
  mt: 'mount',
  hbr: 'harbor',
  harbour: 'harbor',
};

/** What the index calls merely alike must answer to the typed words as well. */
const TRUSTED: readonly MatchKind[] = ['exact', 'prefix', 'all_words', 'substring'];

/** The results that bear the name that was asked for, and how many of the others were held back. */
export function filterSearchResults(
  asked: string,
  results: readonly SearchResult[],
): { listed: SearchResult[]; withheld: number } {
  const typed = spelledOutWords(asked);
  const answers = ({ match, name, aliases }: SearchResult) => {
    if (TRUSTED.includes(match)) return true;
    const names = [name, ...aliases].flatMap(spelledOutWords);
    return typed.every((word) => names.some((known) => isMeant(word, known)));
  };
  const listed = results.filter(answers);
  return { listed, withheld: results.length - listed.length };
}

/** Without accents and marks, and with abbreviations written out. */
export function spelledOutWords(text: string): string[] {
  const plain = text.toLowerCase().normalize('NFD').replace(/\p{M}/gu, '').replaceAll('&', ' and ');
  const words = plain.split(/[^a-z0-9]+/).filter((word) => word !== '');
  return words.map((word) => (Object.hasOwn(ABBREVIATIONS, word) ? ABBREVIATIONS[word]! : word));
}

/** Whether a typed word is a known one, its beginning, or that with a slip or two. */
export function isMeant(typed: string, known: string): boolean {
  if (typed === known || (typed.length >= 4 && known.startsWith(typed))) return true;
  const slips = typed.length < 3 ? 0 : typed.length < 8 ? 1 : 2;
  return Math.abs(typed.length - known.length) <= slips && editsBetween(typed, known) <= slips;
}

/** How many letters must be put in, taken out or changed to make one word the other. */
function editsBetween(one: string, other: string): number {
  let above = Array.from({ length: other.length + 1 }, (_, column) => column);
  for (const [row, letter] of [...one].entries()) {
    const edits = [row + 1];
    for (const [column, wanted] of [...other].entries()) {
      const changed = above[column]! + (letter === wanted ? 0 : 1);
      edits.push(Math.min(changed, above[column + 1]! + 1, edits[column]! + 1));
    }
    above = edits;
  }
  return above.at(-1)!;
}
