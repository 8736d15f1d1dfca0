import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import type { HeightUnits } from '../aids/light-notation.ts';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import { DEFAULT_REGION } from '../catalogue/tile-sets.ts';
import { DEFAULT_SAFETY_CONTOUR_M } from '../expressions/depth-area-fill.ts';
import { lightDescriptionExpression } from '../expressions/light-notation-expression.ts';
import { type FeatureLayer, featureLayer } from '../language/feature-layer.ts';
import { featureNameExpression } from '../language/feature-name.ts';
import { GEOMETRY_FILTERS } from '../language/geometry-filters.ts';
import { zoomRamp } from '../language/zoom-ramp.ts';
import { inkColours, LABEL_INK, type LabelColourRole, roleColours } from './label-colours.ts';
import { FOUL_DEPTH_PRIORITY, labelBandPolicy, labelPriorityFor } from './label-priorities.ts';
import {
  AID_LABEL_SORT_KEY,
  areaNameSortKey,
  LIGHT_LABEL_SORT_KEY,
  STRUCTURE_LABEL_SORT_KEY,
  soundingSortKey,
  symbolSortKey,
} from './label-sort-keys.ts';
import {
  clearanceLabelExpression,
  contourLabelExpression,
  dangerDepthExpression,
  fogSignalLabelExpression,
  harbourFacilityLabelExpression,
  landmarkLabelExpression,
  navAidLabelExpression,
  OVERHEAD_CLEARANCE,
  SOUNDED_DEPTH,
  seabedLabelExpression,
  soundingLabelExpression,
  variationLabelExpression,
} from './label-texts.ts';
import { sectoredLightTest } from './light-symbols.ts';
import {
  AIRPORT_NAMES,
  BUILT_UP_NAMES,
  LAKE_NAMES,
  LAND_AREA_NAMES,
  LAND_REGION_NAMES,
  RIVER_NAMES,
  SEA_AREA_NAMES,
} from './name-ranks.ts';

export interface LabelOptions {
  /** Metres. */
  safetyContour?: number;
  twoShadeSoundings?: boolean;
  soundingFontWeight?: string;
  /** How large symbols are drawn; 1 is the standard. */
  symbolScale?: number;
}

/** The label layer of an object class, or null for a class without labels. */
export function buildLabelLayer(
  objectClass: string,
  table: ColourTableName = 'DAY',
  sourceId: string = DEFAULT_REGION,
  units: HeightUnits = 'meters',
  options: LabelOptions = {},
): FeatureLayer | null {
  const style = labelStyleFor(objectClass, { ...options, table, units });
  if (!style) return null;
  const filter = labelFilter(objectClass);
  const priority = labelPriorityFor(objectClass);
  return featureLayer({
    id: `s52-${objectClass}-label`,
    type: 'symbol',
    source: sourceId,
    'source-layer': objectClass,
    minzoom: style.minzoom,
    ...(filter && { filter }),
    layout: {
      'text-field': style.text,
      'text-size': style.size,
      'text-font': [style.font ?? REGULAR],
      'text-offset': style.offset ?? [0, 0],
      'text-anchor': 'top',
      'text-allow-overlap': false,
      'text-optional': true,
      'text-padding': 4,
      'symbol-sort-key': symbolSortKey(priority),
      ...style.layout,
    },
    paint: {
      'text-color': style.colours.text,
      'text-halo-color': style.colours.halo,
      'text-halo-width': style.haloWidth,
    },
    metadata: {
      'zavo:part': 'label',
      's52:objectClass': objectClass,
      'zavo:labelPriority': priority,
    },
  });
}

/**
 * The least depth over foul ground and the like, which may be shoaler than the water around it. It leaves
 * the room to soundings, as one in there may be shoaler still, and to the buoy that marks the place.
 */
