/*
 * Checks which copies of a layer draw a feature when cells of several scales cover one place.
 * Small layers made by `chartLayer` are fanned out over the navigational purposes, and `drawnBy`
 * runs the resulting zoom ranges and filters on a made-up feature with MapLibre's own filter code.
 * The tests thus judge what would be seen and not how a filter is written, except for the locked
 * box, which is sought in the filter's text. The continuous chart comes first, then a single chart
 * band.
 */
import { type FilterSpecification, featureFilter } from '@maplibre/maplibre-gl-style-spec';
import { describe, expect, it } from 'vitest';
import { type FeatureLayer, featureLayer } from '../language/feature-layer.ts';
import { GEOMETRY_FILTERS } from '../language/geometry-filters.ts';
import { cellLabelLayers } from './cell-labels.ts';
import { bandsForZoom } from './chart-bands.ts';
import { NAVIGATIONAL_PURPOSES } from './navigational-purposes.ts';
import { chartFan, continuousFan } from './purpose-fans.ts';
import { isDominanceExempt, legacyPurposeBandLayers, purposeBandLayers } from './purpose-layers.ts';

/**
 * Geometry types as vector tiles number them, which is what the compiled filter expects.
 */
const POLYGON = 3;
const LINE = 2;
const POINT = 1;

function chartLayer(id: string, type: 'fill' | 'line' | 'symbol', minzoom?: number): FeatureLayer {
  // The class is the second part of the id: 's52-DEPCNT-line' gives DEPCNT. Ids in these tests
  // must keep that form.
  const objectClass = id.split('-')[1] ?? '';
  return featureLayer({
    id,
    type,
    source: 'NOAA_ENC',
    'source-layer': objectClass,
    filter: GEOMETRY_FILTERS[type],
    ...(minzoom !== undefined && { minzoom }),
    metadata: { 'zavo:part': 'main', 's52:objectClass': objectClass },
  });
}

/**
 * One feature and the zoom at which it is looked at; `drawnBy` turns the optional fields into the
 * tile properties that the filters read.
 */
interface Sight {
  zoom: number;
  cell: string;
  /**
   * Purpose of the coarsest finer cell that covers the feature.
   */
  coveredBy?: number;
  toldUntil?: number;
  /**
   * Says that the feature is covered, without telling by which purpose; `dominatedByFilter` counts
   * this as purpose 6.
   */
  dominated?: boolean;
  geometry?: 1 | 2 | 3;
  terminal?: boolean;
}

/** The layers that draw a feature, as the renderer decides it. */
function drawnBy(layers: readonly FeatureLayer[], sight: Sight): string[] {
  // Unset fields are left out altogether, because the filters ask with `has` whether a property
  // exists, and a property set to undefined would blur that.
  const properties = {
    _cell_id: sight.cell,
    ...(sight.coveredBy && { _dominated_by_min: sight.coveredBy }),
    ...(sight.toldUntil && { _told_until: sight.toldUntil }),
    ...(sight.dominated && { _dominated: true }),
    ...(sight.terminal && { _terminal_fill: true }),
  };
  // As in the renderer, `minzoom` is included and `maxzoom` is not.
  return layers
    .filter(({ minzoom = 0, maxzoom = 24 }) => sight.zoom >= minzoom && sight.zoom < maxzoom)
    .filter(({ filter }) => {
      const test = featureFilter(filter as FilterSpecification, 'layers[0].filter');
      // A sight without a geometry counts as a line, which suits the contours.
      return test.filter({ zoom: sight.zoom }, { type: sight.geometry ?? LINE, properties });
    })
    .map(({ id }) => id);
}

