/*
 * Turns style layers into a form without partial opacity, blur or thin lines, for the e-ink colour
 * tables. The layer type picks a helper, which copies the paint, and for symbols the layout too,
 * so the given layer stays as it was. Opacities given as expressions are mostly left alone,
 * because only a plain number between 0 and 1 counts as partial. Hazard classes get extra emphasis
 * in fills and icons.
 */
import type {
  BackgroundLayerSpecification,
  CircleLayerSpecification,
  FillLayerSpecification,
  LayerSpecification,
  LineLayerSpecification,
  SymbolLayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import { houseIconId, NO_COVERAGE_HATCH } from '../artwork/house-icon-images.ts';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import { objectClassOf } from '../language/feature-layer.ts';
import { scaleExpression } from './scaled-sizes.ts';

/**
 * Serves both as the width of a line that gives none and as the factor for one that does.
 */
const EINK_LINE_WIDTH = 1.5;
const EINK_MIN_LINE_WIDTH = 1;
const EINK_TEXT_SCALE = 1.15;
const EINK_HALO_WIDTH = 1.5;
const EINK_HAZARD_ICON_SCALE = 1.35;
/** Fills below this opacity vanish, the others become solid. */
const EINK_OPACITY_THRESHOLD = 0.3;
/** A circle at least this soft is a glow. */
const GLOW_BLUR = 0.5;
const EINK_HAZARD_CLASSES: ReadonlySet<string> = new Set(['OBSTRN', 'WRECKS', 'UWTROC']);
/** Washes over water that, made solid, would hide how shallow it is. */
const SEE_THROUGH_CLASSES: ReadonlySet<string> = new Set(['SWPARE']);

/** A copy of the layer without half tones. */
export function inSolidInk(layer: LayerSpecification, table: ColourTableName): LayerSpecification {
  switch (layer.type) {
    case 'line':
      return { ...layer, paint: linePaint(layer) };
    case 'fill':
      return { ...layer, paint: fillPaint(layer) };
    case 'background':
      return { ...layer, paint: backgroundPaint(layer, table) };
    case 'circle':
      return { ...layer, paint: circlePaint(layer) };
    case 'symbol':
      return symbolInSolidInk(layer, table);
    default:
      return layer;
  }
}

function linePaint(layer: LineLayerSpecification): LineLayerSpecification['paint'] {
  const paint = { ...layer.paint };
  const width = paint['line-width'];
  // With the factor 1.5 and the floor 1, a width of 2 becomes 3 and 0.4 becomes 1 instead of 0.6,
  // while 0 stays 0.
  paint['line-width'] =
    width === undefined
      ? EINK_LINE_WIDTH
      : scaleExpression(width, EINK_LINE_WIDTH, EINK_MIN_LINE_WIDTH);
  if (isPartial(paint['line-opacity'])) paint['line-opacity'] = 1;
  if (paint['line-blur'] !== undefined) paint['line-blur'] = 0;
  return paint;
}

function fillPaint(layer: FillLayerSpecification): FillLayerSpecification['paint'] {
  // The default comes first, so a layer that sets its own antialiasing keeps it.
  const paint = { 'fill-antialias': true, ...layer.paint };
  const opacity = paint['fill-opacity'];
  if (!isPartial(opacity)) return paint;
  // Must come before the threshold: a hazard fill at 0.1 would otherwise vanish instead of getting
  // the danger pattern.
  if (isHazard(layer)) {
    return { ...paint, 'fill-pattern': houseIconId('eink-danger'), 'fill-opacity': 1 };
  }
  // An opacity of 0.3 turns solid and 0.2 turns to 0. A see-through class goes to 0 even at 0.5.
  const isSolid =
    opacity >= EINK_OPACITY_THRESHOLD && !SEE_THROUGH_CLASSES.has(objectClassOf(layer) ?? '');
  return { ...paint, 'fill-opacity': isSolid ? 1 : 0 };
}

function backgroundPaint(
  layer: BackgroundLayerSpecification,
  table: ColourTableName,
): BackgroundLayerSpecification['paint'] {
  const paint = { ...layer.paint };
  if (table === 'EINK_NIGHT' && layer.id === 'zavo-background') {
    paint['background-pattern'] = NO_COVERAGE_HATCH;
  }
  if (isPartial(paint['background-opacity'])) paint['background-opacity'] = 1;
  return paint;
}

function circlePaint(layer: CircleLayerSpecification): CircleLayerSpecification['paint'] {
  const paint = { ...layer.paint };
  const blur = paint['circle-blur'];
  // A glow is hidden, since sharpening it would leave a solid disc. Blur 0.5 hides the circle; 0.4
  // only loses its blur.
  if (typeof blur === 'number' && blur >= GLOW_BLUR) return { ...paint, 'circle-opacity': 0 };
  if (blur !== undefined) paint['circle-blur'] = 0;
  if (isPartial(paint['circle-opacity'])) paint['circle-opacity'] = 1;
  return paint;
}

function symbolInSolidInk(
  layer: SymbolLayerSpecification,
  table: ColourTableName,
): SymbolLayerSpecification {
  const paint = { ...layer.paint };
  const layout = { ...layer.layout };
  if (layout['text-field'] !== undefined) {
    const size = layout['text-size'];
    // A missing size stays missing, so the renderer's own default applies unscaled.
    if (size !== undefined) layout['text-size'] = scaleExpression(size, EINK_TEXT_SCALE);
    if (paint['text-opacity'] !== undefined) paint['text-opacity'] = 1;
    if (typeof paint['text-halo-color'] === 'string') {
      paint['text-halo-color'] = resolveColourToken('UIBCK', table);
    }
    const halo = paint['text-halo-width'] ?? EINK_HALO_WIDTH;
    // The halo is widened but never narrowed: 1 becomes 1.5 and 2 stays 2. An expression passes
    // through, as it has no single number to compare.
    paint['text-halo-width'] = typeof halo === 'number' ? Math.max(halo, EINK_HALO_WIDTH) : halo;
    if (paint['text-halo-blur'] !== undefined) paint['text-halo-blur'] = 0;
  }
  if (isPartial(paint['icon-opacity'])) paint['icon-opacity'] = 1;
  if (isHazard(layer) && layout['icon-image'] !== undefined) {
    // A missing icon size counts as 1, the renderer's default, and so becomes 1.35.
    layout['icon-size'] = scaleExpression(layout['icon-size'] ?? 1, EINK_HAZARD_ICON_SCALE);
  }
  return { ...layer, layout, paint };
}

function isHazard(layer: LayerSpecification): boolean {
  return EINK_HAZARD_CLASSES.has(objectClassOf(layer) ?? '');
}

/**
 * Both ends are excluded: 0 keeps hidden things hidden, and 1 is solid already.
 */
function isPartial(opacity: unknown): opacity is number {
  return typeof opacity === 'number' && opacity > 0 && opacity < 1;
}
