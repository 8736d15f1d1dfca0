import {
  AIS_FORMATTERS,
  DEPTH_FORMATTERS,
  HEADING_FORMATTERS,
  POSITION_SENDING_FORMATTERS,
} from '../feeds/instrument-kinds.ts';
import { Tally } from '../position-fix/tally.ts';
import type { ReadingVerdict } from './sentence-reading.ts';
import { TalkersHeard } from './talkers-heard.ts';

export const MAX_TALKERS = 64;
export const FORGET_AFTER_MS = 300_000;

/** Sentences that are counted by their name. */
const NAMED_FORMATTERS: ReadonlySet<string> = new Set([
  ...POSITION_SENDING_FORMATTERS,
  'GST',
  'VTG',
  ...HEADING_FORMATTERS,
  ...AIS_FORMATTERS,
  ...DEPTH_FORMATTERS,
]);

export interface Count {
  count: number;
  perSecond: number;
}

export interface FormatterSummary extends Count {
  formatter: string;
  /** What became of the first such sentence. */
  verdict: ReadingVerdict;
  lastAt: number;
}

export interface TalkerSummary {
  talker: string;
  /** A maker's own sentences, under P and the maker's letters. */
  proprietary: boolean;
  firstAt: number;
  lastAt: number;
  count: number;
  formatters: FormatterSummary[];
  /** The sentences that are not counted one by one. */
  other: (Count & { lastAt: number }) | null;
}

interface Talker {
  firstAt: number;
  lastAt: number;
  count: number;
  readonly formatters: Map<string, { readonly verdict: ReadingVerdict; readonly tally: Tally }>;
  other: Tally | null;
}

/** Who speaks on a feed, and what: the talkers heard last, of all that there are. */
export class TalkerTable {
  readonly #talkers = new Map<string, Talker>();
  readonly #heard = new TalkersHeard();
  readonly #other = new Tally();

  count(talker: string, formatter: string, verdict: ReadingVerdict, now: number): void {
    this.#heard.add(talker);
    const entry = this.#talkers.get(talker) ?? this.#list(talker, now);
    entry.lastAt = now;
    entry.count += 1;
    if (!NAMED_FORMATTERS.has(formatter)) {
      this.#other.add(now);
      entry.other ??= new Tally();
      entry.other.add(now);
      return;
    }
    const named = entry.formatters.get(formatter) ?? { verdict, tally: new Tally() };
    entry.formatters.set(formatter, named);
    named.tally.add(now);
  }

  forgetSilent(now: number): void {
    const isSilent = ({ lastAt }: { lastAt: number }) => now - lastAt > FORGET_AFTER_MS;
    for (const [talker, entry] of this.#talkers) {
      if (isSilent(entry)) this.#talkers.delete(talker);
      if (entry.other && isSilent(entry.other)) entry.other = null;
      for (const [formatter, { tally }] of entry.formatters)
        if (isSilent(tally)) entry.formatters.delete(formatter);
    }
  }

  /** What lies ahead of the clock now was heard just before it was set back. */
  clockSetBack(now: number): void {
    for (const entry of this.#talkers.values()) {
      entry.firstAt = Math.min(entry.firstAt, now);
      const tallies = [...entry.formatters.values()].map(({ tally }) => tally);
      for (const heard of [entry, entry.other, ...tallies])
        if (heard) heard.lastAt = Math.min(heard.lastAt, now);
    }
  }

  /** The talkers heard lately, in alphabetical order. */
  list(now: number, since: number): TalkerSummary[] {
    const summaryOf = (tally: Tally) => ({
      count: tally.count,
      perSecond: tally.perSecond(now, since),
      lastAt: tally.lastAt,
    });
    return inOrder(this.#talkers).map(([talker, entry]) => ({
      talker,
      proprietary: talker.length > 2,
      firstAt: entry.firstAt,
      lastAt: entry.lastAt,
      count: entry.count,
      formatters: inOrder(entry.formatters).map(([formatter, { verdict, tally }]) => ({
        formatter,
        verdict,
        ...summaryOf(tally),
      })),
      other: entry.other && summaryOf(entry.other),
    }));
  }

  other(now: number, since: number): Count {
    return { count: this.#other.count, perSecond: this.#other.perSecond(now, since) };
  }

  get notListed(): number {
    return Math.max(0, this.#heard.count - this.#talkers.size);
  }

  #list(talker: string, now: number): Talker {
    if (this.#talkers.size >= MAX_TALKERS) this.#talkers.delete(this.#quietest());
    const entry = { firstAt: now, lastAt: now, count: 0, formatters: new Map(), other: null };
    this.#talkers.set(talker, entry);
    return entry;
  }

  #quietest(): string {
    const byAge = [...this.#talkers].sort(([, a], [, b]) => a.lastAt - b.lastAt);
    return byAge[0]?.[0] ?? '';
  }
}

const inOrder = <Entry>(entries: ReadonlyMap<string, Entry>): [string, Entry][] =>
  [...entries].sort(([a], [b]) => (a < b ? -1 : 1));
