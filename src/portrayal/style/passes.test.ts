/*
 * Checks the passes that rework a chart style after its layers exist: the one for electronic
 * paper, the scaling of symbols and labels, and the symbol families. Most tests build a style with
 * `buildChartStyle`, find layers by their exact ids and compare paint, layout or order with a
 * plain build. Order matters because MapLibre places symbols from the top layer down, so a label
 * later in the list gets its room first. Tables of values try the small pure functions on their
 * own, including input that they must refuse.
 */
import type { LayerSpecification } from '@maplibre/maplibre-gl-style-spec';
import { describe, expect, it } from 'vitest';
import { HOUSE_ICON_SVGS } from '../artwork/house-icons.ts';
import { RASTER_SYMBOLS } from '../artwork/raster-symbols.ts';
import { S101_SYMBOL_SVGS } from '../artwork/s101.ts';
import { propertyOf } from '../layers/layers.fixture.ts';
import { buildChartStyle } from './build-chart-style.ts';
import { applyEinkStyle, safetyContourValues } from './eink-pass.ts';
import { PAPER_DIFFERING_CLASSES, paperLookupExpression, rasterImageId } from './raster-family.ts';
import { scaledSoundingPadding, scaleExpression, scaleSizeValue } from './scaled-sizes.ts';
import { clampSymbolScale } from './symbol-scale-limits.ts';
import { applySymbolScales } from './symbol-scales.ts';

/**
 * Throws where `find` would give undefined, so that a renamed layer fails under its own id and not
 * in some later comparison.
 */
const layerById = (layers: readonly LayerSpecification[], id: string) => {
  const layer = layers.find((candidate) => candidate.id === id);
  if (!layer) throw new Error(`No layer ${id}`);
  return layer;
};
const paintOf = (layers: readonly LayerSpecification[], id: string) => layerById(layers, id).paint;

describe('on electronic paper', () => {
  const day = buildChartStyle();

  it('leaves other colour tables alone', () => {
    // `toBe` asks for the very same object: an equal copy would fail.
    expect(applyEinkStyle(day, 'DAY')).toBe(day);
  });

  it('marks shoal water by patterns where greys cannot, and the safety contour everywhere', () => {
    const safetyContour = 10;
    const [colour, mono] = (['EINK_COLOR', 'EINK_MONO'] as const).map(
      (table) => buildChartStyle(table, { safetyContour }).layers,
    );
    // The ids name the layer that the pattern was derived from, and the purpose of the cells after
    // `-b`.
    const dots = 'zavo-eink-depth-of-s52-DEPARE-fill-b5';
    const contour = 'zavo-eink-safety-of-s52-DEPCNT-line-b5';
    expect(colour?.some(({ id }) => id === dots)).toBe(false);
    expect(colour?.some(({ id }) => id === contour)).toBe(true);
    const ids = mono?.map(({ id }) => id) ?? [];
    // The dots must lie directly on the fill that they mark. If they were missing, the left side
    // would be -1, which the right side can't be, as it is at least 0.
    expect(ids.indexOf(dots)).toBe(ids.indexOf('s52-DEPARE-fill-band5') + 1);
    expect(ids).toContain('zavo-eink-depth-of-s52-DRGARE-fill-b5');
    expect(ids).toContain(contour);
    // Contours begin closer in; until then the edges of depth areas stand for them.
    expect(ids).toContain('s52-DEPARE-outline-band3');
    // A solid swept area would cover the dots.
    expect(paintOf(mono ?? [], 's52-SWPARE-fill-band5')).toMatchObject({ 'fill-opacity': 0 });
    // Here the fill itself carries the pattern, so it needs full opacity, while the swept area
    // above is kept in the style but made invisible.
    expect(paintOf(mono ?? [], 's52-OBSTRN-polygon-band5')).toMatchObject({
      'fill-opacity': 1,
      'fill-pattern': 'zavo:eink-danger',
    });
  });

  // Each setting yields two depths. A setting of 2 is kept as the first of them, 40 comes back as
  // 20, and no setting at all gives 10.
  it.each([
    [undefined, [10, 18.2]],
    [2, [2, 3.6]],
    [40, [20, 18.2]],
  ])('stands a safety contour of %s m for the charted %j', (metres, values) => {
    expect(safetyContourValues(metres)).toEqual(values);
  });

  // The factor is 1.5 and the least width 1. So 0.4 becomes 0.6 and is raised to 1, but 0 stays 0,
  // or hidden lines would appear. In ramps and steps only the widths change, not the zooms: 0.5 at
  // zoom 8 becomes 0.75, then 1. A width read from the feature isn't known yet, so the sum and the
  // minimum are written into the expression.
  it.each([
    [0, 0],
    [0.4, 1],
    [2, 3],
    [
      ['interpolate', ['linear'], ['zoom'], 8, 0.5, 14, 2],
      ['interpolate', ['linear'], ['zoom'], 8, 1, 14, 3],
    ],
    [
      ['step', ['zoom'], 1, 10, 2],
      ['step', ['zoom'], 1.5, 10, 3],
    ],
    [
      ['get', 'width'],
      ['max', ['*', ['get', 'width'], 1.5], 1],
    ],
  ])('widens %j to %j', (width, wider) => {
    expect(scaleExpression(width, 1.5, 1)).toEqual(wider);
  });
});

