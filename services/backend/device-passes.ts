import { createECDH, createPrivateKey, type KeyObject, sign } from 'node:crypto';
import { join } from 'node:path';
import { keptKey } from '../kept-key.ts';

const KEY_ID = 'zavo-pass-2026-10';
const LIFETIME_S = 30 * 86_400;

/** Tells with a signed text whose a phone is. Boats know the key and ask nobody ashore. */
export class DevicePasses {
  readonly #key: KeyObject;
  readonly #publicJwk: object;

  constructor(secret: Buffer) {
    const pair = createECDH('prime256v1');
    pair.setPrivateKey(secret);
    const point = pair.getPublicKey();
    const [x, y] = [point.subarray(1, 33), point.subarray(33)].map(b64url);
    this.#publicJwk = { kty: 'EC', crv: 'P-256', x, y };
    const key = { ...this.#publicJwk, d: b64url(secret) };
    this.#key = createPrivateKey({ key, format: 'jwk' });
  }

  static fromFolder(dataDir: string): DevicePasses {
    return new DevicePasses(keptKey(join(dataDir, 'backend', 'device-pass-key')));
  }

  /** The public keys as text, in the form that the build setting has. */
  get publicKeys(): string {
    return JSON.stringify({ keys: [{ ...this.#publicJwk, kid: KEY_ID }] });
  }

  /** `thumbprint`: of the phone's own key. */
  issue(account: string, thumbprint: string, nowMs = Date.now()): string {
    const iat = Math.floor(nowMs / 1000);
    const claims = { iss: 'zavo-mirl-pass/1', sub: account, cnf: { jkt: thumbprint }, iat };
    const signed = [
      { alg: 'ES256', typ: 'zavo-pass+jwt', kid: KEY_ID },
      { ...claims, exp: iat + LIFETIME_S },
    ]
      .map((part) => b64url(Buffer.from(JSON.stringify(part))))
      .join('.');
    const signature = sign('sha256', Buffer.from(signed), {
      key: this.#key,
      dsaEncoding: 'ieee-p1363',
    });
    return `${signed}.${b64url(signature)}`;
  }
}

const b64url = (bytes: Uint8Array): string => Buffer.from(bytes).toString('base64url');
