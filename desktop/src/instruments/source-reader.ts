import { elapsedMs } from '../../../src/lib/elapsed.ts';
import type { FeedLineBatch } from '../../../src/site/veverer/instruments/feed-records.ts';
import {
  type InstrumentKind,
  kindsOfPgn,
  kindsOfSentence,
  orderedKinds,
} from '../../../src/site/veverer/instruments/instrument-kinds.ts';
import { isN2kLine, pgnOfLine } from '../../../src/site/veverer/position/n2k/frame.ts';
import { createOwnShipReader } from '../../../src/site/veverer/position/n2k/runtime.ts';
import { NmeaFixAssembler } from '../../../src/site/veverer/position/nmea/nmea-fix.ts';
import { QUIET_AFTER_MS } from './feeds/quiet-watch.ts';

/** AIS receivers in quiet waters hear something every few minutes only. */
const AIS_FRESH_MS = 60_000;

/** Reads a source's lines as far as the choice among several needs it. */
export class SourceReader {
  readonly #now: () => number;
  readonly #sentences = new NmeaFixAssembler();
  readonly #bus = createOwnShipReader();
  #fixAt: number | null = null;
  #aisAt: number | null = null;

  constructor(now: () => number) {
    this.#now = now;
  }

  /** Whether it has sent a position lately, and not one that it calls none. */
  get hasFix(): boolean {
    return this.#fixAt !== null && elapsedMs(this.#fixAt, this.#now()) <= QUIET_AFTER_MS;
  }

  get hasAis(): boolean {
    return this.#aisAt !== null && elapsedMs(this.#aisAt, this.#now()) <= AIS_FRESH_MS;
  }

  /** The kinds of data in the lines. */
  accept(lines: FeedLineBatch): InstrumentKind[] {
    const heard = new Set<InstrumentKind>();
    for (const line of lines) {
      for (const kind of kindsOfLine(line)) heard.add(kind);
      const outcome = isN2kLine(line) ? this.#bus.accept(line) : this.#sentences.accept(line);
      if (outcome.kind === 'fix') this.#fixAt = this.#now();
      if (outcome.kind === 'noFix') this.#fixAt = null;
    }
    if (heard.has('ais')) this.#aisAt = this.#now();
    return orderedKinds(heard);
  }

  /** What was half heard belongs to no fix after it. */
  connectionLost(): void {
    this.#sentences.flush();
    this.#bus.reset();
  }
}

export const isAisLine = (line: string): boolean => kindsOfLine(line).includes('ais');

const kindsOfLine = (line: string): readonly InstrumentKind[] =>
  isN2kLine(line) ? kindsOfPgn(pgnOfLine(line) ?? 0) : kindsOfSentence(line);
