import type { Account, Accounts } from './accounts.ts';
import { type Call, Refusal } from './call.ts';

/** Who asks; nobody but a signed-in person gets an answer. */
export async function askerOf(call: Call, accounts: Accounts): Promise<Account> {
  const bearer = await accounts.bearer(call.headers);
  if (bearer.kind === 'signed-in') return bearer.account;
  throw new Refusal(401, { message: 'Your session has expired. Sign in again.' });
}

/** What a function that gives rights says to who has no session of a person. */
export const SESSION_ERRORS = {
  missing: 'missing_session',
  invalid: 'invalid_session',
  ended: 'invalid_session',
  deleted: 'invalid_session',
  anonymous: 'anonymous_session',
} as const;

export function needMethod(call: Call, method: 'GET' | 'POST'): void {
  if (call.method !== method)
    throw new Refusal(405, { message: `Only ${method} is answered here.` });
}

/** So many numbers with commas between them, or null when the parameter is missing. */
export function numbersIn(query: URLSearchParams, name: string, count: number): number[] | null {
  const text = query.get(name);
  if (text === null) return null;
  const numbers = text.split(',').map((part) => (part.trim() === '' ? Number.NaN : Number(part)));
  if (numbers.length === count && numbers.every(Number.isFinite)) return numbers;
  const wanted = count === 1 ? 'a number' : `${count} numbers with commas between them`;
  throw new Refusal(400, { message: `"${name}" must be ${wanted}.` });
}

export function limitIn(query: URLSearchParams, otherwise: number, most: number): number {
  const limit = numbersIn(query, 'limit', 1)?.[0] ?? otherwise;
  if (Number.isInteger(limit) && limit >= 1 && limit <= most) return limit;
  throw new Refusal(400, { message: `"limit" must be a whole number from 1 to ${most}.` });
}
