import type { FeedSilence } from '../../../../src/instruments/feeds/feed-records.ts';
import { Alarm, type Timing } from './timing.ts';
import type { UdpPortCounters } from './udp-ports.ts';

export interface SilenceSurroundings {
  timing: Timing;
  /** While the feed is quiet, the reason is looked for again this often. */
  explainEveryMs: number;
  counters(): UdpPortCounters | null;
  /** What the system's firewall does to the port, where that can be read. */
  firewall: (() => Promise<FeedSilence | null>) | null;
  onFound(silence: FeedSilence | null): void;
}

/** A quiet UDP port gives no error: finds out why nothing comes. */
export class SilenceInquiry {
  readonly #around: SilenceSurroundings;
  readonly #again: Alarm;
  /** The number of datagrams from the wanted sender. */
  #own = 0;
  /** What had come when a line was last heard: it explains nothing of the silence since. */
  #mark = { accepted: 0, notLocal: 0, own: 0 };
  #found: FeedSilence | null = null;
  /** Counts the questions; an answer to an earlier one is void. */
  #question = 0;

  constructor(around: SilenceSurroundings) {
    this.#around = around;
    this.#again = new Alarm(around.timing);
  }

  datagramCame(): void {
    this.#own++;
  }

  lineCame(): void {
    const { accepted = 0, notLocal = 0 } = this.#around.counters() ?? {};
    this.#mark = { accepted, notLocal, own: this.#own };
  }

  begin(): void {
    const question = ++this.#question;
    this.#again.set(this.#around.explainEveryMs, () => this.begin());
    const { firewall } = this.#around;
    const onWire = this.#readWire();
    if (onWire || !firewall) {
      this.#find(onWire);
      return;
    }
    void firewall()
      .catch((): FeedSilence => ({ kind: 'firewallUnread' }))
      .then((answer) => {
        if (question === this.#question) this.#find(this.#readWire() ?? answer);
      });
  }

  end(): void {
    this.#question++;
    this.#again.cancel();
    this.#found = null;
  }

  #readWire(): FeedSilence | null {
    const counters = this.#around.counters();
    if (!counters) return null;
    const own = this.#own - this.#mark.own;
    if (own > 0) return { kind: 'unreadable' };
    if (counters.accepted - this.#mark.accepted > own) return { kind: 'otherSender' };
    return counters.notLocal > this.#mark.notLocal ? { kind: 'offNetwork' } : null;
  }

  #find(silence: FeedSilence | null): void {
    if (JSON.stringify(silence) === JSON.stringify(this.#found)) return;
    this.#found = silence;
    this.#around.onFound(silence);
  }
}
