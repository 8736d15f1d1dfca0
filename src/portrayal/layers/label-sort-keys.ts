import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { attributeValue } from '../language/attributes.ts';
import { textOf } from './text-pieces.ts';

/*
 * Within a layer, labels with lower keys are placed first and so win the room. The thousands are
 * the priority of the class, the rest orders its features.
 */

export function symbolSortKey(base: number): number;
export function symbolSortKey(
  base: number,
  order: ExpressionSpecification,
): ExpressionSpecification;
export function symbolSortKey(
  base: number,
  order?: ExpressionSpecification,
): number | ExpressionSpecification {
  return order ? ['+', base * 1000, ['max', 0, ['min', 999, order]]] : base * 1000;
}

/** Shoalest first. */
export function soundingSortKey(attribute = 'VALSOU'): ExpressionSpecification {
  return symbolSortKey(100, ['*', 10, ['to-number', attributeValue(attribute, 0), 0]]);
}

const RANGE: ExpressionSpecification = ['to-number', ['get', 'VALNMR'], 0];
const FARTHEST_FIRST: ExpressionSpecification = ['-', 300, ['min', 299, RANGE]];
const NAME_LENGTH: ExpressionSpecification = ['length', textOf('OBJNAM')];

/** Lights that are seen from afar first. */
export const LIGHT_LABEL_SORT_KEY = symbolSortKey(100, FARTHEST_FIRST);

/** Lit aids by their range, then the others, short names first. */
export const AID_LABEL_SORT_KEY = symbolSortKey(200, [
  'case',
  ['has', 'VALNMR'],
  FARTHEST_FIRST,
  ['+', 400, ['min', 500, NAME_LENGTH]],
]);

export const STRUCTURE_LABEL_SORT_KEY = symbolSortKey(400, NAME_LENGTH);

/** Names from coarser cells first. */
export function areaNameSortKey(rank?: ExpressionSpecification): ExpressionSpecification {
  // Cell names such as US5MD1 have the navigational purpose third. The point keeps an empty text
  // from reading as 0.
  const purpose: ExpressionSpecification = [
    'to-number',
    ['concat', ['slice', textOf('_cell_id'), 2, 3], '.'],
    9,
  ];
  const hundreds: ExpressionSpecification = ['*', 100, purpose];
  return rank ? ['+', hundreds, rank] : hundreds;
}
