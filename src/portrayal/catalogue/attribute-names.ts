import { S57_ATTRIBUTE_VALUES } from './attribute-values.ts';
import { type CodeTexts, NO_TEXTS, textsByAttribute } from './code-texts.ts';

const NAMES = textsByAttribute(S57_ATTRIBUTE_VALUES, (value) => value.name);

/** The names of an attribute's codes; empty for an attribute without a table. */
export function attributeValueNames(acronym: string): CodeTexts {
  return NAMES.get(acronym) ?? NO_TEXTS;
}
