/** Hexadecimal text, read and written without a new string or array for each digit. */

const DIGITS = '0123456789ABCDEF';

const VALUES = new Int8Array(128).fill(-1);
for (let value = 0; value < 16; value++) {
  VALUES[DIGITS.charCodeAt(value)] = value;
  VALUES[DIGITS.toLowerCase().charCodeAt(value)] = value;
}

/** What a digit of either case stands for, by its character code; -1 for any other character. */
export const hexDigit = (code: number): number => VALUES[code] ?? -1;

/** The number that the characters from `start` up to `end` spell; -1 unless all are digits. */
export function readHex(text: string, start: number, end: number): number {
  if (start >= end) return -1;
  let value = 0;
  for (let at = start; at < end; at++) {
    const digit = hexDigit(text.charCodeAt(at));
    if (digit < 0) return -1;
    value = value * 16 + digit;
  }
  return value;
}

/** The bytes that two digits each spell from `start` to the end; null unless all are such pairs. */
export function readHexBytes(text: string, start: number): Uint8Array | null {
  const digits = text.length - start;
  if (digits < 0 || digits % 2 !== 0) return null;
  const bytes = new Uint8Array(digits / 2);
  for (let index = 0, at = start; index < bytes.length; index++, at += 2) {
    const high = hexDigit(text.charCodeAt(at));
    const low = hexDigit(text.charCodeAt(at + 1));
    if (high < 0 || low < 0) return null;
    bytes[index] = high * 16 + low;
  }
  return bytes;
}

export const toHex = (value: number, digits: number): string =>
  value.toString(16).toUpperCase().padStart(digits, '0');

export function bytesToHex(bytes: Uint8Array): string {
  let text = '';
  for (const byte of bytes) text += DIGITS[byte >> 4]! + DIGITS[byte & 15]!;
  return text;
}
