import { metadataOf, objectClassOf } from '../../../portrayal/language/feature-layer.ts';

/** Overlays that give way to the symbols of charted lights, lowest first. */
export const BELOW_LIGHT_SYMBOLS = ['zavo-sector-arcs', 'zavo-lamps-rhythm'] as const;

/**
 * Overlays that nothing of the chart may cover, lowest first. What moves with every fix is an element
 * over the map instead, because here it would have the whole chart drawn anew each time.
 */
export const ABOVE_CHART = [
  'region-outlines',
  'passage-tracks',
  'routes',
  'marks',
  'marinas',
] as const;

export type OverlayId = (typeof BELOW_LIGHT_SYMBOLS | typeof ABOVE_CHART)[number];

/** A layer as the map holds it or as it is built. */
export interface PlacedLayer {
  id: string;
  metadata?: unknown;
}

const isLabel = (layer: PlacedLayer): boolean => metadataOf(layer)['zavo:part'] === 'label';
const isSector = (layer: PlacedLayer): boolean => metadataOf(layer)['zavo:sectorLight'] === true;

/** Whether a layer shows a lamp, which shines over the mark that bears it. */
export const isLamp = (layer: PlacedLayer): boolean => metadataOf(layer)['zavo:role'] === 'lamp';

/** The lowest sector of a charted light: bands of colour may not tint buoys and beacons. */
export function sectorAnchor(layers: readonly PlacedLayer[]): string | undefined {
  return layers.find(isSector)?.id ?? lightSymbolAnchor(layers);
}

/** The lowest symbol of a charted light, or else the lowest words; undefined without a chart. */
export function lightSymbolAnchor(layers: readonly PlacedLayer[]): string | undefined {
  const charted = layers.filter((layer) => objectClassOf(layer) !== undefined);
  const symbol = charted.find(
    (layer) => objectClassOf(layer) === 'LIGHTS' && !isLabel(layer) && !isSector(layer),
  );
  return (symbol ?? charted.find(isLabel))?.id;
}
