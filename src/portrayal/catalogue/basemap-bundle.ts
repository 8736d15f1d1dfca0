/** The contract between the world basemap that ships with the desktop and the chart style. */

export const BASEMAP_BUNDLE_SCHEMA = 'zavo.basemap-bundle/1';

/** A limit of the licence: deeper zooms hold data that the bundle's credit doesn't name. */
export const BASEMAP_BUNDLE_MAX_ZOOM = 6;

/** Exactly these: a copy on a boat can't be withdrawn, so it must not claim chart coverage. */
export const BASEMAP_BUNDLE_LAYERS: readonly string[] = [
  'base_earth',
  'base_water',
  'base_boundary',
  'country_boundary',
];

/** Our own notice for the world tiles, the same online and in the bundle. */
export const WORLD_TILES_NOTICE = '© Dudariva';

/** Written into the archive by its builder and compared to the letter when it is opened. */
export const BASEMAP_BUNDLE_CREDIT = `${WORLD_TILES_NOTICE} · Made with Natural Earth`;
