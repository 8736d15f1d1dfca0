import { type FeatureAttributes, parseCodeList } from '../../portrayal/aids/feature-readers.ts';
import { attributeValueNames } from '../../portrayal/catalogue/attribute-names.ts';

/** The words for all codes of an attribute; a code without one is told as it is charted. */
export function chartedWords(attributes: FeatureAttributes, acronym: string): string[] {
  const names = attributeValueNames(acronym);
  return parseCodeList(attributes[acronym]).map((code) => names[code] ?? `${acronym} ${code}`);
}

export const firstWord = (attributes: FeatureAttributes, acronym: string): string | null =>
  chartedWords(attributes, acronym)[0] ?? null;
