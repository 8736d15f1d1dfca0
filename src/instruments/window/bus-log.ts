import { elapsedMs } from '../../lib/elapsed.ts';
import { bytesToHex } from '../../lib/hex.ts';
import type { N2kMessage } from '../n2k/frame.ts';
import { type PgnVerdict, verdictOfPgn } from '../n2k/pgn-policy.ts';

export const BUS_DEFAULT_MAX_ROWS = 400;
/** One address fills no log with one kind of message. */
const SPACING_MS = 1000;
const RAW_BYTES = 48;

export type BusLogKind =
  'fix' | 'noFix' | 'aisTarget' | 'aisOwnShip' | 'aisRefused' | 'aisNotVessel' | 'aisUnusable';

export interface BusLogRow {
  /** 1, 2, 3 … since the last reset. */
  seq: number;
  at: number;
  source: number;
  pgn: number;
  kind: BusLogKind;
  verdict: PgnVerdict;
  /** A fix's latitude and longitude, or a vessel's MMSI. */
  subject: string | null;
  raw: string;
}

/** The latest messages that led to something, the oldest first. */
export class BusLog {
  readonly #maxRows: number;
  readonly #rows: BusLogRow[] = [];
  #written = 0;
  /** When each address last had a row for each PGN, of the few that are read. */
  readonly #lastAt = new Map<number, number>();

  constructor(maxRows: number) {
    this.#maxRows = maxRows;
  }

  get rows(): BusLogRow[] {
    return [...this.#rows];
  }

  get rowsDropped(): number {
    return this.#written - this.#rows.length;
  }

  add(message: N2kMessage, kind: BusLogKind, subject: string | null, at: number): void {
    const { pgn, source, data } = message;
    const key = pgn * 256 + source;
    if (elapsedMs(this.#lastAt.get(key) ?? Number.NEGATIVE_INFINITY, at) < SPACING_MS) return;
    this.#lastAt.set(key, at);
    const raw = bytesToHex(data.subarray(0, RAW_BYTES)) + (data.length > RAW_BYTES ? '…' : '');
    this.#written++;
    this.#rows.push({
      seq: this.#written,
      at,
      source,
      pgn,
      kind,
      verdict: verdictOfPgn(pgn),
      subject,
      raw,
    });
    if (this.#rows.length > this.#maxRows) this.#rows.shift();
  }
}
