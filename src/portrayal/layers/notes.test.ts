import { expect, it } from 'vitest';
import type { HeightUnits } from '../aids/light-notation.ts';
import { draws, propertyOf } from './layers.fixture.ts';
import { buildBridgeNoteLayers, buildDredgeNoteLayers } from './notes.ts';
import { buildPlaceNameLayers } from './place-names.ts';

type Note = Record<string, unknown>;

const [water, land] = buildPlaceNameLayers('charts');

it('shows a place name at its zooms, in the size of its tier', () => {
  if (!water) throw new Error('no names of waters');
  const shown = [5, 6, 10, 11].map((zoom) =>
    draws(water, { cls: 'SEAARE', min_z: 6, max_z: 10 }, zoom),
  );
  expect(shown).toEqual([false, true, true, false]);
  expect(draws(water, { cls: 'BUAARE' })).toBe(false);
  const size = (layer: typeof water, tier: number | undefined, zoom: number) =>
    propertyOf(layer, 'text-size', { tier }, zoom);
  expect([6, 7, 8, undefined].map((tier) => size(water, tier, 9))).toEqual([9, 0, 9, 9]);
  expect([9, 12.8, 13].map((zoom) => size(land ?? water, undefined, zoom))).toEqual([0, 0, 10]);
});

function dredgeNote(note: Note, { units = 'meters' as HeightUnits, zoom = 15 } = {}): string {
  const [layer] = buildDredgeNoteLayers('charts', 'DAY', units);
  return String(propertyOf(layer, 'text-field', note, zoom));
}

it('tells the depth of a dredged channel', () => {
  const channel = { designation: 'ALDER CUT', depth_m: 4.5, width_m: 30, width_ft: 100 };
  expect(dredgeNote(channel)).toBe('ALDER CUT\n4.5 M  FOR A WIDTH OF 30 M');
  expect(dredgeNote(channel, { units: 'feet' })).toBe('ALDER CUT\n15 FT  FOR A WIDTH OF 100 FT');
  expect(dredgeNote({ depth_m: 3, unmaintained: true })).toBe('3 M  NOT MAINTAINED');

  const harbour = {
    name: 'INNER REACH',
    place: 'PORT ALDER',
    depth_m: 9,
    qual_m: 7,
    qual_part: 'EAST HALF',
    date: 'MAY 2024',
    sep_s: ' ',
    sep_fp: ' - ',
  };
  expect(dredgeNote(harbour)).toBe('INNER REACH 9 M  7 M EAST HALF  MAY 2024');
  expect(dredgeNote(harbour, { zoom: 16 })).toBe(
    'PORT ALDER - INNER REACH\n9 M  7 M EAST HALF  MAY 2024',
  );
  expect(dredgeNote({ place: 'PORT ALDER', depth_m: 9 }, { zoom: 16 })).toBe('PORT ALDER\n9 M');
});

it('keeps the size of a note on the ground, within bounds', () => {
  const [layer] = buildDredgeNoteLayers('charts');
  const size = (note: Note, zoom: number) => propertyOf(layer, 'text-size', note, zoom);
  const note = { size_s: 6, size_f: 6 };
  expect([12, 14, 15, 20].map((zoom) => size(note, zoom))).toEqual([1, 3, 6, 64]);
  expect([12, 13, 16, 20].map((zoom) => size({}, zoom))).toEqual([10.5, 10.5, 13, 13]);
});

it.each([
  { note: { cat: 3, verclr_m: 12.34 }, lines: ['SWING BRIDGE', 'VERT CL 12.3 M'] },
  {
    note: { name: 'Mill Street', cat: '5', horclr_m: 20, verccl_m: 3, vercop_m: 30, cable_m: 40 },
    lines: [
      'MILL STREET',
      'BASCULE BRIDGE',
      'HOR CL 20 M',
      'VERT CL 3 M DOWN',
      'VERT CL 30 M UP',
      'OVHD PWR CAB AUTH CL 40 M',
    ],
  },
  { note: { name: 'Mill Street', rung: 1 }, lines: ['MILL', 'BRIDGE'] },
  { note: { name: 'Mill Street', cat: 13, rung: 2 }, lines: ['BRIDGE'] },
  { note: { horclr_m: 9, verclr_m: 4, rung: 3 }, lines: ['HOR CL 9 M', 'VERT CL 4 M'] },
  { note: { horclr_m: 9, verclr_m: 4, rung: 4 }, lines: ['VERT CL 4 M'] },
  { note: { name: 'Mill', verclr_m: 4, conflict: true }, lines: ['MILL', 'BRIDGE'] },
  { note: { name: 'Mill', verclr_m: 4, conflict: true, rung: 3 }, lines: [''] },
])('the bridge $note reads $lines', ({ note, lines }) => {
  const [layer] = buildBridgeNoteLayers('charts');
  const textAt = (zoom: number) =>
    String(propertyOf(layer, 'text-field', { conflict: false, ...note }, zoom)).split('\n');
  expect(textAt(14)).toEqual(lines);
  const heights = lines.filter((line) => line.startsWith('VERT'));
  expect(textAt(13)).toEqual(heights.length > 0 ? heights : ['']);
});

it('tells clearances in feet', () => {
  const [layer] = buildBridgeNoteLayers('charts', 'DAY', 'feet');
  const note = { verclr_m: 12.34, conflict: false, rung: 4, size_ft: 5 };
  expect(String(propertyOf(layer, 'text-field', note))).toBe('VERT CL 40 FT');
  expect([14, 15, 16, 17].map((zoom) => propertyOf(layer, 'text-size', note, zoom))).toEqual([
    5, 5, 10, 10,
  ]);
});
