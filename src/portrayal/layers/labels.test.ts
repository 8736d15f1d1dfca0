import { describe, expect, it } from 'vitest';
import type { HeightUnits } from '../aids/light-notation.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import { drawOrderClasses } from '../catalogue/draw-order.ts';
import { evaluate } from '../language/evaluate.fixture.ts';
import { relativeLuminance } from '../palette-light.ts';
import { buildObjectClassLayers } from '../style/object-class-layers.ts';
import { scaleSymbolLayer } from '../style/symbol-scales.ts';
import { roleColours } from './label-colours.ts';
import { labelBandPolicy, labelPriorityFor } from './label-priorities.ts';
import {
  buildDredgedDepthLayer,
  buildFoulDepthLayers,
  buildLabelLayer,
  LABEL_CLASSES,
} from './labels.ts';
import { propertyOf } from './layers.fixture.ts';
import { buildStructureRooms } from './mark-rooms.ts';
import { seaAreaRankExpression } from './name-ranks.ts';
import { buildBridgeNoteLayers, buildDredgeNoteLayers } from './notes.ts';

type Feature = Record<string, unknown>;

function labelOf(objectClass: string, units?: HeightUnits, table: 'DAY' | 'NIGHT' = 'DAY') {
  const layer = buildLabelLayer(objectClass, table, 'charts', units, { safetyContour: 8 });
  if (!layer) throw new Error(`${objectClass} has no label`);
  return layer;
}

function textOf(objectClass: string, feature: Feature, units?: HeightUnits): string {
  return String(propertyOf(labelOf(objectClass, units), 'text-field', feature));
}

it('labels 37 classes', () => {
  expect(LABEL_CLASSES.size).toBe(37);
  expect(drawOrderClasses().flatMap((name) => buildLabelLayer(name) ?? [])).toHaveLength(37);
  expect(buildLabelLayer('RESARE')).toBeNull();
});

it.each([
  { objectClass: 'LIGHTS', priority: 100, policy: 'feature-band-gated' },
  { objectClass: 'FOGSIG', priority: 250, policy: 'feature-band-gated' },
  { objectClass: 'RESARE', priority: 450, policy: 'feature-band-gated' },
  { objectClass: 'LNDARE', priority: 900, policy: 'orientation-cross-band' },
])('$objectClass has priority $priority', ({ objectClass, priority, policy }) => {
  expect(labelPriorityFor(objectClass)).toBe(priority);
  expect(labelBandPolicy(objectClass)).toBe(policy);
});

