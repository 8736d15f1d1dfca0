import { bytesToHex } from '../../lib/hex.ts';

export class DigestUnavailableError extends Error {
  override name = 'DigestUnavailableError';

  constructor() {
    super(
      'This page has no WebCrypto, so a downloaded chart pack cannot be verified. That usually means an insecure (http://) origin.',
    );
  }
}

/** SHA-256 as 64 lower-case hexadecimal digits. */
export async function sha256Hex(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const { subtle } = globalThis.crypto ?? {};
  if (!subtle) throw new DigestUnavailableError();
  return bytesToHex(new Uint8Array(await subtle.digest('SHA-256', bytes))).toLowerCase();
}
