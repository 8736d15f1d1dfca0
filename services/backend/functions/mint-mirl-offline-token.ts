/*
 * Exchanges a session and a list of region names for a token that offlineToken makes for that
 * account; a bad method, session or body is refused, in that order, before offlineToken is called.
 */
import { readObject } from '../call.ts';
import { SESSION_ERRORS } from '../questions.ts';
import type { ServerFunction } from '../server-function.ts';

const MOST_REGIONS = 10_000;

/** Lets a signed-in person look at the regions that can be taken along, and take the named ones. */
export const handle: ServerFunction = async (call, { accounts, offlineToken }) => {
  if (call.method !== 'POST') return { status: 405, body: { error: 'method_not_allowed' } };
  const bearer = await accounts.bearer(call.headers);
  if (bearer.kind !== 'signed-in') {
    return { status: 401, body: { error: SESSION_ERRORS[bearer.kind] } };
  }
  const { regions, device_id: device } = readObject(call.body) ?? {};
  if (!isRegionList(regions) || typeof device !== 'string' || device === '') {
    return { status: 400, body: { error: 'invalid_request' } };
  }
  return { status: 200, body: { token: offlineToken({ userId: bearer.account.id, regions }) } };
};

/**
 * The length is checked before the items, so a list above 10,000 is turned away without a walk
 * through it. An empty list passes.
 */
const isRegionList = (value: unknown): value is string[] =>
  Array.isArray(value) &&
  value.length <= MOST_REGIONS &&
  value.every((region) => typeof region === 'string');