describe('texts', () => {
  it.each([
    { objectClass: 'SOUNDG', feature: { depth: 7.3 }, metres: '7.3', feet: '24' },
    { objectClass: 'SOUNDG', feature: { VALSOU: 8 }, metres: '8', feet: '26' },
    { objectClass: 'OBSTRN', feature: { VALSOU: 2.46 }, metres: '2.5m', feet: '8ft' },
    { objectClass: 'WRECKS', feature: { VALSOU: 0 }, metres: '', feet: '' },
    { objectClass: 'UWTROC', feature: {}, metres: '', feet: '' },
    { objectClass: 'DEPCNT', feature: { VALDCO: 5 }, metres: '5m', feet: '16ft' },
    { objectClass: 'DEPCNT', feature: {}, metres: '', feet: '' },
    { objectClass: 'CBLOHD', feature: { VERCLR: 21.5 }, metres: '21.5m', feet: '21.5m' },
    {
      objectClass: 'CBLOHD',
      feature: { VERCLR: 12, VERCSA: 10.5 },
      metres: '10.5m',
      feet: '10.5m',
    },
    {
      objectClass: 'LIGHTS',
      feature: { LITCHR: 2, COLOUR: '["1"]', HEIGHT: 10 },
      metres: 'Fl W 10m',
      feet: 'Fl W 33ft',
    },
  ])('$objectClass $feature reads "$metres" or "$feet"', (row) => {
    const { objectClass, feature, metres, feet } = row;
    expect(textOf(objectClass, feature)).toBe(metres);
    expect(textOf(objectClass, feature, 'feet')).toBe(feet);
  });

  it('tells the depth of a dredged area', () => {
    const text = (units: HeightUnits) =>
      propertyOf(buildDredgedDepthLayer('charts', 'DAY', units), 'text-field', { DRVAL1: 2.4 });
    expect([text('meters'), text('feet')]).toEqual(['2.4m', '8ft']);
  });

  it.each([
    { objectClass: 'SBDARE', feature: { NATQUA: 1, NATSUR: '["6","4"]' }, text: 'fS.G' },
    { objectClass: 'SBDARE', feature: { NATQUA: '["9","5"]', NATSUR: '17,18' }, text: 'sySh.Bo' },
    { objectClass: 'SBDARE', feature: { natsur: '14' }, text: 'Co' },
    { objectClass: 'WEDKLP', feature: {}, text: 'Wd' },
    { objectClass: 'MAGVAR', feature: { VALMAG: -3.5 }, text: '3°W' },
    { objectClass: 'MAGVAR', feature: { VALMAG: 2.7 }, text: '2°E' },
    { objectClass: 'FOGSIG', feature: { CATFOG: 10 }, text: 'HORN' },
    { objectClass: 'FOGSIG', feature: {}, text: '' },
    { objectClass: 'LNDMRK', feature: { CATLMK: 17, CONVIS: 1 }, text: 'Tower (conspic)' },
    { objectClass: 'LNDMRK', feature: { OBJNAM: 'Old Mill', CATLMK: 17 }, text: 'Old Mill' },
    { objectClass: 'LNDMRK', feature: { CONVIS: 1 }, text: '' },
    { objectClass: 'HRBFAC', feature: { CATHAF: '["5"]' }, text: 'Yacht harbour/marina' },
    { objectClass: 'BUAARE', feature: { OBJNAM: 'Troms?', NOBJNM: 'Tromsø' }, text: 'Tromsø' },
  ])('$objectClass $feature reads "$text"', ({ objectClass, feature, text }) => {
    expect(textOf(objectClass, feature)).toBe(text);
  });

  it.each([
    { aid: { OBJNAM: 'Port Alder Channel Buoy 12', COLOUR: '["3"]' }, text: 'R "12"' },
    { aid: { OBJNAM: 'Entrance Lighted Buoy 14WR', COLOUR: 4 }, text: 'G "14WR"' },
    { aid: { OBJNAM: 'Alder Rock Bell', COLOUR: 3 }, text: 'R Alder Rock Bell' },
    { aid: { OBJNAM: 'Sound Lighted Buoy P', COLOUR: '["3","1"]' }, text: 'RW "P"' },
    { aid: { OBJNAM: 'Buoy SR', COLOUR: '["4","3","4"]' }, text: 'GR "SR"' },
    { aid: { OBJNAM: 'North Beacon', COLOUR: '["2","6","3"]' }, text: 'Y North Beacon' },
    { aid: { OBJNAM: '7', COLOUR: 2 }, text: '7' },
    { aid: { OBJNAM: 'Buoy 7', _navAidLabel: 'RW "SC"' }, text: 'RW "SC"' },
    { aid: { COLOUR: 3 }, text: '' },
  ])('the aid $aid reads $text', ({ aid, text }) => {
    expect(textOf('BOYLAT', aid)).toBe(text);
  });
});

describe('colours', () => {
  it('makes soundings at and beyond the safety contour paler', () => {
    const colour = (feature: Feature) => propertyOf(labelOf('SOUNDG'), 'text-color', feature);
    expect(colour({ depth: 7.9 })).toBe('#1a1d23');
    expect(colour({ DEPTH: 8 })).toBe('#4a5560');
    expect(colour({})).toBe('#1a1d23');
    const plain = buildLabelLayer('SOUNDG', 'DUSK', 'a', 'meters', { twoShadeSoundings: false });
    expect(propertyOf(plain ?? undefined, 'text-color')).toBe('#b0b0b0');
  });

  it.each([
    { table: 'DAY', white: ['#1a1d23', '#ffffff'] },
    { table: 'DUSK', white: ['#1a1d23', '#b0b0b0'] },
    { table: 'NIGHT', white: ['#c8aa78', '#0a0a08'] },
    { table: 'EINK_MONO', white: ['#000000', '#ffffff'] },
    { table: 'EINK_NIGHT', white: ['#aaaaaa', '#000000'] },
  ] as const)('letters and halos in $table', ({ table, white }) => {
    expect(Object.values(roleColours('NAV_WHITE', table))).toEqual(white);
  });
});

