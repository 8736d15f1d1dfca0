import {
  MAX_MESSAGE_BYTES,
  messageLine,
  type N2kMessage,
} from '../../../../src/instruments/n2k/frame.ts';
import { checksum } from '../../../../src/instruments/nmea/sentences.ts';
import { readHexBytes } from '../../../../src/lib/hex.ts';

/** A line of NMEA 2000 traffic as every reader takes it, or the counter that it adds to instead. */
export type GatewayReading =
  { kind: 'line'; line: string } | { kind: 'malformed' | 'badChecksum' | 'status' | 'overLength' };

export const MALFORMED: GatewayReading = { kind: 'malformed' };

/** Time, direction, identifier, data bytes. What the gateway itself sent (T) counts like the rest. */
const YD_RAW = /^\d\d:\d\d:\d\d\.\d{3} [RT] ([01][\dA-F]{7})((?: [\dA-F]{2}){0,8})$/i;

export function readYdRawLine(line: string): GatewayReading {
  const [, id, data] = YD_RAW.exec(line) ?? [];
  if (id === undefined || data === undefined) return MALFORMED;
  return { kind: 'line', line: `${id}#${data.replaceAll(' ', '')}`.toUpperCase() };
}

/** Time; source, destination and priority in one; PGN; data. */
const N2K_ASCII =
  /^A\d{1,10}(?:\.\d{1,6})? ([\dA-F]{2})([\dA-F]{2})([\dA-F]) ([\dA-F]{1,5}) ([\dA-F]+)$/i;

export function readN2kAsciiLine(line: string): GatewayReading {
  const [, source, destination, priority, pgn, digits = ''] = N2K_ASCII.exec(line) ?? [];
  const data = readHexBytes(digits, 0);
  if (!source || !destination || !priority || !pgn || !data) return MALFORMED;
  return asLine({
    priority: Number.parseInt(priority, 16) & 7,
    pgn: Number.parseInt(pgn, 16) & 0x3ffff,
    destination: Number.parseInt(destination, 16),
    source: Number.parseInt(source, 16),
    data,
  });
}

const IKONVERT_STATUS = '$PDGY,';
const IKONVERT_MESSAGE = '!PDGY,';
/** PGN, priority, source, destination, time, data. */
const IKONVERT =
  /^!PDGY,(\d{1,6}),(\d),(\d{1,3}),(\d{1,3}),\d{1,10}(?:\.\d{1,6})?,([A-Za-z\d+/]+={0,2})$/;

export function readIkonvertLine(line: string): GatewayReading {
  if (line.startsWith(IKONVERT_STATUS)) return { kind: 'status' };
  const star = line.lastIndexOf('*');
  if (star >= 0 && !statesChecksum(line.slice(1, star), line.slice(star + 1))) {
    return line.startsWith(IKONVERT_MESSAGE) ? { kind: 'badChecksum' } : MALFORMED;
  }
  const [, pgn, priority, source, destination, text = ''] =
    IKONVERT.exec(star < 0 ? line : line.slice(0, star)) ?? [];
  const data = base64Bytes(text);
  if (!data) return MALFORMED;
  return asLine({
    priority: Number(priority),
    pgn: Number(pgn),
    destination: Number(destination),
    source: Number(source),
    data,
  });
}

/** The line of a message as a gateway gave it. */
export function asLine(message: N2kMessage): GatewayReading {
  if (message.data.length > MAX_MESSAGE_BYTES) return { kind: 'overLength' };
  const line = messageLine(message);
  return line === null ? MALFORMED : { kind: 'line', line };
}

const statesChecksum = (payload: string, stated: string): boolean =>
  /^[\dA-F]{2}$/i.test(stated) && Number.parseInt(stated, 16) === checksum(payload);

/** The text holds nothing but letters of the alphabet and at most two pads at its end. */
function base64Bytes(text: string): Uint8Array | null {
  if (text === '' || text.length % 4 !== 0) return null;
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}