describe('symbol scales', () => {
  // Shared by the tests below, which compare scaled layers with it. A pass that changed these in
  // place would make such comparisons meaningless.
  const { layers } = buildChartStyle();

  it('changes nothing at 100 %', () => {
    const standard = { landLabels: 100, waterLabels: 100, depthNumbers: 100, chartIcons: 100 };
    // Both a full set of 100 % and no scales at all must hand back the same array, not a rebuilt
    // one.
    expect(applySymbolScales(layers, standard)).toBe(layers);
    expect(applySymbolScales(layers, undefined)).toBe(layers);
  });

  it('doubles soundings and lets contours follow by half', () => {
    const plain = layerById(layers, 's52-SOUNDG-label') as Extract<
      LayerSpecification,
      { type: 'symbol' }
    >;
    // Fixed sizes replace those of the real layer, so the results below follow from these numbers
    // alone.
    const sounding = {
      ...plain,
      layout: {
        ...plain.layout,
        'text-size': 12,
        'text-padding': 2,
        'text-font': ['Open Sans Regular'],
      },
      paint: { ...plain.paint, 'text-halo-width': 1 },
    };
    // Same sizes as the sounding; only the id and the metadata tell the pass that this is a
    // contour label.
    const contour = {
      ...sounding,
      id: 's52-DEPCNT-label',
      metadata: { 's52:objectClass': 'DEPCNT', 'zavo:labelPriority': 300 },
    };
    // The result comes in the other order than the input: the contour label first, the sounding
    // after it, and so placed before it.
    const [followed, doubled] = applySymbolScales([sounding, contour], { depthNumbers: 200 });
    expect(doubled?.layout).toMatchObject({
      'text-size': 24,
      'text-padding': 0,
      'text-font': ['Open Sans Semibold'],
    });
    // The halo grows by half when the digits double: 1 becomes 1.5, not 2.
    expect(doubled?.paint).toMatchObject({ 'text-halo-width': 1.5 });
    // Of the 100 % that soundings gain, contours take 50 %: 12 becomes 18.
    expect(followed?.layout).toMatchObject({ 'text-size': 18 });
  });

  it('moves notes on channels under the soundings, never names on land', () => {
    const scaled = applySymbolScales(layers, { landLabels: 150 });
    const ids = scaled.map(({ id }) => id);
    const soundings = ids.indexOf('s52-SOUNDG-label');
    // A lower index means placed later, so the note gives way to soundings, while the names on
    // land keep their place before them.
    expect(ids.indexOf('zavo-dredge-note-label')).toBeLessThan(soundings);
    expect(ids.indexOf('s52-LNDARE-label-cell5-notdom-major')).toBeGreaterThan(soundings);
    // Sorted ids show that layers were only moved: none was lost, added or doubled.
    expect(ids.toSorted()).toEqual(layers.map(({ id }) => id).toSorted());
    expect(layerById(scaled, 'zavo-dredge-note-label').layout).toMatchObject({
      'text-allow-overlap': ['step', ['zoom'], false, 14, true],
    });
  });

  it.each([
    's52-BOYLAT-label',
    's52-LIGHTS-label',
    's52-FOGSIG-label',
    'zavo-bridge-note-label',
    'zavo-bridge-note-label-afar',
  ])('leaves %s as it is, and placed before the same things, while others are enlarged', (id) => {
    const scaled = applySymbolScales(layers, { landLabels: 110 });
    expect(layerById(scaled, id)).toEqual(layerById(layers, id));
    // `layerById` has already thrown for an unknown id, so `findIndex` can't give -1 here, which
    // would make `slice` drop only the last layer.
    const below = (list: typeof layers) =>
      list.slice(
        0,
        list.findIndex((layer) => layer.id === id),
      );
    const idsBelow = (list: typeof layers) => below(list).map((layer) => layer.id);
    // Layers below may change places among themselves, but none may cross this one, or it would
    // win or lose room against something new.
    expect(idsBelow(scaled).toSorted()).toEqual(idsBelow(layers).toSorted());
  });

  it('keeps as much room around a mark as its symbol needs', () => {
    const style = buildChartStyle('DAY', { symbolScales: { chartIcons: 200 } });
    // The padding is a list with one reach for each side, and all of them must double with the
    // icon.
    const [standard, doubled] = [layers, style.layers].map(
      (drawn) => propertyOf(layerById(drawn, 'zavo-room-BOYLAT'), 'icon-padding') as number[],
    );
    expect(doubled).toEqual(standard?.map((reach) => 2 * reach));
  });

  it('keeps the depths of dangers apart, however large they are', () => {
    const scaled = applySymbolScales(layers, { depthNumbers: 200, landLabels: 150 });
    const { layout } = layerById(scaled, 's52-WRECKS-label');
    // The depth is drawn even where it collides, yet it must not ignore placement: it still takes
    // up room that other labels have to respect.
    expect(layout).toMatchObject({ 'text-allow-overlap': true });
    expect(layout).not.toHaveProperty('text-ignore-placement', true);
  });

  // Limits are 50 and 200, and fractions are rounded, so 150.5 gives 151. What isn't a number
  // counts as 100, even the string '120', which isn't parsed.
  it.each([
    [49.4, 50],
    [250, 200],
    [150.5, 151],
    [undefined, 100],
    ['120', 100],
  ])('takes %s for %d %%', (given, percent) => {
    expect(clampSymbolScale(given)).toBe(percent);
  });

  // The last argument, 16, stands in for a missing size: 16 × 1.25 = 20. Zooms stay, and outputs
  // are multiplied. Null means that the size can't be scaled, as with a word, or with `zoom`
  // inside a `case`, where MapLibre doesn't allow it.
  it.each([
    [undefined, 20],
    [12, 15],
    [
      ['step', ['zoom'], 8, 12, 10],
      ['step', ['zoom'], 10, 12, 12.5],
    ],
    [
      ['interpolate', ['linear'], ['zoom'], 8, ['get', 'size'], 14, 2],
      ['interpolate', ['linear'], ['zoom'], 8, ['*', ['get', 'size'], 1.25], 14, 2.5],
    ],
    [['case', ['>', ['zoom'], 8], 1, 2], null],
    [{ stops: [[8, 4]] }, { stops: [[8, 5]] }],
    [{ stops: [[8, 'big']] }, null],
    ['big', null],
  ])('scales the size %j by 1.25 to %j', (size, scaled) => {
    expect(scaleSizeValue(size, 1.25, 16)).toEqual(scaled);
  });

  // Padding shrinks as the digits grow, but smaller digits don't widen it: at 0.5 the 4 stays 4.
  it('draws enlarged soundings closer together', () => {
    expect(scaledSoundingPadding(4, 1.5)).toBe(0.875);
    expect(scaledSoundingPadding(4, 0.5)).toBe(4);
    expect(scaledSoundingPadding(undefined, 1.2)).toBe(0.75);
  });
});

