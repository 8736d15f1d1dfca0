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

const isLabel = (id: string): boolean => id.includes('-label');
const isSector = (id: string): boolean => id.startsWith('s52-LIGHTS-sector-');

/** Whether a layer shows a lamp, which shines over the mark that bears it. */
export const isLamp = (id: string): boolean => id.includes('-lamp-');

/** The lowest sector of a charted light: bands of colour may not tint buoys and beacons. */
export function sectorAnchor(order: readonly string[]): string | undefined {
  return order.find(isSector) ?? lightSymbolAnchor(order);
}

/** The lowest symbol of a charted light, or else the lowest words; undefined without a chart. */
export function lightSymbolAnchor(order: readonly string[]): string | undefined {
  return (
    order.find((id) => id.startsWith('s52-LIGHTS-') && !isLabel(id) && !isSector(id)) ??
    order.find((id) => id.startsWith('s52-') && isLabel(id))
  );
}
