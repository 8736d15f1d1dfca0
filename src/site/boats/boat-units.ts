import { FEET_PER_METRE } from '../../lib/units.ts';

/** The unit in which boats' measures are typed and shown; they are kept in metres. */
export const GARAGE_UNITS = ['meters', 'feet'] as const;
export type GarageUnit = (typeof GARAGE_UNITS)[number];

export const depthFromMeters = (metres: number, unit: GarageUnit): number =>
  unit === 'feet' ? metres * FEET_PER_METRE : metres;

export const depthToMeters = (value: number, unit: GarageUnit): number =>
  unit === 'feet' ? value / FEET_PER_METRE : value;

/** What was typed, in metres; null for anything that doesn't begin with a number. */
export function readMeasure(text: string, unit: GarageUnit): number | null {
  // A decimal comma is what much of the world types.
  const value = Number.parseFloat(text.trim().replace(',', '.'));
  return Number.isFinite(value) ? depthToMeters(value, unit) : null;
}

/** Whether something was typed that isn't a length: it would count as nothing, unseen. */
export const isNoMeasure = (text: string): boolean =>
  text.trim() !== '' && readMeasure(text, 'meters') === null;
