/*
 * Turns the untrusted body of a call into checked values, or throws the refusal that the client
 * gets to see. inputOf comes first, and the others each take a field or a few from the object it
 * returns. What they give back is normalised, so callers should use the result and not the raw
 * input.
 */
import { authRefusal } from './accounts.ts';
import { type Call, isObject, readObject } from './call.ts';

/** What the page proves later: that the code went back to the one who asked. */
export interface Challenge {
  text: string;
  method: string;
}

const SHORTEST_PASSWORD = 6;
export const LONGEST_TEXT = 1_000;
const LONGEST_WORDS_BYTES = 4_000;

export function inputOf(call: Call): Record<string, unknown> {
  const input = readObject(call.body);
  if (!input) throw authRefusal(400, 'bad_json', 'Could not parse request body as JSON');
  return input;
}

/**
 * Without a challenge the result is null, not a refusal. A challenge that names no method counts
 * as 'plain'.
 */
export function challengeOf(input: Record<string, unknown>): Challenge | null {
  const { code_challenge: text, code_challenge_method: method } = input;
  if (typeof text !== 'string' || text === '') return null;
  return { text, method: typeof method === 'string' ? method : 'plain' };
}

export function emailOf(value: unknown): string {
  const email = typeof value === 'string' ? value.trim().toLowerCase() : '';
  if (isEmail(email)) return email;
  throw authRefusal(400, 'validation_failed', 'Unable to validate email address: invalid format');
}

/**
 * Asks only for one @ with something on both sides and no whitespace, so "ann@localhost" passes.
 */
export function isEmail(text: string): boolean {
  return text.length <= 255 && /^[^\s@]+@[^\s@]+$/.test(text);
}

/**
 * A missing, empty or overlong password gets 400 from textOf; one of 1 to 5 characters gets 422.
 */
export function newPasswordOf(value: unknown): string {
  const password = textOf(value, 'password');
  if (password.length >= SHORTEST_PASSWORD) return password;
  throw authRefusal(
    422,
    'weak_password',
    `Password should be at least ${SHORTEST_PASSWORD} characters.`,
    { weak_password: { reasons: ['length'] } },
  );
}

/** What people say of themselves, added to what is known; it travels in the header of every request. */
export function personalDataOf(value: unknown, known: Record<string, unknown> = {}) {
  const words = isObject(value) ? value : {};
  // Measures the merged data in bytes, as it would be stored, but returns only the new words. A
  // key sent again replaces its old value and counts once.
  if (Buffer.byteLength(JSON.stringify({ ...known, ...words })) <= LONGEST_WORDS_BYTES)
    return words;
  throw authRefusal(400, 'validation_failed', 'The data of an account is too long');
}

export function textOf(value: unknown, name: string): string {
  if (typeof value === 'string' && value !== '' && value.length <= LONGEST_TEXT) return value;
  throw authRefusal(400, 'validation_failed', `"${name}" is missing or not a text`);
}
