import { haversineMetres, type Position } from '../../lib/geodesy.ts';
import type { Moving } from './encounter.ts';

/** Where a vessel was when she came into the room that she hasn't left since. */
export interface RestingPlace extends Position {
  since: number;
  awayM: number;
  /** How far away she went at first, in so many fixes. */
  reachM: number;
  fixes: number;
}

/** At anchor, wind and sea let a boat sheer about, faster than some sail. */
const SHEERS = { withinM: 75, belowKnots: 3 };
/** Whoever makes way has left that room by then. */
const RESTS_AFTER_MS = 240_000;
/** So many fixes show how far she sheers. */
const ENOUGH_FIXES = 12;
/** A gust takes her no further than this beyond it: she drags her anchor, or has left. */
const GUST_M = 25;

export function restingPlace(
  before: RestingPlace | null | undefined,
  { latitude, longitude }: Position,
  now: number,
): RestingPlace {
  const awayM = before ? haversineMetres(before, { latitude, longitude }) : 0;
  if (!before || awayM > SHEERS.withinM)
    return { latitude, longitude, since: now, awayM: 0, reachM: 0, fixes: 1 };
  const { since, reachM, fixes } = before;
  const isKnown = fixes >= ENOUGH_FIXES && now - since >= RESTS_AFTER_MS;
  return { ...before, awayM, reachM: isKnown ? reachM : Math.max(reachM, awayM), fixes: fixes + 1 };
}

export const restsAt = (
  { since, awayM, reachM }: RestingPlace,
  { sogKnots }: Pick<Moving, 'sogKnots'>,
  now: number,
): boolean =>
  sogKnots !== null &&
  sogKnots < SHEERS.belowKnots &&
  now - since >= RESTS_AFTER_MS &&
  awayM <= reachM + GUST_M;

/** What she does there leads nowhere. */
export const AT_REST = { sogKnots: 0, cogDegreesTrue: null };
