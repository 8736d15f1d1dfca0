import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';

/** A value that changes linearly between zooms. */
export function zoomRamp(
  ...stops: readonly (readonly [zoom: number, value: number])[]
): ExpressionSpecification {
  const [first = [0, 0], ...others] = stops;
  return ['interpolate', ['linear'], ['zoom'], ...first, ...others.flat()];
}
