import { elapsedMs } from '../../lib/elapsed.ts';
import { type NmeaSentence, readNonNegative } from '../nmea/sentences.ts';

/** One sentence of an AIS message: the whole of it, or one of up to nine parts. */
export interface VdmFragment {
  /** VDO is what the boat's own transponder sends. */
  formatter: 'VDM' | 'VDO';
  total: number;
  /** From 1 to `total`. */
  index: number;
  sequenceId: string;
  channel: string;
  payload: string;
  /** Bits that fill up the last character. */
  fillBits: number;
}

const MAX_FRAGMENTS = 9;
const MAX_FILL_BITS = 5;

export function readVdm({ formatter, fields }: NmeaSentence): VdmFragment | null {
  if (formatter !== 'VDM' && formatter !== 'VDO') return null;
  const total = readWhole(fields[0]);
  const index = readWhole(fields[1]);
  const payload = fields[4]?.trim() ?? '';
  const fillBits = fields[5]?.trim() ? readWhole(fields[5]) : 0;
  if (total === null || total < 1 || total > MAX_FRAGMENTS) return null;
  if (index === null || index < 1 || index > total) return null;
  if (fillBits === null || fillBits > MAX_FILL_BITS) return null;
  if (payload === '' || !isArmoured(payload)) return null;
  return {
    formatter,
    total,
    index,
    sequenceId: fields[2]?.trim() ?? '',
    channel: fields[3]?.trim().toUpperCase() ?? '',
    payload,
    fillBits,
  };
}

function readWhole(field: string | undefined): number | null {
  const value = readNonNegative(field);
  return Number.isInteger(value) ? value : null;
}

/** What each character of a payload stands for, by its code: "0" to "W", then "`" to "w". */
const SIX_BITS = new Uint8Array(128).fill(0xff);
for (let code = 48; code < 88; code++) SIX_BITS[code] = code - 48;
for (let code = 96; code < 120; code++) SIX_BITS[code] = code - 56;

function isArmoured(payload: string): boolean {
  for (let at = 0; at < payload.length; at++) {
    if (!(SIX_BITS[payload.charCodeAt(at)]! < 64)) return false;
  }
  return true;
}

/** Reads the bits of a message out of its payload, in which each character holds six. */
export class BitReader {
  readonly length: number;
  readonly #payload: string;

  constructor(payload: string, fillBits = 0) {
    this.#payload = payload;
    this.length = Math.max(0, payload.length * 6 - fillBits);
  }

  /** Up to 30 bits, the highest first. Whoever asks has seen that the message is long enough. */
  unsigned(start: number, length: number): number {
    let value = 0;
    for (let at = start, left = length; left > 0; ) {
      const skipped = at % 6;
      const count = Math.min(6 - skipped, left);
      const six = SIX_BITS[this.#payload.charCodeAt((at / 6) | 0)]!;
      value = (value << count) | ((six >> (6 - skipped - count)) & ((1 << count) - 1));
      at += count;
      left -= count;
    }
    return value;
  }

  signed(start: number, length: number): number {
    const value = this.unsigned(start, length);
    return value >= 2 ** (length - 1) ? value - 2 ** length : value;
  }

  text(start: number, length: number): string | null {
    return this.rawText(start, length).trim() || null;
  }

  /** With its blanks. "@" ends a text, and so does the message. */
  rawText(start: number, length: number): string {
    const end = Math.min(start + length, this.length);
    let text = '';
    for (let at = start; at + 6 <= end; at += 6) {
      const code = this.unsigned(at, 6);
      if (code === 0) break;
      text += String.fromCharCode(code < 32 ? code + 64 : code);
    }
    return text;
  }
}

export const VDM_ASSEMBLER_LIMITS = { maxInFlight: 16, fragmentTtlMs: 30_000 };

export interface VdmAssemblerOptions {
  limits?: typeof VDM_ASSEMBLER_LIMITS;
  now?: () => number;
}

export type VdmAssembly =
  | { kind: 'complete'; formatter: VdmFragment['formatter']; bits: BitReader }
  | { kind: 'pending' }
  | { kind: 'dropped'; reason: 'outOfOrder' };

/** A message of which more parts are to come. */
interface OpenMessage {
  formatter: VdmFragment['formatter'];
  total: number;
  startedAt: number;
  next: number;
  payload: string;
}

/** Joins the parts of messages that are too long for one sentence. */
export class VdmAssembler {
  /** Unfinished messages by channel and sequence identifier, the oldest first. */
  readonly #open = new Map<string, OpenMessage>();
  readonly #limits: typeof VDM_ASSEMBLER_LIMITS;
  readonly #now: () => number;

  constructor({ limits = VDM_ASSEMBLER_LIMITS, now = Date.now }: VdmAssemblerOptions = {}) {
    this.#limits = limits;
    this.#now = now;
  }

  accept(fragment: VdmFragment): VdmAssembly {
    const { formatter, total, index, payload, fillBits } = fragment;
    if (total === 1) return { kind: 'complete', formatter, bits: new BitReader(payload, fillBits) };

    const now = this.#now();
    this.#dropOld(now);
    const key = `${fragment.channel}|${fragment.sequenceId}`;
    const open = this.#open.get(key);
    if (index === 1) {
      this.#open.delete(key);
      this.#makeRoom();
      this.#open.set(key, { formatter, total, startedAt: now, next: 2, payload });
      return { kind: 'pending' };
    }
    if (open?.next !== index || open.total !== total) {
      this.#open.delete(key);
      return { kind: 'dropped', reason: 'outOfOrder' };
    }
    open.payload += payload;
    open.next++;
    if (index < total) return { kind: 'pending' };
    this.#open.delete(key);
    return {
      kind: 'complete',
      formatter: open.formatter,
      bits: new BitReader(open.payload, fillBits),
    };
  }

  reset(): void {
    this.#open.clear();
  }

  #dropOld(now: number): void {
    for (const [key, { startedAt }] of this.#open) {
      if (elapsedMs(startedAt, now) > this.#limits.fragmentTtlMs) this.#open.delete(key);
    }
  }

  #makeRoom(): void {
    for (const oldest of this.#open.keys()) {
      if (this.#open.size < this.#limits.maxInFlight) return;
      this.#open.delete(oldest);
    }
  }
}
