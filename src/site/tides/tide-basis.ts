/*
 * Runs a station's bundle through a chain of checks, and the first that fails names the reason. A
 * reference station is judged by its own constants and datums, a subordinate one by those of its
 * reference station plus its offsets. What passes is packed into a basis with every value present,
 * so that prediction needs no null checks.
 */
import { buildDatumLadder, datumRungHeight } from './datum-ladder.ts';
import type { TideStationBundle } from './station-bundle.ts';
import type { SubordinateOffsets } from './tide-extremes.ts';
import { type HarmonicConstant, isKnownConstituent } from './tide-height.ts';
import type { TideBasis } from './tide-sample.ts';

/** What a station's data lack. */
export type NoDataReason =
  | 'constants'
  | 'datums'
  | 'referenceConstants'
  | 'referenceDatums'
  | 'offsets'
  | 'unknownConstituents';

export type TideVerdict =
  | { kind: 'greatLakes' }
  | { kind: 'noData'; reason: NoDataReason }
  | { kind: 'predictable'; basis: TideBasis };

/** As much of a station's tide may be unknown before the rest would mislead. */
const MOST_UNKNOWN_METERS = 0.05;

/** Whether the tide at a station can be predicted, and from what. */
export function judgeTideBasis(bundle: TideStationBundle): TideVerdict {
  const { station, harmonics, refHarmonics, datums, refDatums } = bundle;
  if (station.greatLakes) return { kind: 'greatLakes' };
  const isReference = station.stationType === 'R';
  const constituents = isReference ? harmonics : refHarmonics;
  if (!constituents) return noData(isReference ? 'constants' : 'referenceConstants');
  // Constants and datums must come from the same station, as the mean level is what the constants
  // swing about. With MSL at 1.2 and MLLW at 0.5 the mean level is 0.7 m above chart datum; if
  // either is missing, it is null.
  const ladder = buildDatumLadder(isReference ? datums : refDatums);
  const meanLevel = datumRungHeight(ladder, 'MSL');
  if (meanLevel === null) return noData(isReference ? 'datums' : 'referenceDatums');
  if (unknownMeters(constituents) > MOST_UNKNOWN_METERS) return noData('unknownConstituents');
  if (isReference) {
    const basis = { constituents, meanLevelAboveDatumMeters: meanLevel };
    return { kind: 'predictable', basis: { kind: 'reference', ...basis } };
  }
  const offsets = subordinateOffsetsOf(bundle);
  if (!offsets) return noData('offsets');
  return {
    kind: 'predictable',
    basis: {
      kind: 'subordinate',
      referenceConstituents: constituents,
      referenceMeanLevelAboveDatumMeters: meanLevel,
      offsets,
    },
  };
}

const noData = (reason: NoDataReason): TideVerdict => ({ kind: 'noData', reason });

/**
 * Sums sizes, so that amplitudes of opposite sign can't cancel. Unknown constituents of 0.03 and
 * 0.01 m make 0.04 and pass; another of 0.02 m makes 0.06 and the station is refused.
 */
const unknownMeters = (constituents: readonly HarmonicConstant[]): number =>
  constituents
    .filter(({ name }) => !isKnownConstituent(name))
    .reduce((sum, { amplitudeM }) => sum + Math.abs(amplitudeM), 0);

/**
 * All four numbers and a known adjustment type are required. An offset of 0 is valid, so only null
 * is refused.
 */
function subordinateOffsetsOf({ offsets }: TideStationBundle): SubordinateOffsets | null {
  if (!offsets) return null;
  const { heightOffHigh, heightOffLow, timeOffHighMin, timeOffLowMin } = offsets;
  const { heightAdjustedType: heightAdjustment } = offsets;
  if (heightAdjustment !== 'R' && heightAdjustment !== 'F') return null;
  if (heightOffHigh === null || heightOffLow === null) return null;
  if (timeOffHighMin === null || timeOffLowMin === null) return null;
  return {
    heightAdjustment,
    heightOffsetHigh: heightOffHigh,
    heightOffsetLow: heightOffLow,
    timeOffsetHighMinutes: timeOffHighMin,
    timeOffsetLowMinutes: timeOffLowMin,
  };
}
