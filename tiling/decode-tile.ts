import { gunzipSync } from 'node:zlib';
import { VectorTile } from '@mapbox/vector-tile';
import type { Feature } from 'geojson';
import { PbfReader } from 'pbf';

/** The features of a vector tile by source layer, in degrees; reads gzipped and plain tiles. */
export function decodeTile(
  tile: Uint8Array,
  z: number,
  x: number,
  y: number,
): Record<string, Feature[]> {
  const gzipped = tile[0] === 0x1f && tile[1] === 0x8b;
  const { layers } = new VectorTile(new PbfReader(gzipped ? gunzipSync(tile) : tile));
  return Object.fromEntries(
    Object.entries(layers).map(([name, layer]) => [
      name,
      Array.from({ length: layer.length }, (_, i) => layer.feature(i).toGeoJSON(x, y, z)),
    ]),
  );
}

/** The tile that a position lies in. */
export function tileAt(lon: number, lat: number, z: number): { z: number; x: number; y: number } {
  const south = 0.5 - Math.asinh(Math.tan((lat * Math.PI) / 180)) / (2 * Math.PI);
  return { z, x: Math.floor((lon / 360 + 0.5) * 2 ** z), y: Math.floor(south * 2 ** z) };
}