it.each(['WATER_DEEP', 'SOUNDING'] as const)(
  'writes on water so that it can be read by night, over shoals too: %s',
  (role) => {
    const [words, shoal] = [
      roleColours(role, 'NIGHT').text,
      resolveColourToken('DEPVS', 'NIGHT'),
    ].map(relativeLuminance) as [number, number];
    expect((words + 0.05) / (shoal + 0.05)).toBeGreaterThan(2.8);
  },
);

it.each(['DAY', 'DUSK', 'NIGHT'] as const)(
  'writes depths, clearances and notes in %s so that they can be read',
  (table) => {
    const label = (name: string) => buildLabelLayer(name, table) ?? undefined;
    const figures = [
      [label('SOUNDG'), { depth: 2 }],
      [label('SOUNDG'), { depth: 40 }],
      [label('WRECKS'), {}],
      [label('CBLOHD'), {}],
      [buildDredgeNoteLayers('charts', table)[0], {}],
      [buildBridgeNoteLayers('charts', table)[0], {}],
    ] as const;
    for (const [layer, feature] of figures) {
      const [light, dark] = ['text-color', 'text-halo-color']
        .map((name) => relativeLuminance(String(propertyOf(layer, name, feature))))
        .toSorted((a, b) => b - a);
      expect(((light ?? 0) + 0.05) / ((dark ?? 0) + 0.05), layer?.id).toBeGreaterThan(3);
    }
  },
);

it('writes the depth over a danger by night as clearly as a sounding, on tinted water too', () => {
  const [danger, sounding] = ['WRECKS', 'SOUNDG'].map((name) =>
    propertyOf(buildLabelLayer(name, 'NIGHT') ?? undefined, 'text-halo-color'),
  );
  expect(danger).toBe(sounding);
});