describe('cells of several scales at one place', () => {
  const contours = chartLayer('s52-DEPCNT-line', 'line');
  const builtUp = chartLayer('s52-BUAARE-fill', 'fill');
  const restricted = chartLayer('s52-RESARE-line', 'fill');
  const buoys = chartLayer('s52-BOYLAT-symbol', 'symbol');

  // Harbour cells of purpose 5 appear at 11 and those of purpose 6 at 13. So a contour of US3X
  // covered by 5 is drawn at 10 and gone at 11, and a US5X one merely marked as covered lasts
  // until 13. The purpose is the third character of the cell's name; an empty name has none and
  // matches no layer.
  it.each([
    { name: 'uncovered', layer: contours, sight: { cell: 'US3X', zoom: 16 }, drawn: true },
    { name: 'too far out', layer: contours, sight: { cell: 'US3X', zoom: 6 }, drawn: false },
    {
      name: 'covered, before the harbour cell appears',
      layer: contours,
      sight: { cell: 'US3X', zoom: 10, coveredBy: 5 },
      drawn: true,
    },
    {
      name: 'covered by a harbour cell',
      layer: contours,
      sight: { cell: 'US3X', zoom: 11, coveredBy: 5 },
      drawn: false,
    },
    {
      name: 'marked as covered, finest cells due at 13',
      layer: contours,
      sight: { cell: 'US5X', zoom: 12, dominated: true },
      drawn: true,
    },
    {
      name: 'marked as covered, finest cells there',
      layer: contours,
      sight: { cell: 'US5X', zoom: 13, dominated: true },
      drawn: false,
    },
    {
      name: 'a cell of purpose 7 counts as 5',
      layer: contours,
      sight: { cell: 'US7X', zoom: 12 },
      drawn: true,
    },
    { name: 'no cell', layer: contours, sight: { cell: '', zoom: 12 }, drawn: false },
    {
      name: 'a coarse town close in',
      layer: builtUp,
      sight: { cell: 'US2X', zoom: 11, geometry: POLYGON },
      drawn: false,
    },
    {
      name: 'a coarse restricted area close in',
      layer: restricted,
      sight: { cell: 'US3X', zoom: 14, geometry: POLYGON },
      drawn: true,
    },
    {
      name: 'a fine town close in',
      layer: builtUp,
      sight: { cell: 'US4X', zoom: 15, geometry: POLYGON },
      drawn: true,
    },
    {
      name: 'aids of every cell',
      layer: buoys,
      sight: { cell: 'US3X', zoom: 15, coveredBy: 5, geometry: POINT },
      drawn: true,
    },
  ] as const)('$name', ({ layer, sight, drawn }) => {
    const collapsed = NAVIGATIONAL_PURPOSES.flatMap((purpose) =>
      purposeBandLayers(layer, purpose, isDominanceExempt(layer)),
    );
    const legacy = NAVIGATIONAL_PURPOSES.flatMap((purpose) =>
      legacyPurposeBandLayers(layer, purpose),
    );
    // Exactly one copy must draw the feature: two would paint it twice, which a test for "at least
    // one" would miss.
    expect(drawnBy(collapsed, sight)).toHaveLength(drawn ? 1 : 0);
    expect(drawnBy(legacy, sight)).toHaveLength(drawn ? 1 : 0);
  });

  // The rows of `writtenBy` belong to zooms 10, 12 and 13. By coverage alone, US5X takes over at
  // 11 and US6X at 13. Where tiles also tell until when a feature speaks for its place, US5X ends
  // at 11, so US6X already writes at 12.
  it.each([
    {
      tiles: 'that only tell what is covered',
      buoys: [{ cell: 'US3X', coveredBy: 5 }, { cell: 'US5X', coveredBy: 6 }, { cell: 'US6X' }],
      writtenBy: [['US3X'], ['US5X'], ['US6X']],
    },
    {
      tiles: 'that tell which charts hold it',
      buoys: [
        { cell: 'US3X', coveredBy: 5, toldUntil: 11 },
        { cell: 'US5X', coveredBy: 6, toldUntil: 11 },
        { cell: 'US6X', toldUntil: 24 },
      ],
      writtenBy: [['US3X'], ['US6X'], ['US6X']],
    },
  ])('writes an aid once that several cells draw, by tiles $tiles', ({ buoys, writtenBy }) => {
    const labels = continuousFan().labelsOf(chartLayer('s52-BOYLAT-label', 'symbol', 10));
    // Names a cell once for each label layer that writes its buoy, so an aid written twice shows
    // up as an extra entry.
    const cellsAt = (zoom: number) =>
      buoys.flatMap((buoy) =>
        drawnBy(labels, { ...buoy, zoom, geometry: POINT }).map(() => buoy.cell),
      );
    expect([10, 12, 13].map(cellsAt)).toEqual(writtenBy);
  });

  // `openTerminalFill` moves the lower zoom limit from the layer into its filter, where
  // `_terminal_fill` can get past it. At zoom 4 the plain area therefore stays hidden and the
  // terminal one is drawn, by the same layer.
  it('draws the ends of the chart at every zoom', () => {
    const depths = chartLayer('s52-DEPARE-fill', 'fill');
    const fan = continuousFan();
    const layers = fan.purposes.flatMap((purpose) => fan.layersOf(depths, purpose));
    const sight = { cell: 'US5X', geometry: POLYGON } as const;
    expect(drawnBy(layers, { ...sight, zoom: 4 })).toEqual([]);
    expect(drawnBy(layers, { ...sight, zoom: 4, terminal: true })).toEqual([
      's52-DEPARE-fill-band5',
    ]);
    expect(drawnBy(layers, { ...sight, zoom: 12 })).toEqual(['s52-DEPARE-fill-band5']);
  });

  it('fades names of areas, those on land less and none on a dim chart', () => {
    const names = chartLayer('s52-LNDARE-label', 'symbol', 5);
    // Index 3 is the layer for purpose 4, as the purposes run from coarse to fine.
    const fourth = cellLabelLayers(names, 'collapsed', 'LNDARE', 'DAY')[3];
    expect(fourth).toMatchObject({ id: 's52-LNDARE-label-cell4-notdom', minzoom: 9 });
    // Strongest at zoom 11 and fainter on both sides: at zoom 10, halfway between 0.65 and 0.73,
    // the opacity is 0.69.
    expect(fourth?.paint).toMatchObject({
      'text-opacity': ['interpolate', ['linear'], ['zoom'], 9, 0.65, 11, 0.73, 16, 0.65],
    });
    for (const dim of ['DUSK', 'NIGHT'] as const) {
      const [layer] = cellLabelLayers(names, 'collapsed', 'LNDARE', dim);
      expect(layer?.paint).not.toHaveProperty('text-opacity');
    }
    // The name from the coarser cell must go at 11, when the harbour cell brings its own,
    // whichever way the layers are fanned out.
    const sight = { cell: 'US4X', coveredBy: 5, geometry: POINT } as const;
    for (const bandFan of ['collapsed', 'legacy']) {
      const layers = cellLabelLayers(names, bandFan, 'LNDARE', 'DAY');
      expect(drawnBy(layers, { ...sight, zoom: 10 })).toHaveLength(1);
      expect(drawnBy(layers, { ...sight, zoom: 11 })).toHaveLength(0);
    }
  });
});

