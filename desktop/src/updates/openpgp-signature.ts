/*
 * Decides whether a detached OpenPGP signature over some data was made by one of the pinned
 * Ed25519 keys. The armour is decoded to packets, the one signature packet is parsed, the pinned
 * keys are loaded, and the digest of data and signed fields is tried against each key. Parsers
 * throw a `FormatError` that carries its verdict, and `verifyDetachedSignature` turns it into a
 * result. No state is kept between calls, and the caller supplies the time.
 */
import { createHash, createPublicKey, type KeyObject, verify } from 'node:crypto';

/** A key that signatures are checked against. The fingerprint decides which key of the export counts. */
export interface PinnedKey {
  /** Names it in error sentences. */
  label: string;
  /**
   * Forty hex digits. Spaces and case make no difference.
   */
  fingerprint: string;
  /**
   * May hold several key packets. The one with the fingerprint above is used, be it a main key or
   * a subkey.
   */
  armoredPublicKey: string;
}

/**
 * 'bad' means that a pinned key is named but doesn't verify, or that the signature has expired.
 * 'not-pinned' means that no pinned key verifies and none is named. 'unsupported' also covers a
 * pinned key that can't be loaded.
 */
export type SignatureVerdict =
  | { kind: 'valid'; fingerprint: string; createdAt: Date }
  | { kind: 'bad' | 'malformed' | 'unsupported'; detail: string }
  | { kind: 'not-pinned'; issuer: string | null };

type Complaint = 'malformed' | 'unsupported';

/** The bytes are broken, or sound but outside what is read here. */
export class FormatError extends Error {
  readonly verdict: Complaint;

  constructor(verdict: Complaint, message: string) {
    super(message);
    this.verdict = verdict;
  }
}

const malformed = (message: string) => new FormatError('malformed', message);
const unsupported = (message: string) => new FormatError('unsupported', message);

const ALGO_EDDSA_LEGACY = 22;
const ALGO_ED25519 = 27;
/**
 * Keyed by the hash number in the signature packet. A number that isn't listed here is refused.
 */
const HASHES: Readonly<Record<number, 'sha256' | 'sha384' | 'sha512'>> = {
  8: 'sha256',
  9: 'sha384',
  10: 'sha512',
};
const SUBPACKET = { created: 2, expires: 3, issuerKeyId: 16, issuerFingerprint: 33 } as const;
/**
 * A hashed subpacket that is marked critical and has a type outside this list makes the signature
 * unsupported.
 */
const KNOWN_SUBPACKETS: readonly number[] = Object.values(SUBPACKET);
const ED25519_LEGACY_OID = Buffer.from('2b06010401da470f01', 'hex');
/** What stands before the 32 bytes of an Ed25519 key in the form that the platform reads. */
const SPKI_PREFIX = Buffer.from('302a300506032b6570032100', 'hex');
const TAG = { signature: 2, publicKey: 6, publicSubkey: 14 } as const;
const KEY_BYTES = 32;

interface Packet {
  tag: number;
  body: Buffer;
}

interface Subpacket {
  type: number;
  critical: boolean;
  data: Buffer;
}

export interface ParsedSignature {
  /** 0 for a binary document, 1 for a text. */
  sigType: number;
  pubAlgo: number;
  hash: 'sha256' | 'sha384' | 'sha512';
  /** The part of the packet that is signed along with the data. */
  hashedPrefix: Buffer;
  /** The first two bytes of the digest, in the clear. */
  left16: number;
  /**
   * R and S as 64 bytes, whichever way the packet wrote them.
   */
  signature: Buffer;
  createdAt: Date;
  /**
   * Null if the signature has no end.
   */
  expiresAt: Date | null;
  /** A fingerprint, or the key id that is its end. */
  issuer: string | null;
}

interface LoadedKey {
  fingerprint: string;
  key: KeyObject;
}

