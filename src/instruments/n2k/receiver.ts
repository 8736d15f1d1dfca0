import {
  FAST_PACKET_LIMITS,
  FastPacketAssembler,
  type FastPacketCounters,
  type FastPacketLimits,
} from './fast-packet.ts';
import { isMessageLine, type N2kMessage, pgnOfLine, readFrame, readMessageLine } from './frame.ts';

export interface ReceiverOptions {
  /** Lines of other PGNs are passed over before they are read. */
  wants: (pgn: number) => boolean;
  /** Whether messages of this PGN may come in several frames. */
  isFast: (pgn: number) => boolean;
  now?: () => number;
  limits?: FastPacketLimits;
}

export interface ReceiverCounters {
  /** Every line, of any kind. */
  frames: number;
  malformed: number;
  unwanted: number;
  messages: number;
  fastPacket: FastPacketCounters;
}

/** Makes whole messages of the lines of one feed. */
export class N2kReceiver {
  readonly #wants: (pgn: number) => boolean;
  readonly #isFast: (pgn: number) => boolean;
  readonly #now: () => number;
  readonly #packets: FastPacketAssembler;
  readonly #counters = { frames: 0, malformed: 0, unwanted: 0, messages: 0 };

  constructor({ wants, isFast, now = Date.now, limits = FAST_PACKET_LIMITS }: ReceiverOptions) {
    this.#wants = wants;
    this.#isFast = isFast;
    this.#now = now;
    this.#packets = new FastPacketAssembler(limits);
  }

  get counters(): ReceiverCounters {
    return { ...this.#counters, fastPacket: this.#packets.counters };
  }

  accept(line: string): N2kMessage | null {
    this.#counters.frames++;
    const pgn = pgnOfLine(line);
    if (pgn === null) return this.#refuse('malformed');
    if (!this.#wants(pgn)) return this.#refuse('unwanted');

    const isWhole = isMessageLine(line);
    const read = isWhole ? readMessageLine(line) : readFrame(line);
    if (!read) return this.#refuse('malformed');
    const message = isWhole || !this.#isFast(pgn) ? read : this.#packets.accept(read, this.#now());
    if (message) this.#counters.messages++;
    return message;
  }

  /** Forgets half-received messages: the connection they came over is gone. */
  reset(): void {
    this.#packets.reset();
  }

  #refuse(why: 'malformed' | 'unwanted'): null {
    this.#counters[why]++;
    return null;
  }
}
