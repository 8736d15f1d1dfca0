import { gunzipSync } from 'node:zlib';
import { VectorTile } from '@mapbox/vector-tile';
import { PbfReader } from 'pbf';
import type { ArchiveTile } from './archive.ts';
import { pack } from './cut.ts';
import type { TileFeature } from './encode-tile.ts';

/** Lays the tiles of several charts over each other, those of the first one lowest. */
export function* joinTiles(charts: readonly (readonly ArchiveTile[])[]): Generator<ArchiveTile> {
  const tiles = charts
    .flatMap((chart, order) => chart.map((tile) => ({ ...tile, end: tile.id + tile.run, order })))
    .sort((a, b) => a.id - b.id);
  const ends = new Set(tiles.flatMap(({ id, end }) => [id, end]));
  let [next, from] = [0, 0];
  let open: typeof tiles = [];
  // From one end to the next, the same tiles lie over each other.
  for (const to of Float64Array.from(ends).sort()) {
    const [first, ...others] = open.sort((a, b) => a.order - b.order);
    if (first) {
      const data = others.length > 0 ? pack(open.flatMap(featuresOf))! : first.data;
      yield { id: from, run: to - from, data };
    }
    from = to;
    open = open.filter(({ end }) => end > from);
    while (tiles[next]?.id === from) open.push(tiles[next++]!);
  }
}

function featuresOf({ data }: ArchiveTile): TileFeature[] {
  const { layers } = new VectorTile(new PbfReader(gunzipSync(data)));
  return Object.entries(layers).flatMap(([name, layer]) =>
    Array.from({ length: layer.length }, (_, i) => {
      const feature = layer.feature(i);
      const parts = feature.loadGeometry().map(flat);
      return {
        layer: name,
        shape: feature.type as TileFeature['shape'],
        parts,
        properties: feature.properties,
      };
    }),
  );
}

function flat(part: readonly { x: number; y: number }[]): number[] {
  const places: number[] = [];
  for (const { x, y } of part) places.push(x, y);
  return places;
}
