import { attributeValueNames } from '../catalogue/attribute-names.ts';
import type { CodeTexts } from '../catalogue/code-texts.ts';
import { codeListNames, parseJsonList, readNumber, readText } from './feature-readers.ts';

/** The code that a list starts with: of a JSON list its first entry, else what the first comma ends. */
export function leadingCode(value: unknown): number | null {
  const text = readText(value);
  if (text === null) return null;
  const list = parseJsonList(text) ?? text.split(',');
  return readNumber(list[0]);
}

/** The word for an attribute's leading code. */
export function leadingWord(value: unknown, words: CodeTexts): string | null {
  const code = leadingCode(value);
  return code === null ? null : (words[code] ?? null);
}

/** The catalogue's names of all codes that an attribute's value lists. */
export function listedNames(acronym: string, value: unknown, separator = ', '): string | null {
  return codeListNames(value, attributeValueNames(acronym)).join(separator) || null;
}
