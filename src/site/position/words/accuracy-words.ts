/*
 * Turns a fix's quality into the words shown for its accuracy: short capital rows, the note under
 * the coordinates, and the longer explanation. Two things steer the wording: whether accuracyM is
 * null, which decides if there is a distance to print, and the tier, which decides how strongly
 * the text warns. A fix with metres gets a ± figure; one without gets the fixed phrase and, where
 * it has one, its basis. The long text starts in accuracyBody, which hands fixes without metres to
 * unstatedAccuracyBody, and the voice supplies who is speaking and what may be the cause.
 */
import type { FixQuality } from '../../../instruments/position-fix/fix-quality.ts';
import { type DistanceUnits, formatDistance, formatDistanceWords } from '../../../lib/units.ts';
import { browserVoice } from './browser-voice.ts';
import { type SourceVoice, unchanged } from './source-voice.ts';

/**
 * Also used by objectionFigure for a fix refused for having no accuracy, so both rows keep the
 * same wording.
 */
export const NO_STATED_ACCURACY = 'NO STATED ACCURACY';

/**
 * The upper-casing covers the unit as well as the digits, to match the capital rows it is put
 * into. Running sentences take formatDistanceWords instead.
 */
export const distanceCaps = (metres: number, units: DistanceUnits): string =>
  formatDistance(metres, units).toUpperCase();

/**
 * Compares with null rather than testing for truth, so a stated accuracy of 0 still gets a ±
 * figure and is not reported as unstated.
 */
export const accuracyFigure = ({ accuracyM }: FixQuality, units: DistanceUnits): string =>
  accuracyM === null ? NO_STATED_ACCURACY : `±${distanceCaps(accuracyM, units)}`;

/** The note on accuracy under the coordinates. */
export const toleranceNote = (quality: FixQuality, units: DistanceUnits): string =>
  withBasis(accuracyFigure(quality, units), quality);

/**
 * Carries the figure but not the basis: without metres the row ends in the fixed phrase, and the
 * basis is left to toleranceNote and the long text.
 */
export const uncertainRow = (quality: FixQuality, units: DistanceUnits): string =>
  `POSITION UNCERTAIN · ${accuracyFigure(quality, units)}`;

/**
 * "Too wide" needs a width. With accuracyM null there is none to compare, so the row falls back to
 * the plain "not shown" wording, with the basis if there is one.
 */
export const tooWideRow = (quality: FixQuality, units: DistanceUnits): string =>
  quality.accuracyM === null
    ? notShownRow(quality)
    : `POSITION TOO WIDE TO SHOW · ${accuracyFigure(quality, units)}`;

export const notShownRow = (quality: FixQuality): string =>
  withBasis('POSITION NOT SHOWN', quality);

/** Only a fix without metres has a basis. */
const withBasis = (words: string, { basis }: FixQuality): string =>
  basis ? `${words} · ${basis}` : words;

/** How far out the position could be, and what follows from it. */
export function accuracyBody(
  quality: FixQuality,
  units: DistanceUnits,
  voice: SourceVoice,
): string {
  // Has to come before the sentence below, which needs accuracyM as a number. The voice is passed
  // on explicitly, because the other function would otherwise speak as the browser.
  if (quality.accuracyM === null) return unstatedAccuracyBody(quality, voice);
  const stated = `${voice.stater} states this position could be up to ${formatDistanceWords(quality.accuracyM, units)} out`;
  switch (quality.tier) {
    // The ordinary tier leaves out voice.cause: nothing has widened, so there is nothing to
    // explain. The other two tiers append it.
    case 'ordinary':
      return `${stated}. That is ${voice.statesItself} — VEVErer does not check it against anything, so a quiet reading is not a checked one.`;
    case 'degraded':
      return unchanged(`${stated}, so it is shown with that tolerance.`, voice.cause);
    case 'unusable':
      return unchanged(
        `${stated} — wide enough to cover a whole harbour approach and the shores either side of it. There is no position shown rather than digits that could point anywhere inside that circle.`,
        voice.cause,
      );
  }
}

/**
 * Handles fixes with no metres, so no branch may print a distance. A caller that gives no voice
 * gets the browser's words, including its cause in the two worse tiers.
 */
export function unstatedAccuracyBody(
  { tier, basis }: FixQuality,
  { stater, cause }: SourceVoice = browserVoice,
): string {
  // Built once, ahead of the switch, because all three tiers include it as their second part. A
  // missing basis selects the second sentence, so the text never shows an empty value.
  const reported = basis
    ? `What it does report is ${basis} — a measure of how much the arrangement of what it is using amplifies its own error, and a count. Neither is a distance, and ZAVO will not turn them into one: doing that needs a figure for this particular receiver's error that nobody has measured.`
    : 'It reports nothing this client can turn into a tier at all.';
  switch (tier) {
    case 'ordinary':
      return unchanged(
        `The position is known; how far out it could be is not. ${stater} does not state a figure for its own error, so none is shown — a dash, rather than a number worked out from something that is not one.`,
        reported,
      );
    case 'degraded':
      return unchanged(
        `The position is known; how far out it could be is not. ${stater} does not state a figure for its own error.`,
        reported,
        'Those numbers are poor enough that the position is shown as uncertain.',
        cause,
      );
    case 'unusable':
      // Here the stater stands in mid-sentence, so its capital is lowered: "The feed" becomes
      // "what the feed does report".
      return unchanged(
        `The position is known; how far out it could be is not, and what ${lowerFirst(stater)} does report is bad enough that no position is shown.`,
        reported,
        'There is no circle drawn either — a circle needs a radius, and there is none to draw.',
        cause,
      );
  }
}

/**
 * Changes the first character only, so capitals later in the text survive. An empty text comes
 * back empty.
 */
export const lowerFirst = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1);
