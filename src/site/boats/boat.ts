import * as v from 'valibot';
import { finite, ifReadable, orNull, readerOf, record, writtenText } from '../../lib/schema.ts';
import { finiteOrNull, isRecord, oneOf } from '../../lib/unknown-values.ts';

export const BOAT_VESSEL_TYPES = ['sail', 'motor', 'workboat'] as const;
export type BoatVesselType = (typeof BOAT_VESSEL_TYPES)[number];

const PROPULSIONS = ['sail', 'power'] as const;
export type BoatPropulsion = (typeof PROPULSIONS)[number];

const text = v.fallback(v.string(), '');
const metres = orNull(finite);

const PARTICULARS = {
  name: text,
  /** The boat's make and model. */
  type: text,
  loaMeters: metres,
  beamMeters: metres,
  draftMeters: metres,
  /** The water that the user wants under the keel. */
  underKeelMarginMeters: metres,
  airDraftMeters: metres,
  propulsion: v.fallback(v.picklist(PROPULSIONS), 'sail'),
  vesselType: orNull(v.picklist(BOAT_VESSEL_TYPES)),
};
const particulars = record(PARTICULARS);

/** What the user says of a boat: texts cleaned, measures in metres and within their ranges. */
export type BoatParticulars = v.InferOutput<typeof particulars>;

/** A boat as she is stored; none without an id. */
export const KEPT_BOAT = v.pipe(
  record({
    ...PARTICULARS,
    id: writtenText,
    createdAt: v.fallback(finite, 0),
    /** Rises with every change: the newer of two devices' boats is told by it. */
    updatedAt: orNull(finite),
    /** A removed boat stays as a mark, so that the removal can reach other devices. */
    deletedAt: orNull(finite),
    /** The boat as it came from the account, with members that this release does not know. */
    wireRaw: ifReadable(v.custom<Readonly<Record<string, unknown>>>(isRecord)),
  }),
  v.transform((boat) => normaliseBoat({ ...boat, updatedAt: boat.updatedAt ?? boat.createdAt })),
);

export type BoatRecord = v.InferOutput<typeof KEPT_BOAT>;
export const parseBoat = readerOf(KEPT_BOAT);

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
    ...v.parse(particulars, {}),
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

export const BOAT_FIELDS = Object.keys(PARTICULARS) as (keyof BoatParticulars)[];

export function sameBoatContent(one: BoatRecord, other: BoatRecord): boolean {
  return (
    BOAT_FIELDS.every((field) => one[field] === other[field]) &&
    (one.deletedAt === null) === (other.deletedAt === null)
  );
}

export function normaliseBoat<Boat extends BoatParticulars>(boat: Boat): Boat {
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
