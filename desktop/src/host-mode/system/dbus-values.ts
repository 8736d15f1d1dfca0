/** How values travel on the system bus of Linux: little-endian, each at a multiple of its size. */

export type DBusVariant = { sig: string; value: unknown };

const ALIGN: Readonly<Record<string, number>> = {
  y: 1,
  b: 4,
  n: 2,
  q: 2,
  i: 4,
  h: 4,
  u: 4,
  x: 8,
  t: 8,
  d: 8,
  s: 4,
  o: 4,
  g: 1,
  a: 4,
  '(': 8,
  '{': 8,
  v: 1,
};
const CLOSING: Readonly<Record<string, string>> = { '(': ')', '{': '}' };
const FIRST_SIZE = 256;
const LONGEST_SIGNATURE = 255;
/** No honest value lies deeper; the bus itself allows 32 of each kind. */
const DEEPEST = 64;

/** The types of a signature, one by one. */
export function splitSignature(signature: string): string[] {
  const types: string[] = [];
  for (let at = 0; at < signature.length; ) {
    const end = completeTypeEnd(signature, at);
    types.push(signature.slice(at, end));
    at = end;
  }
  return types;
}

function completeTypeEnd(signature: string, start: number, depth = 0): number {
  const code = signature[start];
  if (code === undefined || !(code in ALIGN) || depth > DEEPEST) {
    throw new Error(`not a D-Bus type: ${signature.slice(start, start + 8)}`);
  }
  if (code === 'a') return completeTypeEnd(signature, start + 1, depth + 1);
  const closing = CLOSING[code];
  if (!closing) return start + 1;
  let at = start + 1;
  do at = completeTypeEnd(signature, at, depth + 1);
  while (signature[at] !== closing);
  return at + 1;
}

const membersOfType = (type: string): string[] => splitSignature(type.slice(1, -1));

export class Writer {
  #bytes = Buffer.alloc(FIRST_SIZE);
  #length = 0;

  bytes(): Buffer {
    return this.#bytes.subarray(0, this.#length);
  }

  align(size: number): void {
    this.#take((size - (this.#length % size)) % size);
  }

  raw(bytes: Uint8Array): void {
    const at = this.#take(bytes.length);
    this.#bytes.set(bytes, at);
  }

  value(type: string, value: unknown): void {
    const code = type[0]!;
    switch (code) {
      case 's':
      case 'o': {
        const text = Buffer.from(expectString(code, value));
        this.value('u', text.length);
        this.raw(text);
        this.raw(Buffer.of(0));
        return;
      }
      case 'g': {
        const text = Buffer.from(expectString(code, value));
        if (text.length > LONGEST_SIGNATURE) throw new Error('g: signature too long');
        this.raw(Buffer.concat([Buffer.of(text.length), text, Buffer.of(0)]));
        return;
      }
      case 'v': {
        const { sig, value: inner } = (value ?? {}) as Partial<DBusVariant>;
        if (typeof sig !== 'string' || splitSignature(sig).length !== 1) {
          throw new Error('v: expected a value with one type');
        }
        this.value('g', sig);
        this.value(sig, inner);
        return;
      }
      case 'a':
        this.#array(type.slice(1), value);
        return;
      case '(':
      case '{': {
        const types = membersOfType(type);
        if (!Array.isArray(value) || value.length !== types.length) {
          throw new Error(`${code}: expected ${types.length} values`);
        }
        this.align(8);
        types.forEach((member, at) => {
          this.value(member, value[at]);
        });
        return;
      }
      default:
        this.#number(code, value);
    }
  }

