import type {
  ExpressionSpecification,
  FillLayerSpecification,
  LayerSpecification,
  LineLayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import { houseIconId } from '../artwork/house-icon-images.ts';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { isEinkTable, isMonoEinkTable, resolveColourToken } from '../catalogue/colours.ts';
import { appendFilterConditions, clampSafetyContour } from '../expressions/depth-area-fill.ts';
import { attributeNumber } from '../language/attributes.ts';
import {
  filterOf,
  metadataOf,
  objectClassOf,
  type StyleLayerMetadata,
} from '../language/feature-layer.ts';
import { zoomRamp } from '../language/zoom-ramp.ts';
import type { ChartStyle } from './chart-style.ts';
import { inSolidInk } from './solid-ink.ts';

const EINK_SAFETY_CONTOUR_WIDTHS = zoomRamp([8, 2], [14, 3.5]);
const DEPTH_FILL_CLASSES: ReadonlySet<string> = new Set(['DEPARE', 'DRGARE']);

/** The depths of contours on metric charts, and in metres those on charts in fathoms and feet. */
const SAFETY_CONTOUR_LADDER_M = [0, 2, 5, 10, 15, 20, 30, 50, 100, 200, 500, 1000];
const SAFETY_CONTOUR_LADDER_FT = [
  1.8, 3.6, 5.4, 9.1, 18.2, 27.4, 36.5, 54.8, 91.4, 182.8, 365.7, 914.4,
];

/** Redraws a style for electronic paper: wider lines, no half tones, the safety contour in bold. */
export function applyEinkStyle(
  style: ChartStyle,
  table: ColourTableName,
  { safetyContour }: { safetyContour?: number } = {},
): ChartStyle {
  if (!isEinkTable(table)) return style;
  const isMono = isMonoEinkTable(table);
  const layers = style.layers
    .filter(isWorthInk)
    .flatMap((layer): LayerSpecification[] => [
      inSolidInk(layer, table),
      ...(isMono && layer.type === 'fill' && DEPTH_FILL_CLASSES.has(objectClassOf(layer) ?? '')
        ? [shallowWaterLayer(layer, safetyContour)]
        : []),
      ...(layer.type === 'line' && objectClassOf(layer) === 'DEPCNT'
        ? [safetyContourLayer(layer, table, safetyContour)]
        : []),
    ]);
  const kind = table === 'EINK_NIGHT' ? 'night' : isMono ? 'mono' : 'color';
  return {
    ...style,
    metadata: { ...style.metadata, 'zavo:eink': kind },
    transition: { duration: 0, delay: 0 },
    layers,
  };
}

function isWorthInk(layer: LayerSpecification): boolean {
  return layer.type !== 'hillshade' && metadataOf(layer)['zavo:part'] !== 'coast-fade';
}

/** What is drawn beside a class's own layer is no part of it. */
const asCompanion = (layer: LayerSpecification): StyleLayerMetadata => {
  const { 'zavo:part': _, ...metadata } = metadataOf(layer);
  return metadata;
};

/** Greys can't tell depths apart; dots mark water below the safety contour, a hatch drying ground. */
function shallowWaterLayer(
  layer: FillLayerSpecification,
  safetyContour: number | undefined,
): FillLayerSpecification {
  const least = attributeNumber('DRVAL1', -1);
  const conditions: ExpressionSpecification[] = [['<', least, clampSafetyContour(safetyContour)]];
  // A dredged area of unknown depth is no drying ground.
  if (objectClassOf(layer) === 'DRGARE') {
    conditions.unshift(['any', ['has', 'DRVAL1'], ['has', 'drval1']]);
  }
  return {
    ...layer,
    id: derivedLayerId('zavo-eink-depth-of-', layer.id),
    metadata: asCompanion(layer),
    filter: appendFilterConditions(filterOf(layer), conditions),
    paint: {
      'fill-pattern': [
        'case',
        ['all', ['<', least, 0], ['<=', attributeNumber('DRVAL2', 0), 0]],
        houseIconId('eink-hatch'),
        houseIconId('eink-dots'),
      ],
    },
  };
}

function safetyContourLayer(
  layer: LineLayerSpecification,
  table: ColourTableName,
  safetyContour: number | undefined,
): LineLayerSpecification {
  const depth = attributeNumber('VALDCO', -1);
  const isEmphasised = safetyContourValues(safetyContour).map(
    (value): ExpressionSpecification => ['<', ['abs', ['-', depth, value]], 0.05],
  );
  return {
    ...layer,
    id: derivedLayerId('zavo-eink-safety-of-', layer.id),
    metadata: asCompanion(layer),
    filter: appendFilterConditions(filterOf(layer), [['any', ...isEmphasised]]),
    layout: { 'line-join': 'round', 'line-cap': 'round' },
    paint: {
      'line-color': resolveColourToken('DEPSC', table),
      'line-width': EINK_SAFETY_CONTOUR_WIDTHS,
    },
  };
}

/** The charted contours that stand for a safety contour: the next deeper one of each ladder. */
export function safetyContourValues(safetyContour: number | undefined): number[] {
  const wanted = clampSafetyContour(safetyContour) - 0.000_001;
  const found = [SAFETY_CONTOUR_LADDER_M, SAFETY_CONTOUR_LADDER_FT].flatMap(
    (ladder) => ladder.find((value) => value >= wanted) ?? [],
  );
  return [...new Set(found)];
}

export function derivedLayerId(prefix: string, id: string): string {
  return prefix + id.replaceAll(/-band(\d)/g, '-b$1');
}
