import {
  asRecord,
  finiteOrNull,
  isFilledText,
  oneOf,
  textOrNull,
} from '../../lib/unknown-values.ts';

export const BOAT_VESSEL_TYPES = ['sail', 'motor', 'workboat'] as const;
export type BoatVesselType = (typeof BOAT_VESSEL_TYPES)[number];

const PROPULSIONS = ['sail', 'power'] as const;
export type BoatPropulsion = (typeof PROPULSIONS)[number];

/** What the user says of a boat: texts cleaned, measures in metres and within their ranges. */
export type BoatParticulars = {
  name: string;
  /** The boat's make and model. */
  type: string;
  loaMeters: number | null;
  beamMeters: number | null;
  draftMeters: number | null;
  /** The water that the user wants under the keel. */
  underKeelMarginMeters: number | null;
  airDraftMeters: number | null;
  propulsion: BoatPropulsion;
  vesselType: BoatVesselType | null;
};

export type BoatRecord = BoatParticulars & {
  id: string;
  createdAt: number;
  /** Rises with every change: the newer of two devices' boats is told by it. */
  updatedAt: number;
  /** A removed boat stays as a mark, so that the removal can reach other devices. */
  deletedAt: number | null;
  /** The boat as it came from the account, with members that this release does not know. */
  wireRaw?: Readonly<Record<string, unknown>>;
};

export type MeasureRange = { min: number; max: number };

export const DRAFT_RANGE_M: MeasureRange = { min: 0.1, max: 20 };
export const MARGIN_RANGE_M: MeasureRange = { min: 0, max: 10 };
export const LOA_RANGE_M: MeasureRange = { min: 1, max: 200 };
export const BEAM_RANGE_M: MeasureRange = { min: 0.5, max: 60 };
export const AIR_DRAFT_RANGE_M: MeasureRange = { min: 1, max: 90 };

export const BOAT_NAME_MAX = 60;
export const BOAT_TYPE_MAX = 60;

export function createBoat(
  { id, ...given }: { id: string; name: string } & Partial<BoatParticulars>,
  now: number,
): BoatRecord {
  return normaliseBoat({
    ...NO_PARTICULARS,
    ...given,
    propulsion: impliedPropulsion(given.vesselType ?? null) ?? given.propulsion ?? 'sail',
    id: id.toLowerCase(),
    createdAt: now,
    updatedAt: now,
    deletedAt: null,
  });
}

/** Answers the very boat passed in when nothing about her changed. */
export function editBoat(
  boat: BoatRecord,
  now: number,
  change: Partial<BoatParticulars>,
): BoatRecord {
  const given = Object.fromEntries(
    Object.entries(change).filter(([, value]) => value !== undefined),
  );
  const implied = impliedPropulsion(change.vesselType ?? null);
  const edited = normaliseBoat({ ...boat, ...given, ...(implied && { propulsion: implied }) });
  if (sameBoatContent(edited, boat)) return boat;
  return { ...edited, updatedAt: Math.max(now, boat.updatedAt + 1) };
}

export function deleteBoat(boat: BoatRecord, now: number): BoatRecord {
  if (boat.deletedAt !== null) return boat;
  const stamp = Math.max(now, boat.updatedAt);
  return { ...boat, deletedAt: stamp, updatedAt: stamp };
}

export function sameBoatContent(one: BoatRecord, other: BoatRecord): boolean {
  return (
    PARTICULARS.every((field) => one[field] === other[field]) &&
    (one.deletedAt === null) === (other.deletedAt === null)
  );
}

export function normaliseBoat(boat: BoatRecord): BoatRecord {
  return {
    ...boat,
    name: normaliseBoatText(boat.name, BOAT_NAME_MAX),
    type: normaliseBoatText(boat.type, BOAT_TYPE_MAX),
    loaMeters: clampToRange(boat.loaMeters, LOA_RANGE_M),
    beamMeters: clampToRange(boat.beamMeters, BEAM_RANGE_M),
    draftMeters: clampToRange(boat.draftMeters, DRAFT_RANGE_M),
    underKeelMarginMeters: clampToRange(boat.underKeelMarginMeters, MARGIN_RANGE_M),
    airDraftMeters: clampToRange(boat.airDraftMeters, AIR_DRAFT_RANGE_M),
  };
}

/** Null for a measure that is missing or no number; never a bound in its place. */
export function clampToRange(value: number | null, { min, max }: MeasureRange): number | null {
  const metres = finiteOrNull(value);
  return metres === null ? null : Math.min(max, Math.max(min, metres));
}

export function normaliseBoatText(text: string, maxCodePoints: number): string {
  const visible = [...text].filter((character) => character >= ' ' && character !== '\u007f');
  return [...visible.join('').trim()].slice(0, maxCodePoints).join('');
}

export const boatDisplayName = ({ name }: Pick<BoatRecord, 'name'>): string =>
  name.trim() || 'Untitled boat';

export const parseBoatVesselType = (text: string | null | undefined): BoatVesselType | null =>
  oneOf(BOAT_VESSEL_TYPES, text?.toLowerCase());

export function impliedPropulsion(vesselType: BoatVesselType | null): BoatPropulsion | null {
  if (vesselType === 'sail') return 'sail';
  return vesselType === 'motor' ? 'power' : null;
}

/** Reads a stored boat; null for anything without an id. */
export function parseBoat(value: unknown): BoatRecord | null {
  const kept = asRecord(value);
  if (!kept || !isFilledText(kept.id)) return null;
  const createdAt = finiteOrNull(kept.createdAt) ?? 0;
  const wireRaw = asRecord(kept.wireRaw);
  return normaliseBoat({
    id: kept.id,
    name: textOrNull(kept.name) ?? '',
    type: textOrNull(kept.type) ?? '',
    loaMeters: finiteOrNull(kept.loaMeters),
    beamMeters: finiteOrNull(kept.beamMeters),
    draftMeters: finiteOrNull(kept.draftMeters),
    underKeelMarginMeters: finiteOrNull(kept.underKeelMarginMeters),
    airDraftMeters: finiteOrNull(kept.airDraftMeters),
    propulsion: oneOf(PROPULSIONS, kept.propulsion) ?? 'sail',
    vesselType: oneOf(BOAT_VESSEL_TYPES, kept.vesselType),
    createdAt,
    updatedAt: finiteOrNull(kept.updatedAt) ?? createdAt,
    deletedAt: finiteOrNull(kept.deletedAt),
    ...(wireRaw && { wireRaw }),
  });
}

const NO_PARTICULARS: BoatParticulars = {
  name: '',
  type: '',
  loaMeters: null,
  beamMeters: null,
  draftMeters: null,
  underKeelMarginMeters: null,
  airDraftMeters: null,
  propulsion: 'sail',
  vesselType: null,
};

const PARTICULARS = Object.keys(NO_PARTICULARS) as (keyof BoatParticulars)[];
