/** What stands where in a message's data. Places are in bits; bit 0 is the lowest of the first byte. */

export interface NumberField {
  kind: 'number';
  offset: number;
  bits: number;
  signed: boolean;
  resolution: number;
  /** So many of the highest values mean that there is none. */
  reserved: number;
  /** The lowest value that is one, where not every value is. */
  least: number;
  /** Some devices fill a field without a value with ones, which would read as -1. */
  filledIsNone: boolean;
}

export interface TextField {
  kind: 'text';
  offset: number;
  bits: number;
}

const number = (offset: number, bits: number, rest: Partial<NumberField>): NumberField => ({
  kind: 'number',
  offset,
  bits,
  signed: false,
  resolution: 1,
  reserved: 3,
  least: Number.NEGATIVE_INFINITY,
  filledIsNone: false,
  ...rest,
});

export const unsigned = (offset: number, bits: number, resolution = 1) =>
  number(offset, bits, { resolution });

export const signed = (offset: number, bits: number, resolution: number) =>
  number(offset, bits, { signed: true, resolution });

/** A latitude or longitude. */
export const degrees = (offset: number, bits: number, resolution: number) =>
  number(offset, bits, { signed: true, resolution, filledIsNone: true });

/** One of a list of meanings. */
export const code = (offset: number, bits: number, reserved: number) =>
  number(offset, bits, { reserved });

/** An MMSI; no station has the number 0. */
export const station = (offset: number) => number(offset, 32, { least: 1 });

export const text = (offset: number, bits: number): TextField => ({ kind: 'text', offset, bits });
