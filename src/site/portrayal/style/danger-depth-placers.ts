/*
 * Splits dangers' depth labels into two jobs: an unseen copy reserves room during placement, and
 * the label itself is drawn regardless of what lies there. Neighbouring labels of one object class
 * are gathered into a run, and each run is written out as its copies followed by its labels.
 * Layers of other kinds keep their place.
 */
import type {
  LayerSpecification,
  SymbolLayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import { soundingSortKey, symbolSortKey } from '../layers/label-sort-keys.ts';
import { metadataOf, objectClassOf } from './chart-style.ts';

/**
 * "-label" must follow the class directly, so s52-WRECKS-placer-label does not match.
 */
const DANGER_LABEL = /^s52-(UWTROC|OBSTRN|WRECKS)-label(?=$|-)/;
const PLACER_LABEL = /^s52-(UWTROC|OBSTRN|WRECKS)-placer-label(?=$|-)/;

export function isPlacerLabelId(id: string): boolean {
  return PLACER_LABEL.test(id);
}

/**
 * The depths of dangers are always drawn. An invisible copy of their labels takes part in placement
 * in their stead, so that other labels keep clear of them.
 */
export function addDangerDepthPlacers(layers: LayerSpecification[]): LayerSpecification[] {
  if (!layers.some(isDangerLabel)) return layers;
  const result: LayerSpecification[] = [];
  let run: SymbolLayerSpecification[] = [];
  // With an empty run this adds nothing, so it may be called at every break.
  const endRun = () => {
    result.push(...run.map(placerOf), ...run.map(alwaysDrawn));
    run = [];
  };
  for (const layer of layers) {
    const continues = run[0] && objectClassOf(run[0]) === objectClassOf(layer);
    if (!isDangerLabel(layer)) {
      endRun();
      result.push(layer);
    } else {
      if (!continues) endRun();
      run.push(layer);
    }
  }
  // A run that reaches the end of the list has no later layer to close it.
  endRun();
  return result;
}

function isDangerLabel(layer: LayerSpecification): layer is SymbolLayerSpecification {
  return (
    layer.type === 'symbol' &&
    layer.layout?.['text-field'] !== undefined &&
    DANGER_LABEL.test(layer.id)
  );
}

function placerOf(label: SymbolLayerSpecification): SymbolLayerSpecification {
  // Without this property the renderer's default applies, which orders symbols by the sort key set
  // below.
  const { 'symbol-z-order': _, ...layout } = label.layout ?? {};
  return {
    ...label,
    id: label.id.replace('-label', '-placer-label'),
    layout: {
      ...layout,
      'text-allow-overlap': false,
      'text-ignore-placement': false,
      'symbol-sort-key': soundingSortKey(),
    },
    paint: { ...label.paint, 'text-opacity': 0 },
    metadata: { ...metadataOf(label), 'zavo:placerFor': label.id },
  };
}

function alwaysDrawn(label: SymbolLayerSpecification): SymbolLayerSpecification {
  return {
    ...label,
    layout: {
      ...label.layout,
      'text-allow-overlap': true,
      'text-ignore-placement': true,
      'symbol-sort-key': symbolSortKey(100),
      'symbol-z-order': 'source',
    },
  };
}
