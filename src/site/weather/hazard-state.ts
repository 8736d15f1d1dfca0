import { isWithdrawing, type NwsHazard } from './hazards.ts';

export type HazardState = 'withdrawn' | 'ended' | 'pending' | 'inForce' | 'indeterminate';

const SPECIAL_MARINE_WARNING = 'MA.W';

export function hazardState(hazard: NwsHazard, now: number): HazardState {
  const { code, messageType, onset, expires } = hazard;
  if (messageType?.toLowerCase() === 'cancel') return 'withdrawn';
  if (code && isWithdrawing(code)) return 'withdrawn';
  const end = hazardEnd(hazard);
  // A message that ran out and wasn't sent anew has been replaced.
  if ((end ?? Infinity) <= now || (expires ?? Infinity) <= now) return 'ended';
  if (end === null && !code) return 'indeterminate';
  const begin = code?.begins ?? onset;
  return begin !== null && now < begin ? 'pending' : 'inForce';
}

/** When the hazard itself ends, or else the message about it. */
export const hazardEnd = ({ code, ends, expires }: NwsHazard): number | null =>
  code?.ends ?? ends ?? expires;

/** A storm that moves on: where it is warned of now, it may be gone within the hour. */
export const isShortFuse = ({ code, hasMotion }: NwsHazard): boolean =>
  hasMotion || code?.phenomenon === SPECIAL_MARINE_WARNING;

/** What is in force: moving storms first, then what ends soonest. */
export const liveHazards = (hazards: readonly NwsHazard[], now: number): NwsHazard[] =>
  hazards
    .filter((hazard) => hazardState(hazard, now) === 'inForce')
    .sort(
      (one, other) =>
        Number(isShortFuse(other)) - Number(isShortFuse(one)) ||
        compare(hazardEnd(one) ?? Infinity, hazardEnd(other) ?? Infinity),
    );

const compare = (one: number, other: number): number => (one === other ? 0 : one < other ? -1 : 1);

export const retiredHazards = (hazards: readonly NwsHazard[], now: number): NwsHazard[] =>
  hazards.filter((hazard) => hazardState(hazard, now) !== 'inForce');
