import { VdmAssembler } from '../ais/ais-armour.ts';
import { type FixCycleRecord, NmeaFixAssembler } from '../nmea/nmea-fix.ts';
import { NMEA_FIX_QUALITY_TUNING } from '../nmea/nmea-tuning.ts';
import { type NmeaSentence, readSentence } from '../nmea/sentences.ts';
import type { FixSample } from '../position-fix/fix-sample.ts';
import { RateWindow } from '../position-fix/rate-window.ts';
import {
  isProprietary,
  type ReadingVerdict,
  readingOf,
  type SentenceReading,
  verdictOf,
} from './sentence-reading.ts';
import { type Count, MAX_TALKERS, type TalkerSummary, TalkerTable } from './talker-table.ts';

export const DEFAULT_MAX_ROWS = 400;
export const PRESENT_WITHIN_MS = NMEA_FIX_QUALITY_TUNING.staleAfterMs;

export interface SentenceLogRow {
  /** 1, 2, 3 … since the last reset. */
  seq: number;
  at: number;
  raw: string;
  /** Null for a line that is no sentence. */
  talker: string | null;
  formatter: string | null;
  reading: SentenceReading;
}

export interface MonitorCycle {
  record: FixCycleRecord;
  sample: FixSample | null;
  at: number;
}

export interface InstrumentSnapshot {
  /** When counting began. */
  since: number;
  rows: SentenceLogRow[];
  rowsDropped: number;
  talkers: TalkerSummary[];
  talkersNotListed: number;
  talkersPresent: number;
  /** Talkers that are not listed may be speaking too. */
  morePresent: boolean;
  sentencesPerSecond: number;
  other: Count;
  lastLineAt: number | null;
  totals: Record<ReadingVerdict, number>;
  cycle: MonitorCycle | null;
}

/** All that a reset starts anew. */
const newFeed = (now: () => number, assembler: NmeaFixAssembler) => ({
  since: now(),
  rows: [] as SentenceLogRow[],
  written: 0,
  lastLineAt: null as number | null,
  totals: { read: 0, ais: 0, heading: 0, notRead: 0, refused: 0 },
  talkers: new TalkerTable(),
  sentenceRate: new RateWindow(),
  assembler,
  messages: new VdmAssembler({ now }),
  cycle: null as MonitorCycle | null,
});

interface Options {
  now?: () => number;
  maxRows?: number;
  assembler?: () => NmeaFixAssembler;
}

/** Keeps what there is to tell of an NMEA 0183 feed: who speaks, about what, what is made of it. */
export class InstrumentMonitor {
  readonly #now: () => number;
  readonly #maxRows: number;
  readonly #newAssembler: () => NmeaFixAssembler;
  #feed: ReturnType<typeof newFeed>;

  constructor({
    now = Date.now,
    maxRows = DEFAULT_MAX_ROWS,
    assembler = () => new NmeaFixAssembler({ now }),
  }: Options = {}) {
    this.#now = now;
    this.#maxRows = maxRows;
    this.#newAssembler = assembler;
    this.#feed = newFeed(now, assembler());
  }

  accept(lines: readonly string[]): void {
    for (const line of lines) this.#acceptOne(line);
  }

  /** What was half received belongs to no fix of the next connection. */
  connectionLost(): void {
    this.#feed.assembler.flush();
  }

  reset(): void {
    this.#feed = newFeed(this.#now, this.#newAssembler());
  }

  snapshot(): InstrumentSnapshot {
    const now = this.#readClock();
    const { since, rows, written, lastLineAt, totals, talkers, sentenceRate, cycle } = this.#feed;
    talkers.forgetSilent(now);
    const listed = talkers.list(now, since);
    const present = listed.filter(({ lastAt }) => now - lastAt <= PRESENT_WITHIN_MS).length;
    return {
      since,
      rows: [...rows],
      rowsDropped: written - rows.length,
      talkers: listed,
      talkersNotListed: talkers.notListed,
      talkersPresent: present,
      morePresent: talkers.notListed > 0 && present >= MAX_TALKERS,
      sentencesPerSecond: sentenceRate.perSecond(now, since),
      other: talkers.other(now, since),
      lastLineAt,
      totals: { ...totals },
      cycle,
    };
  }

  #acceptOne(line: string): void {
    const now = this.#readClock();
    const feed = this.#feed;
    const result = readSentence(line);
    const address = result.ok ? shownAddress(result.sentence) : { talker: null, formatter: null };
    const reading: SentenceReading = result.ok
      ? readingOf(result.sentence, line, feed.messages)
      : { kind: 'refused', reason: result.reason };
    const verdict = verdictOf(reading);

    feed.lastLineAt = now;
    feed.totals[verdict] += 1;
    feed.written += 1;
    feed.rows.push({ seq: feed.written, at: now, raw: line, ...address, reading });
    if (feed.rows.length > this.#maxRows) feed.rows.shift();
    if (address.talker !== null) {
      feed.sentenceRate.add(now);
      feed.talkers.count(address.talker, address.formatter, verdict, now);
    }
    this.#followFix(line, now);
  }

  #followFix(line: string, at: number): void {
    const { assembler } = this.#feed;
    const outcome = assembler.accept(line);
    const record = assembler.lastCycle;
    if (outcome.kind === 'pending' || !record) return;
    this.#feed.cycle = { record, sample: outcome.kind === 'fix' ? outcome.sample : null, at };
  }

  /** After the clock was set back, nothing counts as heard in the future. */
  #readClock(): number {
    const now = this.#now();
    const feed = this.#feed;
    if (now < (feed.lastLineAt ?? feed.since)) {
      feed.since = Math.min(feed.since, now);
      if (feed.lastLineAt !== null) feed.lastLineAt = now;
      if (feed.cycle) feed.cycle = { ...feed.cycle, at: Math.min(feed.cycle.at, now) };
      feed.talkers.clockSetBack(now);
    }
    return now;
  }
}

/** A maker's sentences stand under P and the maker's three letters, of which the talker has one. */
const shownAddress = (sentence: NmeaSentence): { talker: string; formatter: string } => {
  const { talker, formatter } = sentence;
  return isProprietary(sentence)
    ? { talker: talker + formatter.slice(0, 2), formatter: formatter.slice(2) }
    : { talker, formatter };
};
