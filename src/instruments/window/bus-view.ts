/*
 * Describes an NMEA 2000 network for the Instruments window by putting a monitor's snapshot, the
 * feed's status and the counters into words. The banner weighs the age of the last frame against
 * the status, and its headline also goes into the title. The figures in use, the talkers and the
 * chart line are built by other modules and only assembled here. The functions keep no state, so
 * the same input yields the same view.
 */
import { feedAdvice } from '../feeds/feed-advice.ts';
import { feedName } from '../feeds/feed-name.ts';
import {
  CAN_TRANSPORT_COUNTER_KEYS,
  type CanTransportCounters,
  type NmeaFeedStatus,
  type NmeaSource,
} from '../feeds/feed-records.ts';
import { feedReasonSentence } from '../feeds/nmea-words.ts';
import type { BusSnapshot } from './bus-monitor.ts';
import { sourceRows } from './bus-source-rows.ts';
import { busUsingRows, otherReceivers } from './bus-using-rows.ts';
import { CAN_REFUSALS, INSTRUMENTS_N2K, PGN_VERDICT_WORDS } from './bus-words.ts';
import { chartLine, type ReportedUse } from './chart-line.ts';
import {
  closedSentence,
  connectionLine,
  hasStopped,
  isReadOn,
  lastHeardLine,
  refusedBetween,
  refusedLine,
  STOPPED_AFTER_MS,
  sentences,
} from './feed-parts.ts';
import { attemptShown, duration, rate } from './formats.ts';
import { INSTRUMENTS } from './instruments-words.ts';
import { interfaceLines, type ReportedInterface } from './interface-lines.ts';
import type { InstrumentsView, ViewBanner, ViewLine, ViewTone } from './view-records.ts';

/**
 * Everything is taken at one moment. The time must be on the same clock as the times in the
 * snapshot and the status, because ages are found by subtracting them.
 */
export interface BusViewInput {
  now: number;
  bus: BusSnapshot;
  /** Null when it can't be read. */
  status: NmeaFeedStatus | null;
  source: NmeaSource;

  /**
   * Used for a CAN source; a gateway gets a line with its name instead.
   */
  canInterface: ReportedInterface;
  /** What the feed's counters stood at when this window began to count. */
  countersAtStart: CanTransportCounters | null;
  /**
   * Compared with the counters at the start, so that the line on refused frames covers the time of
   * this window.
   */
  counters: CanTransportCounters | null;
  chartUse: ReportedUse;
}

/** Whether a source carries an NMEA 2000 network. */
export const isBusSource = (source: NmeaSource | null): source is NmeaSource =>
  source?.kind === 'can' ||
  (source !== null && source.kind !== 'signalk' && source.format !== undefined);

/** The Instruments window for an NMEA 2000 network. */
export function describeBus(input: BusViewInput): InstrumentsView {
  const { now, bus, status, source, chartUse } = input;
  const banner = busBanner(input);
  const { note, rows } = busUsingRows(bus, status, now);
  return {
    title: `${INSTRUMENTS.title} · ${banner.headline}`,
    unauthenticated: INSTRUMENTS_N2K.unauthenticated,
    banner,
    connection: networkLines(input),
    chart: chartLine(chartUse, source),
    usingNote: note,
    using: rows,
    warning: otherReceivers(bus),
    talkers: sourceRows(bus, now),
    logNote: hasStopped(bus.lastFrameAt, now) ? INSTRUMENTS.historyNote : null,
  };
}

/**
 * The order of the checks decides the headline: no status first, then a network that has gone
 * quiet, then the kind of status. A stopped network thus outranks a closed feed, and the cases
 * below it may take it that a last frame, if there is one, is recent.
 */
function busBanner({ now, bus, status, source }: BusViewInput): ViewBanner {
  // Advice goes with the alarm tone alone and needs a status to be drawn from, so the banner for a
  // missing status carries none.
  const say = (headline: string, tone: ViewTone, ...body: (string | null)[]): ViewBanner => ({
    headline,
    tone,
    body: sentences(...body),
    advice: status && tone === 'alarm' ? feedAdvice(status, source) : null,
  });
  const place = source.kind === 'can' ? source.interface : feedName(source);
  if (!status) return say(INSTRUMENTS.noBridgeHeadline, 'alarm', INSTRUMENTS.noBridgeBody);
  // A network that was never heard has no last frame and passes on; the open case below tells
  // waiting from silence.
  if (bus.lastFrameAt !== null && hasStopped(bus.lastFrameAt, now))
    return say(
      INSTRUMENTS_N2K.stoppedHeadline,
      'alarm',
      `Nothing has arrived for ${duration(now - bus.lastFrameAt)}.`,
      readingSentence(status),
      INSTRUMENTS_N2K.stoppedTail,
    );
  switch (status.kind) {
    case 'off':
      return say(INSTRUMENTS.offHeadline, 'caution', INSTRUMENTS.offBody);
    case 'connecting':
      return say(
        INSTRUMENTS.connectingHeadline,
        'caution',
        `${INSTRUMENTS_N2K.connectingBody} ${place}.`,
        status.attempt > 1 ? `Attempt ${attemptShown(status.attempt)}.` : null,
      );
    case 'closed':
      // A closed feed whose network is still being read means that no position is coming, not that
      // the connection is gone.
      return isReadOn(status, bus.lastFrameAt, now)
        ? say(INSTRUMENTS.noPositionHeadline, 'alarm', feedReasonSentence(status.reason))
        : say(INSTRUMENTS.closedHeadline, 'alarm', closedSentence(status));
    case 'open': {
      if (bus.lastFrameAt !== null)
        return say(INSTRUMENTS_N2K.arrivingHeadline, 'live', arrivingSentence(bus));
      // Silence is counted from the later of two starts, the monitor's and the feed's. With the
      // monitor since 1 000 000, the feed open since 1 004 000 and now 1 006 000, it has lasted
      // 2000 ms, not 6000.
      const quietMs = now - Math.max(bus.since, status.since);
      return quietMs <= STOPPED_AFTER_MS
        ? say(INSTRUMENTS_N2K.waitingHeadline, 'caution', INSTRUMENTS_N2K.waitingBody)
        : say(
            INSTRUMENTS_N2K.silentHeadline,
            'alarm',
            `Nothing has arrived on ${place} in ${duration(quietMs)}.`,
            INSTRUMENTS_N2K.silentTail,
          );
    }
  }
}

