import type { ChartFeature } from './feature-files.ts';

/** West, south, east, north. */
type Box = [number, number, number, number];

const FINE_PURPOSES = '4567';
const GROUND_CLASSES = new Set(['LNDARE', 'DEPARE', 'UNSARE', 'LAKARE', 'DRGARE', 'SEAARE']);

/**
 * A detailed chart under which no overview chart lies is marked so that its land, depths and shore are
 * drawn from afar too. Without that a single chart would vanish as soon as the user zooms out.
 */
export function markLoneCells(features: readonly ChartFeature[]): ChartFeature[] {
  const coverage = new Map<string, Box[]>();
  for (const { class: name, geometry, properties } of features) {
    const { _cell_id: cell } = properties;
    if (name !== 'M_COVR' || properties.CATCOV !== 1 || typeof cell !== 'string') continue;
    coverage.set(cell, [...(coverage.get(cell) ?? []), boxOf(geometry.coordinates)]);
  }
  const lone = new Set(
    [...coverage.keys()].filter(
      (cell) =>
        FINE_PURPOSES.includes(cell.charAt(2)) &&
        ![...coverage].some(
          ([other, boxes]) =>
            other.charAt(2) < cell.charAt(2) &&
            boxes.some((box) => coverage.get(cell)?.some((own) => overlap(own, box))),
        ),
    ),
  );
  if (lone.size === 0) return [...features];
  return features.map((feature) => {
    const { class: name, properties } = feature;
    if (!lone.has(String(properties._cell_id))) return feature;
    if (GROUND_CLASSES.has(name)) {
      return { ...feature, properties: { ...properties, _terminal_fill: true } };
    }
    if (name === 'COALNE') {
      return { ...feature, properties: { ...properties, _terminal_shore: true } };
    }
    return feature;
  });
}

type Nested = readonly (number | Nested)[];

function boxOf(coordinates: Nested): Box {
  const box: Box = [180, 90, -180, -90];
  const visit = (part: Nested) => {
    const [lon, lat] = part;
    if (typeof lon === 'number' && typeof lat === 'number') {
      box[0] = Math.min(box[0], lon);
      box[1] = Math.min(box[1], lat);
      box[2] = Math.max(box[2], lon);
      box[3] = Math.max(box[3], lat);
    } else {
      for (const inner of part as readonly Nested[]) visit(inner);
    }
  };
  visit(coordinates);
  return box;
}

/** Charts that only touch at their edges don't overlap. */
function overlap(a: Box, b: Box): boolean {
  return a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];
}
