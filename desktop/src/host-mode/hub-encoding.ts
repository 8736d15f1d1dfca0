import { createHash } from 'node:crypto';

/** The forms that ids, tokens and digests of the boat's server take when they travel. */

export const CROCKFORD_ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
export const SHA256_B64URL_LENGTH = 43;

/** One character for each byte, from its low five bits. */
export const crockfordFromRandomBytes = (bytes: Uint8Array): string =>
  Array.from(bytes, (byte) => CROCKFORD_ALPHABET[byte & 31]).join('');

export const isCrockford = (text: string, length: number): boolean =>
  text.length === length && [...text].every((character) => CROCKFORD_ALPHABET.includes(character));

export const b64url = (bytes: Uint8Array): string => Buffer.from(bytes).toString('base64url');

/** Null for every text but the one that `b64url` writes for the same bytes. */
export function fromB64url(text: unknown): Buffer | null {
  if (typeof text !== 'string' || text === '') return null;
  const bytes = Buffer.from(text, 'base64url');
  return b64url(bytes) === text ? bytes : null;
}

/** Null unless the text stands for exactly that many bytes. */
export function bytesOf(text: unknown, length: number): Buffer | null {
  const bytes = fromB64url(text);
  return bytes?.length === length ? bytes : null;
}

export const sha256 = (bytes: Uint8Array | string): Buffer =>
  createHash('sha256').update(bytes).digest();

export const isSha256B64url = (value: unknown): value is string =>
  typeof value === 'string' &&
  value.length === SHA256_B64URL_LENGTH &&
  /^[A-Za-z0-9_-]+$/.test(value);
