/*
 * Turns one bus snapshot into the rows that say which figures are in use and which message and
 * address sent them. The entry point first settles whether there is a current fix cycle, then
 * builds rows for a fix, for a refusal or for nothing known, with the heading row last in each
 * outcome. Wording about senders goes through two small helpers, so that an address reads the same
 * in the rows and in the warning about other receivers. Nothing is kept between calls; ages are
 * measured against the time passed in.
 */
import { KNOTS_PER_MPS } from '../../lib/geodesy.ts';
import type { NmeaFeedStatus } from '../feeds/feed-records.ts';
import type { N2kFixCycleRecord } from '../n2k/n2k-fix-cycle.ts';
import type { FixSample } from '../position-fix/fix-sample.ts';
import { basisPhrase } from '../position-fix/quality-scale.ts';
import type { BusSnapshot } from './bus-monitor.ts';
import { BUS_LOG_WORDS, INSTRUMENTS_N2K } from './bus-words.ts';
import { gradeSentence, hasStopped, otherRows, sentences, unknownRows } from './feed-parts.ts';
import { angle, duration, position, statedMetres, upperFirst } from './formats.ts';
import { INSTRUMENTS, SAID_WORDS } from './instruments-words.ts';
import type { UsingRow } from './view-records.ts';

/** The figures in use with the message that each came from, or why there are none. */
export function busUsingRows(
  bus: BusSnapshot,
  status: NmeaFeedStatus | null,
  now: number,
): { note: string; rows: UsingRow[] } {
  const heading = headingRow(bus, now);
  const nothing = (note: string) => ({ note, rows: [...unknownRows(), heading] });
  const { cycle } = bus;
  // False also when there is no cycle at all, so that case falls through to its own note below
  // instead of being called old.
  const isPast = cycle !== null && hasStopped(cycle.at, now);
  // Also of a receiver that automatic mode doesn't use because of it.
  const isRefused = cycle !== null && !isPast && !cycle.sample;
  // A feed that isn't open normally leaves nothing to show, but a current cycle without a sample
  // goes on to the refusal rows, which name the reason. A null status doesn't stop here either;
  // the cycle alone then decides.
  if (status && status.kind !== 'open' && !isRefused) return nothing(INSTRUMENTS.notConnectedNoFix);
  if (!cycle) return nothing(INSTRUMENTS_N2K.noCycleYet);
  const age = duration(now - cycle.at);
  if (isPast) return nothing(`The last fix was ${age} ago; nothing current.`);
  const { record, sample } = cycle;
  // The test of the sample also narrows its type: the fix rows can't be built from null.
  return record.outcome === 'noFix' || !sample
    ? { note: `Latest message ${age} ago.`, rows: [...noFixRows(record), heading] }
    : { note: `Latest fix ${age} ago.`, rows: [...fixRows(record, sample), heading] };
}

/**
 * A refusal carries the method that the receiver sent in PGN 129029. Without one, the cycle is put
 * down to empty positions in PGN 129025. Method 0 from address 3 gives "The receiver says it has
 * no fix: method 0, from PGN 129029, address 3."
 */
function noFixRows(record: N2kFixCycleRecord): UsingRow[] {
  const { refusal } = record;
  const said = refusal?.said ?? null;
  const words = upperFirst(said ? SAID_WORDS[said] : BUS_LOG_WORDS.noFix);
  const source = sentences(
    refusal
      ? `${words}: method ${refusal.method}, ${from(record, 129029)}`
      : `${words}: empty positions, ${from(record, 129025)}`,
    said && INSTRUMENTS.notAFixNotUsed,
  );
  const value = INSTRUMENTS.noPosition.toUpperCase();
  return [
    { label: INSTRUMENTS.positionLabel, value, source, tone: 'alarm' },
    ...otherRows(INSTRUMENTS.notSent),
  ];
}

function fixRows(record: N2kFixCycleRecord, sample: FixSample): UsingRow[] {
  const { speed, course } = record;
  const { speedMps, courseDegreesTrue } = sample;
  // Speed and course may come from another device than the position. The motion source wins when
  // it is set, otherwise the sender of the position is named.
  const moving = { source: record.motionSource ?? record.source };
  return [
    {
      label: INSTRUMENTS.positionLabel,
      value: position(sample.latitude, sample.longitude),
      source: upperFirst(from(record, record.position)),
      tone: 'live',
    },
    {
      label: INSTRUMENTS.speedLabel,
      value:
        speedMps === null ? INSTRUMENTS.notSent : `${(speedMps * KNOTS_PER_MPS).toFixed(1)} kn`,
      source: speed
        ? `${upperFirst(from(moving, speed))} ${INSTRUMENTS.motionIsRead}`
        : INSTRUMENTS.motionAbsent,
      tone: speed ? 'live' : 'quiet',
    },
    {
      label: INSTRUMENTS.courseLabel,
      value: courseDegreesTrue === null ? noCourse(record) : `${angle(courseDegreesTrue)} T`,
      source: courseSource(record),
      tone: course ? 'live' : 'quiet',
    },
    accuracyRow(record, sample),
  ];
}

