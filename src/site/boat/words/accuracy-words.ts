/*
 * Builds the upper-case phrases that say how far out a position may be. The figure comes from the
 * stated metres, or from a fixed phrase when accuracyM is null. Where a fix has a basis, withBasis
 * adds it at the end of the rows that call for it.
 */
import { type DistanceUnits, formatDistance } from '../../units.ts';
import type { FixQuality } from '../../veverer/position/fix-quality.ts';

export const NO_STATED_ACCURACY = 'NO STATED ACCURACY';

export const distanceCaps = (metres: number, units: DistanceUnits): string =>
  formatDistance(metres, units).toUpperCase();

export const accuracyFigure = ({ accuracyM }: FixQuality, units: DistanceUnits): string =>
  accuracyM === null ? NO_STATED_ACCURACY : `±${distanceCaps(accuracyM, units)}`;

/** The note on accuracy under the coordinates. */
export const toleranceNote = (quality: FixQuality, units: DistanceUnits): string =>
  withBasis(accuracyFigure(quality, units), quality);

export const uncertainRow = (quality: FixQuality, units: DistanceUnits): string =>
  `POSITION UNCERTAIN · ${accuracyFigure(quality, units)}`;

/**
 * Null metres leave no width to quote, so the row becomes POSITION NOT SHOWN with the basis.
 */
export const tooWideRow = (quality: FixQuality, units: DistanceUnits): string =>
  quality.accuracyM === null
    ? notShownRow(quality)
    : `POSITION TOO WIDE TO SHOW · ${accuracyFigure(quality, units)}`;

export const notShownRow = (quality: FixQuality): string =>
  withBasis('POSITION NOT SHOWN', quality);

/** Only a fix without metres has a basis. */
const withBasis = (words: string, { basis }: FixQuality): string =>
  basis ? `${words} · ${basis}` : words;
