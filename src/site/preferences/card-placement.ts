import { isFiniteNumber, membersOf, parseJson } from '../../lib/unknown-values.ts';
import type { TextForm } from './text-forms.ts';

/** Where the measure card stands; `x` and `y` are parts of the chart's width and height. */
export interface MeasureCardPlacement {
  at: 'top' | 'float';
  x: number;
  y: number;
  /** The card has given way to a tab at the chart's edge. */
  docked: boolean;
}

export const CARD_ON_TOP: MeasureCardPlacement = { at: 'top', x: 0.5, y: 0, docked: false };

export const cardPlacementForm: TextForm<MeasureCardPlacement> = {
  read: readPlacement,
  write: JSON.stringify,
};

function readPlacement(text: string): MeasureCardPlacement {
  const { at, x, y, docked } = membersOf(parseJson(text));
  const isDocked = docked === true;
  return at === 'float' && isFiniteNumber(x) && isFiniteNumber(y)
    ? { at, x: part(x), y: part(y), docked: isDocked }
    : { ...CARD_ON_TOP, docked: isDocked };
}

/** A share of the chart's width or height. */
export const part = (value: number): number => Math.min(1, Math.max(0, value));
