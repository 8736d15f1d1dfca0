/*
 * Holds the logbook's fixed texts and builds those that depend on a passage or a notice. The words
 * for the device or view come from `hostWords`, and figures are formatted by the helpers of
 * `passage-figures.ts`, so wording and number formats are changed in different places. Passages
 * arrive as summaries, which carry the distance ready-made, so no text here needs the points of a
 * track. A line that has nothing to say is null rather than empty, and the caller can leave it
 * out.
 */
import { METRES_PER_NM } from '../../lib/geodesy.ts';
import { hostWords } from '../device/host-words.ts';
import type { SfName } from '../ui/icons/SfIcon.tsx';
import {
  formatClockDuration,
  formatPassageNm,
  formatShortDuration,
  gapSummary,
  passageTitle,
} from './passage-figures.ts';
import { passageRecordedMs } from './passage-model.ts';
import type { PassageSummary } from './passage-summary.ts';
import type { PassageNotice } from './recording.ts';

/**
 * Read once, when the module loads; the texts of `PASSAGE_LOG` are put together from them then and
 * don't change afterwards.
 */
const { ThisHost, THIS_HOST, thisHostPossessive, thisView, backgroundCaveat } = hostWords;

export const PASSAGE_LOG = {
  title: 'LOGBOOK',
  reviewNotice: 'REVIEW — NAME IT, NOTES',
  dismissNotice: 'Dismiss this notice',
  noFix: 'No fix arriving. Nothing is being recorded until one does.',
  firstTitle: 'YOUR FIRST PASSAGE IS BEING RECORDED',
  firstBody: "It's saved here when you stop — with its trackline.",
  emptyTitle: 'NO PASSAGES YET',
  emptyBody:
    "Press REC at the bottom of the chart to record a passage. It's saved here when you stop — with its trackline.",
  hostOnly: `${THIS_HOST} ONLY`,
  storage: `Passages you record here stay on this device. They are not uploaded, they are not on your account, and they will not appear in the DUDAriva app. Clearing ${thisHostPossessive} data removes them, and we cannot recover them for you.`,
  hosting:
    "With Host Mode on, devices connected to the Host see the track as it's recorded, and crew may save it unless you switch that off.",
  background: `Recording only runs while ${thisView} is open. ${backgroundCaveat}, so a passage recorded here can have gaps in it. Keep ${thisView} visible for the fullest record.`,
  disclaimer: 'Situational awareness only — not for primary navigation.',
  openName: (title: string) => `Open on the chart: ${title}`,
  editName: (title: string) => `Edit ${title}`,
  deleteName: (title: string) => `Delete ${title}`,
  deleteQuestion: 'Delete passage?',
  deleteNote: "This removes the passage and its trackline. This can't be undone.",
  cancel: 'Cancel',
  delete: 'Delete',
  viewEyebrow: 'PASSAGE ON THE CHART',
  fit: 'FIT',
  fitName: 'Frame the whole track',
  back: 'Back to the logbook',
  chartNote:
    "Your recorded track, drawn over today's chart. The chart may have been updated since the passage was sailed.",
  captainNotes: "CAPTAIN'S NOTES",
  weatherNotes: 'WEATHER',
  generalNotes: 'NOTES',
  accuracyNote: `Every fix carries the radius the locator stated for it — how far out it said that position could be. The distance above is measured between those positions, so it is no firmer than the radii here. ${ThisHost} cannot check a fix against anything, and does not say whether any of them is right.`,
  gapsNote: `${ThisHost} stopped receiving fixes for a while. The gaps are marked on the trackline, are not joined by a line, and are not counted as distance or as recorded time.`,
  timeline: 'TIMELINE',
  routeOnly: 'ROUTE ONLY · NO CHART IMAGE',
  name: 'TITLE',
  nameHint: 'Leave blank to use the date.',
  captainHolder: 'What happened, and how she sailed',
  weatherHolder: 'Wind, sea, visibility — as you observed it',
  weatherHint: 'Entered by hand. Nothing is filled in for you.',
  generalHolder: 'Anything else — fuel, maintenance, a berth',
  recorded: 'RECORDED',
  noBoat: 'Boat not recorded',
  recordedHint: 'The trackline and these figures are what was recorded. Notes never change them.',
  discardQuestion: 'Discard changes?',
  discardNote: 'What you typed here has not been saved to the logbook.',
  keepEditing: 'Keep editing',
  discard: 'Discard changes',
  cancelEdit: 'CANCEL',
  save: 'SAVE',
  refused: `${ThisHost} could not store this. Try again; what you typed is still here.`,
} as const;

