import { generateKeyPairSync, type KeyObject, randomBytes, sign } from 'node:crypto';
import { b64url } from './hub-encoding.ts';
import { PASS_ISSUER, PASS_TYP } from './pairing/device-pass.ts';
import { encodeJson, jwkThumbprint, type P256PublicJwk } from './pairing/hub-jws.ts';
import { clientCommit, pairProofMessage } from './pairing/pair-proof.ts';

/** A key pair as the account service and phones hold one. */
export function p256Key(kid?: string): { key: KeyObject; jwk: P256PublicJwk } {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' });
  const jwk = publicKey.export({ format: 'jwk' }) as P256PublicJwk;
  return { key: privateKey, jwk: kid ? { ...jwk, kid } : jwk };
}

export const signRaw = (key: KeyObject, message: Buffer): string =>
  b64url(sign('sha256', message, { key, dsaEncoding: 'ieee-p1363' }));

export function compactJws(key: KeyObject, header: object, payload: object): string {
  const input = `${encodeJson(header)}.${encodeJson(payload)}`;
  return `${input}.${signRaw(key, Buffer.from(input))}`;
}

export const passIssuer = p256Key('zavo-pass-2026-10');

export interface PassChanges {
  header?: object;
  payload?: object;
  key?: KeyObject;
}

/** A phone with its own key, as far as pairing knows one. */
export function testPhone(account = '0e0b9c1a-11aa-4bbb-8ccc-123456789abc') {
  const { key, jwk } = p256Key();
  const jkt = jwkThumbprint(jwk);
  const nonce = randomBytes(32);
  return {
    jkt,
    jwk,
    commitment: clientCommit(nonce),
    clientNonce: b64url(nonce),
    pass(nowMs: number, { header, payload, key: signer = passIssuer.key }: PassChanges = {}) {
      const iat = Math.floor(nowMs / 1000);
      const claims = { iss: PASS_ISSUER, sub: account, cnf: { jkt }, iat, exp: iat + 86_400 };
      const type = { alg: 'ES256', typ: PASS_TYP, kid: passIssuer.jwk.kid };
      return compactJws(signer, { ...type, ...header }, { ...claims, ...payload });
    },
    proof(hub: string, pin: string, chl: string) {
      const message = pairProofMessage(hub, chl, pin) ?? Buffer.alloc(0);
      return { hub, pin, chl, jwk, sig: signRaw(key, message) };
    },
  };
}
