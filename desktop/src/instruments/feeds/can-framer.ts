import type { CanTransportCounters } from '../../../../src/instruments/feeds/feed-records.ts';
import { LineCutter } from '../framing/line-cutter.ts';
import { RateLimit } from '../framing/rate-limit.ts';

const CAN_FRAMER_LIMITS = {
  maxLineChars: 80,
  maxBufferChars: 4096,
  maxFramesPerWindow: 2000,
  rateWindowMs: 1000,
};

/** What the capture says once it listens to the bus. */
const BOUND = '#bound';

const MAX_IDENTIFIER = 0x1fffffff;

type Refusal = Exclude<keyof CanTransportCounters, 'forwarded' | 'overlong' | 'bufferDropped'>;

/** Frames that an NMEA 2000 bus doesn't use for its messages. */
const OTHER_FRAMES: readonly [Refusal, RegExp][] = [
  ['remoteFrames', /^[\dA-F]{3}([\dA-F]{5})?#R\d?$/],
  ['fdFrames', /^[\dA-F]{3}([\dA-F]{5})?##[\dA-F]/],
  ['standardFrames', /^[\dA-F]{3}#([\dA-F]{2}){0,8}$/],
];

/** Reads what the capture of a CAN interface writes: a line for each frame on the bus. */
export class CanFramer {
  readonly #lines = new LineCutter(CAN_FRAMER_LIMITS);
  readonly #rate: RateLimit;
  readonly #counters = {
    forwarded: 0,
    malformed: 0,
    errorFrames: 0,
    remoteFrames: 0,
    fdFrames: 0,
    standardFrames: 0,
    overRate: 0,
  };

  constructor(now: () => number = Date.now) {
    const { maxFramesPerWindow, rateWindowMs } = CAN_FRAMER_LIMITS;
    this.#rate = new RateLimit(maxFramesPerWindow, rateWindowMs, now);
  }

  get counters(): CanTransportCounters {
    return { ...this.#counters, ...this.#lines.counters };
  }

  /** `isBound`: the capture has just said that it listens. */
  push(chunk: string): { isBound: boolean; frames: string[] } {
    const lines = this.#lines.push(chunk);
    const frames = lines
      .filter((line) => line !== BOUND)
      .map((line) => line.slice(line.lastIndexOf(' ') + 1).toUpperCase())
      .filter((frame) => this.#passes(frame));
    return { isBound: lines.includes(BOUND), frames };
  }

  reset(): void {
    this.#lines.reset();
  }

  #passes(frame: string): boolean {
    const refusal = this.#refusalOf(frame);
    this.#counters[refusal ?? 'forwarded']++;
    return refusal === null;
  }

  #refusalOf(frame: string): Refusal | null {
    if (!/^[\dA-F]{8}#([\dA-F]{2}){0,8}$/.test(frame))
      return OTHER_FRAMES.find(([, form]) => form.test(frame))?.[0] ?? 'malformed';
    // Error frames carry a mark above the identifier.
    if (Number.parseInt(frame.slice(0, 8), 16) > MAX_IDENTIFIER) return 'errorFrames';
    return this.#rate.admits() ? null : 'overRate';
  }
}
