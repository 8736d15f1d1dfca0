import { spriteSvg } from '../artwork/sprites.ts';
import { SYMBOL_GLOSSARY } from './symbol-glossary.ts';

/** A symbol as the chart draws it by day, else its picture in the glossary; null for no such symbol. */
export function glossaryArt(id: string): string | null {
  const entry = SYMBOL_GLOSSARY.find((each) => each.id === id);
  return entry ? (spriteSvg(entry.s52PlRef) ?? entry.getSvg()) : null;
}
