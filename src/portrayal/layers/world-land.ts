/*
 * Builds the MapLibre style layers for the parts of the map outside the charts: the world base,
 * inland waters and the detailed land. Each builder looks up its palette by colour table and
 * returns a list whose order is the drawing order, later layers lying on top. Tile properties such
 * as min_z, kind and prank steer filters, sizes and colours through expressions. The world and
 * land lists are then tagged with a part in their metadata, and isLandOverlayLayer reads that tag
 * to tell what lies on the ground of the land.
 */
import type {
  ExpressionSpecification,
  LayerSpecification,
  LineLayerSpecification,
  SymbolLayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import { NO_COVERAGE_HATCH, UNCHARTED_HATCH } from '../artwork/house-icon-images.ts';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { BASE_TILE_SET, LAND_TILE_SET, RELIEF_TILE_SET } from '../catalogue/tile-sets.ts';
import { type LayerPart, metadataOf, type StyleLayerMetadata } from '../language/feature-layer.ts';
import { zoomRamp } from '../language/zoom-ramp.ts';
import { inlandWaterColour, ofColourTable, WORLD_PALETTES } from '../world-palettes.ts';
import { LAND_PALETTES, type LandPalette } from './land-palettes.ts';
import { numberOf, textOf } from './text-pieces.ts';

interface WorldOptions {
  palette?: ColourTableName;
  sourceId?: string;
}

interface LandOptions extends WorldOptions {
  reliefSourceId?: string;
  /** Shade the hills. */
  relief?: boolean;
}

/** The world where no chart is: seas, lands, borders. */
export function buildWorldBaseLayers({
  palette = 'DAY',
  sourceId: source = BASE_TILE_SET,
}: WorldOptions = {}): LayerSpecification[] {
  const colours = ofColourTable(WORLD_PALETTES, palette);
  // The order matters. The hatch for missing coverage is a background and so covers the whole
  // view, ocean and earth included; the jurisdiction fill comes after it and paints over it within
  // its areas. Borders and state names follow, so that no fill hides them.
  const layers: LayerSpecification[] = [
    {
      id: 'zavobase-ocean',
      type: 'background',
      paint: { 'background-color': colours.water },
    },
    {
      id: 'zavobase-earth',
      type: 'fill',
      source,
      'source-layer': 'base_earth',
      paint: { 'fill-color': colours.earth },
    },
    {
      id: 'zavobase-water',
      type: 'fill',
      source,
      'source-layer': 'base_water',
      paint: { 'fill-color': colours.water },
    },
    {
      id: 'zavobase-river',
      type: 'line',
      source,
      'source-layer': 'base_river',
      minzoom: 9,
      paint: { 'line-color': colours.river, 'line-width': zoomRamp([9, 0.6], [14, 1.6]) },
    },
    {
      id: 'zavobase-boundary',
      type: 'line',
      source,
      'source-layer': 'base_boundary',
      paint: { 'line-color': colours.boundary, 'line-width': 0.6, 'line-opacity': 0.8 },
    },
    {
      id: 'zavobase-nocoverage',
      type: 'background',
      paint: { 'background-pattern': NO_COVERAGE_HATCH, 'background-opacity': 0.55 },
    },
    {
      id: 'zavobase-jurisdiction',
      type: 'fill',
      source,
      'source-layer': 'jurisdiction',
      paint: { 'fill-color': colours.jurisdiction },
    },
    {
      id: 'zavobase-state-boundary',
      type: 'line',
      source,
      'source-layer': 'state_boundary',
      minzoom: 4,
      paint: {
        'line-color': colours.stateLine,
        'line-width': zoomRamp([4, 0.5], [10, 1]),
        'line-dasharray': [3, 2],
        'line-opacity': 0.8,
      },
    },
    {
      id: 'zavobase-country-boundary',
      type: 'line',
      source,
      'source-layer': 'country_boundary',
      paint: {
        'line-color': colours.boundary,
        'line-width': zoomRamp([3, 0.8], [8, 1.4], [12, 2.2]),
        'line-dasharray': [4, 2],
        'line-opacity': 0.9,
      },
    },
    {
      id: 'zavobase-state-label',
      type: 'symbol',
      source,
      'source-layer': 'state_label',
      minzoom: 4,
      maxzoom: 10,
      layout: {
        'text-field': ['upcase', NAME],
        'text-font': ['Open Sans Regular'],
        'text-size': zoomRamp([4, 9], [8, 12]),
        'text-letter-spacing': 0.25,
        'text-allow-overlap': false,
        'text-padding': 8,
      },
      paint: {
        'text-color': colours.stateLabel,
        'text-halo-color': colours.stateHalo,
        'text-halo-width': 1.2,
        'text-opacity': zoomRamp([4, 0.7], [8, 0.85], [10, 0.4]),
      },
      metadata: { 'zavo:part': 'label' } satisfies StyleLayerMetadata,
    },
  ];
  // The state names keep their own part, 'label'; the other layers become 'world'.
  return layers.map((layer) => asPart('world', layer));
}

/** A layer may say itself what it is. */
const asPart = (part: LayerPart, layer: LayerSpecification): LayerSpecification => ({
  ...layer,
  metadata: { 'zavo:part': part, ...metadataOf(layer) },
});

/**
 * The builders above read this constant only when they are called. Calling one while this module
 * is still loading, before this line has run, would throw. A feature without a name yields the
 * empty text and so gets no label.
 */
const NAME = textOf('name');

/** Detailed lakes and rivers, which say their kind, take over from coarse ones at this zoom. */
const INLAND_SPLIT_ZOOM = 9;
/**
 * MapLibre treats maxzoom as exclusive and minzoom as inclusive, so with both set to the split
 * zoom a layer pair never overlaps: at 8.9 the coarse shapes show, at 9 the detailed ones. The
 * filters on kind are needed as well, since both sorts of shape share one source layer.
 */
const COARSE = {
  maxzoom: INLAND_SPLIT_ZOOM,
  filter: ['!', ['has', 'kind']] satisfies ExpressionSpecification,
};
/**
 * The filter is the exact opposite of the coarse one, so a shape belongs to one of the two sets
 * and not to both.
 */
const DETAILED = {
  minzoom: INLAND_SPLIT_ZOOM,
  filter: ['has', 'kind'] satisfies ExpressionSpecification,
};

/** Lakes and rivers, hatched because no chart covers them. */
export function buildInlandWaterLayers({
  palette = 'DAY',
  sourceId: source = BASE_TILE_SET,
}: WorldOptions = {}): LayerSpecification[] {
  const colours = ofColourTable(WORLD_PALETTES, palette);
  // The const assertion keeps 'fill' a literal type; as a plain string it would not fit a layer
  // specification once spread below.
  const water = { type: 'fill', source, 'source-layer': 'inland_water' } as const;
  // The coarse and the detailed layers share these paint objects, so the look stays the same
  // across the split zoom. Changing one in place would change both layers.
  const waterPaint = { 'fill-color': colours.inlandWater };
  const hatchPaint = { 'fill-pattern': UNCHARTED_HATCH, 'fill-opacity': 0.7 };
  const name = { 'text-field': NAME, 'text-font': ['Open Sans Regular'] };
  const namePaint = { 'text-color': colours.inlandLabel, 'text-halo-color': colours.inlandHalo };
  // Each hatch comes after its water fill, or the fill would cover it. These layers don't go
  // through asPart, so only the two label layers carry a part. The detailed shore needs no filter
  // on kind, as it has its own source layer. Among detailed names, those with a lower min_zoom are
  // placed first and win a collision. The wide padding of the other names, 80 pixels at zoom 5,
  // keeps them sparse when zoomed out.
  return [
    { id: 'zavobase-inland-water', ...water, ...COARSE, paint: waterPaint },
    { id: 'zavobase-inland-hatch', ...water, ...COARSE, paint: hatchPaint },
    { id: 'zavobase-inland-water-detail', ...water, ...DETAILED, paint: waterPaint },
    { id: 'zavobase-inland-hatch-detail', ...water, ...DETAILED, paint: hatchPaint },
    {
      id: 'zavobase-inland-shore',
      type: 'line',
      source,
      'source-layer': 'inland_water',
      ...COARSE,
      paint: {
        'line-color': colours.inlandShore,
        'line-width': zoomRamp([4, 0.5], [10, 1.1], [14, 1.6]),
        'line-opacity': 0.9,
      },
    },
    {
      id: 'zavobase-inland-shore-detail',
      type: 'line',
      source,
      'source-layer': 'inland_shore',
      minzoom: INLAND_SPLIT_ZOOM,
      paint: {
        'line-color': colours.inlandShore,
        'line-width': zoomRamp([9, 0.5], [12, 0.9], [15, 1.2]),
        'line-opacity': 0.85,
      },
    },
    {
      id: 'zavobase-inland-label-detail',
      type: 'symbol',
      metadata: { 'zavo:part': 'label' } satisfies StyleLayerMetadata,
      source,
      'source-layer': 'inland_water_label_detail',
      minzoom: INLAND_SPLIT_ZOOM,
      filter: ['>=', ['zoom'], numberOf('min_zoom', 0)],
      layout: {
        ...name,
        'text-size': zoomRamp([9, 9], [12, 10.5], [15, 11]),
        'text-max-width': 8,
        'text-allow-overlap': false,
        'text-padding': 6,
        'symbol-sort-key': numberOf('min_zoom', 0),
      },
      paint: { ...namePaint, 'text-halo-width': 1, 'text-opacity': 0.9 },
    },
    {
      id: 'zavobase-inland-label',
      type: 'symbol',
      metadata: { 'zavo:part': 'label' } satisfies StyleLayerMetadata,
      source,
      'source-layer': 'inland_water_label',
      minzoom: 5,
      layout: {
        ...name,
        'text-size': zoomRamp([5, 9.5], [10, 12]),
        'text-max-width': 7,
        'text-allow-overlap': false,
        'text-padding': zoomRamp([5, 80], [9, 64], [12, 16]),
      },
      paint: { ...namePaint, 'text-halo-width': 1.1 },
    },
  ];
}

/** Most land layers begin here. */
const LAND_DETAIL_MIN_ZOOM = 11;

/** The land behind the coast: cover, hills, roads, towns. */
export function buildLandLayers({
  palette = 'DAY',
  sourceId: source = LAND_TILE_SET,
  reliefSourceId = RELIEF_TILE_SET,
  relief = false,
}: LandOptions = {}): LayerSpecification[] {
  const colours = ofColourTable(LAND_PALETTES, palette);
  // From the ground up: base, cover, hills, contours, water, the fade along the coast, roads and
  // names. Water has to follow cover and contours to hide them inside lakes, and the fade has to
  // come before the roads so that it doesn't tint them. Road widths have the zoom outermost,
  // because MapLibre accepts zoom in a paint property only as the input of a top-level step or
  // interpolate; the choice by kind therefore sits inside the stops. Halfway, at zoom 12, a
  // highway is 1.6 pixels wide and another road 0.8.
  const layers: LayerSpecification[] = [
    {
      id: 'zerevore-base',
      type: 'fill',
      metadata: { 'zavo:part': 'land' } satisfies StyleLayerMetadata,
      source,
      'source-layer': 'land_base',
      minzoom: LAND_DETAIL_MIN_ZOOM,
      paint: { 'fill-color': colours.base },
    },
    {
      id: 'zerevore-cover',
      type: 'fill',
      source,
      'source-layer': 'land_cover',
      minzoom: LAND_DETAIL_MIN_ZOOM,
      filter: SHOWN,
      paint: { 'fill-color': coverColour(colours), 'fill-opacity': 0.85 },
    },
    ...(relief ? [hillshade(reliefSourceId, colours)] : []),
    {
      id: 'zerevore-contour-index',
      type: 'line',
      source,
      'source-layer': 'land_contour',
      minzoom: LAND_DETAIL_MIN_ZOOM,
      filter: ['all', SHOWN, IS_INDEX_CONTOUR],
      paint: { 'line-color': colours.contourIndex, 'line-width': 0.8, 'line-opacity': 0.7 },
    },
    {
      id: 'zerevore-contour',
      type: 'line',
      source,
      'source-layer': 'land_contour',
      minzoom: LAND_DETAIL_MIN_ZOOM,
      filter: ['all', SHOWN, ['!', IS_INDEX_CONTOUR]],
      paint: { 'line-color': colours.contour, 'line-width': 0.4, 'line-opacity': 0.7 },
    },
    {
      id: 'zerevore-water',
      type: 'fill',
      source,
      'source-layer': 'land_water',
      minzoom: LAND_DETAIL_MIN_ZOOM,
      filter: SHOWN,
      paint: { 'fill-color': inlandWaterColour(palette) },
    },
    ...landFadeRings(source, colours.fade),
    {
      id: 'zerevore-road',
      type: 'line',
      source,
      'source-layer': 'land_road',
      minzoom: 10,
      paint: {
        'line-color': forHighway(colours.roadMajor, colours.road),
        'line-width': [
          'interpolate',
          ['linear'],
          ['zoom'],
          10,
          forHighway(0.8, 0.4),
          14,
          forHighway(2.4, 1.2),
        ],
        'line-opacity': 0.8,
      },
    },
    ...townLayers(source, colours),
    landLabel(source, colours, {
      id: 'zerevore-summit',
      sourceLayer: 'land_summit',
      minzoom: 11.5,
      filter: ['all', SHOWN, ['>=', numberOf('peak_m', 0), SUMMIT_MIN_METRES]],
      offset: 0.8,
      haloWidth: 1.2,
      layout: {
        'text-field': ['concat', NAME, '\n', textOf('peak_m'), ' m'],
        'text-size': zoomRamp([11.5, 8.5], [14, 11]),
        'text-padding': 5,
        'symbol-sort-key': 3,
      },
    }),
    landLabel(source, colours, {
      id: 'zerevore-poi',
      sourceLayer: 'land_poi',
      minzoom: 13,
      filter: SHOWN,
      offset: 0.7,
      haloWidth: 1.2,
      layout: {
        'text-field': NAME,
        'text-font': ['Open Sans Italic'],
        'text-size': zoomRamp([13, 8], [14, 9.5]),
        'text-padding': 5,
        'symbol-sort-key': 5,
      },
    }),
  ];
  // Layers that name no part become 'on-land', the town, summit and other labels included. The
  // base keeps 'land' and the fade rings keep 'coast-fade'.
  return layers.map((layer) => asPart('on-land', layer));
}

/** The ground colour of land, which charted land takes too where both are drawn. */
export function landBaseColour(table: ColourTableName): string {
  return ofColourTable(LAND_PALETTES, table).base;
}

/** Whether a layer lies on the land's ground. */
export function isLandOverlayLayer(layer: LayerSpecification): boolean {
  // The base itself, tagged 'land', is the ground and gives false, as do the 'world' and 'label'
  // parts.
  const { 'zavo:part': part } = metadataOf(layer);
  return part === 'on-land' || part === 'coast-fade';
}

/** The feature is meant for this zoom. */
const SHOWN: ExpressionSpecification = ['<=', numberOf('min_z', 0), ['zoom']];

/**
 * A contour counts as an index line when is_index is 1, or from the zoom in index_z on. With
 * index_z 13 it is thin at zoom 12 and heavy at zoom 13. A missing index_z counts as 99, beyond
 * the zooms of the map. The two contour layers use this test and its negation, so a contour is
 * drawn by one of them at a time.
 */
const IS_INDEX_CONTOUR: ExpressionSpecification = [
  'any',
  ['<=', numberOf('index_z', 99), ['zoom']],
  ['==', numberOf('is_index', 0), 1],
];

/**
 * The limit is included: 40 m is named and 39 m is not. A summit without peak_m counts as 0 and
 * stays unnamed.
 */
const SUMMIT_MIN_METRES = 40;

/**
 * A class that isn't listed, or is missing, takes the ground colour and so blends into the base
 * below.
 */
function coverColour({ cover, base }: LandPalette): ExpressionSpecification {
  return [
    'match',
    ['get', 'class'],
    'wood',
    cover.wood,
    'wetland',
    cover.wetland,
    'urban',
    cover.urban,
    'sand',
    cover.sand,
    base,
  ];
}

/**
 * Needs no source-layer, because a hillshade reads a raster elevation source instead of vector
 * tiles. Steep slopes take the shadow colour as their accent.
 */
function hillshade(source: string, colours: LandPalette): LayerSpecification {
  return {
    id: 'zerevore-hillshade',
    type: 'hillshade',
    source,
    minzoom: LAND_DETAIL_MIN_ZOOM,
    paint: {
      'hillshade-exaggeration': colours.exaggeration,
      'hillshade-shadow-color': colours.shadow,
      'hillshade-highlight-color': colours.highlight,
      'hillshade-accent-color': colours.shadow,
    },
  };
}

/**
 * Both values share one type parameter, so a colour can't be paired with a width. A missing kind
 * takes the second value.
 */
function forHighway<Value extends string | number>(
  highway: Value,
  other: Value,
): ExpressionSpecification {
  return ['case', ['==', ['get', 'kind'], 'highway'], highway, other];
}

const LAND_FADE_RING_COUNT = 16;
const LAND_FADE_WIDTH_PX = 80;
/**
 * Half of the band lies on each side of the coast, and the rings divide that half: 80 / 2 / 16 =
 * 2.5 pixels each. Another ring count changes the smoothness and the number of layers, not the
 * width of the band.
 */
const RING_PX = LAND_FADE_WIDTH_PX / 2 / LAND_FADE_RING_COUNT;

/** A band that fades out on both sides of the coast, in rings side by side. */
function landFadeRings(source: string, colour: string): LineLayerSpecification[] {
  // The first ring is a single line centred on the coast, 5 pixels wide, so it reaches 2.5 pixels
  // to each side. For the others line-gap-width draws two strips with a gap between them: ring 1
  // has a gap of 5 and covers 2.5 to 5 pixels from the coast, ring 15 covers 37.5 to 40. The rings
  // meet without overlapping, so their opacities don't add up along a straight coast. Blur stays 0
  // to keep these edges sharp.
  return Array.from({ length: LAND_FADE_RING_COUNT }, (_, ring) => ({
    id: `zerevore-fade-${ring}`,
    type: 'line',
    source,
    'source-layer': 'land_edge',
    metadata: { 'zavo:part': 'coast-fade' } satisfies StyleLayerMetadata,
    minzoom: LAND_DETAIL_MIN_ZOOM,
    layout: { 'line-join': 'bevel' },
    paint: {
      'line-color': colour,
      'line-blur': 0,
      'line-opacity': landFadeOpacity((ring + 0.5) * RING_PX),
      ...(ring === 0
        ? { 'line-width': 2 * RING_PX }
        : { 'line-width': RING_PX, 'line-gap-width': 2 * ring * RING_PX }),
    },
  }));
}

/** No more, or shoal water along the coast would take on the shade of deeper water. */
const LAND_FADE_PEAK = 0.16;

/**
 * Falls in a straight line from the peak at the coast to 0 at 40 pixels. Halfway, at 20 pixels, it
 * gives 0.16 × 0.5 = 0.08. The lower bound of 0 keeps distances beyond the band from giving a
 * negative opacity.
 */
function landFadeOpacity(pixelsFromCoast: number): number {
  return LAND_FADE_PEAK * Math.max(0, 1 - pixelsFromCoast / (LAND_FADE_WIDTH_PX / 2));
}

/** A town that is also a port of the charts; one of this rank is a city. */
const CITY_RANK = 10;

/**
 * The three layers read the same towns, and their filters exclude one another, so no town is named
 * twice: cities first, then ports that are no city, then the rest. Only the last layer heeds
 * min_z. A new filter here must keep this split.
 */
function townLayers(source: string, colours: LandPalette): LayerSpecification[] {
  // The fallbacks differ on purpose of use: here a missing rank gives the size of the smallest
  // city, while in the filter it counts as 0 and makes the town no city.
  const rank = numberOf('prank', CITY_RANK);
  const isCity: ExpressionSpecification = ['>=', numberOf('prank', 0), CITY_RANK];
  // Compares with the boolean itself, so a 1 or the text 'true' in the tiles would not count.
  const isPort: ExpressionSpecification = ['==', ['get', 'enc_dup'], true];
  const inCapitals: ExpressionSpecification = ['==', ['get', 'upcase'], true];
  const name: ExpressionSpecification = ['case', inCapitals, ['upcase', NAME], NAME];
  // MapLibre places lower sort keys first, so the population is negated: a town of 5000 gets −5000
  // and goes before one of 200. A missing population gives 0 and goes last.
  const largestFirst: ExpressionSpecification = ['-', numberOf('pop', 0)];
  // City sizes start at 11.5 for every rank and spread out with the zoom: rank 12 gets 10 + 0.4 ×
  // 12 = 14.8 at zoom 9 and 13 + 0.5 × 12 = 19 at zoom 13. The constant sort key of the plain
  // towns gives none of them precedence by population.
  return [
    landLabel(source, colours, {
      id: 'zerevore-city-major',
      sourceLayer: 'land_town',
      minzoom: 6.5,
      filter: isCity,
      offset: 0.75,
      haloWidth: 1.6,
      layout: {
        'text-field': name,
        'text-size': [
          'interpolate',
          ['linear'],
          ['zoom'],
          6.5,
          11.5,
          9,
          ['+', 10, ['*', 0.4, rank]],
          13,
          ['+', 13, ['*', 0.5, rank]],
        ],
        'text-letter-spacing': ['case', inCapitals, 0.14, 0.02],
        'text-padding': 10,
        'symbol-sort-key': largestFirst,
      },
    }),
    landLabel(source, colours, {
      id: 'zerevore-town-port',
      sourceLayer: 'land_town',
      minzoom: 8.5,
      filter: ['all', isPort, ['!', isCity]],
      offset: 0.75,
      haloWidth: 1.4,
      layout: {
        'text-field': NAME,
        'text-size': zoomRamp([8.5, 11], [12, 13.5]),
        'text-padding': 8,
        'symbol-sort-key': largestFirst,
      },
    }),
    landLabel(source, colours, {
      id: 'zerevore-town',
      sourceLayer: 'land_town',
      minzoom: 9,
      filter: ['all', SHOWN, ['!', isCity], ['!', isPort]],
      offset: 0.75,
      haloWidth: 1.2,
      layout: {
        'text-field': name,
        'text-size': zoomRamp([9, 10], [14, 13.5]),
        'text-letter-spacing': ['case', inCapitals, 0.14, 0],
        'text-padding': 6,
        'symbol-sort-key': 2,
      },
    }),
  ];
}

interface LandLabel {
  id: string;
  sourceLayer: string;
  minzoom: number;
  filter: ExpressionSpecification;
  /** Between the place and its name, in ems. */
  offset: number;
  haloWidth: number;
  /**
   * Spread over the shared defaults, so an entry here replaces the default of the same name.
   */
  layout: SymbolLayerSpecification['layout'];
}

function landLabel(
  source: string,
  { label, halo }: LandPalette,
  { id, sourceLayer, minzoom, filter, offset, haloWidth, layout }: LandLabel,
): SymbolLayerSpecification {
  // The caller's layout comes last for that reason: the points of interest replace the regular
  // font with the italic one. An offset or anchor given there would also win and could break the
  // pairing of the two.
  return {
    id,
    type: 'symbol',
    source,
    'source-layer': sourceLayer,
    minzoom,
    filter,
    layout: {
      'text-font': ['Open Sans Regular'],
      'text-anchor': LAND_LABEL_ANCHOR,
      'text-offset': landLabelOffset(offset),
      'text-allow-overlap': false,
      ...layout,
    },
    paint: { 'text-color': label, 'text-halo-color': halo, 'text-halo-width': haloWidth },
  };
}

/**
 * The anchor names the side of the text that touches the place, so 'left' puts the name to its
 * right. An unknown or missing anchor becomes 'top', with the name below; listing the values keeps
 * an odd one in the tiles from reaching MapLibre.
 */
const LAND_LABEL_ANCHOR: ExpressionSpecification = [
  'match',
  ['get', 'anchor'],
  'left',
  'left',
  'right',
  'right',
  'bottom',
  'bottom',
  'top',
];

/**
 * Must have the same cases and fallback as the anchor, or a name would be pushed across its own
 * place. Positive y points down, so 'bottom' takes the negative distance and moves the name up:
 * 0.75 gives [0, −0.75]. Names at the side use a fixed 0.6 em whatever the distance. The arrays
 * need 'literal', since MapLibre would otherwise read them as expressions.
 */
function landLabelOffset(distance: number): ExpressionSpecification {
  return [
    'match',
    ['get', 'anchor'],
    'left',
    ['literal', [0.6, 0]],
    'right',
    ['literal', [-0.6, 0]],
    'bottom',
    ['literal', [0, -distance]],
    ['literal', [0, distance]],
  ];
}
