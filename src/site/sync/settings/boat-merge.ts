import {
  BOAT_FIELDS,
  type BoatParticulars,
  type BoatRecord,
  sameBoatContent,
} from '../../boats/boat.ts';
import { boatStampSeconds, figureAsSent } from './garage-wire.ts';
import { nextUpdatedAt } from './settings-merge.ts';

/** What a safety depth is made of, and what has to pass under a bridge. */
const FIGURES = ['draftMeters', 'underKeelMarginMeters', 'airDraftMeters'] as const;
type Figure = (typeof FIGURES)[number];

export interface BoatMerge {
  /** As this device goes on with her. */
  here: BoatRecord;
  /** As the account is to have her. */
  there: BoatRecord;
  /** As both had her, should the account never get `there`. */
  agreed: BoatRecord;
  /** Something of her is new on this device. */
  isChanged: boolean;
  /** Figures of the boat in force differ: the user decides. */
  isAsking: boolean;
}

/**
 * Makes one boat of two versions, field by field: what only one side has changed since both had the same
 * counts, and of two changes that of the newer boat. Nothing changes the figures of the boat in force but
 * the user of this device.
 */
export function mergeBoat(
  ours: BoatRecord,
  theirs: BoatRecord,
  {
    agreed: base,
    sent,
    past,
    wasEmptied,
    asked,
    isInForce,
    now,
  }: {
    /** As both last had her; figures that the user was asked about as they were here. */
    agreed: BoatRecord | undefined;
    /** As this device had her when it last sent her, should the answer have been lost. */
    sent: BoatRecord | undefined;
    /** Earlier versions that both had. An account that was emptied may be filled with one of them. */
    past: readonly BoatRecord[];
    wasEmptied: boolean;
    /** As the account had her when the user was asked. */
    asked: BoatRecord | undefined;
    isInForce: boolean;
    now: number;
  },
): BoatMerge {
  const isNewer = boatStampSeconds(ours) > boatStampSeconds(theirs);
  const isRefilled = wasEmptied || (base && boatStampSeconds(theirs) < boatStampSeconds(base));
  const questions: readonly string[] = asked && base ? differingFigures(asked, base) : [];
  const isOurs = (field: keyof BoatParticulars): boolean => {
    if (isSame(field, ours, theirs)) return true;
    if (!base) return isNewer;
    if (isSame(field, theirs, base)) return true;
    if (isRefilled && past.some((version) => isSame(field, theirs, version))) return true;
    if (sent && isSame(field, theirs, sent)) return true;
    return !isSame(field, ours, base) && isNewer;
  };
  // Typing one of the figures in question answers for all of them.
  const isAnswered =
    isNewer &&
    FIGURES.some((each) => questions.includes(each) && base && !isSame(each, ours, base));
  const fromHere = BOAT_FIELDS.filter((field) => {
    if (isAnswered && questions.includes(field)) return true;
    // The kind of boat decides what drives her.
    return isOurs(
      field === 'propulsion' && !isSame('vesselType', ours, theirs) ? 'vesselType' : field,
    );
  });
  const merged = { ...theirs, ...only(ours, fromHere) };
  const there = { ...merged, updatedAt: stampOf(merged, ours, theirs, now) };
  const waiting = isInForce ? differingFigures(there, ours) : [];
  const here = { ...there, ...only(ours, waiting) };
  const isChanged = !sameBoatContent(here, ours);
  return {
    here: isChanged || here.updatedAt !== ours.updatedAt ? here : ours,
    there,
    agreed: { ...theirs, ...only(ours, waiting) },
    isChanged,
    isAsking: waiting.length > 0,
  };
}

/** The account's figures that aren't those here, as they travel: 5.3 feet have more digits here. */
export const differingFigures = (theirs: BoatRecord, ours: BoatRecord): readonly Figure[] =>
  FIGURES.filter((figure) => !isSame(figure, theirs, ours));

export const only = <Field extends keyof BoatParticulars>(
  boat: BoatRecord,
  fields: readonly Field[],
): Partial<BoatParticulars> => Object.fromEntries(fields.map((field) => [field, boat[field]]));

/** Other clients take the newer boat as a whole, so one made of both is newer than either. */
function stampOf(merged: BoatRecord, ours: BoatRecord, theirs: BoatRecord, now: number): number {
  const isNewer = boatStampSeconds(ours) > boatStampSeconds(theirs);
  const newest = isNewer ? ours : theirs;
  if (isSentAlike(merged, newest)) return newest.updatedAt;
  return nextUpdatedAt(now, Math.max(ours.updatedAt, theirs.updatedAt));
}

/** Whether both travel with the same particulars. */
export const isSentAlike = (one: BoatRecord, other: BoatRecord): boolean =>
  BOAT_FIELDS.every((field) => isSame(field, one, other));

const isSame = (field: keyof BoatParticulars, one: BoatRecord, other: BoatRecord): boolean =>
  asSent(one[field]) === asSent(other[field]);

const asSent = (value: BoatParticulars[keyof BoatParticulars]) =>
  typeof value === 'number' ? figureAsSent(value) : value;
