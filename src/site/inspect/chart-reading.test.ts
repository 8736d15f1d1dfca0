import type { Map as RendererMap } from 'maplibre-gl';
import { expect, it } from 'vitest';
import { readChart } from './chart-reading.ts';

const buoy = (LNAM: string | null, lon: number, more: object = {}) => ({
  properties: { ...(LNAM && { LNAM }), ...more },
  geometry: { type: 'Point', coordinates: [lon, 39] },
});

/** A chart of one pixel for each thousandth of a degree, with its middle at 39 N 76 W. */
function chart(layers: Record<string, ReturnType<typeof buoy>[]>, zoom = 12): RendererMap {
  const map = {
    unproject: ([x, y]: [number, number]) => ({ lng: -76 + x / 1000, lat: 39 - y / 1000 }),
    project: ([lng, lat]: [number, number]) => ({ x: (lng + 76) * 1000, y: (39 - lat) * 1000 }),
    getZoom: () => zoom,
    getSource: () => ({}),
    isSourceLoaded: () => true,
    getLayersOrder: () => [...Object.keys(layers), 'roads'],
    getLayer: (id: string) => ({ source: id === 'roads' ? 'land' : 'NOAA_ENC', sourceLayer: id }),
    querySourceFeatures: (_: string, { sourceLayer }: { sourceLayer: string }) =>
      layers[sourceLayer] ?? [],
    getCenter: () => ({ lng: -76, lat: 39 }),
    getBearing: () => 0,
    getPitch: () => 0,
    getVerticalFieldOfView: () => 36,
    getContainer: () => ({ clientWidth: 100, clientHeight: 100 }),
  };
  return map as unknown as RendererMap;
}

const read = (layers: Parameters<typeof chart>[0], zoom?: number) =>
  readChart(chart(layers, zoom), 'NOAA_ENC', { x: 0, y: 0 })!;

it('finds each thing once, however many tiles hold it', () => {
  const { features, isComplete, metresPerPixel } = read({
    BOYLAT: [buoy('a 1', -76.001), buoy('A 1', -76), buoy(null, -76), buoy(null, -76.1)],
    SOUNDG: [buoy('s', -76.002, { depth: 3 }), buoy('s', -76.001, { depth: 4 })],
    PLACENAME: [buoy('p', -76, { _layer: 'enc-SEAARE-point' })],
  });
  expect(features.map((found) => [found.objectClass, Math.round(found.distanceMetres)])).toEqual([
    ['BOYLAT', 0],
    ['BOYLAT', 0],
    ['BOYLAT', 8641],
    ['SOUNDG', 86],
    ['SEAARE', 0],
  ]);
  expect(features[3]!.attributes.DEPTH).toBe(4);
  expect([isComplete, Math.round(metresPerPixel)]).toEqual([true, 86]);
});

it('leaves out what finer charts have taken the place of', () => {
  const layers = { BOYLAT: [buoy('a', -76, { _dominated_by_min: 5 }), buoy('b', -76)] };
  expect(read(layers, 10).features).toHaveLength(2);
  expect(read(layers, 12).features).toHaveLength(1);
  const lone = {
    BOYLAT: [buoy('a', -76, { _told_until: 24 }), buoy('b', -76, { _told_until: 11 })],
  };
  expect([10, 12].map((zoom) => read(lone, zoom).features.length)).toEqual([2, 1]);
  // Far off on a tilted chart.
  const far = { ...buoy('b', -76, { _told_until: 11 }), tile: { x: 0, y: 0, z: 10 } };
  expect(read({ BOYLAT: [far] }, 12).features).toHaveLength(1);
});

it('finds no place in the sky, and places beyond the date line', () => {
  const map = chart({});
  const at = (changes: object) =>
    readChart(Object.assign(map, changes), 'NOAA_ENC', { x: 0, y: 0 });
  const [lng, lat] = [180.076, 39];
  const beyond = { unproject: () => ({ lng, lat }), getCenter: () => ({ lng, lat }) };
  expect(at(beyond)?.lon).toBeCloseTo(-179.924);
  // From 40° to the north, a place at 39° lies astern.
  const sky = { getPitch: () => 85, getCenter: () => ({ lng, lat: 40 }) };
  expect(at(sky)).toBeNull();
});