/** Checks a detached signature against the pinned keys alone: a key that comes with the file counts for nothing. */
export function verifyDetachedSignature(
  armored: string,
  data: Uint8Array,
  pinned: readonly PinnedKey[],
  now: Date,
): SignatureVerdict {
  let signature: ParsedSignature;
  try {
    const packets = readPackets(dearmor(armored, 'PGP SIGNATURE'));
    const [packet] = packets;
    // Just one packet is accepted, so there is no question which of several signatures counts.
    if (packets.length !== 1 || packet?.tag !== TAG.signature) {
      const tags = packets.map(({ tag }) => tag).join(',') || 'none';
      throw malformed(`expected one signature packet, found ${tags}`);
    }
    signature = parseSignature(packet.body);
  } catch (error) {
    // Other errors are no statement about the signature, so they go on to the caller.
    if (!(error instanceof FormatError)) throw error;
    return { kind: error.verdict, detail: error.message };
  }
  // A text signature is made over normalised line endings, while the digest here takes the bytes
  // as they are. The two agree if the data has no line endings, so other data is turned down
  // instead of being called changed.
  if (signature.sigType === 1 && data.some((byte) => byte === 0x0a || byte === 0x0d))
    return { kind: 'unsupported', detail: 'a text-mode signature over data with line endings' };
  let keys: LoadedKey[];
  try {
    // One key that fails to load ends the check, even if another would have verified.
    keys = pinned.map(loadPinnedKey);
  } catch (error) {
    return { kind: 'unsupported', detail: (error as Error).message };
  }
  return judge(signature, signedDigest(signature, data), keys, now);
}

/**
 * Tries the keys first and uses the issuer just to explain a failure. The issuer may come from the
 * unsigned part of the packet, so it must not decide what is valid.
 */
function judge(
  { signature, left16, issuer, createdAt, expiresAt }: ParsedSignature,
  digest: Buffer,
  keys: readonly LoadedKey[],
  now: Date,
): SignatureVerdict {
  // The algorithm is null because Ed25519 does its own hashing. The OpenPGP digest is the message
  // that it verifies.
  const signer = keys.find(({ key }) => verify(null, digest, key, signature));
  if (!signer) {
    // A key id is the last 16 digits of a fingerprint, so comparing the ends covers both forms of
    // issuer.
    if (issuer === null || !keys.some(({ fingerprint }) => fingerprint.endsWith(issuer)))
      return { kind: 'not-pinned', issuer };
    // The first two bytes of the digest tell the cases apart: if they match, the data is most
    // likely unchanged and the signature values are at fault. They serve the message alone.
    const detail =
      digest.readUInt16BE(0) === left16
        ? 'the signature does not verify under the key it names'
        : 'the data is not what was signed — it changed after signing';
    return { kind: 'bad', detail };
  }
  // Looked at after the signature has verified, since the times are part of what is signed. The
  // moment of expiry itself is already too late.
  if (expiresAt !== null && now >= expiresAt)
    return { kind: 'bad', detail: `the signature expired at ${expiresAt.toISOString()}` };
  return { kind: 'valid', fingerprint: signer.fingerprint, createdAt };
}

