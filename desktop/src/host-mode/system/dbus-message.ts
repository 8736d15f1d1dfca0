import { type DBusVariant, Reader, splitSignature, Writer } from './dbus-values.ts';

export const MESSAGE_TYPE = { call: 1, return: 2, error: 3, signal: 4 } as const;

const LITTLE_ENDIAN = 108;
const PROTOCOL = 1;
const HEAD_BYTES = 16;

/** Each field of a message's head by its number, with its type. */
const FIELDS = [
  ['path', 1, 'o'],
  ['iface', 2, 's'],
  ['member', 3, 's'],
  ['errorName', 4, 's'],
  ['replySerial', 5, 'u'],
  ['destination', 6, 's'],
  ['sender', 7, 's'],
  ['signature', 8, 'g'],
] as const;

export interface DBusMessage {
  type: number;
  flags: number;
  serial: number;
  path?: string;
  iface?: string;
  member?: string;
  errorName?: string;
  replySerial?: number;
  destination?: string;
  sender?: string;
  signature: string;
  body: readonly unknown[];
}

export function encodeMessage(message: DBusMessage): Buffer {
  const types = splitSignature(message.signature);
  if (types.length !== message.body.length) {
    throw new Error(
      `signature ${message.signature} has ${types.length} types, body has ${message.body.length}`,
    );
  }
  const body = new Writer();
  types.forEach((type, at) => {
    body.value(type, message.body[at]);
  });
  const fields = FIELDS.flatMap(([name, code, sig]) => {
    const value = message[name];
    return value === undefined || value === '' ? [] : [[code, { sig, value }]];
  });
  const whole = new Writer();
  whole.raw(Buffer.of(LITTLE_ENDIAN, message.type, message.flags, PROTOCOL));
  whole.value('u', body.bytes().length);
  whole.value('u', message.serial);
  whole.value('a(yv)', fields);
  whole.align(8);
  whole.raw(body.bytes());
  return whole.bytes();
}

/** Decodes exactly one message. */
export function decodeMessage(bytes: Uint8Array): DBusMessage {
  const reader = new Reader(bytes);
  const [order, type = 0, flags = 0, protocol] = reader.take(4);
  if (order !== LITTLE_ENDIAN) throw new Error('not a little-endian D-Bus message');
  if (protocol !== PROTOCOL) throw new Error('D-Bus protocol version is not 1');
  const length = reader.value('u') as number;
  const serial = reader.value('u') as number;
  const fields = new Map(
    (reader.value('a(yv)') as [number, DBusVariant][]).map(([code, { value }]) => [code, value]),
  );
  reader.align(8);
  const body = new Reader(reader.take(length));
  const named = Object.fromEntries(
    FIELDS.flatMap(([name, code]) => (fields.has(code) ? [[name, fields.get(code)]] : [])),
  );
  const signature = typeof named.signature === 'string' ? named.signature : '';
  const values = splitSignature(signature).map((one) => body.value(one));
  return { ...named, type, flags, serial, signature, body: values };
}

/** Null until enough of a message is there to tell. */
export function messageLength(buffer: Buffer): number | null {
  if (buffer.length < HEAD_BYTES) return null;
  const head = HEAD_BYTES + buffer.readUInt32LE(12);
  return Math.ceil(head / 8) * 8 + buffer.readUInt32LE(4);
}

export const isLittleEndian = (buffer: Buffer): boolean => buffer[0] === LITTLE_ENDIAN;
