/*
 * Applies the user's percentages to text and icon sizes across the layer list. Each layer is first
 * assigned to a scale group from its source and object class, and the group's percentage, once
 * clamped, becomes a factor. Sizes may be numbers, expressions or objects with stops, and a value
 * that can't be scaled leaves the layer's size alone. Because enlarged text takes more room, the
 * code also loosens collision rules, tightens the padding of soundings and may move labels to just
 * before the first soundings layer. The changed layers are copies; the given ones are not altered.
 */
import type {
  LayerSpecification,
  SymbolLayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import { BASE_TILE_SET, LAND_TILE_SET } from '../catalogue/tile-sets.ts';
import { metadataOf, type SoundingsRule, type SymbolScales } from './chart-style.ts';

type ScaleGroup = keyof SymbolScales;

/** In percent. */
export const SYMBOL_SCALE_LIMITS = { min: 50, max: 200, standard: 100 } as const;
export const SYMBOL_SCALE_STEPS = { button: 10, slider: 5 } as const;

/**
 * Under this rule labels above the soundings move beneath them, and from zoom 14 on they may
 * overlap.
 */
export const DEFAULT_SOUNDINGS_RULE: SoundingsRule = { kind: 'zoomSplit', harbourFrom: 14 };

const BASEMAP_SOURCE_IDS: ReadonlySet<string> = new Set([LAND_TILE_SET, BASE_TILE_SET]);

/**
 * Names are in upper case because classes are converted to it before the lookup. A class listed
 * nowhere gets no group, and its text keeps its size.
 */
const LABEL_CLASSES: readonly (readonly [ScaleGroup, ReadonlySet<string>])[] = [
  ['depthNumbers', new Set(['SOUNDG', 'DEPCNT', 'UWTROC', 'OBSTRN', 'WRECKS'])],
  [
    'landLabels',
    new Set([
      'BUAARE',
      'LNDARE',
      'LNDRGN',
      'AIRARE',
      'PRDARE',
      'LNDMRK',
      'BUISGL',
      'SLCONS',
      'HRBFAC',
      'BRIDGE',
    ]),
  ],
  [
    'waterLabels',
    new Set([
      'SEAARE',
      'DRGNOTE',
      'SBDARE',
      'WEDKLP',
      'ACHARE',
      'LAKARE',
      'RIVERS',
      'CANALS',
      'CBLOHD',
      'PIPOHD',
    ]),
  ],
  [
    'chartIcons',
    new Set([
      'LIGHTS',
      'FOGSIG',
      'BOYCAR',
      'BOYINB',
      'BOYISD',
      'BOYLAT',
      'BOYSAW',
      'BOYSPP',
      'BCNCAR',
      'BCNISD',
      'BCNLAT',
      'BCNSAW',
      'BCNSPP',
      'MORFAC',
      'PILPNT',
    ]),
  ],
];

/**
 * Keys join source and source layer with a slash, as the lookup for base map labels builds them.
 */
const BASEMAP_LABEL_GROUPS: Readonly<Record<string, ScaleGroup>> = {
  [`${LAND_TILE_SET}/land_town`]: 'landLabels',
  [`${LAND_TILE_SET}/land_summit`]: 'landLabels',
  [`${LAND_TILE_SET}/land_poi`]: 'landLabels',
  [`${BASE_TILE_SET}/state_label`]: 'landLabels',
  [`${BASE_TILE_SET}/inland_water_label`]: 'waterLabels',
  [`${BASE_TILE_SET}/inland_water_label_detail`]: 'waterLabels',
};

/** Labels of this priority are never moved out of the way: lights, dangers, overhead clearances. */
const TOP_LABEL_PRIORITY = 100;
/**
 * A heavier font name is used only if it is in this list, so that no font is requested that isn't
 * known here.
 */
const LABEL_FONT_STACKS = ['Open Sans Regular', 'Open Sans Italic', 'Open Sans Semibold'];
/** Names that lie far from the soundings and stay under them at every zoom. */
const ZOOM_SPLIT_EXEMPT_CLASSES: ReadonlySet<string> = new Set(['SEAARE', 'LNDARE', 'LNDRGN']);
const DEFAULT_TEXT_SIZE = 16;
const DEFAULT_TEXT_PADDING = 2;
/** By how much padding shrinks for each unit of scale, so that enlarged soundings still fit. */
const PADDING_SHRINK = 6.25;

interface LayerFacts {
  source?: string;
  sourceLayer?: string;
  objectClass?: string;
  labelPriority?: number;
}

export function readLayerMetadata(layer: LayerSpecification): LayerFacts {
  const { source, sourceLayer } =
    layer.type === 'background'
      ? { source: undefined, sourceLayer: undefined }
      : { source: layer.source, sourceLayer: layer['source-layer'] };
  const { 's52:objectClass': named, 'zavo:labelPriority': labelPriority } = metadataOf(layer);
  // Layers of the base map never get an object class, even if their metadata names one; its
  // absence is what sends them to the base map's own table. For others the metadata goes before
  // the source layer's name.
  const objectClass = BASEMAP_SOURCE_IDS.has(source ?? '')
    ? undefined
    : (named ?? sourceLayer)?.toUpperCase();
  return { source, sourceLayer, objectClass, labelPriority };
}

export function labelGroupOf(layer: LayerSpecification): ScaleGroup | null {
  const { objectClass, source, sourceLayer } = readLayerMetadata(layer);
  if (objectClass === undefined) return BASEMAP_LABEL_GROUPS[`${source}/${sourceLayer}`] ?? null;
  return LABEL_CLASSES.find(([, classes]) => classes.has(objectClass))?.[0] ?? null;
}

export function iconGroupOf(layer: LayerSpecification): ScaleGroup | null {
  // Icons of all layers with an object class share one scale, even where the text of the same
  // layer belongs to another group.
  return readLayerMetadata(layer).objectClass === undefined ? null : 'chartIcons';
}

export function isSoundingsLabel(layer: LayerSpecification): boolean {
  return hasText(layer) && readLayerMetadata(layer).objectClass === 'SOUNDG';
}

/** The label stays where it is when labels above the soundings move under them. */
export function isZoomSplitExempt(layer: LayerSpecification, splitLights: boolean): boolean {
  const { objectClass = '', source = '', labelPriority } = readLayerMetadata(layer);
  // This must come before the priority test, which would otherwise hold lights of top priority in
  // place.
  if (splitLights && objectClass === 'LIGHTS') return false;
  return (
    labelPriority === TOP_LABEL_PRIORITY ||
    BASEMAP_SOURCE_IDS.has(source) ||
    ZOOM_SPLIT_EXEMPT_CLASSES.has(objectClass)
  );
}

export function clampSymbolScale(percent: unknown): number {
  const { min, max, standard } = SYMBOL_SCALE_LIMITS;
  // Missing or unusable input means the standard size. Otherwise 130.4 becomes 130, 20 becomes 50
  // and 500 becomes 200.
  if (typeof percent !== 'number' || !Number.isFinite(percent)) return standard;
  return Math.min(Math.max(Math.round(percent), min), max);
}

/**
 * Sizes labels and icons as the user asked. Enlarged labels would push each other off the chart, so
 * those above the soundings move under them and, close in, are drawn over whatever lies there.
 */
export function applySymbolScales(
  layers: LayerSpecification[],
  scales: SymbolScales | undefined,
  rule: SoundingsRule = DEFAULT_SOUNDINGS_RULE,
): LayerSpecification[] {
  const groups = ['landLabels', 'waterLabels', 'depthNumbers', 'chartIcons'] as const;
  // With every factor at 1 the same array is returned, and no label is moved either.
  if (!scales || groups.every((group) => factorOf(scales, group) === 1)) return layers;
  // Without a soundings layer this is -1; then no layer counts as being after it and nothing
  // moves.
  const soundings = layers.findIndex(isSoundingsLabel);
  const kept: LayerSpecification[] = [];
  const moved: LayerSpecification[] = [];
  layers.forEach((layer, index) => {
    const isAfter = soundings >= 0 && index > soundings;
    // Moving depends on the position and kind of the label, not on its own factor: a change to any
    // one group is enough to start it.
    const isMoved =
      isAfter &&
      rule.kind === 'zoomSplit' &&
      hasText(layer) &&
      !isSoundingsLabel(layer) &&
      !isZoomSplitExempt(layer, rule.splitLights === true);
    if (isMoved && layer.type === 'symbol') {
      moved.push(overlappingFrom(rule.harbourFrom, scaleSymbolLayer(layer, scales, false)));
    } else {
      // The renderer places symbols from the top layer down, so text above the soundings would
      // claim its room first. Forcing it to ignore placement keeps it from pushing soundings away.
      kept.push(scaleSymbolLayer(layer, scales, isAfter));
    }
  });
  // Soundings layers are never moved themselves, so the first one is still in this list. The moved
  // labels go in directly before it, in their former order.
  return kept.toSpliced(kept.findIndex(isSoundingsLabel), 0, ...moved);
}

function overlappingFrom(zoom: number, layer: LayerSpecification): LayerSpecification {
  if (layer.type !== 'symbol') return layer;
  const { 'text-allow-overlap': overlap = false, 'text-ignore-placement': ignore = false } =
    layer.layout ?? {};
  // Below the given zoom the layer's own settings hold, with false where it has none. From that
  // zoom on both are true.
  return {
    ...layer,
    layout: {
      ...layer.layout,
      'text-allow-overlap': ['step', ['zoom'], overlap, zoom, true],
      'text-ignore-placement': ['step', ['zoom'], ignore, zoom, true],
    } as SymbolLayerSpecification['layout'],
  };
}

/** One layer in the asked sizes. `force`: its text lies over others without pushing them away. */
export function scaleSymbolLayer(
  layer: LayerSpecification,
  scales: SymbolScales,
  force: boolean,
): LayerSpecification {
  if (layer.type !== 'symbol') return layer;
  const layout: Record<string, unknown> = {};
  const paint: Record<string, unknown> = {};
  if (layer.layout?.['text-field'] !== undefined) {
    scaleText(layer, scales, layout, paint);
    if (force && readLayerMetadata(layer).objectClass !== 'SOUNDG') {
      layout['text-ignore-placement'] = true;
    }
  }
  if (layer.layout?.['icon-image'] !== undefined) {
    // Icons are scaled separately from text, so one layer can have its icon enlarged and its label
    // reduced.
    const factor = factorOf(scales, iconGroupOf(layer));
    const size = factor === 1 ? null : scaleSizeValue(layer.layout['icon-size'], factor, 1);
    if (size !== null) {
      layout['icon-size'] = size;
      // An enlarged icon would otherwise crowd out its neighbours.
      if (factor > 1) layout['icon-ignore-placement'] = true;
    }
  }
  // Testing the layout is enough: paint is only ever changed after a new text size has been put
  // into the layout.
  if (Object.keys(layout).length === 0) return layer;
  return {
    ...layer,
    layout: { ...layer.layout, ...layout },
    ...(Object.keys(paint).length > 0 && { paint: { ...layer.paint, ...paint } }),
  };
}

function scaleText(
  layer: SymbolLayerSpecification,
  scales: SymbolScales,
  layout: Record<string, unknown>,
  paint: Record<string, unknown>,
): void {
  const group = labelGroupOf(layer);
  const { objectClass, labelPriority } = readLayerMetadata(layer);
  const asked = factorOf(scales, group);
  // Half of the asked change: 150 percent gives 1.25. Contour labels use it for their size, and
  // depth numbers for their halo.
  const gentle = 1 + (asked - 1) / 2;
  const factor = objectClass === 'DEPCNT' ? gentle : asked;
  const size =
    factor === 1 ? null : scaleSizeValue(layer.layout?.['text-size'], factor, DEFAULT_TEXT_SIZE);
  // If the size stays as it is, font, padding, halo and collision rules must stay too, as they
  // only make up for a changed size.
  if (size === null) return;
  layout['text-size'] = size;
  const isTop = labelPriority === TOP_LABEL_PRIORITY;
  // Enlarged depth numbers get a heavier font where there is one. Soundings still collide with one
  // another, only with less padding, whereas danger labels of top priority are shown regardless.
  if (factor > 1 && group === 'depthNumbers') {
    const font = semibold(layer.layout?.['text-font']);
    if (font) layout['text-font'] = font;
    if (objectClass === 'SOUNDG') {
      layout['text-padding'] = scaledSoundingPadding(layer.layout?.['text-padding'], factor);
    } else if (isTop) {
      layout['text-ignore-placement'] = true;
      layout['text-allow-overlap'] = true;
    }
  } else if (factor > 1) {
    // Other enlarged labels no longer block anything, but still give way themselves unless they
    // have top priority.
    layout['text-ignore-placement'] = true;
    if (isTop) layout['text-allow-overlap'] = true;
  }
  const halo = layer.paint?.['text-halo-width'];
  if (factor > 1 && group === 'depthNumbers' && halo !== undefined) {
    // The halo grows more slowly than the digits: at 200 percent a halo of 1.5 becomes 2.25.
    const width = scaleSizeValue(halo, gentle, 0);
    if (width !== null) paint['text-halo-width'] = width;
  }
}

/** The fonts in their heavier cut, or null when none has one. */
function semibold(fonts: unknown): string[] | null {
  // A font given as an expression with a nested list isn't a plain list of names and is left
  // alone.
  if (!Array.isArray(fonts) || !fonts.every((font) => typeof font === 'string')) return null;
  const heavier = fonts.map((font) => {
    const name = font.replace(/ Regular$/, ' Semibold');
    return LABEL_FONT_STACKS.includes(name) ? name : font;
  });
  return heavier.some((font, index) => font !== fonts[index]) ? heavier : null;
}

function factorOf(scales: SymbolScales, group: ScaleGroup | null): number {
  return group ? clampSymbolScale(scales[group]) / 100 : 1;
}

function hasText(layer: LayerSpecification): layer is SymbolLayerSpecification {
  return layer.type === 'symbol' && layer.layout?.['text-field'] !== undefined;
}

const round3 = (value: number) => Math.round(value * 1000) / 1000;

/** A size times a factor, or null for a value that cannot be scaled. `base` stands for no value. */
export function scaleSizeValue(value: unknown, factor: number, base: number): unknown {
  if (!Number.isFinite(factor) || factor <= 0) return null;
  // A missing value gets the default times the factor, so a text without a size at 150 percent
  // becomes 24.
  if (value === undefined || value === null) return round3(base * factor);
  if (factor === 1) return value;
  if (typeof value === 'number') return round3(value * factor);
  if (Array.isArray(value)) return scaleSizeExpression(value, factor);
  if (typeof value !== 'object' || !('stops' in value) || !Array.isArray(value.stops)) return null;
  const stops: unknown[] = value.stops;
  // One output that isn't a number rejects the whole object, so that stops are never scaled in
  // part.
  const isScalable = stops.every((stop) => Array.isArray(stop) && typeof stop[1] === 'number');
  if (!isScalable) return null;
  return {
    ...value,
    stops: (stops as [unknown, number][]).map(([input, output]) => [
      input,
      round3(output * factor),
    ]),
  };
}

function scaleSizeExpression(value: readonly unknown[], factor: number): unknown[] | null {
  const [operator] = value;
  if (typeof operator !== 'string') return null;
  const firstOutput = firstStopOutput(operator);
  // The renderer accepts zoom only as the input of an outermost step or interpolate. An expression
  // that reads it elsewhere therefore can't be wrapped in a product and counts as not scalable.
  if (firstOutput === null) return usesZoom(value) ? null : ['*', value, factor];
  // Well-formed steps and interpolations have an odd number of members; an even one means that a
  // stop lacks its output.
  if (value.length <= firstOutput || value.length % 2 === 0) return null;
  return mapStopOutputs(value, firstOutput, (output) =>
    typeof output === 'number' ? round3(output * factor) : ['*', output, factor],
  );
}

/** Where the outputs of an expression with stops begin; every second member from there is one. */
function firstStopOutput(operator: unknown): number | null {
  if (operator === 'step') return 2;
  const isInterpolation =
    typeof operator === 'string' && /^interpolate(-hcl|-lab)?$/.test(operator);
  return isInterpolation ? 4 : null;
}

function mapStopOutputs(
  expression: readonly unknown[],
  first: number,
  change: (output: unknown) => unknown,
): unknown[] {
  // For a step with outputs from index 2 on, indices 2, 4 and 6 are changed, while the thresholds
  // at 3 and 5 are kept.
  return expression.map((part, index) =>
    index >= first && (index - first) % 2 === 0 ? change(part) : part,
  );
}

function usesZoom(value: unknown): boolean {
  // Searches nested expressions to any depth. A plain string "zoom" counts as well, which at worst
  // leaves a value unscaled.
  return value === 'zoom' || (Array.isArray(value) && value.some(usesZoom));
}

/** Enlarged soundings stand closer together; anything that cannot shrink stays as it is. */
export function scaledSoundingPadding(padding: unknown, scale: number): unknown {
  if (scale <= 1) return padding;
  // Each tenth of added scale takes 0.625 off. At 1.2 the default padding of 2 shrinks to 0.75,
  // and from 1.32 on it is 0, never less.
  const shrink = (value: number) => round3(Math.max(0, value - PADDING_SHRINK * (scale - 1)));
  if (padding === undefined) return shrink(DEFAULT_TEXT_PADDING);
  if (typeof padding === 'number') return shrink(padding);
  const first = Array.isArray(padding) ? firstStopOutput(padding[0]) : null;
  if (!Array.isArray(padding) || first === null) return padding;
  const outputs = padding.filter((_, index) => index >= first && (index - first) % 2 === 0);
  // Stops with computed outputs are returned whole, since the shrinking needs plain numbers.
  if (!outputs.every((output) => typeof output === 'number')) return padding;
  return mapStopOutputs(padding, first, (output) => shrink(Number(output)));
}