/**
 * No reason means that no course came. Of the reasons, magnetic has its own words and whatever
 * else is set reads as a missing reference.
 */
function noCourse({ courseNotRead }: N2kFixCycleRecord): string {
  if (!courseNotRead) return INSTRUMENTS.notSent;
  return courseNotRead === 'magnetic'
    ? INSTRUMENTS_N2K.courseMagnetic
    : INSTRUMENTS_N2K.courseNoReference;
}

function courseSource(record: N2kFixCycleRecord): string {
  const { course, courseNotRead } = record;
  const source = record.motionSource ?? record.source;
  // The reminder that course isn't heading goes only with a course that was read. One that arrived
  // but wasn't read still names PGN 129026, so that it isn't mistaken for an absent one.
  if (course) return `${upperFirst(from({ source }, course))} ${INSTRUMENTS.courseIsNotHeading}`;
  return courseNotRead ? upperFirst(from(record, 129026)) : INSTRUMENTS.motionAbsent;
}

/**
 * Three cases, tried in order: a derived accuracy in metres, a receiver known only by PGN 129025,
 * and a fix judged by its geometry. Just the first yields a number; the other two share one value
 * and differ in source and tone.
 */
function accuracyRow(record: N2kFixCycleRecord, sample: FixSample): UsingRow {
  const label = INSTRUMENTS.accuracyLabel;
  const { accuracyM, unstated } = sample;
  // Both are needed: the record holds the PGN to name, the sample holds the metres to print.
  if (record.accuracy && accuracyM !== null) {
    const source = `${INSTRUMENTS.accuracyDerived} ${upperFirst(from(record, record.accuracy))}`;
    return { label, value: `±${statedMetres(accuracyM)} m`, source, tone: 'live' };
  }
  const value = INSTRUMENTS.noStatedAccuracy;
  if (record.position === '129025') {
    const source = `${INSTRUMENTS.accuracyUnstated} The receiver sends only PGN 129025, which states nothing about the fix.`;
    return { label, value, source, tone: 'caution' };
  }
  // A sample without a tier is graded as degraded, so missing information leads to the caution
  // tone and not to the quiet one.
  const tier = unstated?.tier ?? 'degraded';
  const source = sentences(
    INSTRUMENTS.accuracyUnstated,
    `What PGN 129029 does report is ${basisOf(record)}: a geometry figure and a count, neither of them a distance.`,
    record.satellitesDisregarded ? INSTRUMENTS_N2K.satellitesDisregarded : null,
    gradeSentence(tier),
  );
  return { label, value, source, tone: tier === 'ordinary' ? 'quiet' : 'caution' };
}

/**
 * A disregarded count moves from the second argument to the third, so it is shown but not used.
 * HDOP 0.9 with 0 satellites reads "HDOP 0.9 · 0 SV AS SENT · NOT USED".
 */
const basisOf = ({ hdop, satellites, satellitesDisregarded }: N2kFixCycleRecord): string =>
  satellitesDisregarded ? basisPhrase(hdop, null, satellites) : basisPhrase(hdop, satellites);

/**
 * Starts in lower case so that it can stand inside a sentence; callers that begin with it raise
 * the first letter. It needs no more than a source, which lets the motion source be passed in
 * place of a whole record. A null PGN prints as "?".
 */
const from = ({ source }: Pick<N2kFixCycleRecord, 'source'>, pgn: string | number | null): string =>
  `from PGN ${pgn ?? '?'}, ${addressText(source)}.`;

function headingRow({ sources }: BusSnapshot, now: number): UsingRow {
  // Recency is judged by the heading message itself, not by the address: a device that still sends
  // other PGNs drops out once its heading stops.
  const heard = sources.filter(({ pgns }) =>
    pgns.some(({ verdict, lastAt }) => verdict === 'heading' && !hasStopped(lastAt, now)),
  );
  const senders = heard.map(({ address }) => addressText(address)).join(', ');
  return {
    label: INSTRUMENTS.headingLabel,
    value: INSTRUMENTS.headingNotUsed,
    source: sentences(
      senders && `PGN 127250 is arriving from ${senders}.`,
      INSTRUMENTS.headingBody,
    ),
    tone: 'quiet',
  };
}

/** The line that names other receivers which send positions too; null when there is none. */
export function otherReceivers({ otherPositionSources, cycle }: BusSnapshot): string | null {
  // Without a cycle there is no receiver in use to set the others against.
  if (otherPositionSources.length === 0 || !cycle) return null;
  const others = otherPositionSources.map(addressText).join(', ');
  const are = otherPositionSources.length === 1 ? 'is' : 'are';
  return `${upperFirst(others)} ${are} also sending positions; the one in use is ${addressText(cycle.record.source)}. ${INSTRUMENTS_N2K.multiplePositionsTail}`;
}

const addressText = (address: number): string => `${INSTRUMENTS_N2K.usingAddress} ${address}`;
