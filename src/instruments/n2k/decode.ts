import type { NumberField, TextField } from './field.ts';

const TWO_32 = 2 ** 32;

/** A number in its unit; null when the field lies beyond the data or says that there is none. */
export function readNumber(data: Uint8Array, field: NumberField): number | null {
  const raw = field.bits === 64 ? readWide(data, field) : readRaw(data, field);
  if (raw === null || raw < field.least || (raw === -1 && field.filledIsNone)) return null;
  return raw * field.resolution;
}

/** Bytes from the first zero on are not part of a text, nor is what fills it up at its end. */
export function readText(data: Uint8Array, { offset, bits }: TextField): string | null {
  const start = offset / 8;
  let end = Math.min(start + bits / 8, data.length);
  const zero = data.indexOf(0, start);
  if (zero >= 0 && zero < end) end = zero;
  while (end > start && isFilling(data[end - 1]!)) end--;
  return end > start ? String.fromCharCode(...data.subarray(start, end)) : null;
}

/** 0xFF, "@", blanks and control characters that space text. */
const isFilling = (byte: number): boolean =>
  byte === 0xff || byte === 0x40 || byte === 0x20 || (byte >= 9 && byte <= 13);

function readRaw(data: Uint8Array, { offset, bits, signed, reserved }: NumberField): number | null {
  const raw = unsignedAt(data, offset, bits);
  if (raw === null) return null;
  const span = 2 ** bits;
  const highest = (signed ? span / 2 : span) - 1;
  if (signed && raw > highest) return raw - span;
  return raw > highest - reserved ? null : raw;
}

/** 64 bits are more than a number holds, but not more than a position needs. */
function readWide(data: Uint8Array, { offset, signed, reserved }: NumberField): number | null {
  const low = unsignedAt(data, offset, 32);
  const high = unsignedAt(data, offset + 32, 32);
  if (low === null || high === null) return null;
  const highest = (signed ? TWO_32 / 2 : TWO_32) - 1;
  if (high === highest && low > TWO_32 - 1 - reserved) return null;
  return (high > highest ? high - TWO_32 : high) * TWO_32 + low;
}

/** The bits from `offset` on, the lowest of each byte first; exact up to 48 of them. */
function unsignedAt(data: Uint8Array, offset: number, bits: number): number | null {
  if (offset + bits > data.length * 8) return null;
  let value = 0;
  for (let taken = 0; taken < bits; ) {
    const at = offset + taken;
    const within = at & 7;
    const count = Math.min(8 - within, bits - taken);
    const piece = (data[at >> 3]! >> within) & ((1 << count) - 1);
    value += piece * 2 ** taken;
    taken += count;
  }
  return value;
}