describe('place', () => {
  it('keeps a light label clear of the sectors and of a reflector', () => {
    const places = (feature: Feature) =>
      JSON.stringify(propertyOf(labelOf('LIGHTS'), 'text-variable-anchor-offset', feature));
    expect(places({})).toContain('["left",[2,0],"right",[-2.7,0],');
    expect(places({ SECTR1: 10, SECTR2: 90 })).toContain('["left",[3.6,0],');
    expect(places({ _sectorColours: 'WRG' })).toContain('["left",[3.6,0],');
  });

  it('finds a place for the name of an aid, but never beside the next one', () => {
    const places = Object(labelOf('BCNLAT').layout)['text-variable-anchor-offset'] as unknown[];
    const offsets = places.filter((place) => Array.isArray(place));
    expect(offsets.length).toBeGreaterThan(1);
    for (const [aside, down] of offsets) {
      expect(down).toBe(1.5);
      expect(Math.abs(aside)).toBeLessThan(1);
    }
  });

  it.each([12, 14, 15, 16, 18])(
    'keeps a place at zoom %d for the depth over foul ground with a buoy in its middle',
    (zoom) => {
      const [depth] = buildFoulDepthLayers('charts', 'DAY', 'meters');
      const offsets = propertyOf(depth, 'text-variable-anchor-offset', {}, zoom) as unknown;
      const away = Math.max(...[offsets].flat(3).filter((part) => typeof part === 'number'));
      const buoy = buildObjectClassLayers('BOYSPP', 'DAY').find(({ type }) => type === 'symbol');
      const halfPicture = 32 * Number(propertyOf(buoy, 'icon-size', {}, zoom));
      const size = Number(propertyOf(depth, 'text-size', {}, zoom));
      expect(away * size).toBeGreaterThan(halfPicture);
    },
  );

  it('writes the clearance of a long cable more than once where a tile is wider than a phone', () => {
    const placement = (zoom: number) => propertyOf(labelOf('CBLOHD'), 'symbol-placement', {}, zoom);
    expect([14, 15].map(placement)).toEqual(['line-center', 'line']);
  });

  it.each([
    { name: 'LNDMRK', symbolScale: 1 },
    { name: 'LNDMRK', symbolScale: 2 },
    { name: 'MORFAC', symbolScale: 2 },
    { name: 'PILPNT', symbolScale: 0.5 },
  ])('keeps a place for the name of a $name itself, $symbolScale times as large', (drawn) => {
    const { name, symbolScale } = drawn;
    const rooms = buildStructureRooms('charts', symbolScale);
    const room = rooms.find((layer) => layer.id.endsWith(name));
    const built = buildLabelLayer(name, 'DAY', 'charts', 'meters', { symbolScale })!;
    const label = scaleSymbolLayer(built, { chartIcons: 100 * symbolScale }, false);
    for (const zoom of [13, 16, 18]) {
      const [above = 0] = propertyOf(room, 'icon-padding', {}, zoom) as number[];
      const { 'text-radial-offset': away, 'text-padding': padding } = Object(label.layout);
      const size = Number(propertyOf(label, 'text-size', {}, zoom));
      expect(away * size - padding).toBeGreaterThanOrEqual(above);
      // Farther off, it could seem to be that of the next one.
      expect(away * size).toBeLessThan(15 * Math.max(1, symbolScale));
    }
    const symbols = buildObjectClassLayers(name, 'DAY').filter(({ type }) => type === 'symbol');
    expect(symbols.length).toBeGreaterThan(0);
    for (const { layout } of symbols) expect(layout).toHaveProperty('icon-ignore-placement', true);
  });

  it.each([
    { name: 'Gulf of Alder', rank: 2 },
    { name: 'Gulf of Alder', CATSEA: 3, rank: 5 },
    { name: 'Outer Anchorage Area', CATSEA: 5, rank: 4 },
    { name: 'North Atlantic Ocean', rank: 1 },
    { name: 'Alder Bay', rank: 3 },
    { name: 'Alder Bay Shoal', rank: 5 },
    { name: 'The Deeps', CATSEA: '12', rank: 3 },
    { rank: 5 },
  ])('the sea area $name of category $CATSEA has rank $rank', ({ name, CATSEA, rank }) => {
    expect(evaluate(seaAreaRankExpression(), { OBJNAM: name, CATSEA })).toBe(rank);
  });

  it.each([
    { objectClass: 'SEAARE', feature: { _cell_id: 'US3AB1M', OBJNAM: 'Gulf of Alder' }, key: 302 },
    { objectClass: 'SEAARE', feature: { OBJNAM: 'Gulf of Alder' }, key: 902 },
    { objectClass: 'CANALS', feature: { _cell_id: 'X' }, key: 900 },
    { objectClass: 'CANALS', feature: { _cell_id: 'USX12' }, key: 900 },
    { objectClass: 'BOYLAT', feature: { VALNMR: 4 }, key: 200_296 },
    { objectClass: 'BOYLAT', feature: { OBJNAM: 'Buoy 12' }, key: 200_407 },
    { objectClass: 'LIGHTS', feature: { VALNMR: '18' }, key: 100_282 },
    { objectClass: 'SOUNDG', feature: { depth: 3.4 }, key: 300_003.4 },
    { objectClass: 'OBSTRN', feature: { valsou: 2.5 }, key: 100_025 },
    { objectClass: 'CBLOHD', feature: {}, key: 100_995 },
    { objectClass: 'BUISGL', feature: {}, key: 400_000 },
  ])('$objectClass $feature is placed by $key', ({ objectClass, feature, key }) => {
    expect(propertyOf(labelOf(objectClass), 'symbol-sort-key', feature)).toBeCloseTo(key);
  });

  it.each([
    { objectClass: 'SEAARE', name: 'Gulf of Alder', sizes: { 4: 10.5, 4.8: 12.5, 9: 13, 13: 0 } },
    { objectClass: 'SEAARE', name: 'Alder Bay', sizes: { 4: 0, 4.8: 0, 5: 9, 7: 12 } },
    { objectClass: 'LNDRGN', name: 'Alder Neck', sizes: { 5: 0, 6.8: 0, 6.9: 5.5, 7: 11, 11: 12 } },
    { objectClass: 'BUAARE', name: 'Port Alder', sizes: { 6: 0, 7: 9, 10.8: 12, 16: 10 } },
  ])('$name grows and goes with the zoom', ({ objectClass, name, sizes }) => {
    for (const [zoom, size] of Object.entries(sizes)) {
      const shown = propertyOf(labelOf(objectClass), 'text-size', { OBJNAM: name }, Number(zoom));
      expect(shown, `at zoom ${zoom}`).toBeCloseTo(size);
    }
  });
});
