import { asAutomaticFeedSignal, asAutomaticLoss } from '../../../instruments/feeds/feed-checks.ts';
import {
  type AutomaticFeedSignal,
  type FeedLoss,
  type NmeaSource,
  whereOf,
} from '../../../instruments/feeds/feed-records.ts';
import type { ValueStore } from '../../../lib/value-store.ts';
import {
  automaticVoice,
  networkFeedVoice,
  nmea2000Voice,
  serialFeedVoice,
  udpFeedVoice,
} from '../words/feed-voices.ts';
import type { SourceVoice } from '../words/source-voice.ts';

/**
 * What gives the position now. Whoever puts fixes together, judges them or speaks of them reads it
 * here, and nowhere else.
 */
export interface SourceInForce {
  /** The instrument's id. When it changes, nothing that was heard from the earlier one counts. */
  id: string;
  /** The words in which the application speaks of it. */
  voice: SourceVoice;
  /** What the user chose; null where the application chooses, and for the device's own location. */
  chosen: NmeaSource | null;
  /** The user wants no instrument to be read. */
  isOff: boolean;
  /** What the application says of the instrument that it chose. */
  signal: AutomaticFeedSignal | null;
  /** The instrument that stopped, while no other took its place. */
  loss: FeedLoss | null;
}

export type SourceWatch = Pick<ValueStore<SourceInForce>, 'get' | 'subscribe'>;

/** What is known of a feed: the user's choice, and its state as the core process last told it. */
export interface KnownFeed {
  chosen: NmeaSource | null;
  isAutomatic: boolean;
  status: unknown;
}

/** The source in force among the desktop's instruments; `before` stays until another is named. */
export function feedInForce(
  { chosen, isAutomatic, status }: KnownFeed,
  before = '',
): SourceInForce {
  const signal = chosen ? null : asAutomaticFeedSignal(status);
  return {
    id: chosen ? `${chosen.kind}:${whereOf(chosen)}` : (signal?.source.id ?? before),
    voice: voiceFor(chosen, isAutomatic),
    chosen,
    isOff: !chosen && !isAutomatic,
    signal,
    loss: asAutomaticLoss(status),
  };
}

export function voiceFor(chosen: NmeaSource | null, isAutomatic: boolean): SourceVoice {
  switch (chosen?.kind) {
    case 'serial':
      return serialFeedVoice;
    case 'udp':
      return udpFeedVoice;
    case 'can':
      return nmea2000Voice;
    default:
      return !chosen && isAutomatic ? automaticVoice : networkFeedVoice;
  }
}

/** A source that stays what it is for as long as the chart is open. */
export function steadySource(voice: SourceVoice, chosen: NmeaSource | null = null): SourceWatch {
  const source: SourceInForce = { id: '', voice, chosen, isOff: false, signal: null, loss: null };
  return { get: () => source, subscribe: () => () => {} };
}
