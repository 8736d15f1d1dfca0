import type { SourceTier, SwitchReason } from '../../../src/instruments/feeds/feed-records.ts';
import { NMEA_FIX_QUALITY_TUNING } from '../../../src/instruments/nmea/nmea-tuning.ts';
import type { QualityTier } from '../../../src/instruments/position-fix/fix-sample.ts';
import { tellsMotion } from '../../../src/instruments/position-fix/speaking-receiver.ts';
import { elapsedMs } from '../../../src/lib/elapsed.ts';
import { haversineMetres } from '../../../src/lib/geodesy.ts';
import type { JudgedFix, SourceReaderState } from './source-reader.ts';

export const CHOOSER_TUNING = {
  staleAfterMs: NMEA_FIX_QUALITY_TUNING.staleAfterMs,
  /** How long a source must be better in kind before a working one is left for it. */
  switchAfterMs: 10_000,
  disagreeMinM: 50,
  /** Another chart datum puts no receiver so far away from the rest. */
  strayedFromM: 500,
};
export type ChooserTuning = typeof CHOOSER_TUNING;

interface Candidate {
  id: string;
  tier: SourceTier;
  /** Decides between sources that are equal: the lower number comes first. */
  order: number;
}

export interface PositionCandidate extends Candidate {
  fix: SourceReaderState;
}

/** What the choice has to remember from one time to the next. */
export interface ChooserMemory {
  chosen: string | null;
  /** Since when there was always a source better in kind than the chosen one, be it this or that. */
  surpassedSince?: number;
  /** The one that was left because it had jumped. While it is elsewhere, its quality counts for nothing. */
  strayed?: string;
}
export const NO_CHOICE: ChooserMemory = { chosen: null };

export type ChooserEvent =
  | { kind: 'chose'; to: string }
  | { kind: 'switched'; from: string; to: string; why: SwitchReason }
  | { kind: 'lost'; from: string; why: SwitchReason };

export interface Disagreement {
  with: string;
  metres: number;
}

export interface PositionChoice {
  memory: ChooserMemory;
  event: ChooserEvent | null;
  disagreement: Disagreement | null;
}

/**
 * Chooses the one source that gives the position. One that fails is replaced at once; one that works
 * is left only for a better kind of source, and only when that has stayed better for a while.
 */
export function choosePosition(
  candidates: readonly PositionCandidate[],
  memory: ChooserMemory,
  now: number,
  tuning = CHOOSER_TUNING,
): PositionChoice {
  const eligible = candidates
    .filter(({ fix }) => ineligibility(fix, now, tuning) === null)
    .sort(compareCandidates);
  const decided = decide(candidates, eligible, memory, now, tuning);
  return {
    ...decided,
    disagreement: widestDisagreement(eligible, decided.memory.chosen, tuning),
  };
}

function decide(
  candidates: readonly PositionCandidate[],
  eligible: readonly PositionCandidate[],
  memory: ChooserMemory,
  now: number,
  tuning: ChooserTuning,
): Omit<PositionChoice, 'disagreement'> {
  const from = memory.chosen;
  const best = eligible[0]?.id ?? null;
  if (from === null)
    return best === null
      ? { memory: NO_CHOICE, event: null }
      : { memory: chosenNow(best), event: { kind: 'chose', to: best } };

  const current = candidates.find(({ id }) => id === from);
  const why = current ? ineligibility(current.fix, now, tuning) : 'stopped';
  if (!current || why)
    return best === null
      ? { memory: NO_CHOICE, event: { kind: 'lost', from, why: why ?? 'stopped' } }
      : {
          memory: { chosen: best, strayed: why === 'held' ? from : undefined },
          event: { kind: 'switched', from, to: best, why: why ?? 'stopped' },
        };

  const { surpassedSince = now, strayed } = memory;
  const isAstray = (candidate: PositionCandidate) =>
    candidate.id === strayed &&
    candidate.tier === current.tier &&
    metresApart(candidate, current) > tuning.strayedFromM;
  const rival = eligible.find(
    (candidate) => compareStrength(candidate, current) < 0 && !isAstray(candidate),
  )?.id;
  if (rival === undefined) return { memory: { chosen: from, strayed }, event: null };
  return elapsedMs(surpassedSince, now) >= tuning.switchAfterMs
    ? { memory: chosenNow(rival), event: { kind: 'switched', from, to: rival, why: 'better' } }
    : { memory: { chosen: from, strayed, surpassedSince }, event: null };
}

const metresApart = (a: PositionCandidate, b: PositionCandidate): number =>
  a.fix.lastFix && b.fix.lastFix ? haversineMetres(a.fix.lastFix, b.fix.lastFix) : 0;

const chosenNow = (chosen: string): ChooserMemory => ({ chosen });

