import type { Box } from '../../../tiling/boxes.ts';
import { CHART_SET, LAND_SET } from '../../../tiling/tile-sets.ts';
import { AREAS, type Area } from './areas.ts';

/** One pack on offer: a whole tile set, or an area's share of it. */
export interface Bundle {
  id: string;
  source: string;
  area: Area | null;
}

const WHOLE_SETS = [CHART_SET.id, LAND_SET.id];

export const BUNDLES: readonly Bundle[] = [
  ...WHOLE_SETS.map((id) => ({ id, source: id, area: null })),
  ...AREAS.flatMap((area) =>
    area.sources.map((source) => ({ id: `${source}-${area.id}`, source, area })),
  ),
];

export const bundlesOf = (area: Area): Bundle[] => BUNDLES.filter((each) => each.area === area);

/** The land has no coverage records, and so no outline. */
export const hasOutline = ({ source, area }: Bundle): boolean =>
  source === CHART_SET.id && area?.lacks !== 'outline';

export const isLand = ({ source }: Bundle): boolean => source === LAND_SET.id;

export const WHOLE_WORLD: Box = [-180, -85.0511, 180, 85.0511];
