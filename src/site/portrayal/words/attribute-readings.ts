import { codeListNames, type FeatureAttributes } from '../aids/feature-readers.ts';
import { attributeValueNames, type CodeTexts } from '../catalogue/attribute-names.ts';

/** The text of an attribute, or null when it is missing or blank. */
export function textOf(value: unknown): string | null {
  if (value == null) return null;
  const text = String(value);
  return text.trim() === '' ? null : text;
}

/** A number attribute, or null when it is missing, blank or no number. */
export function numberOf(value: unknown): number | null {
  const text = textOf(value);
  const number = Number(text);
  return text !== null && Number.isFinite(number) ? number : null;
}

/** The code that a list starts with: of a JSON list its first entry, else what the first comma ends. */
export function leadingCode(value: unknown): number | null {
  const text = textOf(value)?.trim();
  if (text === undefined) return null;
  return numberOf(text.startsWith('[') ? firstOfJsonList(text) : text.split(',')[0]);
}

/** The word for an attribute's leading code. */
export function leadingWord(value: unknown, words: CodeTexts): string | null {
  const code = leadingCode(value);
  return code === null ? null : (words[code] ?? null);
}

/** The catalogue's names of all codes that an attribute lists. */
export function listedNames(
  attributes: FeatureAttributes,
  acronym: string,
  separator: string,
): string | null {
  const names = codeListNames(attributes[acronym], attributeValueNames(acronym));
  return names.join(separator) || null;
}

function firstOfJsonList(text: string): unknown {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list[0] : null;
  } catch {
    return text.split(',')[0];
  }
}
