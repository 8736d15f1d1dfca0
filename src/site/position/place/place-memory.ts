import { haversineMetres, type Position } from '../../../lib/geodesy.ts';
import type { PlaceAtBoat } from '../words/place-words.ts';

/** A name that was read, and where and when. */
export interface KnownPlace {
  place: PlaceAtBoat;
  at: Position;
  /** The zoom at which it was read: a closer view may show smaller, named waters. */
  zoom: number;
  readAt: number;
}

const MOVED_M = 25;
const ASK_AGAIN_MS = 15_000;

export function placeNeedsRead(
  known: KnownPlace | null,
  boat: Position,
  zoom: number,
  now: number,
): boolean {
  if (!known || known.place.kind === 'noSource' || hasMoved(known, boat)) return true;
  return known.place.kind === 'noTile'
    ? Math.abs(now - known.readAt) >= ASK_AGAIN_MS
    : Math.floor(zoom) > Math.floor(known.zoom);
}

/** A name that can't be read just now still holds near the place where it was. */
export const rememberedPlace = (known: KnownPlace | null, boat: Position): KnownPlace | null =>
  known && !hasMoved(known, boat) ? known : null;

const hasMoved = ({ at }: KnownPlace, boat: Position): boolean =>
  haversineMetres(at, boat) >= MOVED_M;
