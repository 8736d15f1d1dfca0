import { toHex } from '../../lib/hex.ts';
import { checksum } from '../nmea/sentences.ts';

/** A field of a message: its value and its width in bits. "@" fills up a text. */
export type Bits = readonly [value: number | string, width: number];

/** The payload of a message of these fields, as a transponder packs it. */
export function armour(fields: readonly Bits[]): { payload: string; fillBits: number } {
  const message = fields.map(([value, width]) => bitsOf(value, width)).join('');
  const fillBits = (6 - (message.length % 6)) % 6;
  const sixes = (message + '0'.repeat(fillBits)).match(/.{6}/g) ?? [];
  const payload = sixes.map((six) => {
    const value = Number.parseInt(six, 2);
    return String.fromCharCode(value < 40 ? value + 48 : value + 56);
  });
  return { payload: payload.join(''), fillBits };
}

function bitsOf(value: number | string, width: number): string {
  if (typeof value === 'number')
    return BigInt.asUintN(width, BigInt(value)).toString(2).padStart(width, '0');
  const letters = [...value].map((letter) => bitsOf(letter.charCodeAt(0) % 64, 6));
  return letters.join('').padEnd(width, '0');
}

/** The sentences of a message, each with at most so many characters of its payload. */
export function vdmSentences(
  fields: readonly Bits[],
  { channel = 'A', sequenceId = '', maxChars = 60 } = {},
): string[] {
  const { payload, fillBits } = armour(fields);
  const parts = payload.match(new RegExp(`.{1,${maxChars}}`, 'g')) ?? [];
  return parts.map((part, index) => {
    const fill = index === parts.length - 1 ? fillBits : 0;
    const text = `AIVDM,${parts.length},${index + 1},${sequenceId},${channel},${part},${fill}`;
    return `!${text}*${toHex(checksum(text), 2)}`;
  });
}

const inDegrees = (value: number) => Math.round(value * 600_000);

/** What every position report holds, from the speed to the course. */
export const motion = ({
  latitude = 52.1,
  longitude = 4.2,
  sog = 123,
  cog = 3599,
} = {}): Bits[] => [
  [sog, 10],
  [1, 1],
  [inDegrees(longitude), 28],
  [inDegrees(latitude), 27],
  [cog, 12],
];

/** The type of a message and its sender, an invented station. */
export const head = (type: number, mmsi = 244_000_001): Bits[] => [
  [type, 6],
  [0, 2],
  [mmsi, 30],
];
