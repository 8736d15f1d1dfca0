import type {
  ExpressionInputType,
  ExpressionSpecification,
} from '@maplibre/maplibre-gl-style-spec';

export type Condition = boolean | ExpressionSpecification;
export type Output = ExpressionInputType | ExpressionSpecification;
export type Branch = readonly [condition: Condition, output: Output];

/** The output of the first branch whose condition holds, else the fallback. */
export function caseExpression(
  branches: readonly Branch[],
  fallback: Output,
): ExpressionSpecification {
  const [[condition, output] = [true, fallback], ...rest] = branches;
  return ['case', condition, output, ...rest.flat(), fallback];
}
