import type { Map as RendererMap } from 'maplibre-gl';

/** The layers that the canvas draws over charted lights, lowest first. */
export const SECTOR_OVERLAY_IDS = [
  'zavo-sector-fill',
  'zavo-sector-line',
  'zavo-sector-boundary',
  'zavo-sector-labels',
  'zavo-sector-range-ring',
  'zavo-sector-range-label',
] as const;
export const SECTOR_LAMP_IDS = ['zavo-sector-lamp-glow', 'zavo-sector-lamp-core'] as const;
export const RHYTHM_LAMP_IDS = ['zavo-lamp-rhythm-glow', 'zavo-lamp-rhythm-core'] as const;

const [FILL, LINE, ...ABOVE_LAMPS] = SECTOR_OVERLAY_IDS;
const LIGHT_OVERLAY_ORDER: readonly string[] = [
  FILL,
  LINE,
  ...SECTOR_LAMP_IDS,
  ...ABOVE_LAMPS,
  ...RHYTHM_LAMP_IDS,
];

const isLabel = (id: string): boolean => id.includes('-label');
const isLightSymbol = (id: string): boolean => id.startsWith('s52-LIGHTS-') && !isLabel(id);
const isOtherSymbol = (id: string): boolean =>
  id.startsWith('s52-') && !isLabel(id) && !isLightSymbol(id);

/** What is drawn over lights lies right below the symbols of the lights; null without a chart. */
export function sectorOverlayAnchor(order: readonly string[]): string | null {
  const chartLabel = (id: string) => id.startsWith('s52-') && isLabel(id);
  return order.find(isLightSymbol) ?? order.find(chartLabel) ?? null;
}

/** Puts the overlays back below the lights when layers of the chart have come to lie above them. */
export function placeSectorOverlays(map: Pick<RendererMap, 'getLayersOrder' | 'moveLayer'>): void {
  const order = map.getLayersOrder();
  const anchor = sectorOverlayAnchor(order);
  const held = LIGHT_OVERLAY_ORDER.filter((id) => order.includes(id));
  const lastSymbol = order.findLastIndex(isOtherSymbol);
  if (anchor === null || held.every((id) => order.indexOf(id) > lastSymbol)) return;
  for (const id of held) map.moveLayer(id, anchor);
}
