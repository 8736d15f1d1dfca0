/*
 * Finds the words for a position that is not there, and holds those for positions that have
 * stopped. noPositionWords asks for the instrument's own reason first, then for a firewall block,
 * and either one supplies the row, source line and body together. Failing both, each text is
 * looked up separately in the voice and then in NO_POSITION_WORDS, so a voice needs to bring only
 * what differs.
 */
import type { PositionState } from '../../../instruments/position-fix/position-state.ts';
import { hostWords } from '../../device/host-words.ts';
import { UDP_FIREWALL_WORDS } from '../../device/network-words.ts';
import { browserVoice } from './browser-voice.ts';
import {
  type NoPositionWords,
  type SourceVoice,
  type UnfixedKind,
  unchanged,
} from './source-voice.ts';

/** What the user is told when positions have stopped arriving, or never came. */

export const POSITION_NOT_UPDATING = 'POSITION NOT UPDATING';
/**
 * Already ends with the sentence about the chart; passing it through unchanged again would say
 * that twice.
 */
export const POSITIONS_STOPPED_BODY = unchanged(
  'Positions have stopped arriving. The last one is still shown and it is no longer current. This usually clears on its own.',
);

/** What the instrument itself or the firewall explains goes before a voice's own words. */
export function noPositionWords(
  state: Exclude<PositionState, { kind: 'fixed' }>,
  voice: SourceVoice,
): Omit<NoPositionWords, 'row'> & { row: string | null } {
  const { kind } = state;
  // Traced for a timeout with signalKVoice: no reason and no firewall, so the row is the shared
  // 'NO POSITION YET', while the source line and body are the server's. The row ends as null for
  // idle and acquiring unless the voice has one.
  return (
    notAFixWordsFor(state, voice) ??
    firewallWordsFor(state) ?? {
      row: voice.rows?.[kind] ?? NO_POSITION_WORDS.rows[kind] ?? null,
      sourceLine:
        kind === 'unavailable' && state.said === 'none'
          ? INSTRUMENT_HAS_NONE
          : (voice.sourceLines?.[kind] ?? NO_POSITION_WORDS.sourceLines[kind]),
      body: voice.bodies?.[kind] ?? NO_POSITION_WORDS.bodies[kind],
    }
  );
}

/**
 * Replaces even a voice's own source line, since the instrument itself has answered. It is read
 * only when noPositionWords runs, so it may stand below it.
 */
const INSTRUMENT_HAS_NONE = 'POSITION · INSTRUMENT REPORTED NONE';

export function notAFixWordsFor(state: PositionState, voice: SourceVoice): NoPositionWords | null {
  const said = state.kind === 'unavailable' ? state.said : undefined;
  // 'none' is no reason in the table and is left to noPositionWords. A voice without notAFix also
  // gives null, so browserVoice says 'NO POSITION FIX' for a state that says 'estimated'.
  return said && said !== 'none' ? (voice.notAFix?.[said] ?? null) : null;
}

/**
 * Both the kind and the cause must match; a source that is waiting for another reason keeps the
 * words of its voice.
 */
export const firewallWordsFor = (state: PositionState): NoPositionWords | null =>
  state.kind === 'waiting' && state.cause === 'windowsFirewall' ? firewallPositionWords() : null;

/** Windows alone tells that its firewall blocks a feed. */
export const firewallPositionWords = () => UDP_FIREWALL_WORDS.windows.position;

interface Words {
  /** None where there is nothing to notice. */
  rows: Partial<Record<UnfixedKind, string>>;
  /**
   * Complete, unlike rows, so the lookup in noPositionWords ends in a string for each kind.
   */
  sourceLines: Record<UnfixedKind, string>;
  /**
   * Idle alone does without the closing sentence about the chart. The one for 'unavailable' gives
   * the browser's cause, so another kind of source needs its own.
   */
  bodies: Record<UnfixedKind, string>;
}

/** What is said where a source has no words of its own. */
export const NO_POSITION_WORDS: Words = {
  rows: {
    denied: 'NO POSITION · LOCATION NOT SHARED',
    unavailable: 'NO POSITION FIX',
    timeout: 'NO POSITION YET',
    waiting: 'NO POSITION · WAITING FOR THE SOURCE',
    unsupported: `NO POSITION · NOT AVAILABLE IN ${hostWords.THIS_HOST}`,
    insecure: 'NO POSITION · INSECURE CONNECTION',
  },
  sourceLines: {
    idle: 'POSITION · NOT STARTED',
    acquiring: 'POSITION · WAITING FOR A FIX',
    denied: `POSITION · NOT SHARED WITH ${hostWords.THIS_HOST}`,
    unavailable: 'POSITION · LOCATOR REPORTED NONE',
    timeout: 'POSITION · NO ANSWER YET',
    waiting: 'POSITION · WAITING FOR THE SOURCE',
    unsupported: `POSITION · NOT OFFERED BY ${hostWords.THIS_HOST}`,
    insecure: 'POSITION · BLOCKED ON AN INSECURE CONNECTION',
  },
  bodies: {
    idle: `Position is off. TURN ON, on the position bar, asks ${hostWords.thisHost} for one; so does LOCATE.`,
    acquiring: unchanged(
      'Waiting for a position. A first fix can take several minutes with no network in range.',
    ),
    denied: unchanged(
      `${hostWords.ThisPage} has not been given your location, so there is no position to show. Nothing is wrong with the locator — a location request was declined, or the site is blocked from asking. That permission lives in ${hostWords.locationPermissionHome}, which ${hostWords.thisPage} cannot open.`,
    ),
    unavailable: unchanged(
      `${hostWords.ThisHost} tried to work out a position and could not.`,
      browserVoice.cause,
    ),
    timeout: unchanged(
      'No position has arrived inside the waiting window. This is not a failure — a first fix can legitimately take minutes below decks or offshore, and the request is still running.',
    ),
    waiting: unchanged(
      'The position source this chart was set to read is not answering yet, and it is still being tried. Nothing else is used in its place.',
    ),
    unsupported: unchanged(`${hostWords.ThisHost} does not offer a position at all.`),
    insecure: unchanged(
      'Position is blocked because this page is not on a secure connection. Browsers only give a location to pages served over HTTPS, or to localhost.',
    ),
  },
};
