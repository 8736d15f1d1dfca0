import { haversineMetres, type Position } from '../../lib/geodesy.ts';
import type { Moving } from './encounter.ts';

/** Where a vessel was when she came into the room that she hasn't left since. */
export interface RestingPlace extends Position {
  since: number;
  /** How far away she went at first, in so many fixes. */
  reachM: number;
  fixes: number;
  /** She has come from another place, be it as slowly as a calm lets her drift. */
  hasCome: boolean;
}

/** At anchor, wind and sea let a boat sheer about, faster than some sail. */
const SHEERS = { withinM: 75, belowKnots: 3 };
/** Whoever makes way has left that room by then. */
const RESTS_AFTER_MS = 240_000;
/** So many fixes show how far she sheers. */
const ENOUGH_FIXES = 12;
/** A gust takes her no further than this beyond it: she drags her anchor, has left, or the wind has turned. */
const GUST_M = 25;

export function restingPlace(
  before: RestingPlace | null | undefined,
  { latitude, longitude }: Position,
  now: number,
): RestingPlace {
  const fresh = { latitude, longitude, since: now, reachM: 0, fixes: 1, hasCome: !!before };
  if (!before) return fresh;
  const awayM = haversineMetres(before, fresh);
  const { since, reachM, fixes } = before;
  const isKnown = fixes >= ENOUGH_FIXES && now - since >= RESTS_AFTER_MS;
  const withinM = isKnown ? Math.min(SHEERS.withinM, reachM + GUST_M) : SHEERS.withinM;
  if (awayM > withinM) return fresh;
  return { ...before, reachM: isKnown ? reachM : Math.max(reachM, awayM), fixes: fixes + 1 };
}

export const restsAt = (
  { since }: RestingPlace,
  { sogKnots }: Pick<Moving, 'sogKnots'>,
  now: number,
): boolean => sogKnots !== null && sogKnots < SHEERS.belowKnots && now - since >= RESTS_AFTER_MS;

/** What she does there leads nowhere. */
export const AT_REST = { sogKnots: 0, cogDegreesTrue: null };
