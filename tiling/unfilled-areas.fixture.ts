import { gunzipSync } from 'node:zlib';
import { classifyRings, VectorTile } from '@mapbox/vector-tile';
import earcut, { deviation } from 'earcut';
import { PbfReader } from 'pbf';

/** The classes of the areas in a tile that the renderer would fill too much or too little. */
export function unfilledAreas(tile: Uint8Array): string[] {
  const { layers } = new VectorTile(new PbfReader(gunzipSync(tile)));
  return Object.entries(layers).flatMap(([name, layer]) =>
    Array.from({ length: layer.length }, (_, i) => layer.feature(i))
      .filter(({ type }) => type === 3)
      .filter((feature) => !classifyRings(feature.loadGeometry()).every(isFilled))
      .map(() => name),
  );
}

function isFilled(rings: readonly { x: number; y: number }[][]): boolean {
  const corners = rings.flat().flatMap(({ x, y }) => [x, y]);
  let end = 0;
  const ends = rings.map((ring) => {
    end += ring.length;
    return end;
  });
  const holes = ends.slice(0, -1);
  return deviation(corners, holes, 2, earcut(corners, holes, 2)) === 0;
}