describe('symbol families', () => {
  // Gives the whole image expression as text, so a name can be sought at any depth in it; layers
  // of other types give 'null'.
  const imageOf = (layers: readonly LayerSpecification[], id: string) => {
    const layer = layerById(layers, id);
    return JSON.stringify(layer.type === 'symbol' ? layer.layout?.['icon-image'] : null);
  };

  it('names no picture that nobody drew', () => {
    const drawn = {
      zavo: HOUSE_ICON_SVGS,
      raster: RASTER_SYMBOLS,
      s101: S101_SYMBOL_SVGS,
    };
    for (const [symbolSet, table] of [
      ['zavo', 'DAY'],
      ['zavo', 'EINK_MONO'],
      ['zavo', 'EINK_NIGHT'],
      ['raster', 'DAY'],
      ['s101', 'DAY'],
    ] as const) {
      const { layers } = buildChartStyle(table, { symbolSet, land: true, base: true });
      // Searches the style as text for quoted names with a family prefix. The lookahead skips
      // property keys such as "zavo:part", which a colon follows.
      const named = [...JSON.stringify(layers).matchAll(/"(zavo|raster|s101):([^"]+)"(?!:)/g)].map(
        ([, family, name = '']) => ({ family: family as keyof typeof drawn, name }),
      );
      // Without this, a pattern that matched nothing would let the next check pass on an empty
      // list.
      expect(named.some(({ family }) => family === symbolSet)).toBe(true);
      expect(named.filter(({ family, name }) => !drawn[family][name])).toEqual([]);
    }
  });

  it('draws tinted house icons with a halo, and keeps sector lights', () => {
    const s52 = buildChartStyle('DAY').layers;
    const { layers, metadata } = buildChartStyle('DAY', { symbolSet: 'zavo' });
    expect(metadata['zavo:symbol-set']).toBe('zavo');
    expect(imageOf(layers, 's52-BOYLAT-symbol-band5')).toContain('zavo:buoy-can');
    expect(paintOf(layers, 's52-BOYLAT-symbol-band5')).toMatchObject({
      'icon-halo-color': '#101418',
      'icon-halo-width': 1,
    });
    const night = buildChartStyle('EINK_NIGHT', { symbolSet: 'zavo' }).layers;
    expect(paintOf(night, 's52-BOYLAT-symbol-band5')).toMatchObject({
      'icon-halo-color': '#000000',
    });
    // This class keeps the paint of the standard family, without the halo that the tinted buoys
    // get.
    expect(paintOf(layers, 's52-BOYCAR-symbol-band5')).toEqual(
      paintOf(s52, 's52-BOYCAR-symbol-band5'),
    );
    expect(paintOf(layers, 's52-CBLSUB-line-band5')).toEqual({
      'line-color': expect.stringMatching(/^#/),
      'line-width': 0.8,
      'line-dasharray': [6, 3],
    });
    const arc = 's52-LIGHTS-sector-arc-8';
    expect(imageOf(layers, arc)).toBe(imageOf(s52, arc));
  });

  it('draws S-101 symbols and says what it had to borrow', () => {
    const { layers, metadata } = buildChartStyle('DAY', { symbolSet: 's101' });
    expect(imageOf(layers, 's52-BOYCAR-symbol-band5')).toContain('"s101:BOYCAR01"');
    expect(imageOf(layers, 's52-DAYMAR-symbol-band5')).toContain('DAYSQR01');
    const coverage = metadata['zavo:s101-coverage'];
    expect(coverage?.complete).toBe(false);
    expect(coverage?.pointSymbols.official).toBeGreaterThan(0);
    expect(coverage?.areaFills.s52Substitute).toBeGreaterThan(0);
  });

  it('draws buoys as a paper chart does', () => {
    expect([...PAPER_DIFFERING_CLASSES].toSorted()).toEqual([
      'BCNCAR',
      'BCNISD',
      'BCNLAT',
      'BCNSAW',
      'BCNSPP',
      'BOYCAR',
      'BOYINB',
      'BOYISD',
      'BOYLAT',
      'BOYSAW',
      'BOYSPP',
      'LITFLT',
      'LITVES',
    ]);
    // A symbol without a paper picture of its own is replaced by a related one, an unknown name
    // gives null, and a class without a paper lookup throws.
    expect(rasterImageId('BOYCAN62')).toBe('BOYCAN01');
    expect(rasterImageId('NOSUCH01')).toBeNull();
    expect(() => paperLookupExpression('DEPARE')).toThrow(
      'raster-style: no paper lookup for DEPARE',
    );
    const s52 = buildChartStyle().layers;
    const { layers } = buildChartStyle('DAY', { symbolSet: 'raster' });
    for (const [objectClass, isSame] of [
      ['BOYLAT', false],
      ['FOGSIG', true],
      ['LIGHTS', true],
    ] as const) {
      const id = `s52-${objectClass}-symbol-band5`;
      expect(imageOf(layers, id) === imageOf(s52, id)).toBe(isSame);
    }
  });

  it('shows the topmark of a cardinal mark once', () => {
    // Works out the opacity of the topmark layer for one feature, as each family builds it.
    const shown = (symbolSet: 's52' | 's101' | 'zavo' | 'raster', feature: object) => {
      const { layers } = buildChartStyle('DAY', { symbolSet });
      return propertyOf(layerById(layers, 's52-TOPMAR-symbol-band5'), 'icon-opacity', {
        ...feature,
      });
    };
    const repeated = { TOPSHP: 13, _topmark_in_symbol: true };
    // The cast only satisfies the type, since `map` sees plain strings.
    expect(['s52', 's101', 'zavo'].map((set) => shown(set as 's52', repeated))).toEqual([0, 0, 0]);
    expect(shown('s52', { TOPSHP: 13 })).toBe(1);
    expect(shown('raster', repeated), 'paper marks have no topmark of their own').toBeUndefined();
  });
});
