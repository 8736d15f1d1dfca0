/*
 * Describes the layers of the headline chart as data and turns them into layers for the renderer.
 * Each spec names a source layer, the object classes to keep and a colour, which is either a fixed
 * palette entry or an expression that picks one by the feature's depth, danger or colour code.
 * heroLayers builds the finished layers from the specs, in the order in which they are drawn.
 */
import type {
  CircleLayerSpecification,
  ExpressionSpecification,
  FillLayerSpecification,
  LineLayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';

/** The chart behind a headline: few kinds of objects, in the colours of the night. */

export const HERO_SOURCE = 'zavo-mirl-hero';

/** As the chart's own table has them; the page needn't fetch all of it. */
export const HERO_PALETTE = {
  DEPVS: '#356577',
  DEPMS: '#265066',
  DEPMD: '#102e44',
  DEPDW: '#051a28',
  LANDA: '#3a3020',
  LANDF: '#302818',
  CSTLN: '#c8aa78',
  DEPCN: '#A68E84',
  CHRED: '#682030',
  CHGRN: '#285020',
  CHYLW: '#685828',
  CHWHT: '#484840',
  CHMGD: '#481848',
  OUTLW: '#c8aa78',
  DNGHL: '#a00000',
  RESBL: '#002a50',
} as const;

const P = HERO_PALETTE;

type Colour = string | ExpressionSpecification;
type HeroLayer = FillLayerSpecification | LineLayerSpecification | CircleLayerSpecification;

/**
 * The colour stands apart from the paint because its property name depends on the type: a "circle"
 * gets "circle-color", a "fill" gets "fill-color".
 */
interface HeroLayerSpec {
  id: string;
  type: HeroLayer['type'];
  sourceLayer: string;
  classes: readonly string[];
  colour: Colour;
  paint: Readonly<Record<string, number | string>>;
  minzoom?: number;
}

/** Metres; no value at all counts as none. */
const DEPTH_BANDS: ExpressionSpecification = [
  'step',
  ['to-number', ['get', 'DRVAL1']],
  P.DEPVS,
  ...[0, P.DEPVS],
  ...[5, P.DEPMS],
  ...[10, P.DEPMD],
  ...[20, P.DEPDW],
] as ExpressionSpecification;

/**
 * The comparison is strict: a sounding of 1.5 is painted as a danger, one of exactly 2 is not.
 */
const LEAST_SAFE_METRES = 2;
/**
 * A feature without WATLEV becomes 0, which matches neither of the levels tested below.
 */
const WATER_LEVEL: ExpressionSpecification = ['to-number', ['coalesce', ['get', 'WATLEV'], 0]];

/**
 * Any one of the three conditions is enough for the danger colour. The "has" matters: a missing
 * VALSOU would turn into the number 0, fall below the limit and mark every rock of unknown depth
 * as a danger.
 */
const HAZARD: ExpressionSpecification = [
  'case',
  [
    'any',
    // Partly submerged at high water, or always dry.
    ['==', WATER_LEVEL, 1],
    ['==', WATER_LEVEL, 2],
    ['all', ['has', 'VALSOU'], ['<', ['to-number', ['get', 'VALSOU']], LEAST_SAFE_METRES]],
  ],
  P.DNGHL,
  P.RESBL,
];

/**
 * The order is the precedence. A mark with several colours takes the first entry here that it
 * contains, not the first in its own list: '["4","3"]' is painted CHRED although "4" leads.
 */
const MARK_COLOURS = [
  ['3', P.CHRED],
  ['4', P.CHGRN],
  ['6', P.CHYLW],
  ['1', P.CHWHT],
] as const;

/**
 * Made text first, so that the number 4 and the text "4" compare alike. In a list the code is
 * sought with its quotes, which keeps "1" from being found within "11". Lists are tried first,
 * then the bare code, then the code in brackets; a form such as "1,3" fits none of them and gets
 * OUTLW.
 */
const COLOUR_TEXT: ExpressionSpecification = ['to-string', ['get', 'COLOUR']];

/** A list of colours is JSON text, a single one a code with or without brackets. */
const MARK: ExpressionSpecification = [
  'case',
  ...MARK_COLOURS.flatMap(([code, colour]) => [['in', `"${code}"`, COLOUR_TEXT], colour]),
  ...MARK_COLOURS.flatMap(([code, colour]) => [['==', COLOUR_TEXT, code], colour]),
  ...MARK_COLOURS.flatMap(([code, colour]) => [['==', COLOUR_TEXT, `[${code}]`], colour]),
  P.OUTLW,
] as ExpressionSpecification;

/** The first is drawn lowest. */
export const HERO_LAYER_SPECS: readonly HeroLayerSpec[] = [
  {
    id: 'hero-depare-fill',
    type: 'fill',
    sourceLayer: 'enc_areas_base',
    classes: ['DEPARE', 'DRGARE'],
    colour: DEPTH_BANDS,
    paint: { 'fill-opacity': 0.85 },
  },
  {
    id: 'hero-lndare-fill',
    type: 'fill',
    sourceLayer: 'enc_areas_base',
    classes: ['LNDARE'],
    colour: P.LANDA,
    paint: { 'fill-opacity': 0.9 },
  },
  {
    id: 'hero-coalne-line',
    type: 'line',
    sourceLayer: 'enc_lines_boundaries',
    classes: ['COALNE', 'SLCONS'],
    colour: P.CSTLN,
    paint: { 'line-width': 0.9, 'line-opacity': 0.55 },
  },
  {
    id: 'hero-depcnt-line',
    type: 'line',
    sourceLayer: 'enc_lines_routes',
    classes: ['DEPCNT'],
    colour: P.DEPCN,
    paint: { 'line-width': 0.6, 'line-opacity': 0.55 },
    minzoom: 10,
  },
  {
    id: 'hero-landdetail-fill',
    type: 'fill',
    sourceLayer: 'enc_areas_base',
    classes: ['RIVERS', 'BUISGL', 'BUAARE', 'PONTON'],
    colour: P.LANDF,
    paint: { 'fill-opacity': 0.85 },
    minzoom: 10,
  },
  {
    id: 'hero-hazard-point',
    type: 'circle',
    sourceLayer: 'enc_points_hazards',
    classes: ['UWTROC', 'OBSTRN', 'WRECKS'],
    colour: HAZARD,
    paint: {
      'circle-radius': 1.9,
      'circle-opacity': 0.8,
      'circle-stroke-width': 0.5,
      'circle-stroke-color': P.DNGHL,
      'circle-stroke-opacity': 0.4,
    },
    minzoom: 11,
  },
  {
    id: 'hero-aton-lateral',
    type: 'circle',
    sourceLayer: 'enc_points_nav_aids',
    classes: [
      ...['BOYLAT', 'BOYSPP', 'BOYCAR', 'BOYSAW', 'BOYISD', 'BOYINB'],
      ...['BCNLAT', 'BCNSPP', 'BCNCAR', 'BCNSAW', 'BCNISD'],
    ],
    colour: MARK,
    paint: {
      'circle-radius': 2.6,
      'circle-opacity': 0.95,
      'circle-stroke-width': 0.6,
      'circle-stroke-color': P.OUTLW,
      'circle-stroke-opacity': 0.55,
    },
    minzoom: 10,
  },
  {
    id: 'hero-aton-light',
    type: 'circle',
    sourceLayer: 'enc_points_nav_aids',
    classes: ['LIGHTS'],
    colour: P.CHMGD,
    paint: {
      'circle-radius': 4.2,
      'circle-opacity': 0.5,
      'circle-stroke-width': 0.7,
      'circle-stroke-color': P.CHMGD,
      'circle-stroke-opacity': 0.85,
    },
    minzoom: 10,
  },
  {
    id: 'hero-aton-other',
    type: 'circle',
    sourceLayer: 'enc_points_nav_aids',
    classes: ['LNDMRK', 'FOGSIG', 'DAYMAR', 'LITFLT', 'LITVES'],
    colour: P.OUTLW,
    paint: { 'circle-radius': 1.6, 'circle-opacity': 0.45 },
    minzoom: 11,
  },
];

/**
 * One source layer holds many classes, so the filter on "_layer" picks those of the spec;
 * enc_areas_base, for one, feeds three of these layers. A spec without minzoom yields a layer
 * without that key, not one with an undefined value. Each call builds new layer objects, but
 * colour expressions are shared between calls.
 */
export const heroLayers = (): HeroLayer[] =>
  HERO_LAYER_SPECS.map(
    ({ id, type, sourceLayer, classes, colour, paint, minzoom }) =>
      ({
        id,
        type,
        source: HERO_SOURCE,
        'source-layer': sourceLayer,
        filter: ['in', ['get', '_layer'], ['literal', [...classes]]],
        paint: { [`${type}-color`]: colour, ...paint },
        ...(minzoom !== undefined && { minzoom }),
      }) as HeroLayer,
  );
