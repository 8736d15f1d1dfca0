import { CHART_SET, WORLD_SET } from '../../tiling/tile-sets.ts';
import type { ChartBuild } from './chart-build.ts';
import { officesOf } from './producers.ts';

/** Who made the tiles of a set, and what the user must know about them. */
export interface TileNotice {
  attribution: string;
  disclaimer?: string;
}

const SAMPLE: Readonly<Record<string, TileNotice>> = {
  NOAA_ENC: {
    attribution: 'Sample charts of an invented harbour',
    disclaimer: 'Invented sample data. Not for navigation.',
  },
  ZAVO_LAND: { attribution: 'Sample land of an invented harbour' },
  ZAVO_RELIEF: { attribution: 'Sample heights of an invented harbour' },
};

/** Charts that the user brought along are named beside the sample. */
export function noticeOf(
  set: string,
  { hasSample, ownCells }: ChartBuild,
  office?: string,
): TileNotice {
  if (set === WORLD_SET.id) return { attribution: 'Made with Natural Earth' };
  const sample = hasSample && SAMPLE[set];
  if (!sample) {
    const disclaimer = 'Situational awareness only. Not for navigation.';
    return {
      attribution: officesOf(ownCells, office),
      ...(set === CHART_SET.id && { disclaimer }),
    };
  }
  if (set !== CHART_SET.id || ownCells.length === 0) return sample;
  return {
    attribution: `${sample.attribution}, and ${ownCells.join(', ')}`,
    disclaimer: 'Sample data and charts of your own. Not for navigation.',
  };
}
