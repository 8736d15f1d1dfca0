import * as v from 'valibot';
import { readerOf, record } from '../../../../src/lib/schema.ts';
import { b64url, bytesOf, fromB64url, isCrockford, sha256 } from '../hub-encoding.ts';
import { HUB_ID_LENGTH } from '../hub-identity.ts';
import { isP256PublicJwk, jwkThumbprint, type P256PublicJwk, verifyRaw } from './hub-jws.ts';

/** How a phone proves that it holds its key, and which computer's key it saw. */

const PAIR_PROOF_LABEL = 'zavo-hub-pair/v1';
const MATCH_LABEL = 'ZAVO-HOST-MATCH-v1';
const DIGEST_BYTES = 32;

export type ProofError =
  | 'malformed'
  | 'bad_jwk'
  | 'key_mismatch'
  | 'bad_signature'
  | 'wrong_hub'
  | 'wrong_pin'
  | 'wrong_challenge';

export type ProofVerdict = { ok: true; jwk: P256PublicJwk } | { ok: false; error: ProofError };

export interface ExpectedProof {
  passJkt: string;
  hub: string;
  pin: string;
  challenge: string;
}

/** Null unless each of the three has its form. */
export function pairProofMessage(hub: string, challenge: string, pin: string): Buffer | null {
  const [challengeBytes, pinBytes] = [bytesOf(challenge, DIGEST_BYTES), bytesOf(pin, DIGEST_BYTES)];
  if (!isCrockford(hub, HUB_ID_LENGTH) || !challengeBytes || !pinBytes) return null;
  const label = Buffer.from(`${PAIR_PROOF_LABEL}\0${hub}`, 'ascii');
  return Buffer.concat([label, challengeBytes, pinBytes]);
}

const readProof = readerOf(
  record({
    hub: v.string(),
    pin: v.string(),
    chl: v.string(),
    jwk: v.optional(v.unknown()),
    sig: v.optional(v.unknown()),
  }),
);

/** The signature is read over what was sent, before that is compared with what should have been. */
export function verifyProof(proof: unknown, expected: ExpectedProof): ProofVerdict {
  const refuse = (error: ProofError): ProofVerdict => ({ ok: false, error });
  const sent = readProof(proof);
  if (!sent) return refuse('malformed');
  const { hub, pin, chl, jwk, sig } = sent;
  const message = pairProofMessage(hub, chl, pin);
  const signature = fromB64url(sig);
  if (!message || !signature) return refuse('malformed');
  if (!isP256PublicJwk(jwk)) return refuse('bad_jwk');
  if (jwkThumbprint(jwk) !== expected.passJkt) return refuse('key_mismatch');
  if (!verifyRaw(message, signature, jwk)) return refuse('bad_signature');
  if (hub !== expected.hub) return refuse('wrong_hub');
  if (pin !== expected.pin) return refuse('wrong_pin');
  return chl === expected.challenge ? { ok: true, jwk } : refuse('wrong_challenge');
}

export interface MatchInputs {
  pin: string;
  jkt: string;
  hubNonce: string;
  clientNonce: string;
}

/** Six digits that both screens show, equal only when nobody stands between them. */
export function matchingDigits({ pin, jkt, hubNonce, clientNonce }: MatchInputs): string {
  const parts = [pin, jkt, hubNonce, clientNonce].map((text) => bytesOf(text, DIGEST_BYTES));
  if (!parts.every((bytes) => bytes !== null)) {
    throw new Error('[hub] matching-code inputs are 32 bytes each, base64url');
  }
  const digest = sha256(Buffer.concat([Buffer.from(`${MATCH_LABEL}\0`, 'ascii'), ...parts]));
  return String(digest.readUInt32BE(0) % 1_000_000).padStart(6, '0');
}

export const clientCommit = (clientNonce: Uint8Array): string => b64url(sha256(clientNonce));
