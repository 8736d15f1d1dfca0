import { describe, expect, it } from 'vitest';
import type { SearchResult } from '../backend/transports/search-answer.ts';
import { filterSearchResults, spelledOutWords } from './name-match.ts';
import { zoomOfResult } from './search-target.ts';

const found = (name: string, more: Partial<SearchResult> = {}): SearchResult => ({
  name,
  lon: -76,
  lat: 40,
  bbox: [-76, 40, -76, 40],
  layer: 'SEAARE',
  kind: 'place',
  klass: 'SEAARE',
  rank: 'primary',
  aliases: [],
  lnam: '',
  cellId: '',
  chartSource: '',
  edition: null,
  updateNumber: null,
  issueDate: null,
  scale: null,
  scamin: null,
  distanceM: null,
  bearingDeg: null,
  match: 'fuzzy',
  ...more,
});

describe('a name that is merely alike', () => {
  it.each([
    ['St Marys Hbr', "Saint Mary's Harbor", true],
    ['Cafe', 'Café Rock', true],
    ['harb', 'Inner Harbor', true],
    ['har', 'Inner Harbor', false],
    ['portland', 'Port Orange', false],
    ['mast', 'Keel Point', false],
    ['constructor', 'Constructer Shoal', true],
  ])('%s: %s', (asked, name, isListed) => {
    const { listed, withheld } = filterSearchResults(asked, [found(name)]);
    expect([listed.length, withheld]).toEqual(isListed ? [1, 0] : [0, 1]);
  });

  it('counts by its other names as well, and is not asked of what the index trusts', () => {
    const buoy = found('Race Channel Buoy 2', { aliases: ['Red 2'] });
    expect(filterSearchResults('red 2', [buoy]).listed).toEqual([buoy]);
    expect(filterSearchResults('zzz', [found('Other', { match: 'substring' })]).withheld).toBe(0);
  });
});

it('names an island once, though its land and its region are both charted', () => {
  const region = found('Mill Island', { layer: 'LNDRGN' });
  const land = found('Mill Island', { layer: 'LNDARE', bbox: [-76.1, 39.9, -75.9, 40.1] });
  const elsewhere = found('Mill Island', { lon: -70, bbox: [-70, 40, -70, 40] });
  const light = found('Mill Island', { kind: 'object' });
  const { listed, repeated } = filterSearchResults('mill', [region, light, land, elsewhere]);
  expect([listed, repeated]).toEqual([[land, light, elsewhere], 1]);
});

it('reads words without accents and marks', () => {
  expect(spelledOutWords(' A&B  Pt. Hbr ')).toEqual(['a', 'and', 'b', 'point', 'harbor']);
  expect(spelledOutWords('—')).toEqual([]);
});

it.each([
  [{ scamin: 22_000 }, 14.75],
  [{ scale: 20_000 }, 14.39],
  [{ scale: 10 }, 18],
  [{ kind: 'object' as const }, 14],
  [{}, 12],
])('shows a place as its chart does: %o', (more, zoom) => {
  expect(zoomOfResult(found('x', more))).toBeCloseTo(zoom, 1);
});
