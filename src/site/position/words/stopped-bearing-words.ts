/*
 * Words the state of a live bearing and range twice: a line in capitals for the card and a
 * sentence for screen readers. Both functions branch over the same kinds and have no default, so
 * under strict type checking a new kind is an error in each until it has words.
 */
import type { LiveState } from '../../../instruments/position-fix/live-bearing.ts';
import { formatFixAge } from '../../../instruments/position-fix/position-formats.ts';
import { hostWords } from '../../device/host-words.ts';

/** Why a bearing and range has stopped, on its card; null while it is live. */
export function liveStateLine(live: LiveState): string | null {
  switch (live.kind) {
    case 'live':
      return null;
    case 'no-mark-position':
      return 'NO BEARING OR RANGE · THIS MARK HAS NO POSITION';
    case 'not-locating':
      return 'BEARING AND RANGE STOPPED · POSITION NOT BEING SHARED';
    case 'no-fix-yet':
      return `NO BEARING OR RANGE YET · NO POSITION FOR ${hostWords.THIS_VIEW}`;
    case 'stopped':
      // Only the 'stopped' state has its fix age read; the formatted age must read well before AGO
      // here and before 'ago' in the sentence.
      return `BEARING AND RANGE STOPPED · LAST POSITION ${formatFixAge(live.fixAgeMs)} AGO`;
    case 'hidden':
      return `BEARING AND RANGE STOPPED · ${hostWords.THIS_VIEW} IS NOT VISIBLE`;
  }
}

/** The state as a sentence for screen readers. */
export function liveStateSentence(live: LiveState): string {
  switch (live.kind) {
    case 'live':
      // Empty where liveStateLine gives null, so a test for null does not detect the live state
      // here.
      return '';
    case 'no-mark-position':
      return 'There is no bearing or range: this mark has no position.';
    case 'not-locating':
      return `Bearing and range have stopped: ${hostWords.thisView} is not sharing a position.`;
    case 'no-fix-yet':
      return `There is no bearing or range yet: ${hostWords.thisView} has no position.`;
    case 'stopped':
      return `Bearing and range have stopped updating. The last position was ${formatFixAge(live.fixAgeMs)} ago.`;
    case 'hidden':
      return `Bearing and range have stopped updating: ${hostWords.thisView} is not visible.`;
  }
}
