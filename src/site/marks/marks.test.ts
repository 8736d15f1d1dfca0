import { describe, expect, it } from 'vitest';
import { listWindow } from '../ui/list-window.ts';
import { filterByName, rangeOriginOf, sortWaypoints, type WaypointOrder } from './mark-list.ts';
import {
  EMPTY_SELECTION,
  type MarkSelection,
  pickMark,
  pruneSelection,
  selectAll,
} from './mark-selection.ts';
import { waypointSortNote } from './marks-words.ts';

const mark = (name: string, lat = 0) => ({ id: name, name, lat, lon: 0 });
const boat = { latitude: 0, longitude: 0, at: 1_000 };

it.each<[WaypointOrder, string[]]>([
  ['recent', ['wp10', 'WP2', 'Wp1']],
  ['name', ['Wp1', 'WP2', 'wp10']],
  ['nearest', ['WP2', 'Wp1', 'wp10']],
])('lists marks by "%s"', (order, names) => {
  const marks = [mark('wp10', 5), mark('WP2', 1), mark('Wp1', -2)];
  expect(sortWaypoints(marks, order, boat).map(({ name }) => name)).toEqual(names);
  expect(filterByName(marks, ' wP1 ').map(({ name }) => name)).toEqual(['wp10', 'Wp1']);
});

it('finds a name without its accents, however a file has written them', () => {
  const names = ['Île d’Yeu', 'Île de Ré'.normalize('NFD'), 'Mile'];
  const find = (text: string) =>
    filterByName(
      names.map((name) => mark(name)),
      text,
    ).length;
  expect([find('ile d'), find('île')]).toEqual([2, 3]);
});

it.each([
  [null, true, 'waiting for the first fix'],
  [null, false, 'Turn position on from the position bar'],
  [boat, false, 'It does not update.'],
  [boat, true, 'last position, 45 s old'],
])('says what ranges are measured from: %o, %s', (fix, isLocating, words) => {
  expect(waypointSortNote('nearest', rangeOriginOf(fix, 46_000, isLocating))).toContain(words);
});

describe('a selection', () => {
  const order = ['a', 'b', 'c', 'd', 'e', 'f'];
  const pick = (selection: MarkSelection, id: string, additive = false, range = false) =>
    pickMark(selection, id, { additive, range }, order);
  const ids = ({ ids, anchor }: MarkSelection) => [[...ids].join(''), anchor];

  it('stretches from its anchor in either direction', () => {
    const range = pick(pick(EMPTY_SELECTION, 'b'), 'f', false, true);
    expect(ids(range)).toEqual(['bcdef', 'b']);
    expect(ids(pick(range, 'a', false, true))).toEqual(['ab', 'b']);
    const without = pick(range, 'd', true);
    expect(ids(without)).toEqual(['bcef', 'd']);
    expect(ids(pruneSelection(without, new Set(['b', 'c'])))).toEqual(['bc', null]);
  });
  it('is empty when the list shows nothing to select', () => {
    expect(selectAll([], 'a').ids.size).toBe(0);
    expect(ids(selectAll(['a', 'b'], 'b'))).toEqual(['ab', 'b']);
  });
});

it.each([
  ['all of a short list', listWindow(150, null), [0, 150]],
  ['the first rows before anything is measured', listWindow(151, null), [0, 40]],
  [
    'what is seen, and some more',
    listWindow(2_000, { topPx: 5_000, heightPx: 500, rowPx: 50 }),
    [88, 122],
  ],
  [
    'the row that is edited, however far it was scrolled',
    listWindow(2_000, { topPx: 5_000, heightPx: 500, rowPx: 50 }, [-1, 70]),
    [70, 122],
  ],
  [
    'the end of a list that has grown shorter',
    listWindow(200, { topPx: 90_000, heightPx: 500, rowPx: 50 }),
    [199, 200],
  ],
])('draws %s', (_, { first, last }, rows) => {
  expect([first, last]).toEqual(rows);
});