/** Why a source can't give the position now; null when it can. */
export function ineligibility(
  { lastFix, lastRefusal, holdingSince }: SourceReaderState,
  now: number,
  { staleAfterMs }: Pick<ChooserTuning, 'staleAfterMs'> = CHOOSER_TUNING,
): Exclude<SwitchReason, 'better'> | null {
  if (!lastFix || elapsedMs(lastFix.at, now) > staleAfterMs) return 'stopped';
  if (lastRefusal) return 'noFix';
  if (holdingSince !== null) return 'held';
  return lastFix.tier === 'unusable' ? 'unusable' : null;
}

/** Negative when the first of two that can give the position is the better one. */
export const compareCandidates = (a: PositionCandidate, b: PositionCandidate): number =>
  compareStrength(a, b) ||
  compareAccuracy(a, b) ||
  b.fix.fixesPerSecond - a.fix.fixesPerSecond ||
  a.order - b.order;

const TIER_RANK: Readonly<Record<QualityTier, number>> = { ordinary: 0, degraded: 1, unusable: 2 };

/**
 * What is plugged in comes before what is on the network. Then comes what tells speed and course, as
 * without them nothing warns of a collision; only then does quality count.
 */
const compareStrength = (a: PositionCandidate, b: PositionCandidate): number =>
  Number(a.tier === 'network') - Number(b.tier === 'network') ||
  Number(isDot(a)) - Number(isDot(b)) ||
  rankOf(a) - rankOf(b);

const isDot = ({ fix }: PositionCandidate): boolean => !fix.lastFix || !tellsMotion(fix.lastFix);

const rankOf = ({ fix }: PositionCandidate): number => TIER_RANK[fix.lastFix?.tier ?? 'unusable'];

/** A source that states no metres comes after those that do. */
function compareAccuracy(a: PositionCandidate, b: PositionCandidate): number {
  const [here, there] = [a, b].map(({ fix }) => fix.lastFix?.accuracyM ?? Number.MAX_VALUE);
  return here! - there!;
}

/** The other source that lies furthest off, when their accuracies don't explain it. */
function widestDisagreement(
  eligible: readonly PositionCandidate[],
  chosen: string | null,
  { disagreeMinM }: ChooserTuning,
): Disagreement | null {
  const here = eligible.find(({ id }) => id === chosen)?.fix.lastFix;
  if (!here) return null;
  let widest: Disagreement | null = null;
  for (const { id, fix } of eligible) {
    if (id === chosen || !fix.lastFix) continue;
    const metres = haversineMetres(here, fix.lastFix);
    const stated = (here.accuracyM ?? 0) + (fix.lastFix.accuracyM ?? 0);
    const explained = Math.max(disagreeMinM, stated) + madeGood(here, fix.lastFix);
    if (metres > explained && metres > (widest?.metres ?? 0)) widest = { with: id, metres };
  }
  return widest;
}

/** Of a boat whose instruments don't tell her speed: 30 knots. */
const MAY_GO_MPS = 15;

/** How far the boat went between the two fixes: a source that has just stopped lies behind. */
const madeGood = (here: JudgedFix, there: JudgedFix): number =>
  ((here.speedMps ?? there.speedMps ?? MAY_GO_MPS) * Math.abs(here.at - there.at)) / 1000;

/** Receivers in quiet waters hear a vessel every few minutes only. */
const AIS_FRESH_MS = 60_000;

export interface AisCandidate extends Candidate {
  /** When other vessels were last heard over the connection that it has now. */
  aisHeardAt: number | null;
  /** When the boat's own transponder was. */
  ownAisHeardAt?: number | null;
}

/**
 * Chooses the one source that gives other vessels: the position's own, when that hears any. The one in
 * use stays through any silence, until it closes or another is heard. A transponder that speaks of the
 * boat alone never takes the place of a receiver that hears.
 */
export function chooseAis(
  candidates: readonly AisCandidate[],
  chosen: { position: string | null; ais: string | null },
  now: number,
  freshMs = AIS_FRESH_MS,
): string | null {
  const isFresh = (at: number | null) => at !== null && elapsedMs(at, now) <= freshMs;
  const inOrder = [...candidates].sort((a, b) => a.order - b.order);
  const carrying = inOrder.filter(({ aisHeardAt }) => isFresh(aisHeardAt));
  const wired = carrying.filter(({ tier }) => tier === 'wired');
  const offered = wired.length > 0 ? wired : carrying;
  const kept = candidates.find(({ id, aisHeardAt }) => id === chosen.ais && aisHeardAt !== null);
  const alone = inOrder.find(({ ownAisHeardAt = null }) => isFresh(ownAisHeardAt));
  const best = offered.find(({ id }) => id === chosen.position) ?? offered[0];
  return (best ?? kept ?? alone)?.id ?? null;
}