/** The bytes in an armoured block (RFC 4880, section 6). Text around the block doesn't count. */
export function dearmor(text: string, kind: 'PGP SIGNATURE' | 'PGP PUBLIC KEY BLOCK'): Buffer {
  // Zeros after the block would otherwise stick to the end line, which has to match exactly.
  const lines = text
    .replace(/\0+$/, '')
    .split(/\r?\n/)
    .map((line) => line.trimEnd());
  const begin = lines.indexOf(`-----BEGIN ${kind}-----`);
  if (begin < 0) throw malformed(`no "BEGIN ${kind}" line`);
  const end = lines.indexOf(`-----END ${kind}-----`, begin + 1);
  if (end < 0) throw malformed(`no "END ${kind}" line`);
  let at = begin + 1;
  // Skips header lines such as 'Version: 1' up to the blank line. If there is no blank line, this
  // runs to the end and the empty body is refused below.
  if (/^[A-Za-z][A-Za-z\d-]*: /.test(lines[at] ?? '')) while (at < end && lines[at] !== '') at += 1;
  if (lines[at] === '') at += 1;
  let body = '';
  let checksum: string | null = null;
  for (const line of lines.slice(at, end)) {
    if (line === '') continue;
    if (checksum !== null) throw malformed('armor continues after its checksum line');
    // Tested before the base64 pattern. A body line can have '=' at its end but not at its start,
    // so the two don't mix.
    if (/^=.{4}$/.test(line)) checksum = line.slice(1);
    else if (/^[A-Za-z\d+/]+={0,2}$/.test(line)) body += line;
    else throw malformed('armor body is not base64');
  }
  // `Buffer.from` would decode a cut-off text without complaint, so the length is checked first.
  if (body === '' || body.length % 4 !== 0)
    throw malformed('armor body has a truncated base64 length');
  const bytes = Buffer.from(body, 'base64');
  // The checksum is optional. Its four letters decode to the three bytes that are compared.
  if (checksum !== null) {
    if (!/^[A-Za-z\d+/]{4}$/.test(checksum)) throw malformed('armor checksum is not base64');
    if (Buffer.from(checksum, 'base64').readUIntBE(0, 3) !== crc24(bytes))
      throw malformed('armor checksum does not match — the text was damaged');
  }
  return bytes;
}

/** Section 6.1. */
export function crc24(bytes: Uint8Array): number {
  // Each byte enters at the top of a 24-bit register. When a shift sets bit 24, the XOR with the
  // polynomial clears it again, so the value never outgrows 24 bits. Empty input gives the start
  // value.
  let crc = 0xb704ce;
  for (const byte of bytes) {
    crc ^= byte << 16;
    for (let bit = 0; bit < 8; bit += 1) {
      crc <<= 1;
      if (crc & 0x1000000) crc ^= 0x1864cfb;
    }
  }
  return crc & 0xffffff;
}

/** Section 4.2. */
export function readPackets(data: Buffer): Packet[] {
  const packets: Packet[] = [];
  for (let at = 0; at < data.length; ) {
    const first = data[at]!;
    // The high bit marks a header and 0x40 the new format. So 0xc2 is new with tag 2, and 0x88 is
    // old with (0x88 >> 2) & 0xf = 2 and length type 0.
    if (!(first & 0x80)) throw malformed(`byte ${at} is not a packet header`);
    const { header, length } =
      first & 0x40 ? newFormatLength(data, at) : oldFormatLength(data, at, first & 3);
    const start = at + header;
    if (start + length > data.length)
      throw malformed(`packet at byte ${at} runs past the end of the data`);
    const tag = first & 0x40 ? first & 0x3f : (first >> 2) & 0xf;
    // A view into `data`, not a copy: changing one changes the other.
    packets.push({ tag, body: data.subarray(start, start + length) });
    // A header takes at least two bytes, so the loop moves on even past an empty body.
    at = start + length;
  }
  return packets;
}

/**
 * `header` counts the tag byte as well as the length bytes.
 */
interface PacketLength {
  header: number;
  length: number;
}

/**
 * A first byte below 192 is the length itself, 192 to 223 takes one more byte, and 255 is followed
 * by four. 255 has to be tested before the range from 224 on, which stands for partial lengths.
 * Example: 193 and 8 give 256 + 8 + 192 = 456.
 */
function newFormatLength(data: Buffer, at: number): PacketLength {
  const octet = data[at + 1];
  if (octet === undefined) throw malformed('truncated packet header');
  if (octet < 192) return { header: 2, length: octet };
  if (octet === 255) return { header: 6, length: headerNumber(data, at + 2, 4) };
  if (octet >= 224) throw unsupported('partial body lengths');
  return { header: 3, length: (octet - 192) * 256 + headerNumber(data, at + 2, 1) + 192 };
}