describe('one chart band', () => {
  const contours = chartLayer('s52-DEPCNT-line', 'line');
  // Zoom 15 is past every takeover zoom of the continuous chart, so a covered contour that is
  // still drawn here owes that to the band alone.
  const sight = { cell: 'US3X', zoom: 15 };
  const drawnIn = (band: 'Coastal' | 'Approach', coveredBy: number) => {
    const fan = chartFan({ band });
    const layers = fan.purposes.flatMap((purpose) => fan.layersOf(contours, purpose));
    return drawnBy(layers, { ...sight, coveredBy });
  };

  it('lets only the shown scales take over, at any zoom', () => {
    // Purpose 4 isn't among those of the Coastal band, so nothing on show could replace the
    // contour. The Approach band does show 4, which takes over, but not 5, which doesn't.
    expect(drawnIn('Coastal', 4)).toEqual(['s52-DEPCNT-line-band3']);
    expect(drawnIn('Approach', 4)).toEqual([]);
    expect(drawnIn('Approach', 5)).toEqual(['s52-DEPCNT-line-band3']);
  });

  it('keeps points of its own scale within a locked box, and whole areas', () => {
    const lockedBounds = { sw: [0, 0], ne: [1, 1] } as {
      sw: [number, number];
      ne: [number, number];
    };
    const fan = chartFan({ band: 'Harbor', lockedBounds });
    const filtersOf = (layer: FeatureLayer) =>
      fan.purposes.flatMap((purpose) =>
        fan.layersOf(layer, purpose).map(({ filter }) => JSON.stringify(filter)),
      );
    const isLocked = (filter: string) => filter.includes('"within"');
    const buoys = chartLayer('s52-BOYLAT-symbol', 'symbol');
    // One flag for each purpose, from coarse to fine. Only the last two are the band's own; the
    // coarser four fill gaps and aren't held to the box.
    expect(filtersOf(buoys).map(isLocked)).toEqual([false, false, false, false, true, true]);
    const depths = chartLayer('s52-DEPARE-fill', 'fill');
    // Areas get no such condition even at the band's own scale.
    expect(filtersOf(depths).some(isLocked)).toBe(false);
  });
});

// The order counts too: at zoom 9 Approach is suggested ahead of Coastal.
it.each([
  [4.9, ['Overview']],
  [9, ['Approach', 'Coastal']],
  [11, ['Harbor', 'Approach']],
])('suggests bands for zoom %d', (zoom, bands) => {
  expect(bandsForZoom(zoom)).toEqual(bands);
});
