/*
 * Seals region, account and expiry into a tile token once the method, the session and the region
 * have passed, and sends the build tags along with it.
 */
import { type Reply, readObject } from '../call.ts';
import { SESSION_ERRORS } from '../questions.ts';
import type { ServerFunction } from '../server-function.ts';

const DEFAULT_REGION = 'NOAA_ENC';

/** Gives a signed-in person the right to read one region's tiles for a while. */
export const handle: ServerFunction = async (call, { accounts, lives, tileTokens, buildTags }) => {
  if (call.method !== 'POST') return refuse(405, 'method_not_allowed');
  const bearer = await accounts.bearer(call.headers);
  if (bearer.kind !== 'signed-in') return refuse(401, SESSION_ERRORS[bearer.kind]);
  const asked = readObject(call.body)?.region ?? DEFAULT_REGION;
  const tags = buildTags();
  // hasOwn keeps inherited names such as "constructor" from passing as a region.
  if (typeof asked !== 'string' || !Object.hasOwn(tags, asked)) {
    return refuse(404, 'region_not_available');
  }
  // Whole seconds, not milliseconds: at 1,000.7 s with a life of 900 s the grant ends at 1,900.
  const expiresAt = Math.floor(Date.now() / 1000) + lives.tileSeconds;
  const grant = { region: asked, userId: bearer.account.id, expiresAt };
  return {
    status: 200,
    body: {
      token: tileTokens.seal(grant),
      expires_at: expiresAt,
      build_tag: tags[asked],
      build_tags: tags,
      region: asked,
    },
  };
};

function refuse(status: number, error: string): Reply {
  return { status, body: { error } };
}
