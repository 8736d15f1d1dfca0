import type {
  RasterDEMSourceSpecification,
  VectorSourceSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import {
  BASE_CREDIT,
  BASE_TILE_SET,
  BUILD_TAG_QUERY_KEY,
  DEFAULT_REGION,
  DEFAULT_TILE_BASE_URL,
  LAND_CREDIT,
  LAND_TILE_SET,
  RELIEF_CREDIT,
  RELIEF_TILE_SET,
} from './tile-sets.ts';

/** The build of each tile set, by set id. An empty tag means: known to have none. */
export type BuildTags = Readonly<Record<string, string | null | undefined>>;

export interface ChartSourceOptions {
  mode?: 'pmtiles' | 'mapbox';
  /** The tile set of the official charts. */
  region?: string;
  tileBaseUrl?: string;
  /** The build of the region's set, when `buildTags` says nothing about it. */
  buildTag?: string | null;
  buildTags?: BuildTags;
  land?: boolean;
  base?: boolean;
  relief?: boolean;
}

export type ChartSources = Record<string, VectorSourceSpecification | RasterDEMSourceSpecification>;

/** The tile sources that a chart style draws from, by source id. */
export function buildChartSources(options: ChartSourceOptions = {}): ChartSources {
  const region = options.region ?? DEFAULT_REGION;
  if (options.mode === 'mapbox') {
    return { [region]: { type: 'vector', url: `mapbox://zavo.${region.toLowerCase()}` } };
  }

  const base = (options.tileBaseUrl ?? DEFAULT_TILE_BASE_URL).replace(/\/+$/, '');
  const tiles = (set: string, extension: 'mvt' | 'png') => {
    const regionTag = set === region ? options.buildTag : undefined;
    return [tileUrl(base, set, extension, options.buildTags?.[set] ?? regionTag)];
  };

  const sources: ChartSources = {
    [region]: { type: 'vector', tiles: tiles(region, 'mvt'), minzoom: 0, maxzoom: 14 },
  };
  if (options.land) {
    sources[LAND_TILE_SET] = {
      type: 'vector',
      tiles: tiles(LAND_TILE_SET, 'mvt'),
      minzoom: 0,
      maxzoom: 14,
      attribution: LAND_CREDIT,
    };
  }
  if (options.base) {
    sources[BASE_TILE_SET] = {
      type: 'vector',
      tiles: tiles(BASE_TILE_SET, 'mvt'),
      minzoom: 0,
      maxzoom: 11,
      // A near view that the service leaves out is drawn from a farther one.
      sparse: true,
      attribution: BASE_CREDIT,
    };
  }
  if (options.relief) {
    sources[RELIEF_TILE_SET] = {
      type: 'raster-dem',
      tiles: tiles(RELIEF_TILE_SET, 'png'),
      minzoom: 9,
      maxzoom: 13,
      encoding: 'terrarium',
      tileSize: 512,
      attribution: RELIEF_CREDIT,
    };
  }
  return sources;
}

/** The address of a set's tiles, the renderer's placeholders left in; `base` has no slash last. */
export function tileUrl(
  base: string,
  set: string,
  extension: 'mvt' | 'png',
  buildTag?: string | null,
): string {
  const url = `${base}/v1/tiles/${set}/{z}/{x}/{y}.${extension}`;
  const tag = buildTag?.trim();
  return tag ? `${url}?${BUILD_TAG_QUERY_KEY}=${encodeURIComponent(tag)}` : url;
}
