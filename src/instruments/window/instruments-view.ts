import { feedAdvice } from '../feeds/feed-advice.ts';
import { feedName } from '../feeds/feed-name.ts';
import {
  NMEA_TRANSPORT_COUNTER_KEYS,
  type NmeaFeedStatus,
  type NmeaInventory,
  type NmeaSource,
  type NmeaTransportCounters,
} from '../feeds/feed-records.ts';
import { foundAdvice, foundSentence } from '../feeds/found-words.ts';
import { feedReasonSentence } from '../feeds/nmea-words.ts';
import { chartLine, type ReportedUse } from './chart-line.ts';
import {
  closedSentence,
  connectionLine,
  hasStopped,
  isReadOn,
  lastHeardLine,
  type RefusedCounts,
  refusedBetween,
  refusedLine,
  STOPPED_AFTER_MS,
  sentences,
} from './feed-parts.ts';
import { attemptShown, duration, rate } from './formats.ts';
import type { InstrumentSnapshot } from './instrument-monitor.ts';
import { INSTRUMENTS, TRANSPORT_REFUSALS, VERDICT_WORDS } from './instruments-words.ts';
import { talkerRows, twoPositionsWarning } from './talker-rows.ts';
import { usingRows } from './using-rows.ts';
import type { InstrumentsView, ViewBanner, ViewLine, ViewTone } from './view-records.ts';

export interface InstrumentsViewInput {
  now: number;
  monitor: InstrumentSnapshot;
  /** Null when it can't be read. */
  status: NmeaFeedStatus | null;
  source: NmeaSource | null;
  /** What automatic mode has found. */
  found?: NmeaInventory | null;
  /** What the feed's counters stood at when this window began to count. */
  countersAtStart: NmeaTransportCounters | null;
  /** The counters as they stood when a sentence was last heard. */
  countersWhenHeard?: NmeaTransportCounters | null;
  /** The counters as they stood a few seconds ago. */
  countersLately?: NmeaTransportCounters | null;
  counters: NmeaTransportCounters | null;
  chartUse: ReportedUse;
}

/** The Instruments window for a feed of NMEA 0183 sentences, and for no feed at all. */
export function describeInstruments(input: InstrumentsViewInput): InstrumentsView {
  const { now, monitor, source, chartUse } = input;
  const banner = bannerFor(input);
  const { note, rows } = usingRows(input);
  return {
    title: `${INSTRUMENTS.title} · ${banner.headline}`,
    unauthenticated:
      source?.kind === 'serial' ? INSTRUMENTS.unauthenticatedDevice : INSTRUMENTS.unauthenticated,
    banner,
    connection: connectionLines(input),
    chart: chartLine(chartUse, source),
    usingNote: note,
    using: rows,
    warning: twoPositionsWarning(monitor, now),
    talkers: talkerRows(monitor, now),
    logNote: hasStopped(monitor.lastLineAt, now) ? INSTRUMENTS.historyNote : null,
  };
}

function bannerFor(input: InstrumentsViewInput): ViewBanner {
  const { status, source, monitor, now } = input;
  const say = (headline: string, tone: ViewTone, ...body: (string | null)[]): ViewBanner => {
    const refused = refusedLately(input);
    const advice =
      status && (tone === 'alarm' || refused) ? feedAdvice(status, source, refused) : null;
    return { headline, tone, body: sentences(...body), advice };
  };
  if (!status) return say(INSTRUMENTS.noBridgeHeadline, 'alarm', INSTRUMENTS.noBridgeBody);
  if (!source) return withoutSource(status, input.found);
  if (source.kind === 'signalk')
    return say(INSTRUMENTS.signalKHeadline, 'quiet', INSTRUMENTS.signalKBody);
  if (monitor.lastLineAt !== null && hasStopped(monitor.lastLineAt, now)) {
    const refused = refusedSince(input, input.countersWhenHeard);
    const what = refused ? 'No sentence' : 'Nothing';
    return say(
      INSTRUMENTS.stoppedHeadline,
      'alarm',
      `${what} has arrived for ${duration(now - monitor.lastLineAt)}.`,
      socketSentence(status),
      refused,
      INSTRUMENTS.stoppedTail,
    );
  }
  switch (status.kind) {
    case 'off':
      return say(INSTRUMENTS.offHeadline, 'caution', INSTRUMENTS.offBody);
    case 'connecting':
      return say(
        INSTRUMENTS.connectingHeadline,
        'caution',
        `Opening the connection to ${feedName(source)}.`,
        status.attempt > 1 ? `Attempt ${attemptShown(status.attempt)}.` : null,
      );
    case 'closed':
      return isReadOn(status, monitor.lastLineAt, now)
        ? say(INSTRUMENTS.noPositionHeadline, 'alarm', feedReasonSentence(status.reason))
        : say(INSTRUMENTS.closedHeadline, 'alarm', closedSentence(status));
    case 'open': {
      if (monitor.lastLineAt !== null)
        return say(
          INSTRUMENTS.arrivingHeadline,
          refusedLately(input) ? 'caution' : 'live',
          arrivingSentence(monitor),
          refusedLately(input) && INSTRUMENTS.mostRefused,
        );
      const quietMs = now - Math.max(monitor.since, status.since);
      if (quietMs <= STOPPED_AFTER_MS)
        return say(INSTRUMENTS.waitingHeadline, 'caution', INSTRUMENTS.waitingBody);
      return say(
        INSTRUMENTS.silentHeadline,
        'alarm',
        `The connection is open and no sentence has come through it in ${duration(quietMs)}.`,
        INSTRUMENTS.silentTail,
        refusedSince(input, input.countersAtStart),
      );
    }
  }
}

