import {
  AIR_DRAFT_RANGE_M,
  type BoatPropulsion,
  type BoatVesselType,
  clampToRange,
  DRAFT_RANGE_M,
  impliedPropulsion,
  MARGIN_RANGE_M,
} from '../../boats/boat.ts';
import { BOAT_STEP_COPY } from './onboarding-words.ts';

/** The first boat as it was typed, her measures in metres. */
export interface BoatEntry {
  kind: BoatVesselType;
  workboatPropulsion: BoatPropulsion;
  draft: number | null;
  margin: number | null;
  airDraft: number | null;
  name: string;
}

/** What is to be saved of it; null when nothing was said of her. */
export function newBoatFrom(entry: BoatEntry) {
  const { kind, workboatPropulsion } = entry;
  const draftMeters = clampToRange(entry.draft, DRAFT_RANGE_M);
  const name = entry.name.trim();
  if (draftMeters === null && name === '') return null;
  return {
    name: name || BOAT_STEP_COPY.unnamed,
    vesselType: kind,
    propulsion: impliedPropulsion(kind) ?? workboatPropulsion,
    draftMeters,
    underKeelMarginMeters: clampToRange(entry.margin, MARGIN_RANGE_M),
    airDraftMeters: kind === 'motor' ? null : clampToRange(entry.airDraft, AIR_DRAFT_RANGE_M),
  };
}
