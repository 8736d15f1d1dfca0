import { attributeValueNames } from '../catalogue/attribute-names.ts';
import { LIGHT_COLOURS } from './light-colours.ts';

/** The daymark boards that a structure carries. */
export interface Dayboard {
  shape: string | null;
  colour: string | null;
  pattern: string | null;
  count: number;
}

/** Such as "Square — Red, White (Vertical stripes) · 2 boards charted". */
export function describeDayboard({ shape, colour, pattern, count }: Dayboard): string {
  const colourWords = colour ? ` — ${colour}` : '';
  const patternWords = pattern ? ` (${pattern})` : '';
  const countWords = count > 1 ? ` · ${count} boards charted` : '';
  return `${shape ?? 'Dayboard'}${colourWords}${patternWords}${countWords}`;
}

/** The chart label of an aid whose name ends in a number, such as `R "4"`; else the name. */
export function navAidNumberLabel(name?: string | null, colourCode?: number | null): string {
  const number = /(\d+[A-Z]?)\s*$/.exec(name ?? '')?.[1];
  if (!number) return name ?? '';
  const colour = colourCode == null ? undefined : LIGHT_COLOURS[colourCode]?.abbr;
  return colour && colour !== 'W' ? `${colour} "${number}"` : `"${number}"`;
}

/** The CATFOG code of the fog signal that a lower-case text names as a whole word. */
export function fogSignalCodeFromText(text?: string | null): number | null {
  const words = new Set(text?.match(/\w+/g));
  const signals = Object.entries(attributeValueNames('CATFOG'));
  const named = signals.find(([, name]) => words.has(name.toLowerCase()));
  const abbreviated = words.has('nauto')
    ? signals.find(([, name]) => name === 'Nautophone')
    : undefined;
  const code = (named ?? abbreviated)?.[0];
  return code === undefined ? null : Number(code);
}
