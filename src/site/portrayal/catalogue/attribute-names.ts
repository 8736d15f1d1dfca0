import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { S57_ATTRIBUTE_VALUES, type S57AttributeValue } from './attribute-values.ts';

/** Texts by attribute code. Shared by all callers, and frozen for that. */
export type CodeTexts = Readonly<Record<number, string>>;

const NO_TEXTS: CodeTexts = Object.freeze({});

const NAMES = textsByAttribute((value) => value.name);
const ABBREVIATIONS = textsByAttribute((value) => value.abbr);

/** The names of an attribute's codes; empty for an attribute without a table. */
export function attributeValueNames(acronym: string): CodeTexts {
  return NAMES.get(acronym) ?? NO_TEXTS;
}

/** What chart notation writes for an attribute's codes, where it has an abbreviation. */
export function attributeValueAbbreviations(acronym: string): CodeTexts {
  return ABBREVIATIONS.get(acronym) ?? NO_TEXTS;
}

/** Name and abbreviation of the codes that have both. */
export function attributeValueEntries(
  acronym: string,
): Record<number, { name: string; abbr: string }> {
  const names = attributeValueNames(acronym);
  return Object.fromEntries(
    Object.entries(attributeValueAbbreviations(acronym)).map(([code, abbr]) => [
      code,
      { name: names[Number(code)] ?? '', abbr },
    ]),
  );
}

/**
 * A style expression that turns the code that `input` yields into its abbreviation. Only for
 * attributes that have some: the renderer refuses a match without a pair.
 */
export function abbreviationMatchExpression(
  acronym: string,
  _field: 'abbr',
  input: ExpressionSpecification,
  fallback: string | ExpressionSpecification = '',
): ExpressionSpecification {
  const pairs = Object.entries(attributeValueAbbreviations(acronym));
  const [[code, abbr] = [0, ''], ...rest] = pairs;
  const others = rest.flatMap(([code, abbr]) => [Number(code), abbr]);
  return ['match', input, Number(code), abbr, ...others, fallback];
}

function textsByAttribute(textOf: (value: S57AttributeValue) => string | undefined) {
  const tables = Object.entries(S57_ATTRIBUTE_VALUES).map(([acronym, values]) => {
    const texts: Record<number, string> = {};
    for (const value of Object.values(values)) {
      const text = textOf(value);
      if (text !== undefined) texts[value.code] = text;
    }
    return [acronym, Object.freeze(texts)] as const;
  });
  return new Map(tables);
}
