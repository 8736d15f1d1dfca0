import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { FEET_PER_METRE } from '../../lib/geodesy.ts';

/** A property as text; the empty text when it is missing. */
export function textOf(key: string): ExpressionSpecification {
  return ['to-string', ['get', key]];
}

/** A property as a number; `missing` also when it can't be read. */
export function numberOf(key: string, missing: number): ExpressionSpecification {
  return ['to-number', ['coalesce', ['get', key], missing], missing];
}

export function wholeFeet(metres: ExpressionSpecification): ExpressionSpecification {
  return ['round', ['*', metres, FEET_PER_METRE]];
}

/** The parts one after another, or nothing. */
export function textWhen(
  condition: ExpressionSpecification,
  ...parts: readonly (string | ExpressionSpecification)[]
): ExpressionSpecification {
  return ['case', condition, ['concat', ...parts], ''];
}
