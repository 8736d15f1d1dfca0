import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { SECTOR_ARC_TOKENS } from '../aids/sector-arc-colours.ts';
import {
  SECTOR_ARC_EXTENSION,
  SECTOR_ARC_RADIUS,
  SECTOR_ARC_STEP_COUNTS,
  SECTOR_ARC_STEPS,
  SECTOR_LEG_IMAGE_ID,
  type SectorArcStep,
  sectorArcBounds,
  sectorArcImageId,
} from '../artwork/sector-sprites.ts';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { lightColourExpression } from '../expressions/light-colours.ts';
import { extinguishedCondition } from '../expressions/light-notation-expression.ts';
import {
  attributeNumber,
  attributeValue,
  listAttributeCondition,
  listHasAnyCondition,
} from '../language/attributes.ts';
import { type Branch, caseExpression } from '../language/branches.ts';
import { type FeatureLayer, featureLayer } from '../language/feature-layer.ts';
import { GEOMETRY_FILTERS } from '../language/geometry-filters.ts';
import { IS_STILL_TOLD } from './giving-way.ts';

/** The layers of sector arcs and legs. */
export const SECTOR_LIGHT_LAYER_IDS = [
  's52-LIGHTS-sector-arc-64',
  's52-LIGHTS-sector-arc-8',
  's52-LIGHTS-sector-arc-1',
  's52-LIGHTS-sector-leg-1',
  's52-LIGHTS-sector-leg-2',
] as const;

/** The layers of lamps, which are hidden when built. */
export const LAMP_LAYER_IDS = ['s52-LIGHTS-lamp-glow', 's52-LIGHTS-lamp-core'] as const;

export const EXTINGUISHED_LIGHT_OPACITY = 0.35;

const SECTOR_MIN_ZOOM = 6;

/** The radius of the drawn arcs in pixels, by zoom. */
const SECTOR_RADIUS_BY_ZOOM = [
  [6, 18],
  [10, 22],
  [12, 25],
  [14, 29],
  [16, 34],
  [18, 40],
] as const;

/** The flare of a light in its colour; floodlights and strip lights have their own symbols. */
export function lightSymbolExpression(): ExpressionSpecification {
  const byColour = [
    ['3', 'LIGHTS11'],
    ['4', 'LIGHTS12'],
    ['1', 'LIGHTS13'],
    ['6', 'LIGHTS13'],
    ['11', 'LIGHTS13'],
    ['1,3', 'LIGHTS11'],
    ['3,1', 'LIGHTS11'],
    ['1,4', 'LIGHTS12'],
    ['4,1', 'LIGHTS12'],
  ] as const;
  return caseExpression(
    [
      [listHasAnyCondition('CATLIT', ['8', '11']), 'LIGHTS82'],
      [listHasAnyCondition('CATLIT', ['9']), 'LIGHTS81'],
      ...byColour.map(
        ([colours, image]): Branch => [listAttributeCondition('COLOUR', colours), image],
      ),
    ],
    'LITDEF11',
  );
}

/** The light shines in a sector only. Equal limits mean all round. */
export function sectoredLightTest(): ExpressionSpecification {
  return ['all', ['has', 'SECTR1'], ['has', 'SECTR2'], ['!=', sweep(), 0]];
}

/** The arcs and legs of sectored lights, alike in every colour table: their images are themed. */
export function buildSectorLightLayers(sourceId: string, _table?: ColourTableName): FeatureLayer[] {
  const [arc64, arc8, arc1, leg1, leg2] = SECTOR_LIGHT_LAYER_IDS;
  const arcs = { 64: arc64, 8: arc8, 1: arc1 };
  const arcScale: ExpressionSpecification = [
    'case',
    ['==', ['get', '_sectorArcExt'], true],
    SECTOR_ARC_EXTENSION,
    1,
  ];
  const layer = (
    id: string,
    layout: Readonly<Record<string, unknown>>,
    conditions: readonly ExpressionSpecification[] = [],
  ) =>
    featureLayer({
      id,
      type: 'symbol',
      source: sourceId,
      'source-layer': 'LIGHTS',
      minzoom: SECTOR_MIN_ZOOM,
      filter: ['all', GEOMETRY_FILTERS.symbol, IS_STILL_TOLD, sectoredLightTest(), ...conditions],
      layout: {
        'icon-allow-overlap': true,
        'icon-ignore-placement': true,
        'icon-rotation-alignment': 'map',
        'icon-pitch-alignment': 'map',
        ...layout,
      },
      paint: { 'icon-opacity': ['case', extinguishedCondition(), EXTINGUISHED_LIGHT_OPACITY, 1] },
      metadata: { 's52:objectClass': 'LIGHTS', 'zavo:sectorLight': true },
    });
  const leg = (id: string, limit: ExpressionSpecification) =>
    layer(id, {
      'icon-image': SECTOR_LEG_IMAGE_ID,
      'icon-rotate': ['+', limit, 180],
      'icon-anchor': 'bottom',
      'icon-size': sectorIconSize(1),
    });
  return [
    ...SECTOR_ARC_STEPS.map((step) =>
      layer(
        arcs[step],
        {
          'icon-image': sectorArcImageExpression(step),
          'icon-rotate': sectorPieceRotation(step),
          'icon-offset': sectorArcOffsetExpression(step),
          'icon-anchor': 'center',
          'icon-size': sectorIconSize(arcScale),
        },
        [['>', sectorPieceCount(step), 0]],
      ),
    ),
    leg(leg1, sectorStart()),
    leg(leg2, attributeNumber('SECTR2', 0)),
  ];
}