export const buildFoulDepthLayers = (
  sourceId: string,
  table: ColourTableName,
  units: HeightUnits,
): FeatureLayer[] =>
  ['OBSTRN', 'WRECKS'].map((objectClass) =>
    areaDepthLayer(
      `zavo-foul-depth-${objectClass}`,
      { objectClass, sourceId, table, units },
      {
        // The pictures of buoys grow faster than the figures.
        'text-variable-anchor-offset': [
          'step',
          ['zoom'],
          overFoulGround(3.2),
          15,
          overFoulGround(4.5),
        ],
      },
    ),
  );

/**
 * The least depth in a dredged area, where charts have no soundings. A channel's note stands in one place
 * only, and where buoys leave no room for it in none; not every channel has one.
 */
export const buildDredgedDepthLayer = (
  sourceId: string,
  table: ColourTableName,
  units: HeightUnits,
): FeatureLayer =>
  areaDepthLayer(
    'zavo-dredged-depth',
    { objectClass: 'DRGARE', sourceId, table, units },
    {
      'text-field': dangerDepthExpression(units, 'DRVAL1'),
      // Beside a narrow channel it would seem to belong to the water there.
      'text-variable-anchor': ['center'],
      'symbol-sort-key': soundingSortKey('DRVAL1'),
    },
  );

/** Written as the depth over a danger is, but right after the soundings, and only where there is room. */
function areaDepthLayer(
  id: string,
  of: { objectClass: string; sourceId: string; table: ColourTableName; units: HeightUnits },
  layout: Record<string, unknown>,
): FeatureLayer {
  const label = buildLabelLayer('OBSTRN', of.table, of.sourceId, of.units);
  return {
    ...label,
    id,
    'source-layer': of.objectClass,
    filter: ['!', GEOMETRY_FILTERS.symbol],
    layout: { ...label?.layout, 'text-allow-overlap': false, ...layout },
    metadata: { 'zavo:part': 'label', 'zavo:labelPriority': FOUL_DEPTH_PRIORITY },
  } as FeatureLayer;
}

function labelFilter(objectClass: string): ExpressionSpecification | null {
  if (labelBandPolicy(objectClass) === 'orientation-cross-band') return LABEL_ANCHOR_FILTER;
  switch (objectClass) {
    case 'DEPCNT':
    case 'CBLOHD':
    case 'cblohd':
    case 'PIPOHD':
      return GEOMETRY_FILTERS.line;
    case 'LIGHTS':
    case 'UWTROC':
    case 'OBSTRN':
    case 'WRECKS':
      return ['all', GEOMETRY_FILTERS.symbol, LABEL_ANCHOR_FILTER];
    case 'SBDARE':
    case 'MAGVAR':
      return null;
    default:
      return GEOMETRY_FILTERS.symbol;
  }
}

/** Labels one piece of a divided area, one sector of a light, one of several dangers that lie together. */
const LABEL_ANCHOR_FILTER: ExpressionSpecification = ['!=', ['get', '_label_anchor'], false];

const REGULAR = 'Open Sans Regular';
const SEMIBOLD = 'Open Sans Semibold';
const ITALIC = 'Open Sans Italic';

type Value<Constant> = Constant | ExpressionSpecification;

export interface LabelStyle {
  text: Value<string>;
  size: Value<number>;
  font?: string;
  colours: { text: Value<string>; halo: Value<string> };
  haloWidth: Value<number>;
  offset?: readonly [number, number] | ExpressionSpecification;
  minzoom: number;
  /** In place of what all labels have in common. */
  layout?: Readonly<Record<string, unknown>>;
}

interface LabelContext extends LabelOptions {
  table: ColourTableName;
  units: HeightUnits;
}

/** How a class is labelled, or null for a class without labels. */
export function labelStyleFor(
  objectClass: string,
  { table = 'DAY', units = 'meters', ...options }: Partial<LabelContext> = {},
): LabelStyle | null {
  const style = Object.hasOwn(LABEL_STYLES, objectClass) ? LABEL_STYLES[objectClass] : undefined;
  return style?.({ ...options, table, units }) ?? null;
}

