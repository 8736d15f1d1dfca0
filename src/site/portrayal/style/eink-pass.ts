/*
 * Rewrites a finished style for the electronic paper colour tables and hands back any other style
 * untouched. Layers not worth drawing are dropped first, then each remaining one is copied in
 * solid ink. On monochrome tables depth fills also get a pattern layer for shallow water, and
 * depth contours get a bold layer for the safety contour on every such table. The additions stand
 * directly after the layer they come from and are built from its state before inking. The scaling
 * of widths and sizes, shared by lines, text and icons, understands numbers and expressions alike.
 */
import type {
  ExpressionSpecification,
  FillLayerSpecification,
  LayerSpecification,
  LineLayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { isEinkTable, isMonoEinkTable, resolveColourToken } from '../catalogue/colours.ts';
import { attributeNumber } from '../expressions/attributes.ts';
import { appendFilterConditions, clampSafetyContour } from '../expressions/depth-area-fill.ts';
import { houseIconId, NO_COVERAGE_HATCH } from '../palette-light.ts';
import { type ChartStyle, filterOf, objectClassOf } from './chart-style.ts';
import { zoomRamp } from './zoom-ramp.ts';

const EINK_LINE_WIDTH = 1.5;
const EINK_MIN_LINE_WIDTH = 1;
const EINK_TEXT_SCALE = 1.15;
const EINK_HALO_WIDTH = 1.5;
const EINK_HAZARD_ICON_SCALE = 1.35;
/** Fainter washes vanish, stronger ones become solid: the display has no half tones to spare. */
const EINK_OPACITY_THRESHOLD = 0.3;
/** A circle at least this soft is a glow. */
const GLOW_BLUR = 0.5;
const EINK_SAFETY_CONTOUR_WIDTHS = zoomRamp([8, 2], [14, 3.5]);
const EINK_HAZARD_CLASSES: ReadonlySet<string> = new Set(['OBSTRN', 'WRECKS', 'UWTROC']);
/** Washes over water that, made solid, would hide how shallow it is. */
const SEE_THROUGH_CLASSES: ReadonlySet<string> = new Set(['SWPARE']);
const DEPTH_FILL_CLASSES: ReadonlySet<string> = new Set(['DEPARE', 'DRGARE']);

/** Hairlines around land and depth areas; in solid ink they would box in every chart cell. */
const CELL_EDGE = /^s52-(DEPARE|LNDARE)-outline/;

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
  // The added layers follow their source at once, so they are painted over it but still under
  // whatever came later in the style.
  const layers = style.layers
    .filter(isWorthInk)
    .flatMap((layer): LayerSpecification[] => [
      inked(layer, table),
      ...(isMono && layer.type === 'fill' && DEPTH_FILL_CLASSES.has(objectClassOf(layer) ?? '')
        ? [shallowWaterLayer(layer, safetyContour)]
        : []),
      ...(layer.type === 'line' && objectClassOf(layer) === 'DEPCNT'
        ? [safetyContourLayer(layer, table, safetyContour)]
        : []),
    ]);
  // Night is asked first, so it is reported as "night" whether or not the table also counts as
  // monochrome.
  const kind = table === 'EINK_NIGHT' ? 'night' : isMono ? 'mono' : 'color';
  return {
    ...style,
    metadata: { ...style.metadata, 'zavo:eink': kind },
    transition: { duration: 0, delay: 0 },
    layers,
  };
}

function isWorthInk({ id, type }: LayerSpecification): boolean {
  return type !== 'hillshade' && !id.startsWith('zerevore-fade-') && !CELL_EDGE.test(id);
}

