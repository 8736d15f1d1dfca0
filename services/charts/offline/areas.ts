import type { Box } from '../../../tiling/boxes.ts';
import { CHART_SET, LAND_SET } from '../../../tiling/tile-sets.ts';

/** A stretch of the sample coast that can be taken along by itself. */
export interface Area {
  id: string;
  name: string;
  group?: string;
  box: Box;
  /** The tile sets that it is cut from. */
  sources: readonly string[];
  /** Published as a real service would now and then: without one of its parts. */
  lacks?: 'browser-format' | 'outline' | 'digest';
}

const CHARTS = [CHART_SET.id];
const CHARTS_AND_LAND = [CHART_SET.id, LAND_SET.id];

/** The regions on offer. The first two touch, which their outlines have to show. */
export const AREAS: readonly Area[] = [
  {
    id: 'us-wexcombe-harbor',
    name: 'Wexcombe Harbor',
    group: 'us-merrow-coast',
    box: [-71.22, 42.28, -70.95, 42.42],
    sources: CHARTS_AND_LAND,
  },
  {
    id: 'us-gannet-bay',
    name: 'Gannet Bay',
    group: 'us-merrow-coast',
    box: [-70.95, 42.18, -70.6, 42.54],
    sources: CHARTS_AND_LAND,
  },
  {
    id: 'us-ravensea',
    name: 'Ravensea',
    group: 'us-merrow-coast',
    box: [-71, 42.75, -70.7, 43],
    sources: CHARTS,
    lacks: 'browser-format',
  },
  {
    id: 'us-cape-tamsin',
    name: 'Cape Tamsin',
    box: [-70.8, 42.56, -70.5, 42.74],
    sources: CHARTS,
    lacks: 'outline',
  },
  {
    id: 'us-hook-spit',
    name: 'Hook Spit',
    box: [-70.32, 41.85, -69.95, 42.15],
    sources: CHARTS,
    lacks: 'digest',
  },
];
