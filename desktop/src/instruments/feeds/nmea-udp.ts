import type { FeedSilence, NmeaSource } from '../../../../src/instruments/feeds/feed-records.ts';
import { SILENT_AFTER_MS } from '../../../../src/instruments/silent-after.ts';
import { type FeedFramer, framerFor } from '../framing/feed-framer.ts';
import { QuietWatch } from './quiet-watch.ts';
import { atEndOf, type FeedEvents, RetryingFeed, type Try } from './retrying-feed.ts';
import { systemTiming, type Timing } from './timing.ts';
import type { UdpPortHub } from './udp-ports.ts';
import { SilenceInquiry } from './udp-silence.ts';

const NMEA_UDP_TUNING = {
  backoffStartMs: 1000,
  backoffMaxMs: 30_000,
  quietAfterMs: SILENT_AFTER_MS,
  explainEveryMs: 30_000,
};

/** What the system's firewall does to a UDP port; null when it lets datagrams in. */
export type FirewallReader = (port: number) => Promise<FeedSilence | null>;

export interface NmeaUdpSurroundings extends Timing {
  hub: UdpPortHub;
  /** Reads the firewall's rules; null on systems where that is not possible. */
  firewall: FirewallReader | null;
  tuning: typeof NMEA_UDP_TUNING;
}

/** Reads an instrument that sends its lines to a UDP port of this machine. */
export class NmeaUdpFeed extends RetryingFeed {
  readonly #source: Extract<NmeaSource, { kind: 'udp' }>;
  readonly #around: NmeaUdpSurroundings;
  readonly #framer: FeedFramer;

  constructor(
    source: Extract<NmeaSource, { kind: 'udp' }>,
    events: FeedEvents,
    around: Pick<NmeaUdpSurroundings, 'hub'> & Partial<NmeaUdpSurroundings>,
  ) {
    const surroundings = { ...systemTiming, firewall: null, tuning: NMEA_UDP_TUNING, ...around };
    super(events, surroundings, surroundings.tuning);
    this.#source = source;
    this.#around = surroundings;
    this.#framer = framerFor(source.format);
  }

  get counters() {
    return this.#framer.counters;
  }

  protected open(one: Try): void {
    const { hub, firewall, tuning } = this.#around;
    const { host, port } = this.#source;
    this.#framer.reset();
    const inquiry = new SilenceInquiry({
      timing: this.#around,
      explainEveryMs: tuning.explainEveryMs,
      counters: () => hub.counters(port),
      firewall: firewall && (() => firewall(port)),
      onFound: (silence) => {
        const { status } = this;
        if (status.kind !== 'open') return;
        const { silence: _, ...quietStatus } = status;
        this.publish(silence ? { ...quietStatus, silence } : quietStatus);
      },
    });
    const quiet = new QuietWatch(this.#around, tuning.quietAfterMs, (status) => {
      this.publish(status);
      if (status.quietSince === undefined) inquiry.end();
      else inquiry.begin();
    });
    const release = hub.subscribe(port, {
      from: host,
      onListening: () => {
        inquiry.lineCame();
        quiet.begin();
      },
      onDatagram: (text) => {
        inquiry.datagramCame();
        const lines = this.#framer.push(this.#ended(text));
        if (lines.length === 0) return;
        inquiry.lineCame();
        quiet.heard();
        this.forgetFailures();
        this.passOn(lines);
      },
      onClosed: (reason) => this.fail(one, reason),
    });
    atEndOf(one, () => {
      quiet.end();
      inquiry.end();
      release();
    });
  }

  /**
   * Many senders leave out the line end. Others cut the stream wherever a datagram is full: what was cut
   * would pass for a whole sentence without a checksum, so only a new sentence or a checksum ends one.
   */
  #ended(text: string): string {
    const { format } = this.#source;
    if (!format) return text.replace(/^(?=[$!])/, '\r\n').replace(/\*[\dA-F]{2}$/i, '$&\r\n');
    return format === 'actisense-bst' || /[\r\n]$/.test(text) ? text : `${text}\r\n`;
  }
}
