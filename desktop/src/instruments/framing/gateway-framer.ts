import type { CountersOf, GatewayFormat } from '../../../../src/instruments/feeds/feed-records.ts';
import { BstDecoder } from './bst-decoder.ts';
import { LineCutter } from './line-cutter.ts';
import {
  type GatewayReading,
  readIkonvertLine,
  readN2kAsciiLine,
  readYdRawLine,
} from './n2k-gateway-formats.ts';
import { RateLimit } from './rate-limit.ts';

/** Ten times the rate of NMEA 0183: a busy backbone carries some 1500 frames a second. */
export const GATEWAY_FRAMER_LIMITS = {
  maxLineChars: 512,
  maxBufferChars: 4096,
  maxLinesPerWindow: 2000,
  rateWindowMs: 1000,
};

export interface GatewayFramerOptions {
  limits?: typeof GATEWAY_FRAMER_LIMITS;
  now?: () => number;
}

export type GatewayCounters = CountersOf<
  | 'forwarded'
  | 'malformed'
  | 'badChecksum'
  | 'status'
  | 'overLength'
  | 'overlong'
  | 'overRate'
  | 'bufferDropped'
>;

const LINE_READERS: Readonly<
  Record<Exclude<GatewayFormat, 'actisense-bst'>, (line: string) => GatewayReading>
> = {
  ydraw: readYdRawLine,
  'actisense-n2k-ascii': readN2kAsciiLine,
  ikonvert: readIkonvertLine,
};

/** Turns what a gateway sends of an NMEA 2000 bus into the lines that every reader takes. */
export class GatewayFramer {
  readonly format: GatewayFormat;
  readonly #lines: LineCutter;
  readonly #packets = new BstDecoder();
  readonly #rate: RateLimit;
  readonly #counters = {
    forwarded: 0,
    malformed: 0,
    badChecksum: 0,
    status: 0,
    overLength: 0,
    overRate: 0,
  };

  constructor(
    format: GatewayFormat,
    { limits = GATEWAY_FRAMER_LIMITS, now = Date.now }: GatewayFramerOptions = {},
  ) {
    this.format = format;
    this.#lines = new LineCutter(limits);
    this.#rate = new RateLimit(limits.maxLinesPerWindow, limits.rateWindowMs, now);
  }

  get counters(): GatewayCounters {
    const { forwarded, malformed, badChecksum, status, overLength, overRate } = this.#counters;
    const { overlong, bufferDropped } = this.#lines.counters;
    return {
      forwarded,
      malformed,
      badChecksum,
      status,
      overLength,
      overlong,
      overRate,
      bufferDropped,
    };
  }

  /** The lines that the text completes. */
  push(chunk: string): string[] {
    return this.#read(chunk).flatMap((reading) => {
      if (reading.kind !== 'line') this.#counters[reading.kind]++;
      else if (!this.#rate.admits()) this.#counters.overRate++;
      else {
        this.#counters.forwarded++;
        return reading.line;
      }
      return [];
    });
  }

  /** Between connections: forgets a line or packet in progress; the counters go on. */
  reset(): void {
    this.#lines.reset();
    this.#packets.reset();
  }

  #read(chunk: string): GatewayReading[] {
    if (this.format === 'actisense-bst') return this.#packets.push(chunk);
    return this.#lines.push(chunk).map(LINE_READERS[this.format]);
  }
}
