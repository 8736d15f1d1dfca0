import { isFiniteNumber, membersOf } from '../../lib/unknown-values.ts';
import type { PositionState } from '../position-fix/position-state.ts';
import { asFeedSilence } from './feed-checks.ts';
import { POSITIONS_BARE } from './feed-records.ts';
import { isFirewallBlock } from './firewall-block.ts';

/** How things stand with an instrument feed. */
export interface FeedStanding {
  /** The last thing that the instrument said was a fix. */
  hasFix: boolean;
  /** The feed was closed or quiet, and has not talked since. */
  isTroubled: boolean;
}

export type JudgedFeed = FeedStanding & {
  /** Null when the feed's state says nothing new of the position. */
  state: PositionState | null;
};

/** What a feed's state, as the core process sent it, means for the position. */
export function judgeFeedStatus(status: unknown, standing: FeedStanding): JudgedFeed {
  const { kind, attempt, quietSince, silence, reason, retryInMs } = membersOf(status);
  const { hasFix, isTroubled } = standing;
  switch (kind) {
    case 'open':
      if (!isFiniteNumber(quietSince))
        return { hasFix, isTroubled: false, state: hasFix ? null : { kind: 'acquiring' } };
      // The last fix counts until it is too old.
      if (hasFix) return { ...standing, state: null };
      return {
        hasFix,
        isTroubled: true,
        state: isFirewallBlock(asFeedSilence(silence))
          ? { kind: 'waiting', cause: 'windowsFirewall' }
          : { kind: 'waiting' },
      };
    case 'connecting': {
      const isFirst = isFiniteNumber(attempt) && attempt <= 1 && !isTroubled;
      return { hasFix: false, isTroubled, state: { kind: isFirst ? 'acquiring' : 'waiting' } };
    }
    case 'closed': {
      const isOver = retryInMs === null;
      return {
        hasFix: false,
        isTroubled: true,
        state:
          reason === POSITIONS_BARE
            ? { kind: 'unavailable', said: 'bare' }
            : { kind: isOver ? 'unavailable' : 'waiting' },
      };
    }
    case 'off':
      return { hasFix: false, isTroubled, state: { kind: 'idle' } };
    default:
      return { ...standing, state: null };
  }
}
