import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useRef } from 'react';
import { renewTiles } from '../../../lib/map/corrections/tile-requests.ts';
import { hasStyle } from '../../../lib/map/renderer-questions.ts';
import type { ChartSourceChoice } from '../../tiles/packs/chart-source.ts';

/**
 * Has a chart that is drawn from the device show at once what a new pack holds: the waters that had no
 * chart until then, or those that were drawn from an older build.
 */
export function useNewPacks(
  map: RendererMap | null,
  region: string,
  source: ChartSourceChoice | null,
): void {
  const known = useRef<readonly string[] | null>(null);
  useEffect(() => {
    const packs = source && (source.kind === 'pack' ? source.packs.map(({ id }) => id) : []);
    const before = known.current;
    known.current = packs;
    // Beside the tile service, the newest build is on the chart already.
    if (!packs || !before || source?.reason === 'same-build') return;
    if (packs.every((id) => before.includes(id)) || !map || !hasStyle(map)) return;
    if (map.getSource(region)) renewTiles(map, region);
  }, [map, region, source]);
}
