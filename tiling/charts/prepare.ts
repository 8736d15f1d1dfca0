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

/** Charts as they come from their office, made ready to be drawn together: all of them at once. */
export function prepareCharts(charts: readonly ChartFeature[]): ChartFeature[] {
  const features = charts.map(inDrawnLayer);
  const coverage = coverageOf(features);
  const named = thinDangerDepths(placeTopmarks(noteWholeLights(nameOnce(features))));
  const charted = closeScaleGaps(markCovered(named, coverage));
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
