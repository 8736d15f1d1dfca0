/*
 * Checks sentence reading from the whole line down to single fields. Lines are first taken apart
 * or refused with a reason, then RMC, GGA, GST and VTG sentences go through their readers, and
 * last come tables for times, coordinates and plain numbers. The sentence cases share a sample
 * line and a helper that unwraps the result, so an unexpected refusal fails with its reason.
 */
import { describe, expect, it } from 'vitest';
import {
  type NmeaSentence,
  readGga,
  readGst,
  readLatitude,
  readLongitude,
  readNonNegative,
  readNumber,
  readRmc,
  readSentence,
  readTimeOfDay,
  readVtg,
} from './sentences.ts';

/**
 * The checksum is right, so cases that alter a digit or cut the end fail on the checksum alone.
 * With eleven fields it is one short of a mode.
 */
const RMC = '$GPRMC,123519,A,4807.038,N,01131.000,E,022.4,084.4,230394,003.1,W*6A';

function sentenceOf(line: string): NmeaSentence {
  const result = readSentence(line);
  if (!result.ok) throw new Error(`${line} is refused: ${result.reason}`);
  return result.sentence;
}

describe('a line', () => {
  // The last star counts, and nothing after it means no checksum: a*b,c* gives the two fields a*b
  // and c.
  it.each([
    { line: RMC, talker: 'GP', formatter: 'RMC', fields: 11 },
    { line: `  ${RMC}\r\n`, talker: 'GP', formatter: 'RMC', fields: 11 },
    { line: RMC.replace('6A', ' 6a'), talker: 'GP', formatter: 'RMC', fields: 11 },
    { line: '!AIVDM,1,1,,A,1,0', talker: 'AI', formatter: 'VDM', fields: 6 },
    { line: '$PGRME,15.0,M,45.0,M,25.0,M*1C', talker: 'PG', formatter: 'RME', fields: 6 },
    { line: '$gprmc,,V', talker: 'GP', formatter: 'RMC', fields: 2 },
    { line: '$GPTXT,a*b,c*', talker: 'GP', formatter: 'TXT', fields: 2 },
    { line: '$GPGLL', talker: 'GP', formatter: 'GLL', fields: 0 },
  ])('$line is a $formatter of $talker', ({ line, talker, formatter, fields }) => {
    const sentence = sentenceOf(line);
    expect(sentence).toMatchObject({ talker, formatter });
    expect(sentence.fields).toHaveLength(fields);
  });

  // 513 characters are one too many, while 512 get as far as the address check. PSRF103 is too
  // long an address, but a wrong checksum is reported before that, as it is checked first.
  it.each([
    ['x'.repeat(513), 'tooLong'],
    [`$${'x'.repeat(511)}`, 'badAddress'],
    ['GPRMC,123519,A', 'notASentence'],
    ['$', 'notASentence'],
    ['', 'notASentence'],
    [RMC.replace('4807', '4808'), 'badChecksum'],
    [RMC.slice(0, -1), 'badChecksum'],
    [`${RMC}0`, 'badChecksum'],
    ['$PSRF103,00,00,01,01*00', 'badChecksum'],
    ['$PSRF103,00,00,01,01', 'badAddress'],
    ['$GPRM,1', 'badAddress'],
    ['$GP-MC,1', 'badAddress'],
  ])('%s is refused: %s', (line, reason) => {
    expect(readSentence(line)).toEqual({ ok: false, reason });
  });
});

