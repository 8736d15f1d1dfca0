import { createPublicKey, type JsonWebKey, verify } from 'node:crypto';
import { type Fields, isRecord, membersOf, parseJson } from '../../../../src/lib/unknown-values.ts';
import { b64url, fromB64url, sha256 } from '../hub-encoding.ts';

/** Signed texts of three parts, as the account service and phones write them: ES256 only. */

const COORDINATE_BYTES = 32;
const SIGNATURE_BYTES = 64;

export interface P256PublicJwk extends JsonWebKey {
  kty: 'EC';
  crv: 'P-256';
  x: string;
  y: string;
  kid?: string;
}

export interface DecodedJws {
  header: Fields;
  payload: Fields;
  signingInput: string;
  signature: Buffer;
}

export const encodeJson = (value: unknown): string => b64url(Buffer.from(JSON.stringify(value)));

export function decodeJson(segment: string | undefined): Fields | null {
  const bytes = fromB64url(segment);
  if (!bytes) return null;
  try {
    const value = parseJson(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

export function decodeCompact(text: unknown): DecodedJws | null {
  if (typeof text !== 'string') return null;
  const segments = text.split('.');
  const [header, payload] = [decodeJson(segments[0]), decodeJson(segments[1])];
  const signature = fromB64url(segments[2]);
  if (segments.length !== 3 || !header || !payload || !signature) return null;
  return { header, payload, signingInput: segments.slice(0, 2).join('.'), signature };
}

export const verifySignature = (jws: DecodedJws, key: P256PublicJwk): boolean =>
  verifyRaw(Buffer.from(jws.signingInput, 'ascii'), jws.signature, key);

/** Verifies a signature in its raw form, r followed by s. False also for an invalid key. */
export function verifyRaw(message: Buffer, signature: Buffer, jwk: P256PublicJwk): boolean {
  if (signature.length !== SIGNATURE_BYTES) return false;
  const key = publicKeyOf(jwk);
  return key !== null && verify('sha256', message, { key, dsaEncoding: 'ieee-p1363' }, signature);
}

/** Null for coordinates of the right length that are no point of the curve. */
function publicKeyOf({ kty, crv, x, y }: P256PublicJwk) {
  try {
    return createPublicKey({ key: { kty, crv, x, y }, format: 'jwk' });
  } catch {
    return null;
  }
}

export function isP256PublicJwk(value: unknown): value is P256PublicJwk {
  const { kty, crv, x, y, d } = membersOf(value);
  return (
    kty === 'EC' &&
    crv === 'P-256' &&
    d === undefined &&
    [x, y].every((part) => fromB64url(part)?.length === COORDINATE_BYTES)
  );
}

/** The members in this order, without blanks: everybody else computes it so too. */
export const jwkThumbprint = ({ crv, kty, x, y }: P256PublicJwk): string =>
  b64url(sha256(JSON.stringify({ crv, kty, x, y })));
