/** NMEA 0183 sentences, and what the sentences of a position receiver say. */

import { digitsBetween } from './digits.ts';

/** Longer than the standard's 82, as many instruments overrun it. */
export const MAX_SENTENCE_CHARS = 512;

/**
 * A line taken apart, with its address in capitals however it was sent.
 */
export interface NmeaSentence {
  /**
   * The first two characters of the address. A maker's own sentence is cut the same way: $PGRME
   * gives PG here and RME as formatter, so a leading P marks it.
   */
  talker: string;
  formatter: string;
  /** As sent, after the address. A field beyond the end reads like an empty one. */
  fields: readonly string[];
}

/**
 * When several apply, the first in the order of the checks is given: length, start, checksum,
 * address.
 */
export type SentenceRefusal = 'tooLong' | 'notASentence' | 'badChecksum' | 'badAddress';

export type SentenceResult =
  { ok: true; sentence: NmeaSentence } | { ok: false; reason: SentenceRefusal };

export interface RmcReading {
  /** Seconds since midnight UTC. */
  timeOfDay: number | null;
  /**
   * True for the letter A alone; an empty or absent status counts as not valid, so there is no
   * null here.
   */
  valid: boolean;
  /**
   * Degrees, negative to the south. Null when the number or its hemisphere letter is missing or
   * out of range.
   */
  latitude: number | null;
  longitude: number | null;
  sogKnots: number | null;
  cogDegreesTrue: number | null;
  /**
   * Null as well for a sentence that ends before its twelfth field.
   */
  mode: string | null;
}

export interface GgaReading {
  timeOfDay: number | null;
  latitude: number | null;
  longitude: number | null;
  quality: number | null;
  satellites: number | null;
  hdop: number | null;
}

/** Standard deviations of the position's error. */
export interface GstReading {
  timeOfDay: number | null;
  /**
   * Metres; a radius can be worked out only when both sigmas are there.
   */
  latitudeSigmaM: number | null;
  longitudeSigmaM: number | null;
}

export interface VtgReading {
  cogDegreesTrue: number | null;
  sogKnots: number | null;
}

type Field = string | undefined;

/**
 * One shared object for each reason, so a refused line builds nothing new. A reason added to the
 * type without an entry here does not compile.
 */
const REFUSED = {
  tooLong: { ok: false, reason: 'tooLong' },
  notASentence: { ok: false, reason: 'notASentence' },
  badChecksum: { ok: false, reason: 'badChecksum' },
  badAddress: { ok: false, reason: 'badAddress' },
} as const satisfies Record<SentenceRefusal, SentenceResult>;

const ADDRESS = /^[A-Za-z0-9]{5}$/;
const CHECKSUM = /^[0-9A-Fa-f]{2}$/;

/** A sentence without a checksum is taken at its word. */
export function readSentence(line: string): SentenceResult {
  // Line ends go first, so they count neither towards the length nor as part of the checksum.
  const text = line.trim();
  if (text.length > MAX_SENTENCE_CHARS) return REFUSED.tooLong;
  if (text.length < 2 || (text[0] !== '$' && text[0] !== '!')) return REFUSED.notASentence;

  // The last star, as a field may hold one itself.
  const star = text.lastIndexOf('*');
  const end = star < 0 ? text.length : star;
  const stated = star < 0 ? '' : text.slice(star + 1).trim();
  if (stated !== '') {
    if (!CHECKSUM.test(stated)) return REFUSED.badChecksum;
    // The sum runs over what lies between the start sign and the star, both left out.
    if (Number.parseInt(stated, 16) !== xorBetween(text, 1, end)) return REFUSED.badChecksum;
  }

  const comma = text.indexOf(',');
  const addressEnd = comma < 0 || comma > end ? end : comma;
  const address = text.slice(1, addressEnd);
  if (!ADDRESS.test(address)) return REFUSED.badAddress;
  const letters = address.toUpperCase();
  // An address with nothing after it has no fields, whereas a comma after it makes one empty
  // field.
  const fields = addressEnd === end ? [] : splitBetween(text, addressEnd + 1, end);
  return {
    ok: true,
    sentence: { talker: letters.slice(0, 2), formatter: letters.slice(2), fields },
  };
}

/** Half as long as `split`, which every line of every feed would pay for. */
function splitBetween(text: string, start: number, end: number): string[] {
  const fields: string[] = [];
  let from = start;
  let comma = text.indexOf(',', from);
  // Stops at the star. What follows the last comma is added after the loop, so a trailing comma
  // still yields its empty field and later positions stay true.
  while (comma >= 0 && comma < end) {
    fields.push(text.slice(from, comma));
    from = comma + 1;
    comma = text.indexOf(',', from);
  }
  fields.push(text.slice(from, end));
  return fields;
}

/**
 * Takes the text between the start sign and the star, without either.
 */
export const checksum = (payload: string): number => xorBetween(payload, 0, payload.length);

function xorBetween(text: string, start: number, end: number): number {
  let sum = 0;
  for (let index = start; index < end; index += 1) sum ^= text.charCodeAt(index);
  // Characters above 255 would set higher bits, which two hex digits can't state.
  return sum & 0xff;
}

