import type { NotMeasured } from '../../../instruments/position-fix/fix-sample.ts';
import type { PositionState } from '../../../instruments/position-fix/position-state.ts';
import { WHERE_AM_I_WORDS } from './where-am-i-words.ts';

/** The states of a source that has no position to give. */
export type UnfixedKind = Exclude<PositionState['kind'], 'fixed'>;

export interface NoPositionWords {
  row: string;
  sourceLine: string;
  body: string;
}

type PanelWords = Pick<
  typeof WHERE_AM_I_WORDS,
  'motionSource' | 'noHeadingBody' | 'courseIsNotHeading'
>;

/** How a position source speaks. What it leaves out is said in the words of every source. */
export interface SourceVoice {
  /** Who states the accuracy, as a sentence begins. */
  stater: string;
  /** What the stated figure is, inside a sentence. */
  statesItself: string;
  /** Why an accuracy may get worse with this kind of source. */
  cause: string;
  bodies?: Partial<Record<UnfixedKind, string>>;
  rows?: Partial<Record<UnfixedKind, string>>;
  sourceLines?: Partial<Record<UnfixedKind, string>>;
  /** What the user is told of the source, a paragraph each. */
  sourceBody: readonly string[];
  panel?: Partial<PanelWords>;
  notAFix?: Readonly<Record<NotMeasured, NoPositionWords>>;
}

export const voicePanelText = (voice: SourceVoice, key: keyof PanelWords): string =>
  voice.panel?.[key] ?? WHERE_AM_I_WORDS[key];

export const CHART_UNCHANGED =
  'The chart, its soundings and its hazards are unchanged — this is about where you are, not about what is drawn.';

/** Ends what is said of the position with what it doesn't touch. */
export const unchanged = (...sentences: string[]): string =>
  [...sentences, CHART_UNCHANGED].join(' ');