function oldFormatLength(data: Buffer, at: number, type: number): PacketLength {
  // Types 0, 1 and 2 have 1, 2 and 4 length bytes. Type 3 has no length and falls out of the list
  // as undefined.
  const size = [1, 2, 4][type];
  if (size === undefined) throw unsupported('indeterminate packet length');
  return { header: 1 + size, length: headerNumber(data, at + 1, size) };
}

function headerNumber(data: Buffer, at: number, size: number): number {
  // Checked here because the read would throw a RangeError, which `verifyDetachedSignature`
  // doesn't turn into a verdict.
  if (at + size > data.length) throw malformed('truncated packet header');
  return data.readUIntBE(at, size);
}

/** Section 5.2.3.1. */
export function readSubpackets(area: Buffer): Subpacket[] {
  const subpackets: Subpacket[] = [];
  for (let at = 0; at < area.length; ) {
    const octet = area[at]!;
    // Unlike in packet headers, 224 to 254 begin a two-byte length here, so `newFormatLength`
    // can't be used.
    const header = octet < 192 ? 1 : octet === 255 ? 5 : 2;
    if (at + header > area.length) throw malformed('truncated subpacket length');
    const length =
      octet < 192
        ? octet
        : octet === 255
          ? area.readUInt32BE(at + 1)
          : (octet - 192) * 256 + area[at + 1]! + 192;
    // The length includes the type byte, so zero would leave no type to read.
    if (length === 0) throw malformed('zero-length subpacket');
    const start = at + header;
    if (start + length > area.length) throw malformed('subpacket runs past its area');
    const kind = area[start]!;
    subpackets.push({
      type: kind & 0x7f,
      critical: (kind & 0x80) !== 0,
      data: area.subarray(start + 1, start + length),
    });
    at = start + length;
  }
  return subpackets;
}

export function parseSignature(body: Buffer): ParsedSignature {
  // The packet begins with four single bytes, then the hashed subpackets and the unhashed ones,
  // each area after a two-byte count, then two digest bytes and the signature values.
  const [version, sigType, pubAlgo, hashId] = body;
  if (version !== 4) throw unsupported(`signature version ${version ?? '?'} (only v4 is read)`);
  if (sigType === undefined || pubAlgo === undefined || hashId === undefined)
    throw malformed('truncated signature');
  if (sigType > 1)
    throw unsupported(`signature type 0x${sigType.toString(16)} does not sign a document`);
  if (pubAlgo !== ALGO_EDDSA_LEGACY && pubAlgo !== ALGO_ED25519) throw notEd25519(pubAlgo);
  const hash = HASHES[hashId];
  if (!hash)
    throw unsupported(`hash algorithm ${hashId} (only SHA-256, SHA-384 and SHA-512 are accepted)`);
  // Four bytes and the two-byte count come before the hashed area. Its end is also where the
  // signed part of the packet ends.
  const hashedEnd = 6 + u16(body, 4);
  if (hashedEnd > body.length) throw malformed('hashed subpackets run past the signature');
  const hashed = readSubpackets(body.subarray(6, hashedEnd));
  const unhashedEnd = hashedEnd + 2 + u16(body, hashedEnd);
  if (unhashedEnd > body.length) throw malformed('unhashed subpackets run past the signature');
  const unhashed = readSubpackets(body.subarray(hashedEnd + 2, unhashedEnd));
  const left16 = u16(body, unhashedEnd);
  const signature = signatureValues(body, unhashedEnd + 2, pubAlgo);
  // The critical mark and both times are taken from the hashed area, which the signature covers.
  // The unhashed area contributes to the issuer alone.
  const unknown = hashed.find(({ type, critical }) => critical && !KNOWN_SUBPACKETS.includes(type));
  if (unknown) throw unsupported(`critical subpacket ${unknown.type} is not understood`);
  const created = hashed.find(({ type }) => type === SUBPACKET.created)?.data;
  if (created?.length !== 4) throw malformed('no hashed signature creation time');
  const expires = hashed.find(({ type }) => type === SUBPACKET.expires)?.data;
  if (expires && expires.length !== 4)
    throw malformed('signature expiration time is not four octets');
  const createdMs = u32(created, 0) * 1000;
  // The lifetime is in seconds from creation, not a date. Absent and zero both mean that the
  // signature doesn't expire.
  const lifeMs = expires ? u32(expires, 0) * 1000 : 0;
  return {
    sigType,
    pubAlgo,
    hash,
    left16,
    signature,
    hashedPrefix: body.subarray(0, hashedEnd),
    createdAt: new Date(createdMs),
    expiresAt: lifeMs === 0 ? null : new Date(createdMs + lifeMs),
    issuer: issuerOf([...hashed, ...unhashed]),
  };
}

