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

/**
 * The results that bear the name that was asked for, each place once, and how many others were held back
 * or say the same again.
 */
export function filterSearchResults(
  asked: string,
  results: readonly SearchResult[],
): { listed: SearchResult[]; withheld: number; repeated: number } {
  const typed = spelledOutWords(asked);
  const answers = ({ match, name, aliases }: SearchResult) => {
    if (TRUSTED.includes(match)) return true;
    const names = [name, ...aliases].flatMap(spelledOutWords);
    return typed.every((word) => names.some((known) => isMeant(word, known)));
  };
  const answering = results.filter(answers);
  const listed = onceEach(answering);
  return {
    listed,
    withheld: results.length - answering.length,
    repeated: answering.length - listed.length,
  };
}

/** An island is charted as an area, and its name once more as a region: the wider of the two stands for both. */
function onceEach(results: readonly SearchResult[]): SearchResult[] {
  const places: SearchResult[] = [];
  for (const result of results) {
    const known = places.findIndex((place) => isSamePlace(place, result));
    if (known < 0) places.push(result);
    else if (widthOf(result) > widthOf(places[known]!)) places[known] = result;
  }
  return places;
}

const isSamePlace = (one: SearchResult, other: SearchResult): boolean =>
  one.kind === 'place' &&
  other.kind === 'place' &&
  one.name === other.name &&
  (isWithin(one, other) || isWithin(other, one));

const isWithin = ({ lon, lat }: SearchResult, { bbox: [west, south, east, north] }: SearchResult) =>
  lon >= west && lon <= east && lat >= south && lat <= north;

const widthOf = ({ bbox: [west, , east] }: SearchResult): number => east - west;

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
