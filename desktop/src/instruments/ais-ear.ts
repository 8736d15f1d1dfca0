import { decodeN2kAis } from '../../../src/instruments/ais/ais-n2k.ts';
import { aisSpeakerOf } from '../../../src/instruments/feeds/ais-speaker.ts';
import type { FeedLineBatch } from '../../../src/instruments/feeds/feed-records.ts';
import { isN2kLine, messageLine } from '../../../src/instruments/n2k/frame.ts';
import { isAisPgn, isFast } from '../../../src/instruments/n2k/pgn-policy.ts';
import { N2kReceiver } from '../../../src/instruments/n2k/receiver.ts';
import { isAisLine, isOwnAisLine } from './framing/line-kinds.ts';

/** A sentence, or a whole message of NMEA 2000 in one line. */
interface AisHeard {
  line: string;
  /** By the boat's own transponder. */
  isOwn: boolean;
}

/** Tells whom one source hears over AIS: other stations, or nobody but the boat's own transponder. */
export class AisEar {
  readonly #now: () => number;
  readonly #bus: N2kReceiver;
  /** When other vessels were last heard over the connection that is open now. */
  othersAt: number | null = null;
  /** When the boat's own transponder was. */
  ownAt: number | null = null;

  constructor(now: () => number) {
    this.#now = now;
    this.#bus = new N2kReceiver({ wants: isAisPgn, isFast, now });
  }

  accept(lines: FeedLineBatch): AisHeard[] {
    const heard = lines.filter(isAisLine).flatMap((line) => this.#hear(line) ?? []);
    for (const { isOwn } of heard) {
      if (isOwn) this.ownAt = this.#now();
      else this.othersAt = this.#now();
    }
    return heard;
  }

  /** The connection was lost. */
  reset(): void {
    this.#bus.reset();
    this.othersAt = null;
    this.ownAt = null;
  }

  #hear(line: string): AisHeard | null {
    if (!isN2kLine(line)) return { line, isOwn: isOwnAisLine(line) };
    // The first frames of a message don't tell whose it is.
    const message = this.#bus.accept(line);
    const speaker = message && aisSpeakerOf(decodeN2kAis(message));
    return speaker && { line: messageLine(message) ?? line, isOwn: speaker === 'own' };
  }
}
