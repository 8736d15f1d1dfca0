/*
 * Builds an X.509 certificate as nested DER values and signs it with its own key. The helpers
 * return finished buffers of tag, length and content, so structures are put together from the
 * inside out and no caller counts bytes. The part to be signed is assembled first, exactly those
 * bytes are signed, and both are then wrapped together with the algorithm. The result comes back
 * as raw DER and as PEM text.
 */
import { createPublicKey, type KeyObject, sign } from 'node:crypto';

/** Tags of the DER encoding. */
const TAG = {
  boolean: 0x01,
  integer: 0x02,
  bitString: 0x03,
  octetString: 0x04,
  oid: 0x06,
  utf8String: 0x0c,
  utcTime: 0x17,
  generalizedTime: 0x18,
  sequence: 0x30,
  set: 0x31,
  version: 0xa0,
  extensions: 0xa3,
} as const;

const OID = {
  ecdsaWithSha256: '1.2.840.10045.4.3.2',
  commonName: '2.5.4.3',
  basicConstraints: '2.5.29.19',
  keyUsage: '2.5.29.15',
  extKeyUsage: '2.5.29.37',
  serverAuth: '1.3.6.1.5.5.7.3.1',
} as const;

const PEM_LINE = 64;

export interface CertificateInput {
  /**
   * Must be a private elliptic curve key: it signs, its public half goes inside, and the algorithm
   * written down is fixed to ECDSA with SHA-256.
   */
  key: KeyObject;
  commonName: string;
  serial: Uint8Array;
  notBefore: Date;
  notAfter: Date;
}

/** A server's certificate that no authority has signed: whoever trusts it knows it beforehand. */
export function selfSignedCertificate({
  key,
  commonName,
  serial,
  notBefore,
  notAfter,
}: CertificateInput): { der: Buffer; pem: string } {
  const algorithm = sequence(oid(OID.ecdsaWithSha256));
  const name = sequence(
    der(TAG.set, sequence(oid(OID.commonName), der(TAG.utf8String, Buffer.from(commonName)))),
  );
  // X.509 fixes the order of these fields. The name stands twice, as issuer and as subject; the
  // integer 2 means version 3.
  const toBeSigned = sequence(
    der(TAG.version, der(TAG.integer, Buffer.of(2))),
    positiveInteger(serial),
    algorithm,
    name,
    sequence(time(notBefore), time(notAfter)),
    name,
    spkiDer(key),
    der(TAG.extensions, extensions()),
  );
  const signature = sign('sha256', toBeSigned, { key, dsaEncoding: 'der' });
  const certificate = sequence(toBeSigned, algorithm, bits(0, signature));
  return { der: certificate, pem: pemOf(certificate) };
}

/** The public half of a key, as certificates carry it. */
export const spkiDer = (key: KeyObject): Buffer =>
  (key.type === 'private' ? createPublicKey(key) : key).export({ type: 'spki', format: 'der' });

/** It is no authority, signs only, and only as a server. */
function extensions(): Buffer {
  const critical = der(TAG.boolean, Buffer.of(0xff));
  const holding = (value: Buffer) => der(TAG.octetString, value);
  return sequence(
    sequence(oid(OID.basicConstraints), critical, holding(sequence())),
    sequence(oid(OID.keyUsage), critical, holding(bits(7, Buffer.of(0x80)))),
    sequence(oid(OID.extKeyUsage), holding(sequence(oid(OID.serverAuth)))),
  );
}

function der(tag: number, ...content: Buffer[]): Buffer {
  const body = Buffer.concat(content);
  return Buffer.concat([Buffer.of(tag), lengthOf(body.length), body]);
}

const sequence = (...content: Buffer[]): Buffer => der(TAG.sequence, ...content);

/**
 * The first byte tells how many bits at the end don't count: keyUsage passes 7 with 0x80, which
 * leaves a single bit, digitalSignature.
 */
const bits = (unused: number, content: Buffer): Buffer =>
  der(TAG.bitString, Buffer.of(unused), content);

function lengthOf(length: number): Buffer {
  if (length < 0x80) return Buffer.of(length);
  const bytes = bigEndian(length, 256);
  // The first byte counts the length bytes that follow, so 300 becomes 0x82 0x01 0x2c.
  return Buffer.of(0x80 + bytes.length, ...bytes);
}

/** The digits of a number in a base, the most significant first. */
function bigEndian(number: number, base: number): number[] {
  const digits = [number % base];
  for (let rest = Math.floor(number / base); rest > 0; rest = Math.floor(rest / base)) {
    digits.unshift(rest % base);
  }
  return digits;
}

function oid(dotted: string): Buffer {
  const [first = 0, second = 0, ...rest] = dotted.split('.').map(Number);
  // Seven bits go in a byte, with the top bit set on all but the last: 10045 splits into 78 and
  // 61, written 0xce 0x3d.
  const arcs = rest.flatMap((arc) =>
    bigEndian(arc, 128).map((digit, at, all) => (at < all.length - 1 ? digit | 0x80 : digit)),
  );
  return der(TAG.oid, Buffer.of(first * 40 + second, ...arcs));
}

/** In its shortest form; the top bit of the first byte would make it negative. */
function positiveInteger(bytes: Uint8Array): Buffer {
  // A copy, so that clearing the bit leaves the caller's serial as it was.
  const cleared = Buffer.from(bytes);
  if (cleared[0] !== undefined) cleared[0] &= 0x7f;
  const start = cleared.findIndex((byte) => byte !== 0);
  const digits = start < 0 ? Buffer.of(0) : cleared.subarray(start);
  // Dropping zeros can bring a high byte to the front: 00 90 shrinks to 90 and gets one zero back.
  return der(TAG.integer, ...(digits[0]! >= 0x80 ? [Buffer.of(0)] : []), digits);
}

/** Two digits of the year until 2049, four from then on. */
function time(date: Date): Buffer {
  // Leaves the fourteen digits from year to second, in UTC; the short form then drops the century.
  const digits = date.toISOString().replace(/\.\d+Z$|[-:T]/g, '');
  return date.getUTCFullYear() < 2050
    ? der(TAG.utcTime, Buffer.from(`${digits.slice(2)}Z`))
    : der(TAG.generalizedTime, Buffer.from(`${digits}Z`));
}

function pemOf(certificate: Buffer): string {
  const lines = certificate.toString('base64').match(new RegExp(`.{1,${PEM_LINE}}`, 'g')) ?? [];
  return ['-----BEGIN CERTIFICATE-----', ...lines, '-----END CERTIFICATE-----', ''].join('\n');
}