it('reads what a position receiver says', () => {
  // 12:35:19 is 12 * 3600 + 35 * 60 + 19 = 45319 seconds, and 4807.038 is 48 + 7.038 / 60 =
  // 48.1173 degrees.
  expect(readRmc(sentenceOf(RMC))).toEqual({
    timeOfDay: 45_319,
    valid: true,
    latitude: 48.1173,
    longitude: 11 + 31 / 60,
    sogKnots: 22.4,
    cogDegreesTrue: 84.4,
    mode: null,
  });
  const gga = sentenceOf('$GPGGA,123519.50,4807.038,S,01131.000,W,1,08,0.9,545.4,M,46.9,M,,');
  expect(readGga(gga)).toEqual({
    timeOfDay: 45_319.5,
    latitude: -48.1173,
    longitude: -(11 + 31 / 60),
    quality: 1,
    satellites: 8,
    hdop: 0.9,
  });
  expect(readRmc(gga)).toBeNull();
  // The two sigmas have different numbers around them, so a reader that is one field off is found
  // out.
  const gst = sentenceOf('$GPGST,123519,2.1,9,9,9,3.0,4.0,5.0');
  expect(readGst(gst)).toMatchObject({ latitudeSigmaM: 3, longitudeSigmaM: 4 });
  const vtg = sentenceOf('$GPVTG,084.4,T,081.3,M,022.4,N,041.5,K,A');
  expect(readVtg(vtg)).toEqual({ cogDegreesTrue: 84.4, sogKnots: 22.4 });
});

it('reads a receiver that has nothing to say yet', () => {
  const nothing = { timeOfDay: null, latitude: null, longitude: null };
  const still = { ...nothing, sogKnots: null, cogDegreesTrue: null };
  expect(readRmc(sentenceOf('$GPRMC,,V,,,,,,,,,,N'))).toEqual({
    ...still,
    valid: false,
    mode: 'N',
  });
  // Fields that are absent must read like the empty ones above.
  expect(readRmc(sentenceOf('$GPRMC'))).toEqual({ ...still, valid: false, mode: null });
  const counts = { quality: null, satellites: null, hdop: null };
  expect(readGga(sentenceOf('$GPGGA,,,,,,,,'))).toEqual({ ...nothing, ...counts });
});

// 23:59:60.5 gives 86400.5, past the usual end of a day; second 61 is refused.
it.each([
  [' 123519', 45_319],
  ['235960.5', 86_400.5],
  ['235961', null],
  ['240000', null],
  ['126000', null],
  ['12351', null],
  ['1.3519', null],
  ['123519,5', null],
])('time %j is second %s of the day', (field, seconds) => {
  expect(readTimeOfDay(field)).toBe(seconds);
});

// The poles and the 180th meridian still count; a thousandth of a minute beyond them does not.
it.each([
  [readLatitude, '4807.', 'n', 48 + 7 / 60],
  [readLatitude, '807.5', 'N', 8.125],
  [readLatitude, '4807.03800000000000001', 'N', 48.1173],
  [readLatitude, '9000.000', 'S', -90],
  [readLatitude, '9000.001', 'N', null],
  [readLatitude, '4860.000', 'N', null],
  [readLatitude, '07.038', 'N', null],
  [readLatitude, '-4807.038', 'N', null],
  [readLatitude, '4807.0.8', 'N', null],
  [readLatitude, '4807.038', 'E', null],
  [readLatitude, '4807.038', undefined, null],
  [readLongitude, '18000.000', 'W', -180],
  [readLongitude, '18000.001', 'E', null],
])('%o of %j %j is %s', (read, value, hemisphere, degrees) => {
  expect(read(value, hemisphere)).toBe(degrees);
});

it.each([
  [' 1.50 ', 1.5],
  ['-3.5', -3.5],
  ['.5', 0.5],
  ['1e2', 100],
  ['0.1234567890123456789', 0.12345678901234568],
  ['', null],
  ['.', null],
  ['0x10', null],
  ['1.2.3', null],
  ['12 3', null],
  ['1e999', null],
  [undefined, null],
])('the number in %j is %s', (field, value) => {
  expect(readNumber(field)).toBe(value);
  // Of these values only -3.5 tells the two readers apart.
  expect(readNonNegative(field)).toBe(value !== null && value < 0 ? null : value);
});
