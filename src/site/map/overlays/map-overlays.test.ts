import { expect, it, vi } from 'vitest';
import { layeredMap } from '../../../lib/map/layered-map.fixture.ts';
import type { StyleLayerMetadata } from '../../../portrayal/language/feature-layer.ts';
import { MapOverlays, showOverlay } from './map-overlays.ts';
import type { OverlayId } from './overlay-order.ts';

const charted = (id: string, objectClass: string, rest: StyleLayerMetadata = {}) => ({
  id,
  metadata: { 's52:objectClass': objectClass, ...rest },
});
const CHART = [
  charted('water', 'DEPARE'),
  charted('flares', 'LIGHTS'),
  charted('depths', 'SOUNDG', { 'zavo:part': 'label' }),
];
const POINT: GeoJSON.Feature[] = [
  { type: 'Feature', properties: {}, geometry: { type: 'Point', coordinates: [0, 0] } },
];

/** An overlay of two layers. */
const overlay = (id: OverlayId) => ({
  id,
  layers: () =>
    ['low', 'high'].map((part) => ({ id: `${id}-${part}`, type: 'circle' as const, source: id })),
});

it('keeps each overlay in its place, whatever comes first and what the chart adds', () => {
  const { map, order } = layeredMap(['boot', ...CHART]);
  // Takes the chart's layers out, so the overlays are first placed with only `boot` below them and
  // no anchor to go under.
  const late = order.splice(1);
  const overlays = new MapOverlays(map, 'DAY');
  for (const id of ['marinas', 'zavo-sector-arcs', 'marks'] as const) showOverlay(map, overlay(id));
  order.push(...late);
  overlays.place();
  // The arcs go right below `flares`, the lowest light symbol; marks and marinas go on top in the
  // order of ABOVE_CHART, though marinas came first.
  expect(order.join(' ')).toBe(
    'boot water zavo-sector-arcs-low zavo-sector-arcs-high flares depths ' +
      'marks-low marks-high marinas-low marinas-high',
  );
});

it('puts the sectors of lights below the marks, and lamps over them', () => {
  const { map, order } = layeredMap([
    charted('legs', 'LIGHTS', { 'zavo:sectorLight': true }),
    charted('buoys', 'BOYLAT'),
    charted('flares', 'LIGHTS'),
  ]);
  const overlays = new MapOverlays(map, 'DAY');
  showOverlay(map, {
    id: 'zavo-sector-arcs',
    layers: () =>
      ['arc', 'lamp', 'boundary'].map((id) => ({
        id,
        type: 'circle' as const,
        source: 'zavo-sector-arcs',
        metadata: { 'zavo:role': id },
      })),
  });
  overlays.place();
  // `arc` and `boundary` anchor to `legs`, the lowest sector; the lamp skips sectors and anchors
  // to `flares`, which leaves `buoys` between them.
  expect(order.join(' ')).toBe('arc boundary legs buoys lamp flares');
});

it('brings a style that was lost up to what has happened since', () => {
  const { map, order, sources } = layeredMap([...CHART]);
  const overlays = new MapOverlays(map, 'DAY');
  const ship = showOverlay(map, overlay('marinas'));
  const marks = showOverlay(map, overlay('marks'));
  const { style } = map;
  Object.assign(map, { style: null });
  ship.setFeatures(POINT);
  // Without a style the old layers can't be taken off yet, so `restore` has to do that before it
  // draws the new marks.
  marks.remove();
  showOverlay(map, overlay('marks'));
  Object.assign(map, { style });
  overlays.restore();
  expect(order.slice(CHART.length)).toEqual([
    'marks-low',
    'marks-high',
    'marinas-low',
    'marinas-high',
  ]);
  expect([...sources.keys()].sort()).toEqual(['marinas', 'marks']);
  expect(sources.get('marinas')?.data).toMatchObject({ features: POINT });
});

it('gives the map nothing to draw while there is nothing', () => {
  const { map } = layeredMap([...CHART]);
  new MapOverlays(map, 'DAY');
  const marks = showOverlay(map, overlay('marks'));
  const asked = vi.spyOn(map, 'getSource');
  marks.setFeatures([]);
  expect(asked).not.toHaveBeenCalled();
  marks.setFeatures(POINT);
  marks.setFeatures([]);
  // One call for the point and one for clearing it; the first empty list returned early.
  expect(asked).toHaveBeenCalledTimes(2);
});
