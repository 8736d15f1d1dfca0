import {
  createExpression,
  type StylePropertySpecification,
} from '@maplibre/maplibre-gl-style-spec';

/** What the map renderer makes of a style expression for a feature; errors are thrown. */
export function evaluate(
  expression: unknown,
  properties: Record<string, unknown> = {},
  { zoom = 12, property }: { zoom?: number; property?: StylePropertySpecification } = {},
): unknown {
  const parsed = createExpression(expression, 'test', property);
  if (parsed.result === 'error') throw new Error(parsed.value.map(String).join('; '));
  return parsed.value.evaluateWithoutErrorHandling({ zoom }, { type: 1, properties });
}
