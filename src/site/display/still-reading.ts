/*
 * Decides whether a new reading looks different enough from the drawn one to be worth a redraw. A
 * change of standing settles it at once; between two fixes, the distance in pixels, the turn or
 * the accuracy can each be enough. `drawn` must remain the reading last painted, or small steps
 * would never add up to a redraw.
 */
import type { FixQuality } from '../../instruments/position-fix/fix-quality.ts';
import type { PositionState } from '../../instruments/position-fix/position-state.ts';
import type { ScreenPoint } from '../../lib/map/screen-view.ts';

/** What of a position reading can be seen on the chart. */
export interface DrawnReading {
  state: PositionState;
  stale: boolean;
  running: boolean;
  gate: { kind: string } | null;
  quality: FixQuality | null;
}

type Project = (place: [longitude: number, latitude: number]) => ScreenPoint;

const MOVE_PX = 6;
const TURN_DEGREES = 10;
const ACCURACY_RATIO = 1.25;

/** Electronic paper flashes with every change, so the boat is drawn again only for one that matters. */
export function ownShipRedrawNeeded(
  drawn: DrawnReading,
  next: DrawnReading,
  project: Project,
): boolean {
  if (standingOf(drawn) !== standingOf(next)) return true;
  if (drawn.state.kind !== 'fixed' || next.state.kind !== 'fixed') {
    return JSON.stringify(drawn.state) !== JSON.stringify(next.state);
  }
  const [from, to] = [drawn.state.sample, next.state.sample];
  const [before, now] = [from, to].map(({ longitude, latitude }) => project([longitude, latitude]));
  const movedPx = before && now ? Math.hypot(before.x - now.x, before.y - now.y) : Number.NaN;
  // Negated so that NaN, from a place that can't be projected, counts as a move.
  return (
    !(movedPx < MOVE_PX) ||
    differs(from.courseDegreesTrue, to.courseDegreesTrue, (one, other) => {
      // Goes the short way round: 355 and 5 differ by 350, which makes a turn of 10.
      const turn = Math.abs(one - other) % 360;
      return Math.min(turn, 360 - turn) >= TURN_DEGREES;
    }) ||
    differs(accuracyOf(drawn), accuracyOf(next), (one, other) => {
      const [small, large] = [Math.min(one, other), Math.max(one, other)];
      // Works both ways, for better and worse; zero has no ratio and is left out.
      return small > 0 && large >= small * ACCURACY_RATIO;
    })
  );
}

const standingOf = ({ state, stale, running, gate, quality }: DrawnReading): string =>
  [state.kind, stale, running, gate?.kind, quality?.tier].join();

const accuracyOf = ({ quality }: DrawnReading): number | null => quality?.accuracyM ?? null;

function differs(
  one: number | null,
  other: number | null,
  isFar: (one: number, other: number) => boolean,
): boolean {
  // Gaining or losing a value counts as a change; lacking it both times doesn't.
  if (one === null || other === null) return one !== other;
  return isFar(one, other);
}
