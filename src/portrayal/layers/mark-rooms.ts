import { BUOY_BEACON_LAYER_IDS, classOfLayer } from '../aids/inspected-layers.ts';
import { type FeatureLayer, featureLayer } from '../language/feature-layer.ts';

/** Pixels that a symbol of the standard size fills above, right of, below and left of its position, by zoom. */
const ROOMS = {
  // With a topmark.
  beacon: { 10: [18, 6, 6, 6], 12: [25, 8, 7, 8], 14: [34, 10, 10, 10], 18: [56, 17, 15, 17] },
  buoy: { 10: [7, 7, 6, 7], 12: [10, 10, 7, 10], 14: [13, 13, 10, 13], 18: [21, 21, 15, 21] },
} as const;

const FIRST_WORDS_FROM = 9;

/**
 * Keeps words off buoys and beacons: each has an unseen symbol, placed before all words. The seen one
 * can't do it. Its picture has wide margins, where the mark's own words belong.
 */
export function buildMarkRooms(sourceId: string, symbolScale: number): FeatureLayer[] {
  return BUOY_BEACON_LAYER_IDS.map(classOfLayer).map((objectClass) => {
    const rooms = Object.entries(ROOMS[objectClass.startsWith('BCN') ? 'beacon' : 'buoy']);
    return featureLayer({
      id: `zavo-room-${objectClass}`,
      type: 'symbol',
      source: sourceId,
      'source-layer': objectClass,
      minzoom: FIRST_WORDS_FROM,
      layout: {
        'icon-image': 'BCNTOW01',
        'icon-size': 0.01,
        'icon-allow-overlap': true,
        'icon-padding': [
          'interpolate',
          ['linear'],
          ['zoom'],
          ...rooms.flatMap(([zoom, room]) => [
            Number(zoom),
            ['literal', room.map((reach) => reach * symbolScale)],
          ]),
        ],
      },
      paint: { 'icon-opacity': 0 },
      metadata: { 'zavo:role': 'room' },
    });
  });
}
