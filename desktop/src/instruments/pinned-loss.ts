import {
  CHOSEN_FEED_STOPPED,
  type FeedLineBatch,
  type FeedLoss,
  type NmeaFeedStatus,
  type NmeaSource,
  type TaggedFeedStatus,
  whereOf,
} from '../../../src/instruments/feeds/feed-records.ts';
import { talkerOfSentence } from '../../../src/instruments/nmea/talkers.ts';
import { type SentSoFar, sentWith } from './framing/line-kinds.ts';
import { formatOf } from './records/nmea-source.ts';
import { sourceLabel } from './source-label.ts';

const MAX_TALKERS = 8;

/** Notices when the one source that the user chose stops after it had been sending. */
export class PinnedLoss {
  readonly #source: NmeaSource;
  readonly #talkers = new Set<string>();
  #sent: SentSoFar = 'nothing';
  #lost: FeedLoss | null = null;

  constructor(source: NmeaSource) {
    this.#source = source;
  }

  status(status: NmeaFeedStatus): void {
    if (status.kind === 'off') {
      this.#talkers.clear();
      this.#sent = 'nothing';
      this.#lost = null;
    } else if (status.kind !== 'open') this.#lose();
    else if (status.quietSince !== undefined && this.#sent !== 'ais') this.#lose();
  }

  /** True when these lines end a loss. */
  lines(lines: FeedLineBatch): boolean {
    if (lines.length === 0) return false;
    this.#sent = sentWith(this.#sent, lines);
    for (const line of lines) {
      if (this.#talkers.size >= MAX_TALKERS) break;
      const talker = talkerOfSentence(line);
      if (talker) this.#talkers.add(talker);
    }
    const ends = this.#lost !== null;
    this.#lost = null;
    return ends;
  }

  tag(status: NmeaFeedStatus): TaggedFeedStatus {
    return this.#lost ? { ...status, lost: this.#lost } : status;
  }

  /** The label stays the one from when the source stopped. */
  #lose(): void {
    if (this.#sent === 'nothing' || this.#lost) return;
    const fromLabel = pinnedLabel(this.#source, [...this.#talkers]);
    this.#lost = { fromLabel, why: CHOSEN_FEED_STOPPED };
  }
}

export function pinnedLabel(source: NmeaSource, talkers: readonly string[]): string {
  const { kind } = source;
  const isLine = kind === 'tcp' || kind === 'udp' || kind === 'serial';
  return sourceLabel({
    transport: kind,
    protocol: isLine ? (formatOf(source) ?? 'nmea0183') : kind,
    where: whereOf(source),
    talkers: isLine ? talkers : [],
  });
}
