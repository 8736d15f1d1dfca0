import { FEET_PER_METRE } from '../../lib/units.ts';

/** The unit in which boats' measures are typed and shown; they are kept in metres. */
export const GARAGE_UNITS = ['meters', 'feet'] as const;
export type GarageUnit = (typeof GARAGE_UNITS)[number];

export const depthFromMeters = (metres: number, unit: GarageUnit): number =>
  unit === 'feet' ? metres * FEET_PER_METRE : metres;

export const depthToMeters = (value: number, unit: GarageUnit): number =>
  unit === 'feet' ? value / FEET_PER_METRE : value;

const LENGTH =
  /^(?<figure>\d+(?:[.,]\d*)?|[.,]\d+)\s*(?:(?<metres>m|met(?:re|er)s?)|(?<feet>ft|foot|feet|['′’])\s*(?:(?<inches>(?:0?\d|1[01])(?:[.,]\d*)?)\s*(?:in|inch|inches|["″”])?)?)?$/i;

/** What was typed, in metres; `unit` is that of a figure without one. Null for anything but a length. */
export function readMeasure(text: string, unit: GarageUnit): number | null {
  const { figure, metres, feet, inches = '0' } = LENGTH.exec(text.trim())?.groups ?? {};
  if (figure === undefined) return null;
  const typedUnit = (metres && 'meters') || (feet && 'feet') || unit;
  return depthToMeters(numberIn(figure) + numberIn(inches) / 12, typedUnit);
}

/** A decimal comma is what much of the world types. */
const numberIn = (figure: string): number => Number.parseFloat(figure.replace(',', '.'));

/** Whether something was typed that isn't a length: it would count as nothing, unseen. */
export const isNoMeasure = (text: string): boolean =>
  text.trim() !== '' && readMeasure(text, 'meters') === null;