/** Automatic mode says why it has chosen none. */
function withoutSource(status: NmeaFeedStatus, found?: NmeaInventory | null): ViewBanner {
  const unset = { headline: INSTRUMENTS.noFeedHeadline, tone: 'quiet', advice: null } as const;
  if (status.kind !== 'closed') return { ...unset, body: INSTRUMENTS.noFeedBody };
  // One that is plugged in and can't be read has been found all the same.
  const unread =
    status.reason === 'noSourceFound' &&
    found?.sources.find(({ tier, state }) => tier === 'wired' && state !== 'identified');
  const body = unread ? foundSentence(unread, found!) : feedReasonSentence(status.reason);
  const advice = unread ? foundAdvice(unread) : feedAdvice(status, null);
  return advice
    ? { headline: INSTRUMENTS.noPositionHeadline, body, advice, tone: 'alarm' }
    : { ...unset, body };
}

function socketSentence(status: NmeaFeedStatus): string {
  switch (status.kind) {
    case 'open':
      return 'The connection is still open.';
    case 'connecting':
      return 'DUDAriva is opening the connection again.';
    case 'closed':
      return closedSentence(status);
    case 'off':
      return 'The connection is not open.';
  }
}

function arrivingSentence(monitor: InstrumentSnapshot): string {
  const { sentencesPerSecond, talkersPresent, morePresent } = monitor;
  const talkers = `${talkersPresent} ${talkersPresent === 1 ? 'talker' : 'talkers'}`;
  return `${rate(sentencesPerSecond)} a second from ${morePresent ? 'at least ' : ''}${talkers}.`;
}

/** Why most lines of the last seconds were refused; null when more came through. */
function refusedLately({ countersLately = null, counters }: InstrumentsViewInput) {
  const refused = refusedCounts(countersLately, counters);
  if (!refused || !counters || !countersLately) return null;
  const read = counters.forwarded - countersLately.forwarded;
  // A feed that was opened anew has started counting from 0.
  return refused.total > (read < 0 ? counters.forwarded : read) ? refused.most : null;
}

/** Silence may mean that what arrives can't be read. */
function refusedSince(
  { counters }: InstrumentsViewInput,
  before: NmeaTransportCounters | null = null,
): string | null {
  const refused = refusedCounts(before, counters);
  return refused && refused.total > 0
    ? `Lines ARE arriving and being refused before they reach DUDAriva: ${refused.text}.`
    : null;
}

const refusedCounts = (
  before: NmeaTransportCounters | null,
  now: NmeaTransportCounters | null,
): RefusedCounts<keyof NmeaTransportCounters> | null =>
  refusedBetween(before, now, NMEA_TRANSPORT_COUNTER_KEYS, TRANSPORT_REFUSALS);

const STATUS_WORDS = {
  off: 'OFF',
  connecting: 'CONNECTING',
  open: 'OPEN',
  closed: 'CLOSED',
} as const;

function connectionLines(input: InstrumentsViewInput): ViewLine[] {
  const { source, status, monitor, now, countersAtStart, counters } = input;
  const { other } = monitor;
  return [
    {
      label: sourceLabel(source),
      text: source ? feedName(source) : INSTRUMENTS.noAddress,
      tone: source ? 'live' : 'quiet',
    },
    ...(isReadOn(status, monitor.lastLineAt, now)
      ? []
      : [connectionLine(status, now, STATUS_WORDS)]),
    lastHeardLine(INSTRUMENTS.lastSentenceLabel, monitor.lastLineAt, now),
    {
      label: INSTRUMENTS.otherLabel,
      text:
        other.count === 0
          ? INSTRUMENTS.never
          : `${rate(other.perSecond)} A SECOND · ${other.count} SINCE THIS WINDOW OPENED · ${VERDICT_WORDS.notRead}`,
      tone: 'quiet',
    },
    refusedLine(refusedCounts(countersAtStart, counters)),
  ];
}

function sourceLabel(source: NmeaSource | null): string {
  if (source?.kind === 'serial') return INSTRUMENTS.deviceLabel;
  return source?.kind === 'signalk' ? INSTRUMENTS.signalKLabel : INSTRUMENTS.addressLabel;
}
