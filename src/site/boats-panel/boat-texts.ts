/*
 * Turns boat figures kept in metres into the words of the boats' screens. Conversion and rounding
 * to one decimal happen here, so the unit changes what is read and not what is kept.
 */
import { type BoatRecord, boatDisplayName, type MeasureRange } from '../boats/boat.ts';
import { depthFromMeters, type GarageUnit } from '../boats/boat-units.ts';
import {
  missingBasis,
  SAFETY_DEPTH_RANGE_M,
  type SafetyDepthBasis,
} from '../boats/safety-depth.ts';
import { SAFETY_DEPTH_WORDS } from '../boats/safety-depth-words.ts';
import { BOAT_WORDS as WORDS } from './boat-words.ts';

export const suffixOf = (unit: GarageUnit): string =>
  unit === 'feet' ? WORDS.suffixFeet : WORDS.suffixMeters;

export const formatBoatMeasure = (metres: number | null, unit: GarageUnit): string =>
  metres === null ? WORDS.notSet : `${depthFromMeters(metres, unit).toFixed(1)} ${suffixOf(unit)}`;

/** "0.1–20 m": a whole bound stands without a decimal. */
export function formatMeasureRange({ min, max }: MeasureRange, unit: GarageUnit): string {
  // Only a zero decimal at the very end goes: "20.0" becomes "20", while "0.1" stays.
  const bound = (metres: number) => depthFromMeters(metres, unit).toFixed(1).replace(/\.0$/, '');
  return `${bound(min)}–${bound(max)} ${suffixOf(unit)}`;
}

/** What she needs below and above the water, in capitals for the line under her name. */
export function boatSummaryLine(boat: BoatRecord, unit: GarageUnit): string {
  const measure = (label: string, metres: number | null) => {
    // Only words are put in capitals; a measure keeps its small suffix, as in "DRAUGHT 1.8 m".
    const value = metres === null ? WORDS.notSet.toUpperCase() : formatBoatMeasure(metres, unit);
    return `${label.toUpperCase()} ${value}`;
  };
  // A blank make and model or an unknown length overall is dropped by the filter. A missing
  // draught or air draught stays, as NOT SET.
  return [
    boat.type.trim() && boat.type.toUpperCase(),
    measure(WORDS.fieldDraft, boat.draftMeters),
    measure(WORDS.fieldAirDraft, boat.airDraftMeters),
    boat.loaMeters !== null && measure(WORDS.summaryLoa, boat.loaMeters),
  ]
    .filter(Boolean)
    .join(' · ');
}

/** "1.8 m draught + 0.5 m margin" */
export const basisText = (basis: SafetyDepthBasis, unit: GarageUnit): string =>
  `${formatBoatMeasure(basis.draftMeters, unit)} ${WORDS.derivationDraft} + ${formatBoatMeasure(basis.marginMeters, unit)} ${WORDS.derivationMargin}`;

export const provenanceText = (
  boat: BoatRecord,
  basis: SafetyDepthBasis,
  unit: GarageUnit,
): string => `${WORDS.fromBoat} ${boatDisplayName(boat).toUpperCase()}: ${basisText(basis, unit)}.`;

/** Null when the sum of draught and margin counts as it is. */
export function heldRangeNote(basis: SafetyDepthBasis, unit: GarageUnit): string | null {
  // A draught of 0.3 m with no margin is held to 0.5 m and gets the note; 1.8 + 0.5 = 2.3 m lies
  // within the range and gives null.
  if (basis.rawMeters === basis.meters) return null;
  const { min, max } = SAFETY_DEPTH_RANGE_M;
  return `${WORDS.heldToRange} (${formatBoatMeasure(min, unit)}–${formatBoatMeasure(max, unit)}).`;
}

/**
 * Should missingBasis name nothing, 'both' still gives the lookup a sentence.
 */
export const missingBasisSentence = (draft: number | null, margin: number | null): string =>
  SAFETY_DEPTH_WORDS.noBasis[missingBasis(draft, margin) ?? 'both'];
