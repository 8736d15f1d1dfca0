import { gunzipSync, gzipSync } from 'node:zlib';
import { VectorTile } from '@mapbox/vector-tile';
import { PbfReader } from 'pbf';
import { encodeTile, type TileFeature } from '../../tiling/encode-tile.ts';
import { CHART_SET, WORLD_SET } from '../../tiling/tile-sets.ts';

/**
 * Tiles that need no token: a few classes out of the charts, for the live maps of the site's pages, and
 * a dark map to lie under them.
 */
export interface PublicSet {
  /** The set whose tiles it is taken from. */
  from: string;
  minzoom: number;
  maxzoom: number;
  /** What becomes of a feature of a class; null leaves it out. */
  pick(name: string, properties: Properties): { layer: string; properties: Properties } | null;
}

type Properties = Readonly<Record<string, unknown>>;

const HERO_CLASSES: Readonly<Record<string, readonly string[]>> = {
  enc_areas_base: ['DEPARE', 'DRGARE', 'LNDARE', 'RIVERS', 'BUISGL', 'BUAARE', 'PONTON'],
  enc_lines_boundaries: ['COALNE', 'SLCONS'],
  enc_lines_routes: ['DEPCNT'],
  enc_points_hazards: ['UWTROC', 'OBSTRN', 'WRECKS'],
  enc_points_nav_aids: [
    ...['BOYLAT', 'BOYSPP', 'BOYCAR', 'BOYSAW', 'BOYISD', 'BOYINB'],
    ...['BCNLAT', 'BCNSPP', 'BCNCAR', 'BCNSAW', 'BCNISD'],
    ...['LIGHTS', 'LNDMRK', 'FOGSIG', 'DAYMAR', 'LITFLT', 'LITVES'],
  ],
};

const HERO_LAYERS = new Map(
  Object.entries(HERO_CLASSES).flatMap(([layer, names]) => names.map((name) => [name, layer])),
);
const HERO_PROPERTIES = ['DRVAL1', 'WATLEV', 'VALSOU', 'COLOUR'];

const SCALE_BANDS = {
  1: 'Overview',
  2: 'General',
  3: 'Coastal',
  4: 'Approach',
  5: 'Harbor',
  6: 'Harbor',
} as const;

/** By the navigational purpose, the third character of a cell's name. */
export const scaleBandOf = (cell: string) =>
  (SCALE_BANDS as Record<string, (typeof SCALE_BANDS)[keyof typeof SCALE_BANDS]>)[cell.charAt(2)];

const BASEMAP_LAYERS = new Set(['base_earth', 'country_boundary', 'state_boundary']);

export const PUBLIC_SETS: Readonly<Record<string, PublicSet>> = {
  'mirl-hero': {
    ...{ from: CHART_SET.id, minzoom: 9, maxzoom: 14 },
    pick(name, properties) {
      const layer = HERO_LAYERS.get(name);
      const kept = HERO_PROPERTIES.map((key) => [key, properties[key]]);
      return layer ? { layer, properties: { _layer: name, ...Object.fromEntries(kept) } } : null;
    },
  },
  'mirl-coverage': {
    ...{ from: CHART_SET.id, minzoom: 0, maxzoom: 8 },
    pick(name, { CATCOV, _cell_id }) {
      const band = scaleBandOf(String(_cell_id));
      const isCharted = name === 'M_COVR' && Number(CATCOV) === 1 && band !== undefined;
      return isCharted ? { layer: 'coverage_cells', properties: { scale_band: band } } : null;
    },
  },
  'mirl-basemap': {
    ...{ from: WORLD_SET.id, minzoom: 0, maxzoom: WORLD_SET.archiveZoom },
    pick: (name) => (BASEMAP_LAYERS.has(name) ? { layer: name, properties: {} } : null),
  },
};

/** What a public set shows of a tile; null when that is nothing. Both are gzipped. */
export function publicTile({ pick }: PublicSet, tile: Uint8Array): Uint8Array | null {
  const { layers } = new VectorTile(new PbfReader(gunzipSync(tile)));
  const features: TileFeature[] = [];
  for (const [name, layer] of Object.entries(layers)) {
    for (let i = 0; i < layer.length; i += 1) {
      const feature = layer.feature(i);
      const picked = pick(name, feature.properties);
      if (!picked) continue;
      const parts = feature.loadGeometry().map((part) => part.flatMap(({ x, y }) => [x, y]));
      features.push({ shape: feature.type as 1 | 2 | 3, parts, ...picked });
    }
  }
  const encoded = encodeTile(features);
  return encoded && gzipSync(encoded);
}

/** A dark map without letters, so that it needs nothing but its tiles. */
export const darkBasemap = (tiles: string, attribution: string | undefined) => ({
  version: 8,
  name: 'Dark basemap',
  sources: {
    basemap: {
      ...{ type: 'vector', tiles: [tiles], attribution },
      ...{ minzoom: 0, maxzoom: PUBLIC_SETS['mirl-basemap']!.maxzoom },
    },
  },
  layers: [
    { id: 'sea', type: 'background', paint: { 'background-color': '#0b1116' } },
    {
      ...{ id: 'land', type: 'fill', source: 'basemap', 'source-layer': 'base_earth' },
      paint: { 'fill-color': '#1d272e' },
    },
    ...['state_boundary', 'country_boundary'].map((name) => ({
      ...{ id: name, type: 'line', source: 'basemap', 'source-layer': name },
      paint: { 'line-color': '#35424b', 'line-width': name === 'country_boundary' ? 1 : 0.5 },
    })),
  ],
});
