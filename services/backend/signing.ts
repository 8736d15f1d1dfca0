import { createHmac, timingSafeEqual } from 'node:crypto';
import { join } from 'node:path';
import { keptKey } from '../kept-key.ts';

/** What a token says of its bearer; row rules read the same record. */
export interface Claims extends Record<string, unknown> {
  role: 'anon' | 'authenticated';
  sub?: string;
  session_id?: string;
}

export type ReadToken =
  { kind: 'valid'; claims: Claims } | { kind: 'expired' } | { kind: 'invalid' };

const HEADER = encode({ alg: 'HS256', typ: 'JWT' });
/** Never changes while the key lives, so a client that was built once stays valid. */
const ANON_CLAIMS: Claims = { iss: 'local-backend', role: 'anon', exp: 4_102_444_800 };

export class Signer {
  readonly #key: Buffer;

  constructor(key: Buffer) {
    this.#key = key;
  }

  static fromFolder(dataDir: string): Signer {
    return new Signer(keptKey(join(dataDir, 'backend', 'signing-key')));
  }

  get anonKey(): string {
    return this.sign(ANON_CLAIMS);
  }

  sign(claims: Claims): string {
    const body = `${HEADER}.${encode(claims)}`;
    return `${body}.${this.#mac(body).toString('base64url')}`;
  }

  read(token: string, nowSeconds = Date.now() / 1000): ReadToken {
    const [header, payload, mac, ...rest] = token.split('.');
    if (!header || !payload || !mac || rest.length > 0) return { kind: 'invalid' };
    const given = Buffer.from(mac, 'base64url');
    const wanted = this.#mac(`${header}.${payload}`);
    if (given.length !== wanted.length || !timingSafeEqual(given, wanted)) {
      return { kind: 'invalid' };
    }
    const claims = JSON.parse(Buffer.from(payload, 'base64url').toString()) as Claims;
    if (typeof claims.exp === 'number' && claims.exp <= nowSeconds) return { kind: 'expired' };
    return { kind: 'valid', claims };
  }

  #mac(text: string): Buffer {
    return createHmac('sha256', this.#key).update(text).digest();
  }
}

/** The public client key, known before the service runs: the client is built with it. */
export function readAnonKey(dataDir: string): string {
  return Signer.fromFolder(dataDir).anonKey;
}

function encode(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url');
}
