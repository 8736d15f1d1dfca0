import {
  destinationPoint,
  haversineMetres,
  initialBearing,
  KNOTS_PER_MPS,
  normalizeDegrees,
  type Position,
  toRadians,
} from '../../lib/geodesy.ts';

interface Motion {
  sogKnots: number | null;
  cogDegreesTrue: number | null;
}

export type Moving = Position & Motion;

/** How another vessel comes and goes, if both keep course and speed. CPA: closest point of approach. */
export type AisEncounter = { rangeMetres: number; bearingDegreesTrue: number } & (
  | { motion: 'unknown'; unknown: 'own' | 'target' }
  | { motion: 'steady'; cpaMetres: number; tcpaSeconds: null }
  /** The closest point lies behind: its time is negative. */
  | { motion: 'opening'; cpaMetres: number; tcpaSeconds: number }
  | { motion: 'closing'; cpaMetres: number; tcpaSeconds: number }
);

export interface AlarmLimits {
  cpaMetres: number;
  tcpaSeconds: number;
}

/** Below this, a course is that of the waves. */
export const MAKING_WAY_KNOTS = 0.8;
const STEADY_BELOW_KNOTS = 0.1;

export const makesWay = ({ sogKnots }: Pick<Motion, 'sogKnots'>): boolean =>
  (sogKnots ?? 0) > MAKING_WAY_KNOTS;

/** A motion or distance on a plane, by its parts to the east and to the north. */
interface Vector {
  east: number;
  north: number;
}

/** In metres per second; null when it can't be told. */
export function groundVelocity({ sogKnots, cogDegreesTrue }: Motion): Vector | null {
  if (sogKnots === null || !Number.isFinite(sogKnots) || sogKnots < 0) return null;
  if (cogDegreesTrue === null || !Number.isFinite(cogDegreesTrue))
    return sogKnots <= MAKING_WAY_KNOTS ? { east: 0, north: 0 } : null;
  return towards(cogDegreesTrue, sogKnots / KNOTS_PER_MPS);
}

/** Where a vessel is by now: her last report carried on along her course, at her speed, for its age. */
export function carriedOn<Vessel extends Moving>(vessel: Vessel, ageMs: number): Vessel {
  const { sogKnots, cogDegreesTrue } = vessel;
  if (sogKnots === null || cogDegreesTrue === null || !makesWay(vessel)) return vessel;
  const metres = ((sogKnots / KNOTS_PER_MPS) * ageMs) / 1000;
  return { ...vessel, ...destinationPoint(vessel, cogDegreesTrue, metres) };
}

export function solveEncounter(own: Moving, target: Moving): AisEncounter {
  const rangeMetres = haversineMetres(own, target);
  const bearingDegreesTrue = initialBearing(own, target);
  const place = { rangeMetres, bearingDegreesTrue };
  const ownVelocity = groundVelocity(own);
  const targetVelocity = groundVelocity(target);
  if (!ownVelocity) return { ...place, motion: 'unknown', unknown: 'own' };
  if (!targetVelocity) return { ...place, motion: 'unknown', unknown: 'target' };

  // North at the target is not quite north at the boat.
  const convergence = rangeMetres > 0 ? initialBearing(target, own) + 180 - bearingDegreesTrue : 0;
  const seen = turned(targetVelocity, -normalizeDegrees(convergence));
  const velocity = { east: seen.east - ownVelocity.east, north: seen.north - ownVelocity.north };
  const speed = Math.hypot(velocity.east, velocity.north);
  if (speed * KNOTS_PER_MPS < STEADY_BELOW_KNOTS)
    return { ...place, motion: 'steady', cpaMetres: rangeMetres, tcpaSeconds: null };

  const away = towards(bearingDegreesTrue, rangeMetres);
  const approach = away.east * velocity.east + away.north * velocity.north;
  // Adding 0 turns -0 into 0.
  const tcpaSeconds = -approach / speed ** 2 + 0;
  if (tcpaSeconds < 0) return { ...place, motion: 'opening', cpaMetres: rangeMetres, tcpaSeconds };
  const cpaMetres = Math.hypot(
    away.east + velocity.east * tcpaSeconds,
    away.north + velocity.north * tcpaSeconds,
  );
  return { ...place, motion: 'closing', cpaMetres, tcpaSeconds };
}

export const meetsAlarmLimits = (encounter: AisEncounter, limits: AlarmLimits): boolean =>
  encounter.motion === 'closing' &&
  encounter.cpaMetres <= limits.cpaMetres &&
  encounter.tcpaSeconds <= limits.tcpaSeconds;

const towards = (degrees: number, length: number): Vector => ({
  east: length * Math.sin(toRadians(degrees)),
  north: length * Math.cos(toRadians(degrees)),
});

/** The vector turned clockwise. */
function turned({ east, north }: Vector, degrees: number): Vector {
  const [sine, cosine] = [Math.sin(toRadians(degrees)), Math.cos(toRadians(degrees))];
  return { east: east * cosine + north * sine, north: north * cosine - east * sine };
}
