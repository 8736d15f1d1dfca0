/*
 * Turns feed statuses, sources and CAN interface records into the text and tone that the settings
 * show. The status functions split an open feed further: without quietSince data is arriving, with
 * it the feed has gone quiet, and silence may add a reason. The tone also decides whether advice
 * is given, so changing what counts as an alarm changes both. No clock is read here; the caller
 * passes the time in.
 */
import { feedAdvice } from '../../instruments/feeds/feed-advice.ts';
import { feedName, gatewayPart } from '../../instruments/feeds/feed-name.ts';
import type {
  CanInterfaceInfo,
  NmeaFeedStatus,
  NmeaSource,
} from '../../instruments/feeds/feed-records.ts';
import { NMEA_SETTINGS as WORDS } from '../../instruments/feeds/nmea-words.ts';
import { closedSentence } from '../../instruments/window/feed-parts.ts';
import { NMEA2000_BITRATE } from '../../instruments/window/interface-lines.ts';
import type { ViewTone } from '../../instruments/window/view-records.ts';
import type { PositionSourceDescriptor } from '../position/sources/position-source.ts';
import { feedSilenceSentence, silenceExplanation, silenceStatusLine } from './no-traffic-words.ts';

/** What the position feed's settings build from figures and names. */

/** A source in one line, as its address is typed. */
export function feedSourceText(source: NmeaSource): string {
  switch (source.kind) {
    case 'serial':
    case 'can':
      return feedName(source);
    case 'udp':
      return `${source.host}:${source.port} · UDP${gatewayPart(source)}`;
    case 'tcp':
      return `${inBrackets(source.host)}:${source.port}${gatewayPart(source)}`;
    case 'signalk':
      return `${inBrackets(source.host)}:${source.port}`;
  }
}

/**
 * A host that holds a colon is an IPv6 address, whose own colons would run into the one before the
 * port. A host already in brackets stays as it is, so they are not doubled.
 */
const inBrackets = (host: string): string =>
  host.includes(':') && !host.startsWith('[') ? `[${host}]` : host;

export function feedStatusHeadline(status: NmeaFeedStatus): string {
  switch (status.kind) {
    case 'off':
      return WORDS.statusOff;
    case 'connecting':
      return WORDS.statusConnecting;
    case 'closed':
      return WORDS.statusClosed;
    case 'open':
      if (status.quietSince === undefined) return WORDS.statusOpen;
      return status.silence ? silenceStatusLine(status.silence) : WORDS.statusOpenQuiet;
  }
}

/** Automatic mode has nothing to read yet, which is no failure. */
const STILL_LOOKING = ['noSourceFound', 'networkNotPicked'];

/** How much the state matters to somebody who relies on the position. */
export function feedStatusTone(status: NmeaFeedStatus): ViewTone {
  // An open connection that has gone quiet is an alarm although the link stands, because no
  // position is coming through it.
  if (status.kind === 'open') return status.quietSince === undefined ? 'live' : 'alarm';
  return status.kind === 'closed' && !STILL_LOOKING.includes(status.reason) ? 'alarm' : 'quiet';
}

/** What to do about the state, unless its explanation says so. */
export function feedStatusAdvice(status: NmeaFeedStatus, source: NmeaSource | null): string | null {
  const isExplained = status.kind === 'open' && status.silence !== undefined;
  return feedStatusTone(status) === 'alarm' && !isExplained ? feedAdvice(status, source) : null;
}

export function feedStatusBody(
  status: NmeaFeedStatus,
  source: NmeaSource | null,
  now: number,
): string {
  switch (status.kind) {
    case 'off':
      return source ? WORDS.setNotStartedBody : WORDS.cleared;
    case 'connecting':
      return WORDS.connectingBody;
    case 'closed':
      return closedSentence(status);
    case 'open':
      // The quiet time is a plain difference, so now must come from the same clock as quietSince
      // and be in milliseconds.
      return status.quietSince === undefined
        ? WORDS.openBody
        : quietBody(status, source, now - status.quietSince);
  }
}

function quietBody(
  { silence }: Extract<NmeaFeedStatus, { kind: 'open' }>,
  source: NmeaSource | null,
  quietMs: number,
): string {
  const quiet = feedSilenceSentence(quietMs, source?.kind === 'can');
  // Only a UDP source with a known reason gets an explanation; the others are told just how long
  // it has been quiet.
  if (!silence || source?.kind !== 'udp') return quiet;
  const why = silenceExplanation(silence, source);
  // For firewallUnread the explanation follows the sentence on the quiet time; for other reasons
  // it takes that sentence's place.
  return silence.kind === 'firewallUnread' ? `${quiet} ${why}` : why;
}

/** When a change counts, by what the open chart takes its position from. */
export const FEED_TAKES_EFFECT: Readonly<
  Record<PositionSourceDescriptor['kind'] | 'unknown', string>
> = {
  browser: WORDS.takesEffectMachine,
  instrument: WORDS.takesEffectFeed,
  signalk: WORDS.takesEffectSignalK,
  unknown: WORDS.takesEffect,
};

export const pendingChoiceNote = (button: string): string =>
  `Choosing here only changes the fields below. The feed in use changes when you press ${button}.`;

const MODE_WORDS = {
  listenOnly: { word: WORDS.modeWordListenOnly, note: WORDS.modeListenOnly },
  normal: { word: WORDS.modeWordNormal, note: WORDS.modeNormal },
  unreadable: { word: WORDS.modeWordUnreadable, note: WORDS.modeUnreadable },
};

/** A CAN interface in a list. */
export function canInterfaceLine(info: CanInterfaceInfo): string {
  const { name, up, virtual, bitrate, mode, state } = info;
  const link = up ? WORDS.interfaceUp : WORDS.interfaceDown;
  if (virtual) return `${name} · ${link} · ${WORDS.interfaceVirtual}`;
  // Parts that are unknown or unremarkable drop out: a null bitrate, and the state ERROR-ACTIVE,
  // which is the normal one on a CAN bus. A null mode is still named, as unreadable.
  return [
    ...[name, link],
    ...(bitrate === null ? [] : [`${groupThousands(bitrate)} ${WORDS.bitsPerSecond}`]),
    MODE_WORDS[mode ?? 'unreadable'].word,
    ...(state === null || state === 'ERROR-ACTIVE' ? [] : [state]),
  ].join(' · ');
}

/** What is worth knowing of the interface that is chosen. */
export function canInterfaceNotes({ virtual, mode, bitrate }: CanInterfaceInfo): string[] {
  if (virtual) return [];
  // A null bitrate is unknown, not wrong, so it brings no note.
  const isOtherRate = bitrate !== null && bitrate !== NMEA2000_BITRATE;
  return [MODE_WORDS[mode ?? 'unreadable'].note, ...(isOtherRate ? [WORDS.bitrateNote] : [])];
}

/**
 * Puts a space wherever the digits that follow make whole groups of three: 250000 becomes 250 000.
 * The \B keeps one from appearing before the first digit, as it would with 250.
 */
export const groupThousands = (value: number): string =>
  String(Math.round(value)).replace(/\B(?=(\d{3})+$)/g, ' ');