/** The layer in solid ink; the given one stays as it is. */
function inked(layer: LayerSpecification, table: ColourTableName): LayerSpecification {
  const isHazard = EINK_HAZARD_CLASSES.has(objectClassOf(layer) ?? '');
  switch (layer.type) {
    case 'line': {
      const paint = { ...layer.paint };
      const width = paint['line-width'];
      // A width of 2 becomes 3, and 0.5 becomes 0.75 and is then raised to 1. A line of width 0
      // stays invisible.
      paint['line-width'] =
        width === undefined
          ? EINK_LINE_WIDTH
          : scaleExpression(width, EINK_LINE_WIDTH, EINK_MIN_LINE_WIDTH);
      if (isPartial(paint['line-opacity'])) paint['line-opacity'] = 1;
      if (paint['line-blur'] !== undefined) paint['line-blur'] = 0;
      return { ...layer, paint };
    }
    case 'fill': {
      const paint = { ...layer.paint };
      const opacity = paint['fill-opacity'];
      // Only a plain number between 0 and 1 is decided here; 0, 1 and expressions stay. A wash of
      // 0.5 turns solid and one of 0.2 vanishes, while SWPARE vanishes at either. Hazard areas
      // turn solid even at 0.2, and carry a pattern so that they don't become a plain block.
      if (isPartial(opacity)) {
        if (isHazard) paint['fill-pattern'] = houseIconId('eink-danger');
        const isSolid =
          isHazard ||
          (opacity >= EINK_OPACITY_THRESHOLD &&
            !SEE_THROUGH_CLASSES.has(objectClassOf(layer) ?? ''));
        paint['fill-opacity'] = isSolid ? 1 : 0;
      }
      // An explicit false in the style is respected.
      paint['fill-antialias'] ??= true;
      return { ...layer, paint };
    }
    case 'background': {
      const paint = { ...layer.paint };
      if (table === 'EINK_NIGHT' && layer.id === 'zavo-background') {
        paint['background-pattern'] = NO_COVERAGE_HATCH;
      }
      if (isPartial(paint['background-opacity'])) paint['background-opacity'] = 1;
      return { ...layer, paint };
    }
    case 'circle': {
      const paint = { ...layer.paint };
      const blur = paint['circle-blur'];
      // A glow is hidden through its opacity, so its layer and id remain in the style.
      if (typeof blur === 'number' && blur >= GLOW_BLUR) {
        paint['circle-opacity'] = 0;
      } else {
        if (blur !== undefined) paint['circle-blur'] = 0;
        if (isPartial(paint['circle-opacity'])) paint['circle-opacity'] = 1;
      }
      return { ...layer, paint };
    }
    case 'symbol': {
      const paint = { ...layer.paint };
      const layout = { ...layer.layout };
      if (layout['text-field'] !== undefined) {
        const size = layout['text-size'];
        if (size !== undefined) layout['text-size'] = scaleExpression(size, EINK_TEXT_SCALE);
        if (paint['text-opacity'] !== undefined) paint['text-opacity'] = 1;
        if (typeof paint['text-halo-color'] === 'string') {
          paint['text-halo-color'] = resolveColourToken('UIBCK', table);
        }
        // A missing or thin halo is brought up to 1.5 and a wider one is kept. An expression
        // passes through unchanged, because its value isn't known here.
        const halo = paint['text-halo-width'] ?? EINK_HALO_WIDTH;
        paint['text-halo-width'] =
          typeof halo === 'number' ? Math.max(halo, EINK_HALO_WIDTH) : halo;
        if (paint['text-halo-blur'] !== undefined) paint['text-halo-blur'] = 0;
      }
      if (isPartial(paint['icon-opacity'])) paint['icon-opacity'] = 1;
      // An icon without a size counts as size 1 and so ends at 1.35.
      if (isHazard && layout['icon-image'] !== undefined) {
        layout['icon-size'] = scaleExpression(layout['icon-size'] ?? 1, EINK_HAZARD_ICON_SCALE);
      }
      return { ...layer, layout, paint };
    }
    default:
      return { ...layer, paint: { ...layer.paint } } as LayerSpecification;
  }
}

function isPartial(opacity: unknown): opacity is number {
  return typeof opacity === 'number' && opacity > 0 && opacity < 1;
}

