import { elapsedMs } from '../../lib/elapsed.ts';
import { MAX_MESSAGE_BYTES, type N2kMessage } from './frame.ts';

export const FAST_PACKET_LIMITS = {
  maxLength: MAX_MESSAGE_BYTES,
  maxOpen: 32,
  timeoutMs: 1000,
};
export type FastPacketLimits = typeof FAST_PACKET_LIMITS;

/** What became of the packets; all but the first say why one was lost. */
export interface FastPacketCounters {
  completed: number;
  outOfOrder: number;
  orphaned: number;
  overLength: number;
  timedOut: number;
  evicted: number;
  short: number;
}

/** A message of which more frames are to come. */
interface OpenMessage {
  sequence: number;
  start: number;
  bytes: Uint8Array;
  filled: number;
  nextFrame: number;
}

/** Bytes of the message in the first frame, which also holds its length, and in each later one. */
const FIRST_BYTES = 6;
const LATER_BYTES = 7;

/**
 * Joins messages that are too long for one CAN frame. The first byte of each frame holds a sequence
 * number in its upper three bits and counts the frames in its lower five.
 */
export class FastPacketAssembler {
  /** By PGN and source, the oldest first. */
  readonly #open = new Map<number, OpenMessage>();
  readonly #limits: FastPacketLimits;
  readonly #counters: FastPacketCounters = {
    completed: 0,
    outOfOrder: 0,
    orphaned: 0,
    overLength: 0,
    timedOut: 0,
    evicted: 0,
    short: 0,
  };

  constructor(limits: FastPacketLimits = FAST_PACKET_LIMITS) {
    this.#limits = limits;
  }

  get counters(): FastPacketCounters {
    return { ...this.#counters };
  }

  /** The message that this frame completes, or null. */
  accept(frame: N2kMessage, now: number): N2kMessage | null {
    const { data } = frame;
    if (data.length < 2) return this.#lose('short');
    const sequence = data[0]! >> 5;
    const counter = data[0]! & 31;
    const key = frame.pgn * 256 + frame.source;
    return counter === 0
      ? this.#begin(key, sequence, frame, now)
      : this.#continue(key, sequence, counter, frame, now);
  }

  reset(): void {
    this.#open.clear();
  }

  #begin(key: number, sequence: number, frame: N2kMessage, now: number): N2kMessage | null {
    const { data } = frame;
    const length = data[1]!;
    if (this.#open.delete(key)) this.#counters.outOfOrder++;
    if (length > this.#limits.maxLength) return this.#lose('overLength');
    this.#dropOld(now);

    const bytes = new Uint8Array(length);
    const filled = Math.min(FIRST_BYTES, length, data.length - 2);
    copy(data, 2, bytes, 0, filled);
    if (filled === length) return this.#complete(frame, bytes);
    // Bytes of later frames would take the place of those that are missing here.
    if (filled < FIRST_BYTES) return this.#lose('short');

    if (this.#open.size >= this.#limits.maxOpen) this.#evictOldest();
    this.#open.set(key, { sequence, start: now, bytes, filled, nextFrame: 1 });
    return null;
  }

  #continue(
    key: number,
    sequence: number,
    counter: number,
    frame: N2kMessage,
    now: number,
  ): N2kMessage | null {
    const open = this.#open.get(key);
    if (!open) return this.#lose('orphaned');
    if (this.#isOld(open, now)) return this.#lose('timedOut', key);
    if (open.sequence !== sequence || open.nextFrame !== counter) {
      return this.#lose('outOfOrder', key);
    }
    const { bytes, filled } = open;
    const added = Math.min(LATER_BYTES, bytes.length - filled, frame.data.length - 1);
    copy(frame.data, 1, bytes, filled, added);
    open.filled += added;
    open.nextFrame++;
    if (open.filled === bytes.length) {
      this.#open.delete(key);
      return this.#complete(frame, bytes);
    }
    return added < LATER_BYTES ? this.#lose('short', key) : null;
  }

  #complete(frame: N2kMessage, data: Uint8Array): N2kMessage {
    this.#counters.completed++;
    return { ...frame, data };
  }

  #lose(why: keyof FastPacketCounters, key?: number): null {
    this.#counters[why]++;
    if (key !== undefined) this.#open.delete(key);
    return null;
  }

  #dropOld(now: number): void {
    for (const [key, open] of this.#open) {
      if (this.#isOld(open, now)) this.#lose('timedOut', key);
    }
  }

  #evictOldest(): void {
    for (const key of this.#open.keys()) {
      this.#lose('evicted', key);
      return;
    }
  }

  #isOld(open: OpenMessage, now: number): boolean {
    return elapsedMs(open.start, now) > this.#limits.timeoutMs;
  }
}

/** Faster than `set` of a view for the few bytes of a frame. */
function copy(from: Uint8Array, start: number, to: Uint8Array, at: number, count: number): void {
  for (let index = 0; index < count; index++) to[at + index] = from[start + index]!;
}