/** Sector limits are bearings from seaward: what is drawn at the light points the other way. */
function sectorStart(): ExpressionSpecification {
  return attributeNumber('SECTR1', 0);
}

/** Degrees clockwise from the first limit to the second, in [0, 360). */
function sweep(): ExpressionSpecification {
  const turn: ExpressionSpecification = ['-', attributeNumber('SECTR2', 0), sectorStart()];
  return ['%', ['+', ['%', turn, 360], 360], 360];
}

/** The whole degrees that are drawn. */
function wholeSweep(): ExpressionSpecification {
  return ['max', 1, ['min', 360, ['round', sweep()]]];
}

/** How many steps of this size the sector holds beside the larger ones. */
function sectorPieceCount(step: SectorArcStep): ExpressionSpecification {
  const steps: ExpressionSpecification = ['floor', ['/', wholeSweep(), step]];
  return step === 64 ? steps : ['%', steps, 8];
}

/** The pieces follow one another clockwise, large ones first, and share what rounding left over. */
function sectorPieceRotation(step: SectorArcStep): ExpressionSpecification {
  const drawn = wholeSweep();
  const overhang: ExpressionSpecification = ['/', ['-', sweep(), drawn], 2];
  const before: Readonly<Record<SectorArcStep, ExpressionSpecification[]>> = {
    64: [],
    8: [['*', 64, sectorPieceCount(64)]],
    1: [['-', drawn, sectorPieceCount(1)]],
  };
  return ['+', sectorStart(), 180, overhang, ...before[step]];
}

function sectorArcImageExpression(step: SectorArcStep): ExpressionSpecification {
  const [red, green, yellow, magenta, brown] = SECTOR_ARC_TOKENS;
  const image = (token: (typeof SECTOR_ARC_TOKENS)[number]) =>
    matchPieceCount(step, (extent) => sectorArcImageId(token, extent), '');
  const colours = (lists: readonly string[]): ExpressionSpecification => [
    'any',
    ...lists.map((list) => listAttributeCondition('COLOUR', list)),
  ];
  return caseExpression(
    [
      [listHasAnyCondition('LITVIS', ['3', '7', '8']), image(brown)],
      [colours(['3', '1,3', '3,1']), image(red)],
      [colours(['4', '1,4', '4,1']), image(green)],
      [colours(['1', '6', '11']), image(yellow)],
    ],
    image(magenta),
  );
}

/** Moves a piece's centre so that its light stays on the light. */
function sectorArcOffsetExpression(step: SectorArcStep): ExpressionSpecification {
  const centre = (extent: number): ExpressionSpecification => {
    const { x, y, w, h } = sectorArcBounds(extent);
    return ['literal', [x + w / 2, y + h / 2]];
  };
  return matchPieceCount(step, centre, ['literal', [0, 0]]);
}

function matchPieceCount(
  step: SectorArcStep,
  outputOf: (extent: number) => string | ExpressionSpecification,
  fallback: string | ExpressionSpecification,
): ExpressionSpecification {
  const more = Array.from({ length: SECTOR_ARC_STEP_COUNTS[step] - 1 }, (_, index) => index + 2);
  const others = more.flatMap((count) => [count, outputOf(step * count)]);
  return ['match', sectorPieceCount(step), 1, outputOf(step), ...others, fallback];
}

function sectorIconSize(scale: 1 | ExpressionSpecification): ExpressionSpecification {
  const stops = SECTOR_RADIUS_BY_ZOOM.flatMap(([zoom, radius]) => {
    const size = Math.round((radius / SECTOR_ARC_RADIUS) * 10_000) / 10_000;
    return [zoom, scale === 1 ? size : ['*', size, scale]] as (number | ExpressionSpecification)[];
  });
  return ['interpolate', ['linear'], ['zoom'], ...stops] as ExpressionSpecification;
}

/** Glow and core under each all-round light without a charted sequence. */
export function buildLampLayers(sourceId: string, table: ColourTableName = 'DAY'): FeatureLayer[] {
  const range: ExpressionSpecification = ['to-number', attributeValue('VALNMR', 0), 6];
  const radius = (...stops: readonly (readonly [range: number, pixels: number])[]) => [
    'interpolate',
    ['linear'],
    range,
    ...stops.flat(),
  ];
  const lamp = (
    id: string,
    part: 'glow' | 'core',
    paint: Readonly<Record<string, unknown>>,
  ): FeatureLayer =>
    featureLayer({
      id,
      type: 'circle',
      source: sourceId,
      'source-layer': 'LIGHTS',
      filter: [
        'all',
        GEOMETRY_FILTERS.circle,
        IS_STILL_TOLD,
        ['!', ['has', 'SECTR1']],
        ['!', ['has', 'SIGSEQ']],
        ['!', extinguishedCondition()],
      ],
      layout: { visibility: 'none' },
      paint: {
        'circle-color': lightColourExpression(table),
        'circle-pitch-alignment': 'viewport',
        'circle-pitch-scale': 'viewport',
        ...paint,
      },
      metadata: { 'zavo:role': 'lamp', 's52:objectClass': 'LIGHTS', 'zavo:lamp': part },
    });
  const [glow, core] = LAMP_LAYER_IDS;
  return [
    lamp(glow, 'glow', {
      'circle-radius': radius([0, 5], [4, 7], [12, 12], [25, 20]),
      'circle-blur': 1,
      'circle-opacity': 0.55,
    }),
    lamp(core, 'core', {
      'circle-radius': radius([0, 1.5], [12, 2.5], [25, 3.5]),
      'circle-blur': 0.25,
      'circle-opacity': 1,
    }),
  ];
}
