import { createHmac, timingSafeEqual } from 'node:crypto';
import { keptKey } from './kept-key.ts';

/** The right to read one region's tiles until `expiresAt` (epoch seconds). */
export interface TileGrant {
  region: string;
  userId: string;
  expiresAt: number;
}

/** The broker seals grants, the chart service opens them; both hold one key. */
export class TileTokens {
  readonly #key: Buffer;

  constructor(key: Buffer) {
    this.#key = key;
  }

  static fromFile(path: string): TileTokens {
    return new TileTokens(keptKey(path));
  }

  seal(grant: TileGrant): string {
    const body = Buffer.from(JSON.stringify(grant)).toString('base64url');
    return `${body}.${this.#mac(body).toString('base64url')}`;
  }

  /** Null for a token that is forged, damaged or past its time. */
  open(token: string, nowSeconds = Date.now() / 1000): TileGrant | null {
    const [body, mac] = token.split('.');
    if (!body || !mac) return null;
    const given = Buffer.from(mac, 'base64url');
    const wanted = this.#mac(body);
    if (given.length !== wanted.length || !timingSafeEqual(given, wanted)) return null;
    const grant = JSON.parse(Buffer.from(body, 'base64url').toString()) as TileGrant;
    return grant.expiresAt > nowSeconds ? grant : null;
  }

  #mac(body: string): Buffer {
    return createHmac('sha256', this.#key).update(body).digest();
  }
}
