/*
 * Holds the sample charts against the day style without drawing a picture. A kind is a class
 * together with its geometry type, and it counts as drawn once the filter of one visible layer
 * accepts one feature of it.
 */
import { type FilterSpecification, featureFilter } from '@maplibre/maplibre-gl-style-spec';
import { expect, it } from 'vitest';
import { buildChartStyle } from '../../../src/site/portrayal/style/build-chart-style.ts';
import { drawSampleCharts } from './index.ts';

/** What the chart leaves out on purpose: facts about the survey, and marks that would clutter it. */
const UNDRAWN = new Set([
  'CTNARE Polygon',
  'LNDELV Point',
  'MAGVAR Point',
  'MAGVAR Polygon',
  'M_NPUB Polygon',
  'M_NSYS Polygon',
  'M_QUAL Polygon',
  'm_nsys Polygon',
  'SLOTOP LineString',
  'SNDWAV Polygon',
]);

it('draws every kind of object that the sample charts hold, close in', () => {
  const zoom = 16;
  const geometryTypes: Record<string, 1 | 2 | 3> = { Point: 1, LineString: 2, Polygon: 3 };
  const layers = buildChartStyle('DAY', { land: true, base: true }).layers.flatMap((layer) => {
    // As in MapLibre, a layer shows from its `minzoom` on but no longer at its `maxzoom`.
    const isAlive = (layer.minzoom ?? 0) <= zoom && (layer.maxzoom ?? 24) > zoom;
    if (layer.type === 'background' || !isAlive || isInvisible(layer.paint ?? {})) return [];
    const filter = featureFilter(layer.filter as FilterSpecification, 'layers[0].filter');
    return [{ objectClass: layer['source-layer'], filter }];
  });
  const missing = new Set<string>();
  const drawn = new Set<string>();
  for (const [, features] of drawSampleCharts().files()) {
    for (const { class: objectClass, geometry, properties } of features) {
      // The style's filters know no multiple geometries, so a MultiPoint counts as a Point.
      const kind = `${objectClass} ${geometry.type.replace('Multi', '')}`;
      if (drawn.has(kind) || UNDRAWN.has(kind)) continue;
      const feature = { type: geometryTypes[kind.split(' ')[1] ?? ''] ?? 1, properties };
      const isDrawn = layers.some(
        (layer) => layer.objectClass === objectClass && layer.filter.filter({ zoom }, feature),
      );
      if (isDrawn) drawn.add(kind);
      else missing.add(kind);
    }
  }
  // Keeps the test from passing when hardly anything was compared.
  expect(drawn.size).toBeGreaterThan(100);
  // One feature of a kind may be refused and a later one accepted, so kinds that were drawn after
  // all are taken out.
  expect([...missing].filter((kind) => !drawn.has(kind))).toEqual([]);
});

function isInvisible(paint: object): boolean {
  const properties = Object.entries(paint);
  return properties.some(([name, value]) => /^(fill|line)-opacity$/.test(name) && value === 0);
}
