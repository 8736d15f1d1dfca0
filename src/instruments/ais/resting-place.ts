import { haversineMetres, type Position } from '../../lib/geodesy.ts';
import type { Moving } from './encounter.ts';

/** Where a vessel was when she came into the room that she hasn't left since. */
export interface RestingPlace extends Position {
  since: number;
}

/** At anchor, wind and sea let a boat sheer about, faster than some sail. */
const SHEERS = { withinM: 75, belowKnots: 3 };
/** Whoever makes way has left that room by then. */
const RESTS_AFTER_MS = 240_000;

export const restingPlace = (
  before: RestingPlace | null | undefined,
  { latitude, longitude }: Position,
  now: number,
): RestingPlace =>
  before && haversineMetres(before, { latitude, longitude }) <= SHEERS.withinM
    ? before
    : { latitude, longitude, since: now };

export const restsAt = (
  { since }: RestingPlace,
  { sogKnots }: Pick<Moving, 'sogKnots'>,
  now: number,
): boolean => sogKnots !== null && sogKnots < SHEERS.belowKnots && now - since >= RESTS_AFTER_MS;

/** What she does there leads nowhere. */
export const AT_REST = { sogKnots: 0, cogDegreesTrue: null };
