/*
 * Turns a position reading, and what is known of the source behind it, into a list of notices
 * ordered by urgency. The trouble of a lost or failed source goes first, then the reading's own
 * notice; news of a switch or a disagreement is given only when the reading has nothing amiss.
 * Wording comes from the shared word modules, while the ids are built here from kinds and labels,
 * so that a changing figure leaves them alone.
 */
import { CHOSEN_FEED_STOPPED } from '../../../instruments/feeds/feed-records.ts';
import { type DistanceUnits, formatDistanceNm } from '../../../lib/units.ts';
import type { SfName } from '../../ui/icons/SfIcon.tsx';
import { currentFix, type PositionReading } from '../position-reading.ts';
import type { SourceInForce } from '../sources/source-in-force.ts';
import { browserVoice } from '../words/browser-voice.ts';
import { marksUncertain, positionNoticeBody, positionNoticeRow } from '../words/position-words.ts';
import { AUTOMATIC_SWITCH_WORDS as WORDS } from '../words/source-change-words.ts';

export interface PositionNotice {
  /** Stays the same while only its figures change. */
  id: string;
  row: string;
  spoken: string;
  icon: SfName;
  isWarning: boolean;
}

const WARNING = { icon: 'exclamationmark.triangle.fill', isWarning: true } as const;

/** What the user must know of the position before relying on it, the most pressing first. */
export function positionNotices(
  reading: PositionReading,
  { signal, loss, chosen }: Pick<SourceInForce, 'signal' | 'loss' | 'chosen'>,
  units: DistanceUnits,
): PositionNotice[] {
  const own = readingNotice(reading, units);
  const failed = reading.replaced && hasFailed(reading.replaced, chosen) ? reading.replaced : null;
  // A loss silences the replaced notice, so the two never stand together, and the reading's own
  // notice silences the signal. With a loss, a degraded reading and a signal all present, the
  // result is the loss and then the uncertainty.
  return [
    ...(loss ? [lossNotice(loss)] : []),
    ...(failed && !loss ? [replacedNotice(reading.voice.stater)] : []),
    ...(own ? [own] : signal ? switchNotices(signal, units) : []),
  ];
}

function readingNotice(
  { state, quality, stale, gate, voice }: PositionReading,
  units: DistanceUnits,
): PositionNotice | null {
  const row = positionNoticeRow(state, quality, stale, units, gate, voice);
  if (row === null) return null;
  // The id joins kinds but no figures: a held fix that counts from 1 s to 2 s changes its row and
  // keeps its id. A missing gate or quality joins as an empty part.
  return {
    id: [state.kind, stale, gate?.kind, quality?.tier].join(),
    row,
    spoken: positionNoticeBody(state, quality, stale, units, gate, voice),
    icon: state.kind === 'fixed' ? 'exclamationmark.triangle.fill' : 'location.slash',
    isWarning: stale || gate !== null || !quality || marksUncertain(quality.tier),
  };
}

/** Instruments that were never there have not failed, nor is the computer one of them. */
const hasFailed = (source: PositionReading, chosen: SourceInForce['chosen']): boolean =>
  source.running &&
  source.voice !== browserVoice &&
  !currentFix(source) &&
  (chosen !== null || source.sample !== null);

const replacedNotice = (phone: string): PositionNotice => ({
  id: `replaced ${phone}`,
  row: WORDS.replacedRow(phone),
  spoken: WORDS.replacedSaid(phone),
  ...WARNING,
});

/**
 * For a chosen feed that stopped, the reason is the marker itself, so it selects fixed wording
 * instead of being passed on to be spoken.
 */
const lossNotice = ({ fromLabel, why }: NonNullable<SourceInForce['loss']>): PositionNotice => ({
  id: `lost ${fromLabel}`,
  ...(why === CHOSEN_FEED_STOPPED
    ? { row: WORDS.chosenLostRow, spoken: WORDS.chosenLostSaid(fromLabel) }
    : { row: WORDS.lostRow, spoken: WORDS.lostSaid(fromLabel, why) }),
  ...WARNING,
});

function switchNotices(
  { source, switched, disagree }: NonNullable<SourceInForce['signal']>,
  units: DistanceUnits,
): PositionNotice[] {
  const notices: PositionNotice[] = [];
  if (disagree) {
    // The row takes the distance in capitals and the speech takes it as formatted; the id leaves
    // it out, since it varies as the boat moves.
    const distance = formatDistanceNm(disagree.metres, units);
    notices.push({
      id: `disagree ${disagree.label}`,
      row: WORDS.disagreeRow(distance.toUpperCase()),
      spoken: WORDS.disagreeSaid(distance, source.label, disagree.label),
      ...WARNING,
    });
  }
  // Both notices can be present at once, the disagreement first. A switch alone is no warning, so
  // it has its own icon.
  if (switched) {
    notices.push({
      id: `switched ${switched.fromLabel} ${source.label}`,
      row: WORDS.switchedRow,
      spoken: WORDS.switchedSaid(source.label, switched.fromLabel, switched.why),
      icon: 'arrow.triangle.2.circlepath',
      isWarning: false,
    });
  }
  return notices;
}