/** The application puts a sign of 28 pixels over charted marinas; in ems. */
const HARBOUR_SIGN_REACH = 1.8;
/** Clear of a landmark, dolphin or post of the standard size; in ems. */
const STRUCTURE_REACH = 1.6;
/** From afar lights stand too close together for all that there is to say of each. */
const WHOLE_LIGHTS_FROM = 12;
const AID_LABEL_SIZE = zoomRamp([10, 8], [14, 10], [18, 13]);
export const AREA_NAME_HALO_WIDTH = zoomRamp([8, 1.6], [11, 1.5], [14, 1], [16, 0.7]);
const LAND_NAME_HALO_WIDTH = zoomRamp([8, 1.6], [11, 1.7], [14, 1.8], [16, 1.8]);

/** A town or an islet without extent is drawn as a dot, which would stand in the middle of its name. */
const ABOVE_DOT = {
  'text-anchor': ['match', ['geometry-type'], ['Point', 'MultiPoint'], 'bottom', 'center'],
  'text-offset': [
    'match',
    ['geometry-type'],
    ['Point', 'MultiPoint'],
    ['literal', [0, -0.4]],
    ['literal', [0, 0]],
  ],
};

const LABEL_STYLES: Readonly<Record<string, (context: LabelContext) => LabelStyle>> = {
  SOUNDG: (context) => ({
    text: soundingLabelExpression(context.units),
    size: zoomRamp([8, 7], [11, 8], [14, 10], [16, 12]),
    font: (context.soundingFontWeight ?? 'semibold') === 'semibold' ? SEMIBOLD : REGULAR,
    colours: soundingColours(context),
    haloWidth: 1,
    minzoom: 8,
    layout: {
      'text-anchor': 'center',
      'text-padding': 6,
      'text-letter-spacing': 0.02,
      'symbol-sort-key': symbolSortKey(300, ['to-number', SOUNDED_DEPTH, 999]),
    },
  }),

  SEAARE: areaName({
    font: ITALIC,
    role: 'WATER_DEEP',
    ...SEA_AREA_NAMES,
    minzoom: 5,
    layout: {
      'text-letter-spacing': 0.15,
      'text-max-width': 9,
      'text-padding': zoomRamp([5, 20], [9, 14], [11, 8], [13, 2]),
    },
  }),
  LAKARE: areaName({
    font: ITALIC,
    role: 'WATER',
    ...LAKE_NAMES,
    minzoom: 7,
  }),
  RIVERS: areaName({
    font: ITALIC,
    role: 'WATER',
    ...RIVER_NAMES,
    minzoom: 7,
  }),
  CANALS: areaName({
    font: ITALIC,
    role: 'WATER',
    size: zoomRamp([11, 10], [13, 9], [16, 9]),
    minzoom: 11,
  }),
  LNDRGN: areaName({
    role: 'LAND_REGION',
    ...LAND_REGION_NAMES,
    haloWidth: LAND_NAME_HALO_WIDTH,
    minzoom: 5,
  }),
  LNDARE: areaName({
    role: 'LAND_NATURAL',
    ...LAND_AREA_NAMES,
    haloWidth: LAND_NAME_HALO_WIDTH,
    minzoom: 5,
    layout: ABOVE_DOT,
  }),
  BUAARE: areaName({
    role: 'CITY',
    ...BUILT_UP_NAMES,
    minzoom: 3,
    layout: { ...ABOVE_DOT, 'text-letter-spacing': 0.05 },
  }),
  AIRARE: areaName({
    role: 'AIRPORT',
    ...AIRPORT_NAMES,
    minzoom: 7,
  }),
  PRDARE: areaName({
    font: ITALIC,
    role: 'STRUCTURE_LIGHT',
    size: zoomRamp([11, 9], [13, 8], [16, 8]),
    minzoom: 8,
  }),

  LIGHTS: ({ table, units }) => ({
    text: [
      'step',
      ['zoom'],
      lightDescriptionExpression({ units, isBrief: true }),
      WHOLE_LIGHTS_FROM,
      lightDescriptionExpression({ units }),
    ],
    size: AID_LABEL_SIZE,
    font: SEMIBOLD,
    colours: roleColours('NAV_CREAM', table),
    haloWidth: 1.5,
    minzoom: 9,
    layout: {
      // The label stands clear of the arcs of the light's sectors.
      'text-variable-anchor-offset': [
        'case',
        ['any', ['has', '_sectorColours'], sectoredLightTest()],
        besideLight(3.6),
        besideLight(2),
      ],
      'text-justify': 'auto',
      'text-ignore-placement': false,
      'text-padding': 2,
      'symbol-sort-key': LIGHT_LABEL_SORT_KEY,
    },
  }),
  FOGSIG: ({ table }) => ({
    text: fogSignalLabelExpression(),
    size: AID_LABEL_SIZE,
    font: SEMIBOLD,
    colours: roleColours('NAV_BLUE', table),
    haloWidth: 1.5,
    minzoom: 11,
    layout: { 'text-variable-anchor-offset': BESIDE_FOG_SIGNAL, 'text-justify': 'auto' },
  }),
  BOYLAT: aidLabel('NAV_WHITE'),
  BCNLAT: aidLabel('NAV_WHITE'),
  BOYISD: aidLabel('NAV_WHITE'),
  BOYSAW: aidLabel('NAV_WHITE'),
  BOYCAR: aidLabel('NAV_CREAM'),
  BCNCAR: aidLabel('NAV_CREAM'),
  BOYSPP: aidLabel('NAV_YELLOW'),
  BCNSPP: aidLabel('NAV_YELLOW'),

  LNDMRK: (context) => ({
    text: landmarkLabelExpression(),
    size: 9,
    colours: roleColours('AIRPORT', context.table),
    haloWidth: 1.5,
    minzoom: 9,
    layout: besideStructure(context.symbolScale),
  }),
  HRBFAC: ({ table }) => ({
    text: harbourFacilityLabelExpression(),
    size: 9,
    colours: roleColours('AIRPORT', table),
    haloWidth: 1.5,
    minzoom: 12,
    layout: besideSymbol(HARBOUR_SIGN_REACH),
  }),
  BRIDGE: ({ table }) => ({
    text: featureNameExpression(),
    size: 9,
    colours: roleColours('STRUCTURE', table),
    haloWidth: 1.5,
    minzoom: 12,
    layout: besideSymbol(1),
  }),
  PILPNT: postName,
  MORFAC: postName,
  SLCONS: structureName('STRUCTURE', { offset: [0, 1], minzoom: 13 }),
  BUISGL: structureName('STRUCTURE_LIGHT', { offset: [0, 1.2], minzoom: 14 }),

  SBDARE: seabedLabel(seabedLabelExpression(), 'SOUNDING'),
  WEDKLP: seabedLabel('Wd', 'KELP'),
  MAGVAR: ({ table }) => ({
    text: variationLabelExpression(),
    size: zoomRamp([10, 9], [14, 11]),
    font: ITALIC,
    colours: roleColours('SOUNDING', table),
    haloWidth: 1,
    minzoom: 10,
    layout: { ...CENTRED, 'text-padding': 6 },
  }),

  UWTROC: dangerLabel,
  OBSTRN: dangerLabel,
  WRECKS: dangerLabel,
  CBLOHD: overheadLabel,
  cblohd: overheadLabel,
  PIPOHD: overheadLabel,
  DEPCNT: ({ table, units }) => ({
    text: contourLabelExpression(units),
    size: zoomRamp([10, 8], [14, 10]),
    colours: roleColours('SOUNDING', table),
    haloWidth: 1.2,
    minzoom: 9,
    layout: {
      ...ALONG_LINE,
      'symbol-sort-key': symbolSortKey(300, ['to-number', ['get', 'VALDCO'], 999]),
    },
  }),
};

