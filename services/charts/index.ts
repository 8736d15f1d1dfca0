import { join } from 'node:path';
import { ensureChartBuild } from './chart-build.ts';
import { type ChartService, type ChartServiceOptions, serveCharts } from './serve.ts';

export type { ChartCell, ChartedFeature } from './charted-features.ts';
export type { ChartService } from './serve.ts';

/** Draws and cuts the charts when that is still to be done, then serves them. */
export async function startCharts(options: ChartServiceOptions): Promise<ChartService> {
  const { extraFeatureFiles, hasSample, log } = options;
  const folder = join(options.dataDir, 'charts');
  return serveCharts(
    await ensureChartBuild({ folder, extraFeatureFiles, hasSample, log }),
    options,
  );
}