/** R and S, each as long as a key. */
function signatureValues(body: Buffer, at: number, pubAlgo: number): Buffer {
  let signature: Buffer;
  let end: number;
  // The older form stores two numbers that lost their leading zeros, so each is padded to 32
  // bytes. The newer one has 64 plain bytes. Either must end exactly where the packet ends.
  if (pubAlgo === ALGO_EDDSA_LEGACY) {
    const r = readMpi(body, at);
    const s = readMpi(body, r.next);
    signature = Buffer.concat([fixed32(r.value), fixed32(s.value)]);
    end = s.next;
  } else {
    end = at + 2 * KEY_BYTES;
    if (end > body.length) throw malformed('truncated Ed25519 signature');
    signature = body.subarray(at, end);
  }
  if (end !== body.length) throw malformed('trailing bytes after the signature');
  return signature;
}

function issuerOf(subpackets: readonly Subpacket[]): string | null {
  // The full fingerprint is preferred: a version byte of 4 and 20 bytes. Failing that, the 8-byte
  // key id is used. Hashed subpackets come first in the list, so they win over unhashed ones of
  // the same type.
  const named = subpackets.find(
    ({ type, data }) => type === SUBPACKET.issuerFingerprint && data.length === 21 && data[0] === 4,
  );
  if (named) return hex(named.data.subarray(1));
  const id = subpackets.find(
    ({ type, data }) => type === SUBPACKET.issuerKeyId && data.length === 8,
  );
  return id ? hex(id.data) : null;
}

/** Section 5.2.4. */
export function signedDigest({ hash, hashedPrefix }: ParsedSignature, data: Uint8Array): Buffer {
  // Data, signed fields and trailer must be hashed in this order. The trailer holds the length of
  // the signed fields, so that the border between data and fields is fixed.
  const trailer = Buffer.of(4, 0xff, 0, 0, 0, 0);
  trailer.writeUInt32BE(hashedPrefix.length, 2);
  return createHash(hash).update(data).update(hashedPrefix).update(trailer).digest();
}

/**
 * Loads one pinned key and throws if its fingerprint, its armour or its packet doesn't fit. The
 * fingerprint is computed from the packet itself, so an export that holds other keys can't replace
 * the pinned one.
 */
export function loadPinnedKey({ label, fingerprint, armoredPublicKey }: PinnedKey): LoadedKey {
  const about = `pinned key "${label}": `;
  const wanted = normaliseFingerprint(fingerprint);
  if (!/^[\dA-F]{40}$/.test(wanted))
    throw new Error(`${about}fingerprint is not 40 hex characters`);
  let packets: Packet[];
  try {
    packets = readPackets(dearmor(armoredPublicKey, 'PGP PUBLIC KEY BLOCK'));
  } catch (error) {
    throw new Error(about + (error as Error).message);
  }
  const packet = packets.find(
    ({ tag, body }) =>
      (tag === TAG.publicKey || tag === TAG.publicSubkey) && v4Fingerprint(body) === wanted,
  );
  if (!packet) throw new Error(`${about}no key packet in the export has fingerprint ${wanted}`);
  return { fingerprint: wanted, key: ed25519FromKeyPacket(packet.body) };
}

/**
 * Makes fingerprints comparable with the output of `hex`: 'ab12 cd34' becomes 'AB12CD34'.
 */