export const LABEL_CLASSES: ReadonlySet<string> = new Set(Object.keys(LABEL_STYLES));

/** Depths below the safety contour are darker. */
function soundingColours({
  table,
  safetyContour = DEFAULT_SAFETY_CONTOUR_M,
  twoShadeSoundings = true,
}: LabelContext): LabelStyle['colours'] {
  const isDay = table === 'DAY';
  const shoaler = isDay ? LABEL_INK : resolveColourToken('SNDG2', table);
  const deeper = isDay ? '#4a5560' : resolveColourToken('SNDG1', table);
  const halo = isDay ? '#ffffff' : resolveColourToken('UIBCK', table);
  if (!twoShadeSoundings) return { text: shoaler, halo };
  const depth: ExpressionSpecification = ['to-number', SOUNDED_DEPTH, 9999];
  const byDepth = (shoal: string, deep: string): ExpressionSpecification => [
    'case',
    ['<', depth, safetyContour],
    shoal,
    deep,
  ];
  return {
    text: byDepth(shoaler, deeper),
    // At dusk the deeper figures are dark: on the dark halo nobody could read them.
    halo: table === 'DUSK' ? byDepth(halo, resolveColourToken('DEPDW', table)) : halo,
  };
}

interface AreaName {
  font?: string;
  role: LabelColourRole;
  rank?: ExpressionSpecification;
  size: ExpressionSpecification;
  haloWidth?: ExpressionSpecification;
  minzoom: number;
  layout?: Readonly<Record<string, unknown>>;
}

