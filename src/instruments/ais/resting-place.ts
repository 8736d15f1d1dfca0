import { haversineMetres, longitudeNear, type Position } from '../../lib/geodesy.ts';
import type { Moving } from './encounter.ts';

/** The middle of the room that a vessel hasn't left since. */
export interface RestingPlace extends Position {
  since: number;
  /** How far away she went at first, in so many fixes. */
  reachM: number;
  fixes: number;
  heardAt: number;
  /** Where and when she came from another place, be it as slowly as a calm lets her drift. */
  came: Position & { at: number };
}

/** At anchor, wind and sea let a boat sheer about, faster than some sail. */
const SHEERS = { withinM: 75, belowKnots: 3 };
/** Whoever makes way has left that room by then. */
const RESTS_AFTER_MS = 240_000;
/** So many fixes show how far she sheers. */
const ENOUGH_FIXES = 12;
/** A gust takes her no further than this beyond it: she drags her anchor, or has left. */
const GUST_M = 25;
/** The room goes along with a boat that the tide turns. Whoever makes way is faster, and leaves it. */
const FOLLOWS_WITHIN_MS = 300_000;
/** So far from where she came last, she has come again. */
const COMES_M = 50;

export function restingPlace(
  before: RestingPlace | null | undefined,
  { latitude, longitude }: Position,
  now: number,
): RestingPlace {
  const here = { latitude, longitude };
  const came = { ...here, at: before ? now : Number.NEGATIVE_INFINITY };
  const fresh = { ...here, since: now, reachM: 0, fixes: 1, heardAt: now, came };
  if (!before) return fresh;
  const awayM = haversineMetres(before, here);
  const { since, reachM, fixes } = before;
  const isKnown = fixes >= ENOUGH_FIXES && now - since >= RESTS_AFTER_MS;
  const withinM = isKnown ? Math.min(SHEERS.withinM, reachM + GUST_M) : SHEERS.withinM;
  if (awayM > withinM) return fresh;
  const heard = { ...before, fixes: fixes + 1, heardAt: now };
  if (!isKnown) return { ...heard, reachM: Math.max(reachM, awayM) };
  const part = 1 - Math.exp((before.heardAt - now) / FOLLOWS_WITHIN_MS);
  const middle = {
    latitude: before.latitude + part * (latitude - before.latitude),
    longitude:
      before.longitude + part * (longitudeNear(longitude, before.longitude) - before.longitude),
  };
  const hasCome = haversineMetres(before.came, middle) > COMES_M;
  return { ...heard, ...middle, came: hasCome ? { ...middle, at: now } : before.came };
}

export const restsAt = (
  { since }: RestingPlace,
  { sogKnots }: Pick<Moving, 'sogKnots'>,
  now: number,
): boolean => sogKnots !== null && sogKnots < SHEERS.belowKnots && now - since >= RESTS_AFTER_MS;

export const hasJustCome = ({ came }: RestingPlace, now: number): boolean =>
  now - came.at < RESTS_AFTER_MS;

/** What she does there leads nowhere. */
export const AT_REST = { sogKnots: 0, cogDegreesTrue: null };