/**
 * The store's `edit` answers `not-found` when there is no such passage, and also when its `decide`
 * returns null. Any other kind, even one added later, gets the general refusal, because `kind` is
 * a plain string and the compiler won't ask for a new case.
 */
export const editRejectionText = (kind: string): string =>
  kind === 'not-found'
    ? 'This passage was deleted meanwhile, in another window. What you typed is still here for you to copy.'
    : PASSAGE_LOG.refused;

/**
 * An empty name counts as none, like null. A boat called "Wren" gives "BOAT WREN".
 */
export const boatLine = ({ metadata }: PassageSummary): string | null =>
  metadata.boatName ? `BOAT ${metadata.boatName.toUpperCase()}` : null;

export function gapsLine(passage: PassageSummary): string | null {
  const { count, ms } = gapSummary(passage);
  return count > 0 ? `RECORDING GAPS · ${count} · ${formatShortDuration(ms)}` : null;
}

interface NoticeText {
  eyebrow: string;
  body: string;
  icon: SfName;
}

/**
 * The order of the checks matters to the types: once `discarded` and `saved` have returned, what
 * is left has a `gapMs`. The last return has no check of its own and serves `closed`. `passages`
 * is looked at only for a saved notice.
 */
export function passageNoticeText(
  notice: PassageNotice,
  passages: readonly PassageSummary[],
): NoticeText {
  // Both limits are written out in the sentence, not taken from a constant, so it has to be
  // changed by hand along with them.
  if (notice.kind === 'discarded')
    return {
      eyebrow: 'PASSAGE DISCARDED',
      body: 'That passage recorded less than 15 seconds and did not cover 30 metres, so it was not saved. Nothing else was changed.',
      icon: 'trash',
    };
  if (notice.kind === 'saved') {
    // The list may not hold the passage; the notice then says only that it was saved, without
    // title or figures. Otherwise metres become nautical miles: 3704 m is shown as 2.
    const passage = passages.find(({ id }) => id === notice.id);
    const body = passage
      ? `“${passageTitle(passage)}” is in the logbook — ${formatPassageNm(passage.track.distanceM / METRES_PER_NM)} · ${formatClockDuration(passageRecordedMs(passage))}.`
      : 'Passage saved to the log.';
    return { eyebrow: 'PASSAGE SAVED', body, icon: 'checkmark.circle' };
  }
  const gap = formatShortDuration(notice.gapMs);
  if (notice.kind === 'resumed')
    return {
      eyebrow: 'PASSAGE RESUMED',
      body: `${ThisHost} stopped receiving fixes for ${gap}. Recording has picked up where it left off — the gap is marked on the trackline and is not counted as distance.`,
      icon: 'arrow.clockwise',
    };
  // Each piece follows directly on the word "fix" in the body, so it brings its own full stop or
  // leading space and ends its sentence. With `discarded` set, the body reads "…last had a fix. It
  // was too short to keep, so nothing was saved. Nothing is being recorded now…".
  const outcome = notice.discarded
    ? '. It was too short to keep, so nothing was saved.'
    : ' and saved to the log.';
  return {
    eyebrow: 'PASSAGE CLOSED',
    body: `${ThisHost} was not recording for ${gap}, so the passage was ended where it last had a fix${outcome} Nothing is being recorded now — press REC to start a new passage.`,
    icon: 'stop.circle',
  };
}
