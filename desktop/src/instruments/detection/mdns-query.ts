/**
 * Multicast DNS (RFC 6762) as far as a search needs it: one question, and the services that answers
 * announce (RFC 6763). Answers come from anybody on the network, so everything in them has a limit.
 */

const TYPE_A = 1;
const TYPE_PTR = 12;
const TYPE_TXT = 16;
const TYPE_SRV = 33;
const CLASS_IN = 1;

const HEADER_BYTES = 12;
const RESPONSE_FLAG = 0x8000;
const MAX_PACKET_BYTES = 9000;
const MAX_RECORDS = 64;
const MAX_NAME_CHARS = 255;
const MAX_LABEL_BYTES = 63;
const MAX_POINTER_HOPS = 16;
const MAX_TXT_ENTRIES = 32;
const MAX_SHOWN_CHARS = 63;

export type MdnsRecord =
  | { type: 'A'; name: string; address: string }
  | { type: 'PTR'; name: string; target: string }
  | { type: 'SRV'; name: string; port: number; target: string }
  | { type: 'TXT'; name: string; entries: string[] };

export interface AnnouncedService {
  type: string;
  instance: string;
  port: number;
  addresses: string[];
  txt: ReadonlyMap<string, string>;
}

/** A question for every device that offers one of these services. */
export function encodeQuery(id: number, names: readonly string[]): Uint8Array {
  const questions = names.map((name) => {
    const labels = name.split('.').filter((label) => label !== '');
    const parts = labels.map((label) => [label.length, ...Buffer.from(label, 'latin1')]);
    return [...parts.flat(), 0, 0, TYPE_PTR, 0, CLASS_IN];
  });
  const header = Buffer.alloc(HEADER_BYTES);
  header.writeUInt16BE(id, 0);
  header.writeUInt16BE(names.length, 4);
  return Buffer.concat([header, Buffer.from(questions.flat())]);
}

/** Null for a packet that is no answer, or none that can be read whole. */
export function decodeResponse(bytes: Uint8Array): { id: number; records: MdnsRecord[] } | null {
  if (bytes.length > MAX_PACKET_BYTES) return null;
  try {
    return readResponse(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length));
  } catch {
    return null;
  }
}

// What follows fails on whatever it can't read; numbers beyond the packet's end fail by themselves.

function readResponse(packet: Buffer): { id: number; records: MdnsRecord[] } | null {
  const id = packet.readUInt16BE(0);
  if (!(packet.readUInt16BE(2) & RESPONSE_FLAG)) return null;
  const questions = packet.readUInt16BE(4);
  const answers = [6, 8, 10].reduce((sum, at) => sum + packet.readUInt16BE(at), 0);
  let at = HEADER_BYTES;
  for (let question = 0; question < questions; question++)
    at = within(packet, readName(packet, at).end + 4);

  const records: MdnsRecord[] = [];
  for (let read = 0; read < Math.min(answers, MAX_RECORDS); read++) {
    const { name, end } = readName(packet, at);
    const start = end + 10;
    at = within(packet, start + packet.readUInt16BE(end + 8));
    const record = readRecord(packet, packet.readUInt16BE(end), name, start, at);
    if (record) records.push(record);
  }
  return { id, records };
}

function readRecord(
  packet: Buffer,
  type: number,
  name: string,
  start: number,
  end: number,
): MdnsRecord | null {
  switch (type) {
    case TYPE_A:
      if (end - start !== 4) throw new Error('an address of another length');
      return { type: 'A', name, address: packet.subarray(start, end).join('.') };
    case TYPE_PTR:
      return { type: 'PTR', name, target: readName(packet, start).name };
    case TYPE_SRV: {
      if (end - start < 7) throw new Error('a service without its place');
      const port = packet.readUInt16BE(start + 4);
      return { type: 'SRV', name, port, target: readName(packet, start + 6).name };
    }
    case TYPE_TXT:
      return { type: 'TXT', name, entries: readTexts(packet.subarray(start, end)) };
    default:
      return null;
  }
}

function readTexts(data: Buffer): string[] {
  const texts: string[] = [];
  for (let at = 0; at < data.length && texts.length < MAX_TXT_ENTRIES; ) {
    const end = within(data, at + 1 + data[at]!);
    texts.push(data.toString('latin1', at + 1, end));
    at = end;
  }
  return texts;
}

/** A name can go on elsewhere in the packet; `end` is where the packet goes on after it. */
function readName(packet: Buffer, start: number): { name: string; end: number } {
  const labels: string[] = [];
  let chars = 0;
  let end: number | null = null;
  for (let at = start, hops = 0; ; ) {
    const length = packet.readUInt8(at);
    if (length === 0) return { name: labels.join('.').toLowerCase(), end: end ?? at + 1 };
    if (length >= 0xc0) {
      end ??= at + 2;
      at = packet.readUInt16BE(at) & 0x3fff;
      if (++hops > MAX_POINTER_HOPS) throw new Error('a name without end');
      continue;
    }
    const next = within(packet, at + 1 + length);
    chars += length + 1;
    if (length > MAX_LABEL_BYTES || chars > MAX_NAME_CHARS) throw new Error('a name too long');
    labels.push(packet.toString('latin1', at + 1, next));
    at = next;
  }
}

function within(packet: Buffer, end: number): number {
  if (end > packet.length) throw new Error('a packet cut short');
  return end;
}

/** The services of the wanted types that the records announce, each with its place. */
export function collectServices(
  records: readonly MdnsRecord[],
  types: readonly string[],
): AnnouncedService[] {
  const wanted = new Set(types.map((type) => type.toLowerCase()));
  const of = <Type extends MdnsRecord['type']>(type: Type) =>
    records.filter((record): record is Extract<MdnsRecord, { type: Type }> => record.type === type);
  const places = new Map(of('SRV').map((place) => [place.name, place]));
  const texts = new Map(of('TXT').map(({ name, entries }) => [name, entries]));

  return of('PTR').flatMap(({ name: type, target: instance }) => {
    const place = places.get(instance);
    if (!wanted.has(type) || !place?.port) return [];
    const hosts = of('A').filter(({ name }) => name === place.target);
    const label = instance.endsWith(`.${type}`)
      ? instance.slice(0, -type.length - 1)
      : instance.split('.')[0]!;
    return {
      type,
      instance: cleanText(label),
      port: place.port,
      addresses: [...new Set(hosts.map(({ address }) => address))],
      txt: txtMap(texts.get(instance) ?? []),
    };
  });
}

/** The first of several entries with one key counts. */
function txtMap(entries: readonly string[]): Map<string, string> {
  const values = new Map<string, string>();
  for (const entry of entries) {
    const [key = '', ...rest] = entry.split('=');
    const name = key.toLowerCase();
    if (name !== '' && !values.has(name)) values.set(name, cleanText(rest.join('=')));
  }
  return values;
}

/** What a device says of itself, fit to be shown. */
const cleanText = (text: string): string =>
  text
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
    .replace(/[\u0000-\u001f\u007f]/g, '')
    .slice(0, MAX_SHOWN_CHARS)
    .trim();
