/*
 * Runs short byte strings through the decoder with field definitions taken from the read set, so
 * the cases depend on the catalogue's offsets and resolutions as much as on the bit arithmetic. A
 * last table pins the verdict, framing and AIS membership of single PGNs.
 */
import { expect, it } from 'vitest';
import { READ_SET } from './canboat/read-set.ts';
import { readNumber, readText } from './decode.ts';
import { isAisPgn, isFast, verdictOfPgn } from './pgn-policy.ts';

const bytes = (hex: string) => Uint8Array.from(hex.split(' '), (byte) => Number.parseInt(byte, 16));
const rapid = READ_SET[129025];
const motion = READ_SET[129026];
const gnss = READ_SET[129029];
const classA = READ_SET[129038];

// The lowest byte comes first: 36 72 9A 16 is 0x169A7236, or 379220534, times 1e-7. The top three
// values of a latitude mean none, so 0x7FFFFFFD gives null and 0x7FFFFFFC still a number.
it.each([
  ['a latitude', '36 72 9A 16 02 1A B8 0D', rapid.latitude, 37.9220534],
  ['a southern one', '00 00 00 80', rapid.latitude, -214.7483648],
  ['none sent', 'FD FF FF 7F', rapid.latitude, null],
  ['the highest that is a value', 'FC FF FF 7F', rapid.latitude, 214.7483644],
  ['beyond the data', '36 72 9A 16 02 1A B8', rapid.longitude, null],
  ['two bits', '00 02', motion.cogReference, 2],
  ['no reference', '00 03', motion.cogReference, null],
  ['half a byte, the upper', `${'00 '.repeat(31)}70`, gnss.method, 7],
  ['a bit without a value for none', `${'00 '.repeat(13)}01`, classA.positionAccuracy, 1],
  ['a station', '00 15 CD 5B 07', classA.userId, 123456789],
  ['station 0', '00 00 00 00 00', classA.userId, null],
  ['a wide latitude', '00 00 00 00 00 00 00 00 40 26 09 6E 44 07 FA', gnss.latitude, -43.03],
  ['no wide latitude', '00 00 00 00 00 00 00 FD FF FF FF FF FF FF 7F', gnss.latitude, null],
  [
    'the highest wide one',
    '00 00 00 00 00 00 00 FC FF FF FF FF FF FF 7F',
    gnss.latitude,
    922.3372036854776,
  ],
])('reads %s', (_, data, field, value) => {
  const read = readNumber(bytes(data), field);
  // Seven digits allow an error below 5e-8, half a step of 1e-7, so a neighbouring raw value would
  // fail.
  if (value === null) expect(read).toBeNull();
  else expect(read).toBeCloseTo(value, 7);
});

it.each([
  ['ABC\0XYZ', 'ABC'],
  ['SEA WIND@@@  \xff', 'SEA WIND'],
  [' A@B', ' A@B'],
  ['\xff'.repeat(32), null],
  ['', null],
  [`${'x'.repeat(32)}yz`, 'x'.repeat(32)],
])('reads the text %j', (text, read) => {
  // The dots fill bytes 0 to 3, because modelId starts at bit 32.
  const data = Uint8Array.from(`....${text}`, (letter) => letter.charCodeAt(0));
  expect(readText(data, READ_SET[126996].modelId)).toBe(read);
});

// 126996 has the use identity in the catalogue and 130306 has none, yet both are notRead.
it.each([
  [129025, 'read', false],
  [129038, 'ais', true],
  [127250, 'heading', false],
  [129041, 'refused', true],
  [129793, 'notDrawn', true],
  [60160, 'transport', false],
  [126996, 'notRead', true],
  [130306, 'notRead', false],
] as const)('PGN %i is %s', (pgn, verdict, fast) => {
  expect([verdictOfPgn(pgn), isFast(pgn)]).toEqual([verdict, fast]);
  expect(isAisPgn(pgn)).toBe(['ais', 'refused', 'notDrawn'].includes(verdict));
});
