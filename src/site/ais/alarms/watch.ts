import {
  type AisTarget,
  isPlaced,
  type PlacedTarget,
} from '../../../instruments/ais/ais-target.ts';
import { aisDistressOf, type DistressMode } from '../../../instruments/ais/distress-beacon.ts';
import {
  type AisEncounter,
  type AlarmLimits,
  carriedOn,
  groundVelocity,
  type Moving,
  makesWay,
  meetsAlarmLimits,
  solveEncounter,
} from '../../../instruments/ais/encounter.ts';
import { AT_REST } from '../../../instruments/ais/resting-place.ts';

/** Where the boat is now. */
export type AisOwnShip =
  /** `fixAt` tells one fix from the next. */
  ({ kind: 'current'; fixAt: number; isAtRest?: boolean } & Moving) | { kind: 'stale' | 'lost' };

/** One target as the watch sees it. */
export interface AisRow {
  target: AisTarget;
  /** Null while it is not known where the boat is. */
  encounter: AisEncounter | null;
  meetsAlarm: boolean;
  /** Null for everything that is no distress beacon. */
  distress: DistressMode | null;
}

/** Why no close approach can be told. */
export type WatchProblem =
  'feedLost' | 'aisSilent' | 'ownPositionLost' | 'ownPositionStale' | 'ownMotionUnknown';
export type WatchState = 'watching' | 'layerHidden' | WatchProblem;

export interface AisWatch {
  state: WatchState;
  problems: readonly WatchProblem[];
  /** The first problem that must be heard, not only shown. */
  lost: WatchProblem | null;
  /** What matters most comes first. */
  rows: readonly AisRow[];
  /** Whether beacons can be heard while the vessels are hidden. */
  distressWatch: 'watching' | 'feedLost' | null;
}

export interface WatchInput {
  now: number;
  layerShown: boolean;
  feedOpen: boolean;
  /** Null when AIS was never heard. */
  lastAisAt: number | null;
  /** The boat's own transponder works: offshore, nobody else may be near for hours. */
  hearsOwnTransponder: boolean;
  own: AisOwnShip;
  targets: readonly AisTarget[];
  limits: AlarmLimits;
}

/** Nobody is heard for so long only where the receiver has failed, or nobody is. */
const NO_VESSEL_AFTER_MS = 360_000;

export function assessAisWatch(input: WatchInput): AisWatch {
  const { layerShown, feedOpen, own, limits } = input;
  const problems = layerShown ? watchProblems(input) : [];
  const lost =
    problems.find((problem) => problem !== 'aisSilent' || !input.hearsOwnTransponder) ?? null;
  const rows = input.targets.flatMap((target): AisRow[] => {
    const distress = aisDistressOf(target)?.mode ?? null;
    if (!layerShown && !distress) return [];
    const seen = isPlaced(target) ? seenNow(target) : null;
    const encounter = own.kind === 'current' && seen ? solveEncounter(own, seen) : null;
    const canAlarm = layerShown && !lost && !distress && target.staleness === 'current';
    const meetsAlarm =
      canAlarm && own.kind === 'current' && seen !== null && comesNear(own, seen, limits);
    return [{ target, encounter, meetsAlarm, distress }];
  });
  return {
    state: layerShown ? (problems[0] ?? 'watching') : 'layerHidden',
    problems,
    lost,
    rows: rows.sort(compareAisRows),
    distressWatch: layerShown ? null : feedOpen ? 'watching' : 'feedLost',
  };
}

/** A beacon drifts, and who has fallen silent may have turned: both stay where they were last heard. */
function seenNow(target: PlacedTarget): PlacedTarget {
  const stays = target.staleness === 'stale' || target.isAtRest || aisDistressOf(target);
  return stays ? target : carriedOn(target, target.ageMs);
}

/** Moored side by side, two boats drift at each other all night, and at anchor they sheer. */
function comesNear(own: Moving & Resting, target: Moving & Resting, limits: AlarmLimits): boolean {
  const [us, her] = [atRest(own), atRest(target)];
  return (makesWay(us) || makesWay(her)) && meetsAlarmLimits(solveEncounter(us, her), limits);
}

interface Resting {
  isAtRest?: boolean;
}

const atRest = <Vessel extends Moving & Resting>(vessel: Vessel): Moving =>
  vessel.isAtRest ? { ...vessel, ...AT_REST } : vessel;

function watchProblems({ now, feedOpen, lastAisAt, own }: WatchInput): WatchProblem[] {
  const problems: WatchProblem[] = [];
  if (!feedOpen) problems.push('feedLost');
  else if (lastAisAt !== null && now - lastAisAt > NO_VESSEL_AFTER_MS) problems.push('aisSilent');
  if (own.kind !== 'current')
    problems.push(own.kind === 'lost' ? 'ownPositionLost' : 'ownPositionStale');
  else if (!groundVelocity(own)) problems.push('ownMotionUnknown');
  return problems;
}

export const isLiveDistress = ({ distress, target }: AisRow): boolean =>
  distress === 'active' && target.staleness === 'current';

const MOTION_RANKS = { closing: 2, steady: 3, opening: 3, unknown: 4 } as const;

function aisRowRank(row: AisRow): number {
  if (isLiveDistress(row)) return 0;
  if (row.meetsAlarm) return 1;
  if (row.target.staleness === 'stale') return 6;
  return row.encounter ? MOTION_RANKS[row.encounter.motion] : 5;
}

function compareAisRows(a: AisRow, b: AisRow): number {
  const rank = aisRowRank(a);
  return (
    rank - aisRowRank(b) ||
    (a.encounter && b.encounter
      ? compareEncounters(a.encounter, b.encounter, rank)
      : a.target.ageMs - b.target.ageMs) ||
    a.target.mmsi - b.target.mmsi
  );
}

function compareEncounters(a: AisEncounter, b: AisEncounter, rank: number): number {
  const isApproach = rank === 1 || rank === 2;
  return (
    (isApproach && a.motion === 'closing' && b.motion === 'closing'
      ? a.cpaMetres - b.cpaMetres || a.tcpaSeconds - b.tcpaSeconds
      : 0) || a.rangeMetres - b.rangeMetres
  );
}
