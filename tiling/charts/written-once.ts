import type { ChartFeature } from '../feature-files.ts';
import { coverageOf } from './coverage.ts';
import { markCovered } from './covered.ts';
import { dredgeNotes, isStrip } from './dredge-notes.ts';
import { placeNames, printOf, type RepeatedName, repeatedNames, tellNames } from './names.ts';

/** What a chart writes for all that show a piece of the same place or channel, too. */
export interface WrittenOnce {
  /** Names of places and depths of channels. */
  notes: ChartFeature[];
  /** Its own names that finer charts repeat, and from which zoom on. */
  repeated: RepeatedName[];
}

/** The little that has to be known of each chart, so that all can be looked at together. */
export const tellPieces = (chart: readonly ChartFeature[]): ChartFeature[] => [
  ...tellNames(chart),
  ...chart.filter((feature) => isStrip(feature) || feature.class === 'M_COVR'),
];

/** By the names of the cells. */
export function writeOnce(pieces: readonly ChartFeature[]): Map<unknown, WrittenOnce> {
  const byCell = new Map<unknown, WrittenOnce>();
  const writtenBy = ({ properties: { _cell_id } }: ChartFeature) => {
    const written = byCell.get(_cell_id) ?? { notes: [], repeated: [] };
    byCell.set(_cell_id, written);
    return written;
  };
  const strips = markCovered(pieces.filter(isStrip), coverageOf(pieces));
  for (const note of [...placeNames(pieces), ...dredgeNotes(strips)]) {
    writtenBy(note).notes.push(note);
  }
  for (const [print, from] of repeatedNames(pieces)) {
    writtenBy(print).repeated.push([printOf(print), from]);
  }
  return byCell;
}

export const writtenBy = (
  cells: readonly unknown[],
  byCell: ReadonlyMap<unknown, WrittenOnce>,
): WrittenOnce => {
  const written = cells.flatMap((cell) => byCell.get(cell) ?? []);
  return {
    notes: written.flatMap(({ notes }) => notes),
    repeated: written.flatMap(({ repeated }) => repeated),
  };
};
