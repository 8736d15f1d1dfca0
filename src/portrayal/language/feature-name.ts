import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';

/**
 * The name shown for a feature. A question mark in the international name stands for letters that
 * its cell could not write; the national name then has them.
 */
export function featureNameExpression(): ExpressionSpecification {
  const name: ExpressionSpecification = ['to-string', ['get', 'OBJNAM']];
  const national: ExpressionSpecification = ['to-string', ['get', 'NOBJNM']];
  return ['case', ['all', ['has', 'NOBJNM'], ['in', '?', name]], national, name];
}
