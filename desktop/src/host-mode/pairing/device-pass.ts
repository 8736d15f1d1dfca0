import * as v from 'valibot';
import { count, readerOf, record } from '../../../../src/lib/schema.ts';
import { isRecord, membersOf } from '../../../../src/lib/unknown-values.ts';
import { isSha256B64url } from '../hub-encoding.ts';
import { decodeCompact, type P256PublicJwk, verifySignature } from './hub-jws.ts';

/** The account service tells with a pass whose a phone is, and which key the phone holds. */

export const PASS_TYP = 'zavo-pass+jwt';
export const PASS_ISSUER = 'zavo-mirl-pass/1';
export const PASS_MAX_LIFETIME_S = 2_592_000;
const CLOCK_SKEW_S = 300;
/** Keys with such ids are published for trials: anybody can sign with them. */
const TEST_KID_PREFIX = 'TEST-';

const passClaims = v.pipe(
  record({
    iss: v.literal(PASS_ISSUER),
    /** The id of the account. */
    sub: v.pipe(v.string(), v.regex(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)),
    /** The thumbprint of the phone's own key. */
    cnf: record({ jkt: v.custom<string>(isSha256B64url) }),
    iat: count,
    exp: count,
  }),
  v.check(({ iat, exp }) => exp > iat && exp - iat <= PASS_MAX_LIFETIME_S),
);
export type PassClaims = v.InferOutput<typeof passClaims>;
const readClaims = readerOf(passClaims);

export type PassError =
  | 'malformed'
  | 'bad_alg'
  | 'bad_typ'
  | 'unknown_kid'
  | 'bad_signature'
  | 'bad_iss'
  | 'bad_claims'
  | 'not_yet_valid'
  | 'expired';

export type PassVerdict = { ok: true; claims: PassClaims } | { ok: false; error: PassError };

export interface PassKeys {
  keys: readonly P256PublicJwk[];
}

export function verifyPass(
  pass: unknown,
  { keys }: PassKeys,
  nowS: number,
  { admitsTestKeys = false } = {},
): PassVerdict {
  const refuse = (error: PassError): PassVerdict => ({ ok: false, error });
  const jws = decodeCompact(pass);
  if (!jws) return refuse('malformed');
  const { alg, typ, kid } = jws.header;
  if (alg !== 'ES256') return refuse('bad_alg');
  if (typ !== PASS_TYP) return refuse('bad_typ');
  const isTrusted = typeof kid === 'string' && (admitsTestKeys || !kid.startsWith(TEST_KID_PREFIX));
  const key = isTrusted ? keys.find((known) => known.kid === kid) : undefined;
  if (!key) return refuse('unknown_kid');
  if (!verifySignature(jws, key)) return refuse('bad_signature');
  if (jws.payload.iss !== PASS_ISSUER) return refuse('bad_iss');
  const claims = readClaims(jws.payload);
  if (!claims) return refuse('bad_claims');
  if (claims.iat > nowS + CLOCK_SKEW_S) return refuse('not_yet_valid');
  return nowS < claims.exp ? { ok: true, claims } : refuse('expired');
}

/** The key that a pass names, whether or not the pass itself holds. */
export const cnfJkt = (cnf: unknown): unknown => (isRecord(cnf) ? membersOf(cnf).jkt : undefined);
