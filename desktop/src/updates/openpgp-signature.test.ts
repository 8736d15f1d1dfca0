/*
 * Checks the signature reader against fixtures signed beforehand and against damaged variants of
 * them. `check` runs the whole verification with defaults for data, keys and time, so that a test
 * names just what it changes. `rearmored` alters single bytes of the packet, and the last test
 * feeds hand-made headers straight to the packet readers.
 */
import { expect, it } from 'vitest';
import {
  dearmor,
  readPackets,
  readSubpackets,
  verifyDetachedSignature,
} from './openpgp-signature.ts';
import { OTHER_SIGNATURES, RELEASE_KEY, SIGNATURE, SIGNED_TEXT } from './signatures.fixture.ts';

/**
 * A fixed clock, some twelve hours after the main signature was made and twelve before the
 * expiring one ends.
 */
const NOW = new Date('2027-01-02T12:00:00Z');
const DATA = Buffer.from(SIGNED_TEXT);
const check = (text: string, { data = DATA, keys = [RELEASE_KEY], now = NOW } = {}) =>
  verifyDetachedSignature(text, data, keys, now);

/** The same signature in another armour, its packet changed. */
function rearmored(change: (packet: Buffer) => unknown): string {
  // The packet has a two-byte header, so offset 2 is the version, 3 the type, 4 the key algorithm
  // and 5 the hash. Offset 9 is the type of the first hashed subpacket, after two bytes of count
  // and one of length.
  const packet = Buffer.from(dearmor(SIGNATURE, 'PGP SIGNATURE'));
  change(packet);
  // Written without a checksum, because the old one would no longer fit and would hide the error
  // that a test is after.
  return `-----BEGIN PGP SIGNATURE-----\n\n${packet.toString('base64')}\n-----END PGP SIGNATURE-----`;
}

it('reads what gpg signs, in a binary and in a text document', () => {
  expect(check(SIGNATURE)).toEqual({
    kind: 'valid',
    fingerprint: RELEASE_KEY.fingerprint.replace(/ /g, ''),
    createdAt: new Date('2027-01-02T00:00:17Z'),
  });
  expect(check(OTHER_SIGNATURES.ofText).kind).toBe('valid');
  // The line ending is found before any key is tried, so the verdict is 'unsupported' although the
  // data was changed as well.
  expect(check(OTHER_SIGNATURES.ofText, { data: Buffer.from('a\n') })).toEqual({
    kind: 'unsupported',
    detail: 'a text-mode signature over data with line endings',
  });
});

it('holds a signature for bad from the moment on at which it expires', () => {
  const end = new Date('2027-01-03T00:00:00Z');
  const at = (ms: number) => check(OTHER_SIGNATURES.expiring, { now: new Date(ms) });
  // The last millisecond before the end still counts, the end itself doesn't.
  expect(at(end.getTime() - 1).kind).toBe('valid');
  expect(at(end.getTime())).toEqual({
    kind: 'bad',
    detail: 'the signature expired at 2027-01-03T00:00:00.000Z',
  });
});

// Each row holds a name, the armour and the outcome: 'valid' or the exact detail of the refusal.
// The changed value flips one bit in the last byte of the signature. The digest stays the same, so
// the key is named as the cause and not the data.
it.each([
  ['lines around the block and zeros after it', `hello\n${SIGNATURE}\n\0\0\0`, 'valid'],
  ['a version line', SIGNATURE.replace('\n', '\nVersion: 1\n'), 'valid'],
  ['no checksum', SIGNATURE.replace(/\n=.{4}\n/, '\n'), 'valid'],
  [
    'a damaged letter',
    SIGNATURE.replace(/\n\n(.)/, '\n\nB'),
    'armor checksum does not match — the text was damaged',
  ],
  [
    'a line after the checksum',
    SIGNATURE.replace(/(\n=.{4}\n)/, '$1AAAA\n'),
    'armor continues after its checksum line',
  ],
  ['no end', SIGNATURE.split('-----END')[0] ?? '', 'no "END PGP SIGNATURE" line'],
  [
    'another version',
    rearmored((packet) => packet.writeUInt8(3, 2)),
    'signature version 3 (only v4 is read)',
  ],
  [
    'a key signature',
    rearmored((packet) => packet.writeUInt8(0x10, 3)),
    'signature type 0x10 does not sign a document',
  ],
  [
    'another algorithm',
    rearmored((packet) => packet.writeUInt8(1, 4)),
    'public-key algorithm 1 (only Ed25519 is read)',
  ],
  [
    'an old hash',
    rearmored((packet) => packet.writeUInt8(2, 5)),
    'hash algorithm 2 (only SHA-256, SHA-384 and SHA-512 are accepted)',
  ],
  [
    'an unknown critical part',
    rearmored((packet) => packet.writeUInt8(0x80 | 20, 9)),
    'critical subpacket 20 is not understood',
  ],
  [
    'a changed value',
    rearmored((packet) => packet.writeUInt8(packet.at(-1)! ^ 1, packet.length - 1)),
    'the signature does not verify under the key it names',
  ],
])('takes armour with %s', (_, text, outcome) => {
  const verdict = check(text);
  expect('detail' in verdict ? verdict.detail : verdict.kind).toBe(outcome);
});

it('trusts pinned keys alone, and none of them when one can not be read', () => {
  expect(check(SIGNATURE, { keys: [] })).toEqual({
    kind: 'not-pinned',
    issuer: RELEASE_KEY.fingerprint.replace(/ /g, ''),
  });
  // The right key comes first in the list and would verify, yet the second, whose fingerprint fits
  // no packet, spoils the whole check.
  const other = { ...RELEASE_KEY, label: 'old', fingerprint: 'A'.repeat(40) };
  expect(check(SIGNATURE, { keys: [RELEASE_KEY, other] })).toEqual({
    kind: 'unsupported',
    detail: `pinned key "old": no key packet in the export has fingerprint ${other.fingerprint}`,
  });
});

it('reads every form of a length', () => {
  const body = (size: number) => Buffer.alloc(size, 7);
  // The first three headers are of the new format with lengths of one, two and five bytes, the
  // others of the old with one, two and four. In the second, 193 and 8 give (193 - 192) * 256 + 8
  // + 192 = 456.
  const packets = [
    [Buffer.of(0xc2, 100), body(100)],
    [Buffer.of(0xc2, 192 + 1, 8), body(1 * 256 + 8 + 192)],
    [Buffer.of(0xc2, 255, 0, 0, 0, 3), body(3)],
    [Buffer.of(0x88, 5), body(5)],
    [Buffer.of(0x89, 1, 0), body(256)],
    [Buffer.of(0x8a, 0, 0, 0, 2), body(2)],
  ].flat();
  expect(readPackets(Buffer.concat(packets)).map(({ tag, body }) => [tag, body.length])).toEqual(
    [100, 456, 3, 5, 256, 2].map((size) => [2, size]),
  );
  expect(() => readPackets(Buffer.of(0xc2, 224))).toThrow('partial body lengths');
  expect(() => readPackets(Buffer.of(0x8b, 1))).toThrow('indeterminate packet length');
  expect(() => readPackets(Buffer.of(0xc2, 9, 1))).toThrow('runs past the end');
  expect(() => readPackets(Buffer.of(1))).toThrow('byte 0 is not a packet header');
  // The length 192 includes the type byte, which leaves 191 bytes of data. In 0x82 the high bit
  // means critical and the rest is type 2.
  const long = Buffer.concat([Buffer.of(192, 0, 0x82), body(191)]);
  expect(readSubpackets(long)).toMatchObject([{ type: 2, critical: true, data: body(191) }]);
});
