import type { ReopenAnswer } from './passage-actions.ts';
import type { PassagePoint, PassageRecord } from './passage-record.ts';

/** What the pages of an account tell each other, and their recorders, of the passage that is recorded. */

/** What the logbook says of the last thing that happened to the recorder. */
export type PassageNotice =
  | { kind: 'saved'; id: string }
  | { kind: 'discarded'; recordedMs: number }
  | { kind: 'resumed'; gapMs: number }
  | { kind: 'closed'; gapMs: number; discarded: boolean };

/** `discard` ends the passage and keeps nothing of it. */
export type PassageAct = 'start' | 'pause' | 'resume' | 'stop' | 'discard';

/** Times are those of the passage, told by the clock of the page that asks. */
export type PassageRequest =
  | { act: PassageAct; at: number }
  | { act: 'fix'; page: string; point: PassagePoint }
  /** Asks for the whole open passage, from its first point. */
  | { act: 'show' };

export interface PassageAnswer {
  ok: boolean;
  notice: PassageNotice | null;
}

/** The state of the recording, as pages hear of it. */
export interface PassageNews {
  open: PassageRecord | null;
  /** The device refused the last write or read. */
  failed: boolean;
  /** How far the time of the passage is ahead of the device's clock. */
  aheadMs: number;
}

export interface PassageBookListener {
  hear(news: PassageNews): void;
  /** From now on this page records; null when the recording was not interrupted. */
  takeUp(reopened: ReopenAnswer | null): void;
}

/** The passages of an account on this device, as the recorder uses them. */
export interface PassageBook {
  /** Answers the function that closes it. */
  open(listener: PassageBookListener): () => void;
  ask(act: PassageAct, at: number): Promise<PassageAnswer>;
  fix(point: PassagePoint): Promise<unknown>;
}
