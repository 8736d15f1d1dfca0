/**
 * Messages between a page and the core: plain data in which byte arrays may stand. A message goes
 * as one text, followed by the bytes of each array as they are, so that no byte is turned into text.
 */
export interface PackedMessage {
  text: string;
  bytes: Uint8Array[];
}

/** Largest single byte array of a message; the chart store sends 8 MiB pieces. */
export const MAX_PART_BYTES = 256 * 1024 * 1024;

export function packMessage(value: unknown): PackedMessage {
  const bytes: Uint8Array[] = [];
  const body = toJson(value, bytes);
  return { text: JSON.stringify([bytes.length, body]), bytes };
}

/** Puts messages together again from the texts and byte arrays of one connection. */
export class MessageReader {
  #body: unknown = null;
  #missing = 0;
  #bytes: Uint8Array[] = [];

  /** Answers the message that this piece completes, or null. Throws when the order is broken. */
  take(piece: string | Uint8Array): { value: unknown } | null {
    if (typeof piece === 'string') {
      if (this.#missing > 0) throw new Error('a text where bytes were due');
      const message: unknown = JSON.parse(piece);
      if (!Array.isArray(message) || !Number.isInteger(message[0]) || message[0] < 0)
        throw new Error('not a message');
      this.#missing = message[0];
      this.#body = message[1];
      this.#bytes = [];
    } else {
      if (this.#missing === 0) throw new Error('bytes that belong to no message');
      this.#missing -= 1;
      this.#bytes.push(piece);
    }
    return this.#missing === 0 ? { value: fromJson(this.#body, this.#bytes) } : null;
  }
}

// What JSON can't say stands as a record with the one member "$": ["bytes", index], ["number",
// "NaN"], ["undefined"], or ["record", …] around a record that has a member "$" itself.

function toJson(value: unknown, bytes: Uint8Array[]): unknown {
  if (value === null) return null;
  switch (typeof value) {
    case 'string':
    case 'boolean':
      return value;
    case 'number':
      return Number.isFinite(value) ? value : { $: ['number', String(value)] };
    case 'undefined':
      return { $: ['undefined'] };
    case 'object':
      break;
    default:
      throw new TypeError(`a ${typeof value} can't be copied`);
  }
  const array = asBytes(value);
  if (array) {
    if (array.byteLength > MAX_PART_BYTES) throw new RangeError('too many bytes for one message');
    bytes.push(array);
    return { $: ['bytes', bytes.length - 1] };
  }
  if (Array.isArray(value)) return Array.from(value, (item) => toJson(item, bytes));
  const shape = Object.getPrototypeOf(value);
  if (shape !== null && Object.getPrototypeOf(shape) !== null)
    throw new TypeError(`a ${value.constructor?.name ?? 'special object'} can't be copied`);
  const record = Object.fromEntries(
    Object.entries(value).map(([name, member]) => [name, toJson(member, bytes)]),
  );
  return '$' in record ? { $: ['record', record] } : record;
}

function asBytes(value: object): Uint8Array | null {
  if (ArrayBuffer.isView(value))
    return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  return Object.prototype.toString.call(value) === '[object ArrayBuffer]'
    ? new Uint8Array(value as ArrayBuffer)
    : null;
}

function fromJson(body: unknown, bytes: readonly Uint8Array[]): unknown {
  if (typeof body !== 'object' || body === null) return body;
  if (Array.isArray(body)) return body.map((item) => fromJson(item, bytes));
  const special = (body as { $?: unknown }).$;
  if (!Array.isArray(special)) return recordFrom(body, bytes);
  const [kind, what] = special;
  if (kind === 'undefined') return undefined;
  if (kind === 'number') return Number(what);
  if (kind === 'record' && typeof what === 'object' && what !== null)
    return recordFrom(what, bytes);
  const part = kind === 'bytes' ? bytes[what] : undefined;
  if (!part) throw new Error('not a message');
  return part;
}

function recordFrom(members: object, bytes: readonly Uint8Array[]): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(members).map(([name, member]) => [name, fromJson(member, bytes)]),
  );
}
