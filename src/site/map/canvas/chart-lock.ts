import type { GeoJSONSource, Map as RendererMap } from 'maplibre-gl';
import { addLayer, addSource } from '../../../lib/map/added.ts';
import { objectClassOf } from '../../../portrayal/language/feature-layer.ts';
import type { ChartBand } from '../../../portrayal/style/chart-bands.ts';
import { type LockedBounds, outsideBoundsPolygon } from '../../../portrayal/style/locked-bounds.ts';
import type { MapMode } from './chart-settings.ts';

/** The band whose chart is locked to the part that was in view when it was chosen. */
const LOCK_BAND: ChartBand = 'Harbor';

const GREYOUT_SOURCE = 'zavo-chart-lock-greyout';
const GREYOUT_LAYER = 'zavo-chart-lock-greyout-fill';

export const isChartLocked = (mode: MapMode, band: ChartBand): boolean =>
  mode === 'chart' && band === LOCK_BAND;

export function viewBounds(map: RendererMap): LockedBounds {
  const bounds = map.getBounds();
  return {
    sw: [bounds.getWest(), bounds.getSouth()],
    ne: [bounds.getEast(), bounds.getNorth()],
  };
}

/** The edges count as inside. Bounds across the date line go on beyond 180 degrees, positions don't. */
export function isOutside({ sw, ne }: LockedBounds, { lng, lat }: { lng: number; lat: number }) {
  const isWithin = [lng - 360, lng, lng + 360].some((turn) => turn >= sw[0] && turn <= ne[0]);
  return !isWithin || lat < sw[1] || lat > ne[1];
}

/** Dims what lies outside the bounds: areas and lines, while symbols and words stay legible. */
export function showGreyout(map: RendererMap, bounds: LockedBounds | null): void {
  const isThere = map.getLayer(GREYOUT_LAYER) !== undefined;
  if (!bounds) {
    if (isThere) map.setLayoutProperty(GREYOUT_LAYER, 'visibility', 'none');
    return;
  }
  const data = outsideBoundsPolygon(bounds);
  if (isThere) {
    map.setLayoutProperty(GREYOUT_LAYER, 'visibility', 'visible');
    void map.getSource<GeoJSONSource>(GREYOUT_SOURCE)?.setData(data);
  } else {
    addSource(map, GREYOUT_SOURCE, { type: 'geojson', data });
    addLayer(map, {
      id: GREYOUT_LAYER,
      type: 'fill',
      source: GREYOUT_SOURCE,
      layout: { visibility: 'visible' },
      paint: { 'fill-color': '#0a0d12', 'fill-opacity': 0.55 },
    });
  }
  const firstSymbols = map.getLayersOrder().find((id) => {
    const layer = map.getLayer(id);
    const isSymbol = layer?.type === 'symbol' || layer?.type === 'circle';
    return isSymbol && objectClassOf(layer) !== undefined;
  });
  map.moveLayer(GREYOUT_LAYER, firstSymbols);
}
