import { bytesToHex, hexDigit, readHex, readHexBytes, toHex } from '../../lib/hex.ts';

/**
 * NMEA 2000 traffic travels as text, beside NMEA 0183 sentences, in two forms:
 *
 *     @2 1F805 FF 03 #0102…    a whole message: priority, PGN, destination, source, data
 *     09F80103 #0102…          one CAN frame: its identifier, up to eight bytes
 *
 * (without the blanks).
 */
export interface N2kMessage {
  priority: number;
  pgn: number;
  /** 255 means every device. */
  destination: number;
  source: number;
  data: Uint8Array;
}

const MESSAGE_HASH_AT = 11;
export const MAX_MESSAGE_BYTES = 223;
const MAX_MESSAGE_CHARS = MESSAGE_HASH_AT + 1 + 2 * MAX_MESSAGE_BYTES;

const FRAME_HASH_AT = 8;
const MAX_FRAME_CHARS = FRAME_HASH_AT + 1 + 2 * 8;

const MAX_PRIORITY = 7;
const MAX_PGN = 0x3ffff;
const MAX_FRAME_ID = 0x1fffffff;
const EVERY_DEVICE = 255;

const HASH = '#'.charCodeAt(0);
const AT_SIGN = '@'.charCodeAt(0);

export const isN2kLine = (line: string): boolean => isMessageLine(line) || isFrameLine(line);

export const isMessageLine = (line: string): boolean =>
  line.length > MESSAGE_HASH_AT &&
  line.length <= MAX_MESSAGE_CHARS &&
  line.charCodeAt(0) === AT_SIGN &&
  line.charCodeAt(MESSAGE_HASH_AT) === HASH;

export const isFrameLine = (line: string): boolean =>
  line.length > FRAME_HASH_AT &&
  line.length <= MAX_FRAME_CHARS &&
  line.charCodeAt(FRAME_HASH_AT) === HASH &&
  hexDigit(line.charCodeAt(0)) >= 0;

/** The PGN, read from its place alone: most lines are of no interest to most readers. */
export function pgnOfLine(line: string): number | null {
  if (isMessageLine(line)) return orNull(readHex(line, 2, 7));
  if (!isFrameLine(line)) return null;
  const id = readHex(line, 0, FRAME_HASH_AT);
  return id < 0 ? null : pgnOfId(id);
}

export function sourceOfLine(line: string): number | null {
  if (isMessageLine(line)) return orNull(readHex(line, 9, 11));
  return isFrameLine(line) ? orNull(readHex(line, 6, 8)) : null;
}

export function readMessageLine(line: string): N2kMessage | null {
  if (!isMessageLine(line)) return null;
  const priority = readHex(line, 1, 2);
  const pgn = readHex(line, 2, 7);
  const destination = readHex(line, 7, 9);
  const source = readHex(line, 9, 11);
  if (priority < 0 || priority > MAX_PRIORITY || pgn < 0 || pgn > MAX_PGN) return null;
  if (destination < 0 || source < 0) return null;
  const data = readHexBytes(line, MESSAGE_HASH_AT + 1);
  return data && { priority, pgn, destination, source, data };
}

export function readFrame(line: string): N2kMessage | null {
  if (!isFrameLine(line)) return null;
  const id = readHex(line, 0, FRAME_HASH_AT);
  if (id < 0 || id > MAX_FRAME_ID) return null;
  const data = readHexBytes(line, FRAME_HASH_AT + 1);
  if (!data) return null;
  return {
    priority: (id >> 26) & 7,
    pgn: pgnOfId(id),
    destination: isAddressed(id) ? (id >> 8) & 0xff : EVERY_DEVICE,
    source: id & 0xff,
    data,
  };
}

/** The line of a message; null when a value is out of range. */
export function messageLine(message: N2kMessage): string | null {
  const { priority, pgn, destination, source, data } = message;
  const fits =
    isUpTo(MAX_PRIORITY, priority) &&
    isUpTo(MAX_PGN, pgn) &&
    isUpTo(255, destination) &&
    isUpTo(255, source) &&
    data.length <= MAX_MESSAGE_BYTES;
  if (!fits) return null;
  const head = toHex(priority, 1) + toHex(pgn, 5) + toHex(destination, 2) + toHex(source, 2);
  return `@${head}#${bytesToHex(data)}`;
}

const isUpTo = (most: number, value: number): boolean =>
  Number.isInteger(value) && value >= 0 && value <= most;

/** The identifier of an addressed frame holds the destination where others hold the PGN's end. */
const pgnOfId = (id: number): number => (id >> 8) & (isAddressed(id) ? 0x3ff00 : 0x3ffff);

const isAddressed = (id: number): boolean => ((id >> 16) & 0xff) < 240;

const orNull = (value: number): number | null => (value < 0 ? null : value);