  #array(element: string, value: unknown): void {
    const isBytes = element === 'y' && value instanceof Uint8Array;
    if (!isBytes && !Array.isArray(value)) throw new Error('a: expected a list');
    this.value('u', 0);
    const lengthAt = this.#length - 4;
    this.align(ALIGN[element[0]!]!);
    const start = this.#length;
    if (isBytes) this.raw(value);
    else for (const item of value) this.value(element, item);
    this.#bytes.writeUInt32LE(this.#length - start, lengthAt);
  }

  #number(code: string, value: unknown): void {
    const isBig = code === 'x' || code === 't';
    if (isBig && typeof value !== 'bigint') throw new Error(`${code}: expected a 64-bit integer`);
    if (code === 'b' && typeof value !== 'boolean') throw new Error('b: expected a boolean');
    const number = code === 'b' ? Number(value) : value;
    if (!isBig && (code === 'd' ? typeof number !== 'number' : !Number.isInteger(number))) {
      throw new Error(`${code}: expected ${code === 'd' ? 'a number' : 'an integer'}`);
    }
    const size = ALIGN[code]!;
    this.align(size);
    const at = this.#take(size);
    const bytes = this.#bytes;
    // Each of these refuses what its width can't hold.
    if (code === 'y') bytes.writeUInt8(number as number, at);
    else if (code === 'n') bytes.writeInt16LE(number as number, at);
    else if (code === 'q') bytes.writeUInt16LE(number as number, at);
    else if (code === 'i' || code === 'h') bytes.writeInt32LE(number as number, at);
    else if (code === 'u' || code === 'b') bytes.writeUInt32LE(number as number, at);
    else if (code === 'x') bytes.writeBigInt64LE(number as bigint, at);
    else if (code === 't') bytes.writeBigUInt64LE(number as bigint, at);
    else bytes.writeDoubleLE(number as number, at);
  }

  /** Where the next bytes go; they are zeros until they are written. */
  #take(count: number): number {
    const at = this.#length;
    this.#length += count;
    if (this.#length > this.#bytes.length) {
      const grown = Buffer.alloc(Math.max(this.#length, this.#bytes.length * 2));
      this.#bytes.copy(grown);
      this.#bytes = grown;
    }
    return at;
  }
}

export class Reader {
  readonly #bytes: Buffer;
  #at = 0;

  constructor(bytes: Uint8Array) {
    this.#bytes = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  }

  get at(): number {
    return this.#at;
  }

  align(size: number): void {
    this.#take((size - (this.#at % size)) % size);
  }

  take(count: number): Buffer {
    const at = this.#take(count);
    return this.#bytes.subarray(at, at + count);
  }

  value(type: string): unknown {
    const code = type[0]!;
    switch (code) {
      case 's':
      case 'o':
        return this.#text(this.value('u') as number);
      case 'g':
        return this.#text(this.value('y') as number);
      case 'v': {
        const sig = this.value('g') as string;
        const [only, ...others] = splitSignature(sig);
        if (only === undefined || others.length > 0) throw new Error('v: not one type');
        return { sig, value: this.value(only) } satisfies DBusVariant;
      }
      case 'a':
        return this.#array(type.slice(1));
      case '(':
      case '{':
        this.align(8);
        return membersOfType(type).map((member) => this.value(member));
      default:
        return this.#number(code);
    }
  }

  #text(length: number): string {
    const text = this.take(length).toString('utf8');
    this.take(1);
    return text;
  }

  #array(element: string): unknown {
    const length = this.value('u') as number;
    this.align(ALIGN[element[0]!]!);
    if (element === 'y') return new Uint8Array(this.take(length));
    const end = this.#at + length;
    if (end > this.#bytes.length) throw new Error('message truncated');
    const values: unknown[] = [];
    while (this.#at < end) values.push(this.value(element));
    return values;
  }

  #number(code: string): unknown {
    const size = ALIGN[code]!;
    this.align(size);
    const at = this.#take(size);
    const bytes = this.#bytes;
    if (code === 'y') return bytes.readUInt8(at);
    if (code === 'b') return bytes.readUInt32LE(at) !== 0;
    if (code === 'n') return bytes.readInt16LE(at);
    if (code === 'q') return bytes.readUInt16LE(at);
    if (code === 'u') return bytes.readUInt32LE(at);
    if (code === 'x') return bytes.readBigInt64LE(at);
    if (code === 't') return bytes.readBigUInt64LE(at);
    return code === 'd' ? bytes.readDoubleLE(at) : bytes.readInt32LE(at);
  }

  #take(count: number): number {
    const at = this.#at;
    if (at + count > this.#bytes.length) throw new Error('message truncated');
    this.#at += count;
    return at;
  }
}

function expectString(code: string, value: unknown): string {
  if (typeof value !== 'string' || value.includes('\0'))
    throw new Error(`${code}: expected a text`);
  return value;
}
