/*
 * Ties a pass to one key of the caller's phone: the session is checked first, then the key's
 * thumbprint, and devicePasses issues the pass for account and thumbprint together.
 */
import { readObject } from '../call.ts';
import { SESSION_ERRORS } from '../questions.ts';
import type { ServerFunction } from '../server-function.ts';

/** Gives the phone of a signed-in person its pass. */
export const handle: ServerFunction = async (call, { accounts, devicePasses }) => {
  if (call.method !== 'POST') return { status: 405, body: { error: 'method_not_allowed' } };
  const bearer = await accounts.bearer(call.headers);
  if (bearer.kind !== 'signed-in') {
    return { status: 401, body: { error: SESSION_ERRORS[bearer.kind] } };
  }
  const thumbprint = readObject(call.body)?.jkt;
  // 43 letters, digits, "_" or "-" are what 32 bytes take in base64url without padding.
  if (typeof thumbprint !== 'string' || !/^[\w-]{43}$/.test(thumbprint)) {
    return { status: 400, body: { error: 'invalid_request' } };
  }
  return { status: 200, body: { pass: devicePasses.issue(bearer.account.id, thumbprint) } };
};