export const normaliseFingerprint = (text: string): string =>
  text.replace(/\s+/g, '').toUpperCase();

/** Section 12.2. */
export function v4Fingerprint(body: Buffer): string {
  const head = Buffer.of(0x99, 0, 0);
  // The mask keeps the number within two bytes, as the write would throw on a larger one.
  head.writeUInt16BE(body.length & 0xffff, 1);
  return hex(createHash('sha1').update(head).update(body).digest());
}

/**
 * Reads both forms of an Ed25519 key. Version and creation time fill the first five bytes, so the
 * algorithm is at 5. The newer form goes on with the 32 key bytes, the older one with the length
 * and the name of the curve and then the point as a number.
 */
export function ed25519FromKeyPacket(body: Buffer): KeyObject {
  if (body[0] !== 4)
    throw unsupported(`key packet version ${body[0] ?? '?'} (only v4 keys are read)`);
  const algorithm = body[5];
  if (algorithm === ALGO_ED25519) {
    if (body.length !== 6 + KEY_BYTES) throw malformed('Ed25519 key packet is not 32 octets');
    return ed25519Key(body.subarray(6));
  }
  if (algorithm !== ALGO_EDDSA_LEGACY) throw notEd25519(algorithm);
  // The expected curve name has nine bytes, which puts the point at 16. A missing length byte
  // counts as zero here and is refused on the next line.
  const curveEnd = 7 + (body[6] ?? 0);
  if (body[6] === undefined || curveEnd > body.length) throw malformed('truncated key packet');
  if (!body.subarray(7, curveEnd).equals(ED25519_LEGACY_OID))
    throw unsupported('EdDSA key on a curve other than Ed25519');
  const { value, next } = readMpi(body, curveEnd);
  if (next !== body.length) throw malformed('trailing bytes after the key');
  // The 0x40 in front makes the point a number of 263 bits, so it takes 33 bytes and its zeros are
  // kept.
  if (value.length !== 1 + KEY_BYTES || value[0] !== 0x40)
    throw malformed('EdDSA point is not 0x40-prefixed native encoding');
  return ed25519Key(value.subarray(1));
}

/**
 * The 12 bytes of prefix and the 32 of the key make the 44-byte structure that `createPublicKey`
 * reads. The prefix states fixed lengths, so `raw` must have exactly 32 bytes.
 */
const ed25519Key = (raw: Buffer): KeyObject =>
  createPublicKey({ key: Buffer.concat([SPKI_PREFIX, raw]), format: 'der', type: 'spki' });

const notEd25519 = (algorithm: number | undefined) =>
  unsupported(`public-key algorithm ${algorithm ?? '?'} (only Ed25519 is read)`);

/** A number as long as its bits need (section 3.2). */
export function readMpi(data: Buffer, at: number): { value: Buffer; next: number } {
  const start = at + 2;
  // The count is in bits and is rounded up: 249 to 256 bits take 32 bytes, 248 take 31.
  const next = start + Math.ceil(u16(data, at) / 8);
  if (next > data.length) throw malformed('truncated MPI');
  return { value: data.subarray(start, next), next };
}

/** Numbers come without the zeros that they begin with. */
export function fixed32(value: Buffer): Buffer {
  // A 31-byte value gets one zero in front. A longer one is refused, as it would ask for a
  // negative number of zeros.
  if (value.length > KEY_BYTES) throw malformed('Ed25519 value longer than 32 octets');
  return Buffer.concat([Buffer.alloc(KEY_BYTES - value.length), value]);
}

function u16(data: Buffer, at: number): number {
  // Short input becomes a `FormatError` here, and so a verdict, before the read can throw a
  // RangeError.
  if (at + 2 > data.length) throw malformed('truncated');
  return data.readUInt16BE(at);
}

function u32(data: Buffer, at: number): number {
  if (at + 4 > data.length) throw malformed('truncated');
  return data.readUInt32BE(at);
}

const hex = (bytes: Buffer): string => bytes.toString('hex').toUpperCase();
