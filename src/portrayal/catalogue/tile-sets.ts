import { BASEMAP_BUNDLE_CREDIT } from './basemap-bundle.ts';

/**
 * Tile sets by id, which is also the id of their source in a style. An id has letters, digits and
 * underscores only: the tile caches split "set-build" at the hyphen.
 */
export const DEFAULT_REGION = 'NOAA_ENC';
export const LAND_TILE_SET = 'ZAVO_LAND';
export const BASE_TILE_SET = 'ZAVO_BASE';
export const RELIEF_TILE_SET = 'ZAVO_RELIEF';

/** The tile service of a release; a deployment names its own in the build settings. */
export const DEFAULT_TILE_BASE_URL = 'https://tiles.dudariva.example';

/** The query key that pins a tile to one build of its set. */
export const BUILD_TAG_QUERY_KEY = 'v';

export const LAND_CREDIT = '© OpenStreetMap contributors';
export const BASE_CREDIT = `${BASEMAP_BUNDLE_CREDIT} · ${LAND_CREDIT}`;
export const RELIEF_CREDIT = 'Elevation: USGS 3D Elevation Program';