/**
 * Follows the stopped headline, where it matters whether frames would still be seen if they came
 * back.
 */
function readingSentence(status: NmeaFeedStatus): string {
  switch (status.kind) {
    case 'open':
      return 'The network is still being read.';
    case 'connecting':
      return 'DUDAriva is starting to read it again.';
    case 'closed':
      return closedSentence(status);
    case 'off':
      return 'The network is not being read.';
  }
}

const arrivingSentence = ({ framesPerSecond, addressesPresent }: BusSnapshot): string =>
  `${rate(framesPerSecond)} frames a second from ${addressesPresent} ${
    addressesPresent === 1 ? 'address' : 'addresses'
  }.`;

/**
 * Off and closed share their words here; the banner is what tells them apart.
 */
const STATUS_WORDS = {
  off: 'NOT READING',
  connecting: 'STARTING',
  open: 'READING',
  closed: 'NOT READING',
} as const;

function networkLines(input: BusViewInput): ViewLine[] {
  const { now, bus, status, source, canInterface, countersAtStart, counters } = input;
  const { frames, framesPerSecond, other } = bus;
  // Works on the difference between two readings of the feed's counters, which were already
  // running when the window began to count.
  const refused = refusedBetween(
    countersAtStart,
    counters,
    CAN_TRANSPORT_COUNTER_KEYS,
    CAN_REFUSALS,
  );
  // Interface or gateway comes first, then the connection. That line is left out while a closed
  // feed's network is still being read, as it would say "NOT READING" beside arriving frames.
  return [
    ...(source.kind === 'can'
      ? interfaceLines(source.interface, canInterface)
      : [line(INSTRUMENTS_N2K.gatewayLabel, feedName(source), 'live')]),
    ...(isReadOn(status, bus.lastFrameAt, now) ? [] : [connectionLine(status, now, STATUS_WORDS)]),
    lastHeardLine(INSTRUMENTS_N2K.lastFrameLabel, bus.lastFrameAt, now),
    line(
      INSTRUMENTS_N2K.framesLabel,
      `${rate(framesPerSecond)} A SECOND · ${frames} SINCE THIS WINDOW OPENED`,
      frames === 0 ? 'quiet' : 'live',
    ),
    line(
      INSTRUMENTS_N2K.otherLabel,
      `${rate(other.perSecond)} A SECOND · ${other.frames} FRAMES SINCE THIS WINDOW OPENED · ${PGN_VERDICT_WORDS.notRead}`,
      'quiet',
    ),
    refusedLine(refused),
    aisLine(bus),
  ];
}

function aisLine({ ais }: BusSnapshot): ViewLine {
  const { outOfOrder, orphaned, timedOut, evicted, overLength, short } = ais.fastPacket;
  // Six ways for a message in several frames to fail are added into one figure: 2 out of order, 1
  // orphaned and 1 timed out read "4 DISCARDED IN REASSEMBLY". Unlike the unusable ones, these are
  // shown even at zero.
  const discarded = outOfOrder + orphaned + timedOut + evicted + overLength + short;
  const counts = [
    `${ais.targets} AS TARGETS`,
    `${ais.ownShip} OWN SHIP`,
    `${ais.refused} REFUSED (AIDS TO NAVIGATION)`,
    `${ais.notVessel} NOT A VESSEL`,
    ...(ais.unusable > 0 ? [`${ais.unusable} UNUSABLE`] : []),
    `${discarded} DISCARDED IN REASSEMBLY`,
  ];
  return line(INSTRUMENTS_N2K.aisLabel, counts.join(' · '), ais.targets > 0 ? 'live' : 'quiet');
}

const line = (label: string, text: string, tone: ViewTone): ViewLine => ({ label, text, tone });
