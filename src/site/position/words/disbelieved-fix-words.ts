/*
 * Words the notices about fixes that were refused: a short row, and a body that explains it. Both
 * switch on the notice's kind. While a hold lasts the row gives the elapsed time and the body
 * gives the objection; a fix merely ignored gives its objection in both; a re-acquired position
 * gives just the length of the gap. objectionFigure and gateReasonPhrase switch on the objection's
 * reason, one for the row and the other for the sentence, so a new reason needs wording in both.
 */
import {
  FIX_PLAUSIBILITY_TUNING,
  type FixObjection,
} from '../../../instruments/position-fix/fix-plausibility.ts';
import { type DistanceUnits, formatDistanceWords } from '../../../lib/units.ts';
import { distanceCaps, NO_STATED_ACCURACY } from './accuracy-words.ts';
import { unchanged } from './source-voice.ts';

/** What the user is told of positions that were not believed. */
export type GateNotice =
  /** `heldMs`: since the last fix that was. */
  | { kind: 'held'; heldMs: number; ignored: FixObjection }
  | { kind: 'ignored'; ignored: FixObjection }
  | { kind: 'reacquired'; afterMs: number };

/**
 * Rounds to the nearest whole second: 12 400 ms reads as 12, 1 500 ms as 2, and anything under 500
 * ms as 0.
 */
const seconds = (ms: number): number => Math.round(ms / 1000);

/**
 * Every kind returns from its own case and there is no default. Under strict null checks a kind
 * added to GateNotice therefore fails to compile here until it has a row.
 */
export function gateRow(notice: GateNotice, units: DistanceUnits): string {
  switch (notice.kind) {
    // The number is the time since the last believed fix, not the age of the one being ignored.
    // With heldMs at 12 400 the row ends in "FIX IGNORED 12 S".
    case 'held':
      return `POSITION HELD · FIX IGNORED ${seconds(notice.heldMs)} S`;
    case 'ignored':
      return `IMPLAUSIBLE FIX IGNORED · ${objectionFigure(notice.ignored, units)}`;
    case 'reacquired':
      return `POSITION LOST · RE-ACQUIRED AFTER ${seconds(notice.afterMs)} S`;
  }
}

/**
 * Gives one figure per objection, short enough for the row. For an accuracy objection that is the
 * refused fix's own tolerance; the baseline it was compared with appears only in gateReasonPhrase.
 */
export function objectionFigure(ignored: FixObjection, units: DistanceUnits): string {
  switch (ignored.reason) {
    case 'noStatedAccuracy':
      return NO_STATED_ACCURACY;
    case 'accuracy':
      return `±${distanceCaps(ignored.currentM, units)}`;
    case 'jump':
      return `${distanceCaps(ignored.distanceM, units)} AWAY`;
  }
}

export function gateNoticeBody(notice: GateNotice, units: DistanceUnits): string {
  switch (notice.kind) {
    // The waiting limit in this text is read from the plausibility tuning rather than written out,
    // so changing maxHoldMs changes the promise made to the user too.
    case 'held':
      return unchanged(
        `The latest position ${gateReasonPhrase(notice.ignored, units)}, so VEVErer is not using it. The boat is shown where the last consistent position put it, ${seconds(notice.heldMs)} seconds ago, and anything recording or navigating is held there too — the boat has kept moving since. If this lasts ${seconds(FIX_PLAUSIBILITY_TUNING.maxHoldMs)} seconds, VEVErer takes the new position and says so.`,
      );
    case 'ignored':
      return unchanged(
        `A position ${gateReasonPhrase(notice.ignored, units)}. It was not shown or recorded, and the positions after it agreed with the ones before it.`,
      );
    // This kind carries no objection, just the time, so the text speaks of every position in the
    // gap and names no single reason.
    case 'reacquired':
      return unchanged(
        `For ${seconds(notice.afterMs)} seconds every position disagreed with the last one VEVErer used, so the boat was held in place. VEVErer has now taken the new position. A recorded track draws a straight line across that gap, which is not a record of where the boat went.`,
      );
  }
}

/** Goes on after "The latest position" or "A position". */
export function gateReasonPhrase(ignored: FixObjection, units: DistanceUnits): string {
  // Binds the units once, since the accuracy case prints two distances that have to be in the same
  // units to be compared.
  const words = (metres: number) => formatDistanceWords(metres, units);
  switch (ignored.reason) {
    case 'noStatedAccuracy':
      return 'came with no usable accuracy';
    case 'accuracy':
      return `stated it could be up to ${words(ignored.currentM)} out, against ${words(ignored.baselineM)} a moment before`;
    // The objection's seconds field already counts seconds, so it is rounded directly and must not
    // go through the seconds helper, which divides by 1000: 4.6 reads as 5 here, but would read as
    // 0 there.
    case 'jump':
      return `was ${words(ignored.distanceM)} from the last consistent position after ${Math.round(ignored.seconds)} seconds — about ${Math.round(ignored.impliedKnots)} knots, further than a boat could have gone`;
  }
}
