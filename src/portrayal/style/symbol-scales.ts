import type {
  LayerSpecification,
  SymbolLayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import type { SoundingsRule, SymbolScales } from './chart-style.ts';
import { scaledSoundingPadding, scaleSizeValue } from './scaled-sizes.ts';
import {
  hasText,
  iconGroupOf,
  isPlacedBeforeMarks,
  isSoundingsLabel,
  isZoomSplitExempt,
  labelGroupOf,
  readLayerMetadata,
  SYMBOL_SCALE_GROUPS,
  type SymbolScaleGroup,
  TOP_LABEL_PRIORITY,
} from './symbol-scale-groups.ts';
import { clampSymbolScale } from './symbol-scale-limits.ts';

export const DEFAULT_SOUNDINGS_RULE: SoundingsRule = { kind: 'zoomSplit', harbourFrom: 14 };

const LABEL_FONT_STACKS = ['Open Sans Regular', 'Open Sans Italic', 'Open Sans Semibold'];
const DEFAULT_TEXT_SIZE = 16;

/**
 * Sizes labels and icons as the user asked. Enlarged labels would push each other off the chart, so
 * those above the soundings move under them and, close in, are drawn over whatever lies there.
 */
export function applySymbolScales(
  layers: LayerSpecification[],
  scales: SymbolScales | undefined,
  rule: SoundingsRule = DEFAULT_SOUNDINGS_RULE,
): LayerSpecification[] {
  if (!scales || SYMBOL_SCALE_GROUPS.every((group) => factorOf(scales, group) === 1)) return layers;
  const soundings = layers.findIndex(isSoundingsLabel);
  const kept: LayerSpecification[] = [];
  const moved: LayerSpecification[] = [];
  layers.forEach((layer, index) => {
    const isAfter = soundings >= 0 && index > soundings;
    const isMoved =
      isAfter &&
      rule.kind === 'zoomSplit' &&
      hasText(layer) &&
      !isSoundingsLabel(layer) &&
      !isZoomSplitExempt(layer, rule.splitLights === true);
    if (isMoved && layer.type === 'symbol') {
      moved.push(overlappingFrom(rule.harbourFrom, scaleSymbolLayer(layer, scales, false)));
    } else {
      kept.push(scaleSymbolLayer(layer, scales, isAfter && !isPlacedBeforeMarks(layer)));
    }
  });
  return kept.toSpliced(kept.findIndex(isSoundingsLabel), 0, ...moved);
}

function overlappingFrom(zoom: number, layer: LayerSpecification): LayerSpecification {
  if (layer.type !== 'symbol') return layer;
  const { 'text-allow-overlap': overlap = false, 'text-ignore-placement': ignore = false } =
    layer.layout ?? {};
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
    // Depths keep clear of each other: two figures in one place could be read as a third.
    if (force && !isSpotDepth(layer)) layout['text-ignore-placement'] = true;
  }
  if (layer.layout?.['icon-image'] !== undefined) {
    const factor = factorOf(scales, iconGroupOf(layer));
    const size = factor === 1 ? null : scaleSizeValue(layer.layout['icon-size'], factor, 1);
    if (size !== null) layout['icon-size'] = size;
  }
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
  const gentle = 1 + (asked - 1) / 2;
  const factor = objectClass === 'DEPCNT' ? gentle : asked;
  const size =
    factor === 1 ? null : scaleSizeValue(layer.layout?.['text-size'], factor, DEFAULT_TEXT_SIZE);
  if (size === null) return;
  layout['text-size'] = size;
  if (factor <= 1) return;
  if (group !== 'depthNumbers') {
    layout['text-ignore-placement'] = true;
    if (labelPriority === TOP_LABEL_PRIORITY) layout['text-allow-overlap'] = true;
    return;
  }
  const font = semibold(layer.layout?.['text-font']);
  if (font) layout['text-font'] = font;
  if (objectClass === 'SOUNDG') {
    layout['text-padding'] = scaledSoundingPadding(layer.layout?.['text-padding'], factor);
  }
  const halo = layer.paint?.['text-halo-width'];
  const haloWidth = halo === undefined ? null : scaleSizeValue(halo, gentle, 0);
  if (haloWidth !== null) paint['text-halo-width'] = haloWidth;
}

/** A sounding, or the depth over a danger. */
function isSpotDepth(layer: LayerSpecification): boolean {
  return (
    labelGroupOf(layer) === 'depthNumbers' && readLayerMetadata(layer).objectClass !== 'DEPCNT'
  );
}

/** The fonts in their heavier cut, or null when none has one. */
function semibold(fonts: unknown): string[] | null {
  if (!Array.isArray(fonts) || !fonts.every((font) => typeof font === 'string')) return null;
  const heavier = fonts.map((font) => {
    const name = font.replace(/ Regular$/, ' Semibold');
    return LABEL_FONT_STACKS.includes(name) ? name : font;
  });
  return heavier.some((font, index) => font !== fonts[index]) ? heavier : null;
}

function factorOf(scales: SymbolScales, group: SymbolScaleGroup | null): number {
  return group ? clampSymbolScale(scales[group]) / 100 : 1;
}
