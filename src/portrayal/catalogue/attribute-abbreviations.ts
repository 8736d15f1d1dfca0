import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { type CodeTexts, NO_TEXTS, textsByAttribute } from './code-texts.ts';
import { DRAWN_VALUES } from './drawn-values.ts';

const NAMES = textsByAttribute(DRAWN_VALUES, (value) => value.name);
const ABBREVIATIONS = textsByAttribute(DRAWN_VALUES, (value) => value.abbr);

/** Like `attributeValueNames`, but only for the attributes that the chart writes out. */
export function drawnValueNames(acronym: string): CodeTexts {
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
  const names = drawnValueNames(acronym);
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
