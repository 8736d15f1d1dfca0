import { FIX_QUALITY_TUNING } from '../../instruments/position-fix/fix-quality.ts';
import {
  isValidPosition,
  LIVE_FIX_TUNING,
  type MobMark,
} from '../../instruments/position-fix/live-bearing.ts';
import { oneOf } from '../../lib/unknown-values.ts';
import { showsPosition } from '../position/words/position-words.ts';
import type { Preference } from '../preferences/preference.ts';
import { isDesktopPackaging } from '../storage/durable-prefs.ts';

const TIERS = ['ordinary', 'degraded', 'unusable'] as const;

/**
 * The mark is kept until it is cleared: in the desktop application also when that is killed, in a
 * browser across a reload of its tab.
 */
export const MOB_MARK: Preference<MobMark | null> = {
  key: 'veverer.mob.mark',
  form: { read: parseMobMark, write: (mark) => mark && formatMobMark(mark) },
  fallback: null,
  owner: isDesktopPackaging() ? 'device' : 'tab',
  event: 'veverer:mob-mark',
};

/** Of a mark that was shown and one that was kept elsewhere, the later one is right; for one fall, the better. */
export function latestMark(shown: MobMark | null, kept: MobMark | null): MobMark | null {
  if (shown && kept?.droppedAt === shown.droppedAt) return betterMark(shown, kept);
  return kept && (!shown || kept.droppedAt > shown.droppedAt) ? kept : shown;
}

/** At 10 knots, a boat goes a metre in this time. */
const METRE_MS = 200;

/** How long before or after the fall the boat was where the mark is; one that is wide counts as far off. */
const missedByMs = (mark: MobMark, fellAt = mark.droppedAt): number =>
  mark.kind === 'timed'
    ? Number.POSITIVE_INFINITY
    : Math.abs(fellAt - mark.fixAt) + widthM(mark) * METRE_MS;

/** Of most receivers only how good their fix is can be told. */
const widthM = ({ accuracyM, tier }: Extract<MobMark, { kind: 'positioned' }>): number =>
  accuracyM ?? (tier === 'unusable' ? FIX_QUALITY_TUNING.unusableAboveM : 0);

/** Whoever marks a fall after this means another one: the first was a false alarm that nobody cleared. */
const ONE_FALL_MS = 12 * 3_600_000;
const isLongPast = (mark: MobMark, now: number): boolean => now - mark.droppedAt > ONE_FALL_MS;

/**
 * Without a position, or with an old or wide one, a mark may lead far from the person: a fix of now may do
 * better, unless the boat has been gone for longer than the first one was off.
 */
export const canBeBettered = (mark: MobMark, now: number): boolean =>
  isLongPast(mark, now) ||
  missedByMs(mark) > Math.max(LIVE_FIX_TUNING.staleFixMs, now - mark.droppedAt);

/** Of two marks for one fall, the one that leads nearer to it. The time stays that of the fall. */
export function betterMark(first: MobMark, again: MobMark): MobMark {
  if (isLongPast(first, again.droppedAt)) return again;
  return missedByMs(again, first.droppedAt) < missedByMs(first)
    ? { ...again, droppedAt: first.droppedAt }
    : first;
}

/**
 * A phone out of a pocket tells nothing or where the boat was before, then roughly where she is, and then
 * exactly. What comes later than this changes nothing by itself: the position may have been called in.
 */
export function correctedMark(mark: MobMark, latest: MobMark): MobMark {
  const isOfTheFall =
    latest.kind === 'positioned' &&
    showsPosition(latest.tier) &&
    Math.abs(latest.fixAt - mark.droppedAt) <= LIVE_FIX_TUNING.liveFixMaxAgeMs;
  return isOfTheFall && canBeBettered(mark, latest.fixAt) ? betterMark(mark, latest) : mark;
}

/** A mark with a position as `p,latitude,longitude,dropped,fixed,accuracy,tier`; one without as `t,dropped,reason`. */
export function formatMobMark(mark: MobMark): string {
  const { droppedAt } = mark;
  if (mark.kind === 'timed') return ['t', droppedAt, mark.reason].join();
  const { latitude, longitude, fixAt, accuracyM, tier } = mark;
  return ['p', latitude, longitude, droppedAt, fixAt, accuracyM ?? '', tier].join();
}

export function parseMobMark(text: string): MobMark | null {
  const [kind, ...fields] = text.split(',');
  if (kind === 't') {
    const [droppedAt, reason] = [numberOf(fields[0]), fields[1]];
    const isWhole = fields.length === 2 && Number.isFinite(droppedAt) && reason === 'not-located';
    return isWhole ? { kind: 'timed', droppedAt, reason } : null;
  }
  if (kind !== 'p' || fields.length !== 6) return null;
  const [latitude, longitude] = [numberOf(fields[0]), numberOf(fields[1])];
  const [droppedAt, fixAt] = [numberOf(fields[2]), numberOf(fields[3])];
  const accuracyM = fields[4]?.trim() === '' ? null : numberOf(fields[4]);
  const tier = oneOf(TIERS, fields[5]);
  const isReadable = Number.isFinite(latitude + longitude + droppedAt + fixAt + (accuracyM ?? 0));
  if (!isReadable || !tier || !isValidPosition({ latitude, longitude })) return null;
  return { kind: 'positioned', latitude, longitude, droppedAt, fixAt, accuracyM, tier };
}

const numberOf = (field = ''): number => (field.trim() === '' ? Number.NaN : Number(field));

/** After the clock was set back the time since the mark goes on, as it does for the person. */
export function moveMark(mark: MobMark, byMs: number): MobMark {
  const droppedAt = mark.droppedAt + byMs;
  return mark.kind === 'timed'
    ? { ...mark, droppedAt }
    : { ...mark, droppedAt, fixAt: mark.fixAt + byMs };
}
