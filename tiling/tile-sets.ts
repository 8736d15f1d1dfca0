import { tileIdToZxy } from 'pmtiles';

/** How a tile set is cut, and which classes of features it holds. */
export interface TileSetPlan {
  id: string;
  maxZoom: number;
  /** Tiles down to this zoom are cut beforehand; deeper ones when they are first asked for. */
  archiveZoom: number;
  /** What a tile sees of its neighbours, in tile units (8 to a pixel). */
  buffer: number;
  /** The tiles below one of this zoom are a block: what several charts draw there is joined at once. */
  blockZoom: number;
  holds(featureClass: string): boolean;
}

const WORLD_CLASSES = new Set([
  'base_earth',
  'base_water',
  'base_river',
  'base_boundary',
  'state_boundary',
  'country_boundary',
  'jurisdiction',
  'state_label',
  'inland_water',
  'inland_shore',
  'inland_water_label',
  'inland_water_label_detail',
]);

export const CHART_SET: TileSetPlan = {
  id: 'NOAA_ENC',
  maxZoom: 14,
  archiveZoom: 14,
  buffer: 128,
  blockZoom: 8,
  holds: (name) => !LAND_SET.holds(name) && !WORLD_SET.holds(name),
};

/** The fade along the land's edge is 40 pixels wide on either side and must not end at a tile's. */
export const LAND_SET: TileSetPlan = {
  id: 'ZAVO_LAND',
  maxZoom: 14,
  archiveZoom: 14,
  buffer: 384,
  blockZoom: 8,
  holds: (name) => name.startsWith('land_'),
};

/** Near by, the world has hundreds of thousands of tiles, of which a user sees a handful. */
export const WORLD_SET: TileSetPlan = {
  id: 'ZAVO_BASE',
  maxZoom: 11,
  archiveZoom: 8,
  buffer: 64,
  blockZoom: 5,
  holds: (name) => WORLD_CLASSES.has(name),
};

/** These may be left out: clients draw them from the last far view. */
export const isNearWorld = (set: string, zoom: number): boolean =>
  set === WORLD_SET.id && zoom > WORLD_SET.archiveZoom;

/** They are a block of their own. */
export const FAR_VIEWS = -1;

/** The block that an archive's tile lies in. */
export function blockOf({ blockZoom }: TileSetPlan, id: number): number {
  const [zoom] = tileIdToZxy(id);
  const firstOfZoom = (4 ** zoom - 1) / 3;
  return zoom < blockZoom ? FAR_VIEWS : Math.floor((id - firstOfZoom) / 4 ** (zoom - blockZoom));
}

export const VECTOR_SETS: readonly TileSetPlan[] = [CHART_SET, LAND_SET, WORLD_SET];
