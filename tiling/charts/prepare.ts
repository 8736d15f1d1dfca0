import type { ChartFeature } from '../feature-files.ts';
import { closeScaleGaps } from './between-scales.ts';
import { bridgeNotes } from './bridge-notes.ts';
import { coverageOf } from './coverage.ts';
import { markCovered } from './covered.ts';
import { thinDangerDepths } from './danger-depths.ts';
import { dredgeNotes } from './dredge-notes.ts';
import { holdLimitsApart } from './limits.ts';
import { nameOnce, nameOnceOfScales, placeNames } from './names.ts';
import { overscaledWater } from './overscale.ts';
import { noteWholeLights } from './sector-lights.ts';
import { placeTopmarks } from './topmarks.ts';

/** Charts as they come from their office, made ready to be drawn together. */
export const prepareCharts = (charts: readonly ChartFeature[]): ChartFeature[] =>
  fitTogether(prepareAlone(charts));

/** What a chart tells by itself. */
export const prepareAlone = (chart: readonly ChartFeature[]): ChartFeature[] =>
  placeTopmarks(noteWholeLights(nameOnce(chart.map(inDrawnLayer))));

/** What charts that lie together make of each other. */
export function fitTogether(charts: readonly ChartFeature[]): ChartFeature[] {
  const coverage = coverageOf(charts);
  const charted = closeScaleGaps(markCovered(thinDangerDepths(charts), coverage));
  return [
    ...holdLimitsApart(nameOnceOfScales(charted), coverage),
    ...overscaledWater(charted),
    ...placeNames(charted),
    ...dredgeNotes(charted),
    ...bridgeNotes(charted),
  ];
}

/** Their layers in the tiles have the names that inland charts use. */
const INLAND_LAYERS: Readonly<Record<string, string>> = { LOKBSN: 'lokbsn', SISTAW: 'sistaw' };

function inDrawnLayer(feature: ChartFeature): ChartFeature {
  const layer = INLAND_LAYERS[feature.class];
  return layer ? { ...feature, class: layer } : feature;
}
