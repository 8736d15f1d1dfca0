import { createReadStream } from 'node:fs';
import { createGunzip } from 'node:zlib';
import type { Geometry, Position } from 'geojson';

export type Shape = Exclude<Geometry, { type: 'GeometryCollection' }>;

/** One charted object; its class names the source layer that it is drawn from. */
export interface ChartFeature {
  class: string;
  geometry: Shape;
  properties: Record<string, unknown>;
  /** Where its name stands, for a feature that tiles cut into pieces. */
  nameAt?: Position;
  /** For a feature that is drawn whole from afar and in parts near by, or the other way round. */
  zooms?: ZoomSpan;
}

/** The deepest zoom that a tile can have. */
export const DEEPEST = 24;

/** The zooms whose tiles hold a feature, both included. */
export interface ZoomSpan {
  from: number;
  to: number;
}

const SHAPES = new Set([
  'Point',
  'MultiPoint',
  'LineString',
  'MultiLineString',
  'Polygon',
  'MultiPolygon',
]);

/** Reads a gzipped file of features, one a line, without holding its whole text at once. */
export async function readFeatureFile(path: string): Promise<ChartFeature[]> {
  const features: ChartFeature[] = [];
  let rest: Buffer = Buffer.alloc(0);
  let line = 0;
  const take = (text: string) => {
    line += 1;
    if (text.trim() === '') return;
    const feature = asFeature(text);
    if (!feature) throw new Error(`${path}, line ${line}, is no chart feature.`);
    features.push(feature);
  };
  try {
    const source = createReadStream(path, { highWaterMark: 1 << 20 });
    const text = createGunzip({ chunkSize: 1 << 20 });
    source.on('error', (error) => text.destroy(error));
    for await (const chunk of source.pipe(text) as AsyncIterable<Buffer>) {
      const bytes = rest.length > 0 ? Buffer.concat([rest, chunk]) : chunk;
      let from = 0;
      for (let end = bytes.indexOf(10); end >= 0; end = bytes.indexOf(10, from)) {
        take(bytes.toString('utf8', from, end));
        from = end + 1;
      }
      rest = bytes.subarray(from);
    }
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code?.startsWith('Z_')) throw new Error(`${path} is not a whole gzipped file.`);
    throw error;
  }
  take(rest.toString());
  return features;
}

function asFeature(text: string): ChartFeature | null {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    return null;
  }
  const { class: name, geometry, properties } = (value ?? {}) as Partial<ChartFeature>;
  const sound =
    typeof name === 'string' &&
    name !== '' &&
    SHAPES.has(geometry?.type ?? '') &&
    Array.isArray(geometry?.coordinates) &&
    typeof properties === 'object' &&
    properties !== null;
  return sound ? (value as ChartFeature) : null;
}
