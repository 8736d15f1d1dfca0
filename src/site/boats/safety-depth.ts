import {
  type BoatRecord,
  clampToRange,
  DRAFT_RANGE_M,
  MARGIN_RANGE_M,
  type MeasureRange,
} from './boat.ts';

export const SAFETY_DEPTH_RANGE_M: MeasureRange = { min: 0.5, max: 20 };

/** The depth below which the chart warns, and what it was made from. */
export type SafetyDepthBasis = {
  meters: number;
  /** The sum before it was held to the range that the setting allows. */
  rawMeters: number;
  draftMeters: number;
  marginMeters: number;
};

export type MissingBasis = 'both' | 'draft' | 'margin';

type Measures = Pick<BoatRecord, 'draftMeters' | 'underKeelMarginMeters'>;

export const boatSafetyBasis = (boat: Measures): SafetyDepthBasis | null =>
  derivedSafetyDepth(boat.draftMeters, boat.underKeelMarginMeters);

/** A draught on its own is no safety depth, and neither is a margin. */
export function derivedSafetyDepth(
  draft: number | null,
  margin: number | null,
): SafetyDepthBasis | null {
  const draftMeters = clampToRange(draft, DRAFT_RANGE_M);
  const marginMeters = clampToRange(margin, MARGIN_RANGE_M);
  if (draftMeters === null || marginMeters === null) return null;
  const rawMeters = draftMeters + marginMeters;
  const { min, max } = SAFETY_DEPTH_RANGE_M;
  return {
    meters: Math.min(max, Math.max(min, rawMeters)),
    rawMeters,
    draftMeters,
    marginMeters,
  };
}

export function missingBasis(draft: number | null, margin: number | null): MissingBasis | null {
  const hasDraft = Number.isFinite(draft);
  const hasMargin = Number.isFinite(margin);
  if (hasDraft) return hasMargin ? null : 'margin';
  return hasMargin ? 'draft' : 'both';
}
