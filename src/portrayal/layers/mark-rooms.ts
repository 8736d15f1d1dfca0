import { BUOY_BEACON_CLASSES } from '../aids/aid-classes.ts';
import { type FeatureLayer, featureLayer } from '../language/feature-layer.ts';
import { GEOMETRY_FILTERS } from '../language/geometry-filters.ts';

/** Pixels above, right of, below and left of a position, by zoom. */
type Rooms = Readonly<Record<number, readonly [number, number, number, number]>>;

/** What symbols of the standard size fill. */
const BEACON: Rooms = {
  // With a topmark.
  10: [18, 6, 6, 6],
  12: [25, 8, 7, 8],
  14: [34, 10, 10, 10],
  18: [56, 17, 15, 17],
};
const BUOY: Rooms = {
  10: [7, 7, 6, 7],
  12: [10, 10, 7, 10],
  14: [13, 13, 10, 13],
  18: [21, 21, 15, 21],
};
const STRUCTURES: Readonly<Record<string, Rooms>> = {
  LNDMRK: { 8: [2, 2, 2, 2], 12: [6, 6, 6, 6] },
  MORFAC: { 8: [2, 3, 1, 3], 12: [5, 8, 4, 8] },
  PILPNT: { 10: [1, 1, 1, 1], 14: [4, 4, 4, 4], 18: [6, 6, 6, 6] },
};

/** The middle alone: with more around each danger, many aids would lose their names. */
const DANGER: Rooms = { 12: [2, 2, 2, 2], 14: [4, 4, 4, 4] };

const FIRST_WORDS_FROM = 9;

/**
 * Keeps words off buoys and beacons: each has an unseen symbol, placed before all words. The seen one
 * can't do it. Its picture has wide margins, where the mark's own words belong.
 */
export const buildMarkRooms = (sourceId: string, symbolScale: number): FeatureLayer[] =>
  BUOY_BEACON_CLASSES.map((objectClass) =>
    roomLayer(objectClass, objectClass.startsWith('BCN') ? BEACON : BUOY, sourceId, symbolScale),
  );

/** The same for landmarks, dolphins and posts; these keep off soundings and names only. */
export const buildStructureRooms = (sourceId: string, symbolScale: number): FeatureLayer[] =>
  Object.entries(STRUCTURES).map(([objectClass, rooms]) =>
    roomLayer(objectClass, rooms, sourceId, symbolScale),
  );

/** The same for dangers; their own depths are placed before. */
export const buildDangerRooms = (sourceId: string): FeatureLayer[] =>
  ['UWTROC', 'OBSTRN', 'WRECKS'].map((name) => roomLayer(name, DANGER, sourceId, 1));

function roomLayer(
  objectClass: string,
  rooms: Rooms,
  sourceId: string,
  symbolScale: number,
): FeatureLayer {
  return featureLayer({
    id: `zavo-room-${objectClass}`,
    type: 'symbol',
    source: sourceId,
    'source-layer': objectClass,
    minzoom: FIRST_WORDS_FROM,
    filter: GEOMETRY_FILTERS.symbol,
    layout: {
      'icon-image': 'BCNTOW01',
      'icon-size': 0.01,
      'icon-allow-overlap': true,
      'icon-padding': [
        'interpolate',
        ['linear'],
        ['zoom'],
        ...Object.entries(rooms).flatMap(([zoom, room]) => [
          Number(zoom),
          ['literal', room.map((reach) => reach * symbolScale)],
        ]),
      ],
    },
    paint: { 'icon-opacity': 0 },
    metadata: { 'zavo:role': 'room' },
  });
}