/** Greys can't tell depths apart; dots mark water below the safety contour, a hatch drying ground. */
function shallowWaterLayer(
  layer: FillLayerSpecification,
  safetyContour: number | undefined,
): FillLayerSpecification {
  // An area qualifies when its shallow end lies above the safety contour. With a contour of 10,
  // one from 5 to 10 gets dots and one from 10 to 20 is left out. The hatch needs the whole range
  // dry: -2 to 0 is hatched, but -2 to 3 gets dots.
  const least = attributeNumber('DRVAL1', -1);
  const conditions: ExpressionSpecification[] = [['<', least, clampSafetyContour(safetyContour)]];
  // A dredged area of unknown depth is no drying ground.
  if (objectClassOf(layer) === 'DRGARE') {
    conditions.unshift(['any', ['has', 'DRVAL1'], ['has', 'drval1']]);
  }
  // The paint is replaced as a whole, so the colour and opacity of the depth fill don't carry over
  // to the pattern. Source, zooms and layout do.
  return {
    ...layer,
    id: derivedLayerId('zavo-eink-depth-of-', layer.id),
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
  // Charted depths are compared with a tolerance of 0.05, since decimals in the data needn't equal
  // the ladder exactly: 18.22 still counts as 18.2.
  const depth = attributeNumber('VALDCO', -1);
  const isEmphasised = safetyContourValues(safetyContour).map(
    (value): ExpressionSpecification => ['<', ['abs', ['-', depth, value]], 0.05],
  );
  return {
    ...layer,
    id: derivedLayerId('zavo-eink-safety-of-', layer.id),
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
  // The tiny allowance lets a contour that equals a rung, give or take rounding, find that rung
  // and not the next one. A clamped value of 10 yields 10 and 18.2.
  const wanted = clampSafetyContour(safetyContour) - 0.000_001;
  // A ladder with no rung deep enough adds nothing: for 950 only the 1000 of the metric one is
  // found.
  const found = [SAFETY_CONTOUR_LADDER_M, SAFETY_CONTOUR_LADDER_FT].flatMap(
    (ladder) => ladder.find((value) => value >= wanted) ?? [],
  );
  return [...new Set(found)];
}

export function derivedLayerId(prefix: string, id: string): string {
  // An id ending in "-band3" ends in "-b3" here, so a pattern looking for "-band" and a digit
  // passes over the added layer.
  return prefix + id.replaceAll(/-band(\d)/g, '-b$1');
}

type Scalable = number | ExpressionSpecification | object;

/** A width or size times a factor. What was above 0 stays at least `floor`, and 0 stays 0. */
export function scaleExpression<Value extends Scalable>(
  value: Value,
  factor: number,
  floor?: number,
): Value;
export function scaleExpression(value: unknown, factor: number, floor = 0): unknown {
  if (typeof value === 'number') return Math.max(value * factor, value > 0 ? floor : 0);
  // Objects, and arrays that don't begin with an operator name, come back unscaled.
  if (!Array.isArray(value) || typeof value[0] !== 'string') return value;
  const scaled = (output: unknown) => scaleExpression(output as Scalable, factor, floor);
  switch (value[0]) {
    case 'interpolate':
    case 'interpolate-hcl':
    case 'interpolate-lab':
      // The stops begin at index 3, so outputs sit at 4, 6 and so on. Stops 8, 1, 14, 2 times 1.5
      // give 8, 1.5, 14, 3; the zooms must not be scaled. Outputs are treated in turn, since they
      // may be expressions themselves.
      return value.map((part, index) => (index >= 4 && index % 2 === 0 ? scaled(part) : part));
    case 'step':
      // A step has its first output at index 2, before any threshold, and the others at every
      // second index after it.
      return value.map((part, index) => (index >= 2 && index % 2 === 0 ? scaled(part) : part));
    case 'literal':
      return value;
    default:
      // The value is known only when the renderer evaluates it, so factor and floor become part of
      // the expression.
      return ['max', ['*', value, factor], floor];
  }
}
