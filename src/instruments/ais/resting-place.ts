import { haversineMetres, longitudeNear, type Position } from '../../lib/geodesy.ts';
import type { Moving } from './encounter.ts';

/** The middle of the room that a vessel hasn't left since. */
export interface RestingPlace extends Position {
  since: number;
  heardAt: number;
  fixes: number;
  /** How far away she went until she was known to rest. */
  reachM: number;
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

export function restingPlace(
  before: RestingPlace | null | undefined,
  here: Position,
  now: number,
): RestingPlace {
  const { latitude, longitude } = here;
  const fresh = { latitude, longitude, since: now, heardAt: now, fixes: 1, reachM: 0 };
  if (!before) return fresh;
  const awayM = haversineMetres(before, here);
  const isKnown = before.fixes >= ENOUGH_FIXES && now - before.since >= RESTS_AFTER_MS;
  const roomM = isKnown ? Math.min(SHEERS.withinM, before.reachM + GUST_M) : SHEERS.withinM;
  if (awayM > roomM) return fresh;
  const heard = { ...before, heardAt: now, fixes: before.fixes + 1 };
  if (!isKnown) return { ...heard, reachM: Math.max(before.reachM, awayM) };
  const part = 1 - Math.exp((before.heardAt - now) / FOLLOWS_WITHIN_MS);
  const east = longitudeNear(longitude, before.longitude) - before.longitude;
  return {
    ...heard,
    latitude: before.latitude + part * (latitude - before.latitude),
    longitude: before.longitude + part * east,
  };
}

export const restsAt = (
  { since }: RestingPlace,
  { sogKnots }: Pick<Moving, 'sogKnots'>,
  now: number,
): boolean => sogKnots !== null && sogKnots < SHEERS.belowKnots && now - since >= RESTS_AFTER_MS;

/** What she does there leads nowhere. */
export const AT_REST = { sogKnots: 0, cogDegreesTrue: null };
