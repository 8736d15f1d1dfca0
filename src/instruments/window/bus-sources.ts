import { readHex } from '../../lib/hex.ts';
import { isFrameLine } from '../n2k/frame.ts';
import { isFast, nameOfPgn, type PgnVerdict, verdictOfPgn } from '../n2k/pgn-policy.ts';
import { RateWindow } from '../position-fix/rate-window.ts';

export const BUS_MAX_SOURCES = 64;
export const BUS_FORGET_AFTER_MS = 300_000;

/** What one address sends of one PGN. */
export interface BusPgn {
  pgn: number;
  description: string | null;
  verdict: PgnVerdict;
  messages: number;
  perSecond: number;
  lastAt: number;
}

export interface BusSource {
  address: number;
  firstAt: number;
  lastAt: number;
  frames: number;
  /** The PGNs that are counted one by one. */
  pgns: BusPgn[];
  other: { frames: number; perSecond: number; lastAt: number } | null;
}

interface Tally {
  count: number;
  lastAt: number;
  readonly rate: RateWindow;
}

interface Listed {
  firstAt: number;
  lastAt: number;
  frames: number;
  readonly pgns: Map<number, Tally>;
  other: Tally | null;
}

/** Who talks on the bus, and what about: the addresses heard last, of all that there are. */
export class BusSources {
  readonly #listed = new Map<number, Listed>();
  readonly #heardAt = new Map<number, number>();

  /** Counts a line of this address; a message in several frames counts by its first. */
  count(line: string, pgn: number, address: number, now: number): void {
    this.#heardAt.set(address, now);
    const source = this.#listed.get(address) ?? this.#list(address, now);
    source.lastAt = now;
    source.frames++;
    if (nameOfPgn(pgn) === null) {
      source.other ??= newTally();
      add(source.other, now);
      return;
    }
    const tally = source.pgns.get(pgn) ?? newTally();
    source.pgns.set(pgn, tally);
    if (isLaterFrame(line, pgn)) tally.lastAt = now;
    else add(tally, now);
  }

  /** In order of their addresses. */
  list(now: number, since: number): BusSource[] {
    this.#forgetSilent(now);
    return [...this.#listed]
      .sort(([a], [b]) => a - b)
      .map(([address, { firstAt, lastAt, frames, pgns, other }]) => ({
        address,
        firstAt,
        lastAt,
        frames,
        pgns: [...pgns]
          .sort(([a], [b]) => a - b)
          .map(([pgn, tally]) => ({
            pgn,
            description: nameOfPgn(pgn),
            verdict: verdictOfPgn(pgn),
            messages: tally.count,
            perSecond: tally.rate.perSecond(now, since),
            lastAt: tally.lastAt,
          })),
        other: other && {
          frames: other.count,
          perSecond: other.rate.perSecond(now, since),
          lastAt: other.lastAt,
        },
      }));
  }

  get notListed(): number {
    return this.#heardAt.size - this.#listed.size;
  }

  /** How many addresses were heard within this time, also those that are not listed. */
  heardWithin(ms: number, now: number): number {
    return [...this.#heardAt.values()].filter((at) => now - at <= ms).length;
  }

  /** What lies ahead of the clock now was heard just before it was set back. */
  clockSetBack(now: number): void {
    for (const [address, at] of this.#heardAt) this.#heardAt.set(address, Math.min(at, now));
    for (const source of this.#listed.values()) {
      source.firstAt = Math.min(source.firstAt, now);
      for (const heard of [source, source.other, ...source.pgns.values()]) {
        if (heard) heard.lastAt = Math.min(heard.lastAt, now);
      }
    }
  }

  #list(address: number, now: number): Listed {
    if (this.#listed.size >= BUS_MAX_SOURCES) this.#listed.delete(this.#quietest());
    const source = { firstAt: now, lastAt: now, frames: 0, pgns: new Map(), other: null };
    this.#listed.set(address, source);
    return source;
  }

  #quietest(): number {
    const byAge = [...this.#listed].sort(
      ([a, { lastAt: aAt }], [b, { lastAt: bAt }]) => aAt - bAt || a - b,
    );
    return byAge[0]?.[0] ?? 0;
  }

  #forgetSilent(now: number): void {
    const isSilent = ({ lastAt }: { lastAt: number }) => now - lastAt > BUS_FORGET_AFTER_MS;
    for (const [address, source] of this.#listed) {
      if (isSilent(source)) this.#listed.delete(address);
      if (source.other && isSilent(source.other)) source.other = null;
      for (const [pgn, tally] of source.pgns) if (isSilent(tally)) source.pgns.delete(pgn);
    }
  }
}

const newTally = (): Tally => ({ count: 0, lastAt: 0, rate: new RateWindow() });

function add(tally: Tally, now: number): void {
  tally.count++;
  tally.lastAt = now;
  tally.rate.add(now);
}

/** The first byte of each frame of a long message counts the frames in its lower five bits. */
const isLaterFrame = (line: string, pgn: number): boolean =>
  isFast(pgn) && isFrameLine(line) && (readHex(line, 9, 11) & 31) !== 0;