function areaName({
  font,
  role,
  rank,
  size,
  haloWidth = AREA_NAME_HALO_WIDTH,
  minzoom,
  layout,
}: AreaName): (context: LabelContext) => LabelStyle {
  return ({ table }) => ({
    text: featureNameExpression(),
    size,
    font,
    colours: roleColours(role, table),
    haloWidth,
    minzoom,
    layout: {
      'text-anchor': 'center',
      'text-ignore-placement': false,
      'text-padding': 15,
      'symbol-sort-key': areaNameSortKey(rank),
      ...layout,
    },
  });
}

function aidLabel(role: LabelColourRole): (context: LabelContext) => LabelStyle {
  return ({ table }) => ({
    text: navAidLabelExpression(),
    size: AID_LABEL_SIZE,
    font: SEMIBOLD,
    colours: roleColours(role, table),
    haloWidth: 1.5,
    minzoom: 10,
    layout: {
      'text-variable-anchor-offset': BELOW_AID,
      'text-justify': 'auto',
      'text-ignore-placement': false,
      'symbol-sort-key': AID_LABEL_SORT_KEY,
    },
  });
}

function structureName(
  role: LabelColourRole,
  place: Pick<LabelStyle, 'offset' | 'layout' | 'minzoom'>,
): (context: LabelContext) => LabelStyle {
  return ({ table }) => ({
    text: featureNameExpression(),
    size: 8,
    colours: roleColours(role, table),
    haloWidth: 1.2,
    ...place,
  });
}

function postName(context: LabelContext): LabelStyle {
  // It is sized with its symbol, and its ems with it.
  const place = { layout: besideStructure(1 / (context.symbolScale ?? 1)), minzoom: 13 };
  return structureName('STRUCTURE_LIGHT', place)(context);
}

/** `scale`: how large the symbol is drawn for its name. */
const besideStructure = (scale = 1): LabelStyle['layout'] =>
  besideSymbol(STRUCTURE_REACH * Math.max(1, scale));

/** Farther aside, a name could seem to be that of the next aid. */
const BELOW_AID = ['top', [0, 1.5], 'top-left', [-0.8, 1.5], 'top-right', [0.8, 1.5]];

/** Beside its own sign, or where the aid's other words leave room. */
const BESIDE_FOG_SIGNAL = [
  ...['right', [-3.3, 1.5], 'left', [2.5, 1.8], 'top', [0, 2.9]],
  ...['left', [2, -1.8], 'right', [-2, -1.8], 'bottom', [0, -2.5]],
  ...['top', [0, 4.2]],
];

