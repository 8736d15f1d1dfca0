import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { type Branch, caseExpression, type Output } from './branches.ts';

/** The output for a list attribute that holds a code, such as `['3', 'LITRD']`. */
export type CodeRow = readonly [code: string, output: Output];

/** A feature attribute under its upper-case acronym, else the lower-case one, else `missing`. */
export function attributeValue(acronym: string, missing: string | number): ExpressionSpecification {
  return ['coalesce', ['get', acronym], ['get', acronym.toLowerCase()], missing];
}

/** An attribute as a number, `missing` when it has none: a comparison of text paints nothing. */
export function attributeNumber(acronym: string, missing: number): ExpressionSpecification {
  return ['to-number', attributeValue(acronym, missing), missing];
}

/** An attribute as text: a number in decimals, a list as JSON, the empty text when it is missing. */
export function attributeText(acronym: string): ExpressionSpecification {
  return ['to-string', attributeValue(acronym, '')];
}

/** An attribute that has one code equals `code`, be it stored as a number or as a text. */
export function enumeratedAttributeCondition(
  acronym: string,
  code: string,
): ExpressionSpecification {
  return [
    'any',
    ['==', attributeValue(acronym, -1), Number(code)],
    ['==', attributeText(acronym), code],
  ];
}

/** A list attribute has exactly these codes (joined by commas), in this order. */
export function listAttributeCondition(acronym: string, codes: string): ExpressionSpecification {
  const spellings = [JSON.stringify(codes.split(',')), `[${codes}]`, codes];
  return [
    'any',
    ...spellings.map((text): ExpressionSpecification => ['==', attributeText(acronym), text]),
  ];
}

/** An attribute's text is exactly `text`. */
export function stringAttributeCondition(acronym: string, text: string): ExpressionSpecification {
  return ['==', attributeText(acronym), text];
}

/**
 * A list attribute holds any of the codes. This test and the two below know a code in a JSON list
 * of texts, and a single code with or without brackets; a longer list of bare numbers holds nothing.
 */
export function listHasAnyCondition(
  acronym: string,
  codes: readonly string[],
): ExpressionSpecification {
  const list = attributeText(acronym);
  return ['any', ...codes.flatMap((code) => [hasQuoted(list, code), ...isSingle(list, code)])];
}

/** The output of the first row, in table order, whose code a list attribute holds. */
export function listMatchExpression(
  acronym: string,
  rows: readonly CodeRow[],
  fallback: Output,
): ExpressionSpecification {
  const list = attributeText(acronym);
  const quoted = rows.map(([code, output]): Branch => [hasQuoted(list, code), output]);
  return caseExpression([...quoted, ...singleCodeBranches(list, rows)], fallback);
}

const ABSENT = 1e9;

/** The output of the row whose code stands first in a list attribute. */
export function firstListedMatchExpression(
  acronym: string,
  rows: readonly CodeRow[],
  fallback: Output,
): ExpressionSpecification {
  const list: ExpressionSpecification = ['var', '__list'];
  const position = (row: number): ExpressionSpecification => ['var', `__p${row}`];
  const isFirst = rows.map(([, output], row): Branch => {
    const rivals = rows.flatMap((_, other) => (other === row ? [] : [position(other)]));
    const isBefore = [ABSENT, ...rivals].map(
      (limit): ExpressionSpecification => ['<', position(row), limit],
    );
    return [['all', ...isBefore], output];
  });
  const choice = caseExpression([...isFirst, ...singleCodeBranches(list, rows)], fallback);
  const withPositions = rows.reduceRight<ExpressionSpecification>(
    (inner, [code], row) => [
      'let',
      `__p${row}`,
      ['case', hasQuoted(list, code), ['index-of', `"${code}"`, list], ABSENT],
      inner,
    ],
    choice,
  );
  return ['let', '__list', attributeText(acronym), withPositions];
}

function hasQuoted(list: ExpressionSpecification, code: string): ExpressionSpecification {
  return ['in', `"${code}"`, list];
}

function isSingle(list: ExpressionSpecification, code: string): ExpressionSpecification[] {
  return [
    ['==', list, code],
    ['==', list, `[${code}]`],
  ];
}

function singleCodeBranches(list: ExpressionSpecification, rows: readonly CodeRow[]): Branch[] {
  return [
    ...rows.map(([code, output]): Branch => [['==', list, code], output]),
    ...rows.map(([code, output]): Branch => [['==', list, `[${code}]`], output]),
  ];
}
