import { createHash, createPublicKey, type KeyObject, sign } from 'node:crypto';
import { crc24, normaliseFingerprint, type PinnedKey } from '../src/updates/openpgp-signature.ts';

// Writes what openpgp-signature.ts reads: signatures and public keys of OpenPGP (RFC 4880), made with
// an Ed25519 key.

const EDDSA = 22;
const SHA256 = 8;
const ED25519_OID = Buffer.from('092b06010401da470f01', 'hex');
const TAG = { signature: 2, publicKey: 6, userId: 13 } as const;
const SUBPACKET = { created: 2, issuerKeyId: 16, keyFlags: 27, issuerFingerprint: 33 } as const;
const MAY_SIGN = 2;
const OF_DOCUMENT = 0;
const OF_USER_ID = 0x13;
/** A key's fingerprint covers the time when it was made. One time for all gives each key one fingerprint. */
const KEY_MADE_S = Date.UTC(2026, 0, 1) / 1000;

/** A private key, and how others know it. */
export interface Signer {
  readonly key: KeyObject;
  readonly pinned: PinnedKey;
}

/** Takes an Ed25519 private key. `label`: whose key it is. */
export function signerWith(key: KeyObject, label: string): Signer {
  const body = publicKeyBody(key);
  const digest = createHash('sha1')
    .update(framed(0x99, 2, body))
    .digest('hex');
  const fingerprint = normaliseFingerprint(digest);
  const userId = Buffer.from(label);
  const binding = signaturePacket({ key, fingerprint }, OF_USER_ID, [
    framed(0x99, 2, body),
    framed(0xb4, 4, userId),
  ]);
  const packets = [packet(TAG.publicKey, body), packet(TAG.userId, userId), binding];
  const armoredPublicKey = armored('PGP PUBLIC KEY BLOCK', Buffer.concat(packets));
  return { key, pinned: { label, fingerprint, armoredPublicKey } };
}

/** A detached signature. */
export const signDetached = ({ key, pinned }: Signer, data: Uint8Array): string =>
  armored(
    'PGP SIGNATURE',
    signaturePacket({ key, fingerprint: pinned.fingerprint }, OF_DOCUMENT, [data]),
  );

function publicKeyBody(key: KeyObject): Buffer {
  const { x = '' } = createPublicKey(key).export({ format: 'jwk' });
  // 0x40 marks a point in the curve's own form.
  const point = Buffer.concat([Buffer.of(0x40), Buffer.from(x, 'base64url')]);
  return Buffer.concat([Buffer.of(4), u32(KEY_MADE_S), Buffer.of(EDDSA), ED25519_OID, mpi(point)]);
}

function signaturePacket(
  { key, fingerprint }: { key: KeyObject; fingerprint: string },
  type: number,
  signed: readonly Uint8Array[],
): Buffer {
  const issuer = Buffer.from(fingerprint, 'hex');
  const hashed = Buffer.concat([
    subpacket(SUBPACKET.issuerFingerprint, Buffer.concat([Buffer.of(4), issuer])),
    subpacket(SUBPACKET.created, u32(Math.floor(Date.now() / 1000))),
    ...(type === OF_USER_ID ? [subpacket(SUBPACKET.keyFlags, Buffer.of(MAY_SIGN))] : []),
  ]);
  const head = Buffer.concat([Buffer.of(4, type, EDDSA, SHA256), u16(hashed.length), hashed]);
  const hash = createHash('sha256');
  for (const part of signed) hash.update(part);
  const digest = hash.update(head).update(Buffer.of(4, 0xff)).update(u32(head.length)).digest();
  const unhashed = subpacket(SUBPACKET.issuerKeyId, issuer.subarray(-8));
  const signature = sign(null, digest, key);
  return packet(
    TAG.signature,
    Buffer.concat([
      ...[head, u16(unhashed.length), unhashed, digest.subarray(0, 2)],
      ...[mpi(signature.subarray(0, 32)), mpi(signature.subarray(32))],
    ]),
  );
}

const packet = (tag: number, body: Buffer): Buffer => framed(0xc0 | tag, 5, body);

/** A body behind its mark and its length, which takes two or four bytes; five are four behind 0xff. */
function framed(mark: number, width: 2 | 4 | 5, body: Buffer): Buffer {
  const length = width === 2 ? u16(body.length) : u32(body.length);
  return Buffer.concat([Buffer.of(mark, ...(width === 5 ? [0xff] : [])), length, body]);
}

const subpacket = (type: number, data: Buffer): Buffer =>
  Buffer.concat([Buffer.of(data.length + 1, type), data]);

/** A number behind its length in bits, without the zeros that it begins with. */
function mpi(bytes: Buffer): Buffer {
  const start = bytes.findIndex((byte) => byte !== 0);
  if (start < 0) return u16(0);
  const value = bytes.subarray(start);
  return Buffer.concat([u16(value.length * 8 - Math.clz32(value[0]!) + 24), value]);
}

const u16 = (value: number): Buffer => Buffer.of(value >> 8, value);

function u32(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}

function armored(kind: string, data: Buffer): string {
  const body = data.toString('base64').replace(/.{64}(?=.)/g, '$&\n');
  const checksum = Buffer.alloc(3);
  checksum.writeUIntBE(crc24(data), 0, 3);
  return `-----BEGIN ${kind}-----\n\n${body}\n=${checksum.toString('base64')}\n-----END ${kind}-----\n`;
}
