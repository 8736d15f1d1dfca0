/** South, west, north and east, in degrees. */
type Box = readonly [south: number, west: number, north: number, east: number];

/** Lakes and their rivers: their level follows wind and rain, not the moon. */
const GREAT_LAKES: readonly Box[] = [
  [46.3, -92.4, 49.1, -84.2], // Lake Superior
  [41.55, -88.2, 46.2, -84.7], // Lake Michigan
  [42.95, -84.95, 46.6, -79.5], // Lake Huron
  [41.3, -83.65, 43.05, -78.75], // Lake Erie
  [43.05, -79.95, 44.45, -75.8], // Lake Ontario
  [45.85, -84.65, 46.6, -83.85], // St. Marys River
  [41.85, -83.25, 43.1, -82.25], // St. Clair and Detroit rivers
  [42.95, -79.15, 43.3, -78.85], // Niagara River
];

/** Where tide stations are near enough to ask for one. */
const COVERAGE: readonly Box[] = [
  [24, -125.5, 49.5, -66.5], // the contiguous United States
  [51, -180, 72, -129], // Alaska
  [51, 172, 54.5, 180], // the western Aleutians
  [18.5, -161, 22.5, -154.5], // Hawaii
  [17.5, -68, 18.6, -64.5], // Puerto Rico and the Virgin Islands
  [13.2, 144.5, 15.4, 146.2], // Guam and the Northern Marianas
];

export const isInGreatLakes = (lat: number, lon: number): boolean => isIn(GREAT_LAKES, lat, lon);

export const isInTideCoverage = (lat: number, lon: number): boolean => isIn(COVERAGE, lat, lon);

const isIn = (boxes: readonly Box[], lat: number, lon: number): boolean =>
  boxes.some(
    ([south, west, north, east]) => lat >= south && lat <= north && lon >= west && lon <= east,
  );
