import type { NmeaTransportCounters } from '../../../../src/instruments/feeds/feed-records.ts';
import { readSentence } from '../../../../src/instruments/nmea/sentences.ts';
import { LineCutter } from './line-cutter.ts';
import { RateLimit } from './rate-limit.ts';

export const NMEA_TRANSPORT_LIMITS = {
  maxLineChars: 512,
  maxBufferChars: 4096,
  maxSentencesPerWindow: 200,
  rateWindowMs: 1000,
};

export interface NmeaFramerOptions {
  limits?: typeof NMEA_TRANSPORT_LIMITS;
  now?: () => number;
}

/** Turns what an NMEA 0183 instrument sends into whole sentences that pass their checksum. */
export class NmeaFramer {
  readonly #lines: LineCutter;
  readonly #rate: RateLimit;
  readonly #counters = { forwarded: 0, badChecksum: 0, rateDropped: 0, notSentences: 0 };

  constructor({ limits = NMEA_TRANSPORT_LIMITS, now = Date.now }: NmeaFramerOptions = {}) {
    this.#lines = new LineCutter(limits);
    this.#rate = new RateLimit(limits.maxSentencesPerWindow, limits.rateWindowMs, now);
  }

  get counters(): NmeaTransportCounters {
    const { forwarded, badChecksum, rateDropped, notSentences } = this.#counters;
    const { overlong, bufferDropped } = this.#lines.counters;
    return { forwarded, badChecksum, overlong, rateDropped, bufferDropped, notSentences };
  }

  /** The sentences that the text completes. */
  push(chunk: string): string[] {
    return this.#lines.push(chunk).filter((line) => this.#passes(line));
  }

  /** Between connections: forgets a line in progress; the counters go on. */
  reset(): void {
    this.#lines.reset();
  }

  #passes(line: string): boolean {
    const outcome = refusalOf(line) ?? (this.#rate.admits() ? 'forwarded' : 'rateDropped');
    this.#counters[outcome]++;
    return outcome === 'forwarded';
  }
}

/** An address of five letters or digits, as all sentences have but those of some makers. */
const ADDRESS = /^[$!][A-Za-z0-9]{5}(?:[,*]|$)/;

function refusalOf(line: string): 'badChecksum' | 'notSentences' | null {
  if (!ADDRESS.test(line)) return 'notSentences';
  const read = readSentence(line);
  if (read.ok) return null;
  return read.reason === 'badChecksum' ? 'badChecksum' : 'notSentences';
}