/** In the middle, or clear of the buoy that often lies there; `away` in ems. */
function overFoulGround(away: number): ExpressionSpecification {
  const beside = [0.9, away].flatMap((ems) => [
    ...['top', [0, ems], 'bottom', [0, -ems], 'left', [ems, 0], 'right', [-ems, 0]],
  ]);
  return ['literal', ['center', [0, 0], ...beside]];
}

/** Its sign stands to the left of an aid, in ems. */
const REFLECTOR_WIDTH = 0.7;

/** To the right of a light or else where there is room, so many ems away. */
function besideLight(away: number): ExpressionSpecification {
  const aslant = away * 0.7;
  return [
    'literal',
    [
      ...['left', [away, 0], 'right', [-away - REFLECTOR_WIDTH, 0]],
      ...['bottom-left', [aslant, -aslant], 'bottom-right', [-aslant, -aslant]],
      ...['top-right', [-aslant, aslant], 'top-left', [aslant, aslant]],
    ],
  ];
}

/** On whichever side there is room; `distance` from the symbol's centre in ems. */
function besideSymbol(distance: number): LabelStyle['layout'] {
  return {
    'text-variable-anchor': ['top', 'bottom', 'right', 'left'],
    'text-radial-offset': distance,
    'text-justify': 'auto',
    'symbol-sort-key': STRUCTURE_LABEL_SORT_KEY,
  };
}

const CENTRED = {
  'symbol-placement': 'point',
  'text-anchor': 'center',
  'text-letter-spacing': 0.02,
} as const;

const ALONG_LINE = {
  'symbol-placement': 'line',
  'text-anchor': 'center',
  'symbol-spacing': 250,
  'text-rotation-alignment': 'map',
} as const;

function seabedLabel(
  text: LabelStyle['text'],
  role: LabelColourRole,
): (context: LabelContext) => LabelStyle {
  return ({ table }) => ({
    text,
    size: zoomRamp([12, 9], [16, 11]),
    font: ITALIC,
    colours: roleColours(role, table),
    haloWidth: 1,
    minzoom: 12,
    layout: CENTRED,
  });
}

function dangerLabel({ table, units }: LabelContext): LabelStyle {
  return {
    text: dangerDepthExpression(units),
    size: zoomRamp([12, 9], [16, 11]),
    colours: inkColours('CHWHT', table),
    haloWidth: 1.2,
    minzoom: 12,
    layout: {
      'text-variable-anchor': [
        ...['top-left', 'bottom-left', 'top-right', 'bottom-right'],
        ...['left', 'right', 'top', 'bottom'],
      ],
      'text-radial-offset': 0.9,
      'text-justify': 'auto',
      'text-allow-overlap': true,
      'text-padding': 2,
      'symbol-sort-key': soundingSortKey(),
    },
  };
}

/** The room under a cable or pipe, written along it; the lowest are placed first. */
function overheadLabel({ table }: LabelContext): LabelStyle {
  const clearance: ExpressionSpecification = [
    'to-number',
    ['coalesce', OVERHEAD_CLEARANCE, 199],
    199,
  ];
  return {
    text: clearanceLabelExpression(),
    size: zoomRamp([11, 10], [14, 12], [17, 13]),
    font: SEMIBOLD,
    colours: inkColours('CHWHT', table),
    haloWidth: 1.6,
    minzoom: 11,
    layout: {
      ...ALONG_LINE,
      // A tile's edge can leave too little of a cable for a place at the usual distance from it.
      // From 15 on, the middle of its part of a tile may be far beyond the edge of a phone.
      'symbol-placement': ['step', ['zoom'], 'line-center', 15, 'line'],
      'symbol-spacing': 150,
      'text-padding': 1,
      'text-letter-spacing': 0.02,
      'symbol-sort-key': symbolSortKey(100, ['*', 5, clearance]),
    },
  };
}
