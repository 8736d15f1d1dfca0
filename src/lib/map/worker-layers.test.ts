import type { FilterSpecification, LayerSpecification } from 'maplibre-gl';
import { afterAll, expect, it, vi } from 'vitest';
import { encodeTile } from '../../../tiling/encode-tile.ts';
import { readLayersLate } from './worker-layers.ts';

interface RendererWorker {
  actor: { remove(): void };
  _getLayerIndex(map: string): {
    replace(layers: LayerSpecification[]): void;
    update(layers: LayerSpecification[], removed: string[]): void;
  };
  _getWorkerSource(
    map: string,
    type: string,
    source: string,
  ): { loadTile(params: object): Promise<{ buckets: { layerIds: string[] }[] }> };
}

const WATER = { type: 'fill', source: 'chart', 'source-layer': 'DEPARE' } as const;
const MARKS = { type: 'circle', source: 'chart', 'source-layer': 'BOYLAT' } as const;
const ofBand = (band: number): FilterSpecification => ['==', ['get', 'band'], band];

const RING = [0, 0, 0, 900, 900, 900, 900, 0, 0, 0];
const TILE = encodeTile([
  { layer: 'DEPARE', shape: 3, parts: [RING], properties: { band: 5 } },
  { layer: 'BOYLAT', shape: 1, parts: [[400, 400]], properties: { band: 5, BOYSHP: 2 } },
]);
const CHART = {
  uid: 1,
  type: 'vector',
  source: 'chart',
  zoom: 13,
  tileSize: 512,
  pixelRatio: 1,
  tileID: { overscaledZ: 13, wrap: 0, canonical: { z: 13, x: 2479, y: 3030 } },
  request: { url: `data:;base64,${Buffer.from(TILE ?? []).toString('base64')}` },
  subdivisionGranularity: { fill: { getGranularityForZoomLevel: () => 1 } },
};

const workers: RendererWorker[] = [];
afterAll(() => {
  for (const { actor } of workers) actor.remove();
});

it('lays out what the renderer itself would, after every change of the layers', async () => {
  for (const name of ['self', 'window']) vi.stubGlobal(name, globalThis);
  vi.stubGlobal('location', new URL('http://localhost/'));
  const path = 'maplibre-gl/dist/maplibre-gl-worker.mjs';
  const { default: Worker } = await import(path);
  const start = (prepare: (worker: unknown) => void) => {
    const worker: RendererWorker = new Worker(new EventTarget());
    workers.push(worker);
    prepare(worker);
    return worker;
  };
  const both = [start(() => {}), start(readLayersLate)];
  const laidOut = () =>
    Promise.all(
      both.map(async (worker) => {
        const { buckets } = await worker._getWorkerSource('map', 'vector', 'chart').loadTile(CHART);
        return buckets.map(({ layerIds }) => layerIds.join()).sort();
      }),
    );
  const wide: LayerSpecification = { ...MARKS, id: 'buoys', paint: { 'circle-radius': 9 } };
  const changes: [LayerSpecification[], string[], string[]][] = [
    [[], [], ['buoys', 'fine,tint']],
    [[wide, { ...WATER, id: 'tint', filter: ofBand(5), minzoom: 14 }], [], ['buoys', 'fine']],
    [[{ ...WATER, id: 'coarse', filter: ofBand(5) }], ['buoys'], ['coarse,fine']],
    [[wide], ['fine', 'coarse'], ['buoys']],
  ];
  for (const worker of both) {
    worker._getLayerIndex('map').replace([
      { id: 'sea', type: 'background' },
      { ...WATER, id: 'coarse', filter: ofBand(1) },
      { ...WATER, id: 'fine', filter: ofBand(5) },
      { ...WATER, id: 'tint', filter: ofBand(5), paint: { 'fill-opacity': 0.5 } },
      { ...WATER, id: 'close-in', minzoom: 15 },
      { ...WATER, id: 'off', layout: { visibility: 'none' } },
      { ...MARKS, id: 'buoys' },
      { ...MARKS, id: 'wrecks', 'source-layer': 'WRECKS' },
      { id: 'own', type: 'circle', source: 'track' },
    ]);
  }
  for (const [layers, removed, expected] of changes) {
    for (const worker of both) worker._getLayerIndex('map').update(layers, removed);
    const [plain, late] = await laidOut();
    expect(late).toEqual(plain);
    expect(late).toEqual(expected.toSorted());
  }
});
