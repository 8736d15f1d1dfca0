import {
  AIR_DRAFT_RANGE_M,
  type BoatPropulsion,
  type BoatVesselType,
  clampToRange,
  DRAFT_RANGE_M,
  impliedPropulsion,
  MARGIN_RANGE_M,
  type MeasureRange,
} from '../../boats/boat.ts';
import { type GarageUnit, readMeasure } from '../../boats/boat-units.ts';
import { BOAT_STEP_COPY } from './onboarding-words.ts';

/** The first boat as it was typed. */
export interface BoatEntry {
  kind: BoatVesselType;
  workboatPropulsion: BoatPropulsion;
  draft: string;
  margin: string;
  airDraft: string;
  name: string;
}

/** What is to be saved of it; null when nothing was said of her. */
export function newBoatFrom(entry: BoatEntry, unit: GarageUnit) {
  const { kind, workboatPropulsion } = entry;
  const draftMeters = typedMeters(entry.draft, unit, DRAFT_RANGE_M);
  const name = entry.name.trim();
  if (draftMeters === null && name === '') return null;
  return {
    name: name || BOAT_STEP_COPY.unnamed,
    vesselType: kind,
    propulsion: impliedPropulsion(kind) ?? workboatPropulsion,
    draftMeters,
    underKeelMarginMeters: typedMeters(entry.margin, unit, MARGIN_RANGE_M),
    airDraftMeters: kind === 'motor' ? null : typedMeters(entry.airDraft, unit, AIR_DRAFT_RANGE_M),
  };
}

const typedMeters = (text: string, unit: GarageUnit, range: MeasureRange): number | null =>
  clampToRange(readMeasure(text, unit), range);
