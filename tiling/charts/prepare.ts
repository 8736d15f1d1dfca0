import type { ChartFeature } from '../feature-files.ts';
import { closeScaleGaps } from './between-scales.ts';
import { bridgeNotes } from './bridge-notes.ts';
import { coverageOf } from './coverage.ts';
import { markCovered } from './covered.ts';
import { thinDangerDepths } from './danger-depths.ts';
import { holdLimitsApart } from './limits.ts';
import { nameOnce, nameOnceOfScales } from './names.ts';
import { overscaledWater } from './overscale.ts';
import { noteWholeLights } from './sector-lights.ts';
import { placeTopmarks } from './topmarks.ts';
import { tellPieces, type WrittenOnce, writeOnce, writtenBy } from './written-once.ts';

/** Charts as they come from their office, made ready to be drawn together. */
export function prepareCharts(charts: readonly ChartFeature[]): ChartFeature[] {
  const features = prepareAlone(charts);
  const byCell = writeOnce(tellPieces(features));
  const { notes, repeated } = writtenBy([...byCell.keys()], byCell);
  return [...fitTogether(features, repeated), ...notes];
}

/** What a chart tells by itself. */
export const prepareAlone = (chart: readonly ChartFeature[]): ChartFeature[] =>
  placeTopmarks(noteWholeLights(nameOnce(chart.map(inDrawnLayer))));

/** What charts that lie together make of each other; answers the ones that are to be drawn. */
export function fitTogether(
  charts: readonly ChartFeature[],
  repeated: WrittenOnce['repeated'],
  isDrawn: (feature: ChartFeature) => boolean = () => true,
): ChartFeature[] {
  const coverage = coverageOf(charts);
  const covered = markCovered(thinDangerDepths(charts), coverage);
  const drawn = closeScaleGaps(covered, isDrawn);
  return [
    ...holdLimitsApart(nameOnceOfScales(drawn, repeated), coverage),
    ...overscaledWater(drawn),
    ...bridgeNotes(covered, isDrawn),
  ];
}

/** Their layers in the tiles have the names that inland charts use. */
const INLAND_LAYERS: Readonly<Record<string, string>> = { LOKBSN: 'lokbsn', SISTAW: 'sistaw' };

function inDrawnLayer(feature: ChartFeature): ChartFeature {
  const layer = INLAND_LAYERS[feature.class];
  return layer ? { ...feature, class: layer } : feature;
}