/**
 * Like the other readers, answers null for another formatter, so a caller can try them in turn.
 * Fields go by position, counted from 0 after the address, and one that can't be read becomes null
 * without spoiling the rest.
 */
export function readRmc({ formatter, fields }: NmeaSentence): RmcReading | null {
  if (formatter !== 'RMC') return null;
  return {
    timeOfDay: readTimeOfDay(fields[0]),
    valid: readLetter(fields[1]) === 'A',
    latitude: readLatitude(fields[2], fields[3]),
    longitude: readLongitude(fields[4], fields[5]),
    sogKnots: readNonNegative(fields[6]),
    cogDegreesTrue: readNumber(fields[7]),
    mode: readLetter(fields[11]),
  };
}

export function readGga({ formatter, fields }: NmeaSentence): GgaReading | null {
  if (formatter !== 'GGA') return null;
  return {
    timeOfDay: readTimeOfDay(fields[0]),
    latitude: readLatitude(fields[1], fields[2]),
    longitude: readLongitude(fields[3], fields[4]),
    quality: readNonNegative(fields[5]),
    satellites: readNonNegative(fields[6]),
    hdop: readNonNegative(fields[7]),
  };
}

export function readGst({ formatter, fields }: NmeaSentence): GstReading | null {
  if (formatter !== 'GST') return null;
  return {
    timeOfDay: readTimeOfDay(fields[0]),
    latitudeSigmaM: readNonNegative(fields[5]),
    longitudeSigmaM: readNonNegative(fields[6]),
  };
}

export function readVtg({ formatter, fields }: NmeaSentence): VtgReading | null {
  if (formatter !== 'VTG') return null;
  // Field 0 is the course over true north and field 4 the speed in knots; the magnetic course and
  // the speed in km/h between and after them are left alone.
  return { cogDegreesTrue: readNumber(fields[0]), sogKnots: readNonNegative(fields[4]) };
}

/**
 * Keeps out what Number would accept beyond decimals, such as 0x10 or Infinity.
 */
const DECIMAL = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?$/;

export function readNumber(field: Field): number | null {
  const text = field?.trim() ?? '';
  if (text === '') return null;
  // Tried first; text that gives no finite number here, such as one with a sign or an exponent,
  // gets a second chance by the pattern below.
  const plain = digitsBetween(text, 0, text.length);
  if (Number.isFinite(plain)) return plain;
  const value = DECIMAL.test(text) ? Number(text) : Number.NaN;
  // 1e999 fits the pattern but overflows to Infinity, and so becomes null.
  return Number.isFinite(value) ? value : null;
}

export function readNonNegative(field: Field): number | null {
  const value = readNumber(field);
  return value !== null && value >= 0 ? value : null;
}

export function readLetter(field: Field): string | null {
  const letter = field?.trim().toUpperCase() ?? '';
  return letter.length === 1 && letter >= 'A' && letter <= 'Z' ? letter : null;
}

/** hhmmss, with or without a fraction; a leap second counts as second 60. */
export function readTimeOfDay(field: Field): number | null {
  const text = field?.trim() ?? '';
  const point = text.indexOf('.');
  // Exactly six characters must stand before the point, or the cuts below would fall in the wrong
  // places.
  if ((point < 0 ? text.length : point) !== 6) return null;
  const hours = digitsBetween(text, 0, 2);
  const minutes = digitsBetween(text, 2, 4);
  const seconds = digitsBetween(text, 4, text.length);
  // Asked as a negation, because a part that is NaN fails each comparison and is refused too.
  if (!(hours <= 23 && minutes <= 59 && seconds < 61)) return null;
  return hours * 3600 + minutes * 60 + seconds;
}

export const readLatitude = (value: Field, hemisphere: Field): number | null =>
  readCoordinate(value, hemisphere, 'N', 'S', 90);

export const readLongitude = (value: Field, hemisphere: Field): number | null =>
  readCoordinate(value, hemisphere, 'E', 'W', 180);

/** Whole degrees, then always two digits of minutes, then their fraction. */
export function readCoordinate(
  value: Field,
  hemisphere: Field,
  positive: string,
  negative: string,
  limitDegrees: number,
): number | null {
  const text = value?.trim() ?? '';
  const letter = readLetter(hemisphere);
  // Without its letter the sign is unknown, so the number alone is no coordinate.
  if (letter !== positive && letter !== negative) return null;
  const point = text.indexOf('.');
  // Counted back from the point, so degrees may have any number of digits: in 01131.000 the point
  // is at 5 and the minutes start at 3, which gives 11 + 31 / 60.
  const minutesAt = (point < 0 ? text.length : point) - 2;
  const minutes = digitsBetween(text, minutesAt, text.length);
  const degrees = digitsBetween(text, 0, minutesAt) + minutes / 60;
  // The limit itself passes, NaN does not. The sign comes only afterwards, so one limit serves
  // both hemispheres.
  if (!(minutes < 60 && degrees <= limitDegrees)) return null;
  return letter === negative ? -degrees : degrees;
}
