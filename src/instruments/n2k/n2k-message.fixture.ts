import { READ_SET } from './canboat/read-set.ts';
import type { NumberField, TextField } from './field.ts';
import type { N2kMessage } from './frame.ts';

type Pgn = keyof typeof READ_SET;
type Values<Of extends Pgn> = {
  [Name in keyof (typeof READ_SET)[Of]]?: (typeof READ_SET)[Of][Name] extends TextField
    ? string
    : number;
};

/** A message of a device that states these values and nothing else. */
export function n2kMessage<Of extends Pgn>(
  pgn: Of,
  values: Values<Of>,
  { source = 3, bytes = 100 } = {},
): N2kMessage {
  const data = new Uint8Array(bytes).fill(0xff);
  const given: Readonly<Record<string, string | number | undefined>> = values;
  const fields: Readonly<Record<string, NumberField | TextField>> = READ_SET[pgn];
  for (const [name, field] of Object.entries(fields)) {
    const value = given[name];
    if (field.kind === 'text') writeText(data, field, String(value ?? ''));
    else writeNumber(data, field, typeof value === 'number' ? value / field.resolution : null);
  }
  return { priority: 2, pgn, destination: 255, source, data };
}

/** Without a value, the highest one says so. */
function writeNumber(data: Uint8Array, field: NumberField, value: number | null): void {
  const { offset, bits, signed } = field;
  const highest = 2n ** BigInt(signed ? bits - 1 : bits) - 1n;
  let raw = value === null ? highest : BigInt.asUintN(bits, BigInt(Math.round(value)));
  for (let bit = offset; bit < offset + bits; bit++, raw >>= 1n) {
    const mask = 1 << (bit & 7);
    data[bit >> 3] = raw & 1n ? data[bit >> 3]! | mask : data[bit >> 3]! & ~mask;
  }
}

function writeText(data: Uint8Array, { offset, bits }: TextField, text: string): void {
  data.set(new TextEncoder().encode(text.padEnd(bits / 8, '@')), offset / 8);
}
