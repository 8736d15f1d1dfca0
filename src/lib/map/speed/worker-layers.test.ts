/*
 * Checks that a worker prepared by readLayersLate sends a page the same laid-out tile as an
 * untouched one, through a series of layer changes. Three separate copies of the renderer's worker
 * run in this process: a plain one, a late one, and one whose actor plays the page and unpacks the
 * answers. The two under test load the same small tile, and their messages go through the shared
 * `sent`. The unpacked buckets are reduced to plain data, sorted and compared, first with each
 * other and then with the layer ids expected.
 */
import type { ExpressionSpecification, LayerSpecification } from 'maplibre-gl';
import { afterAll, expect, it, vi } from 'vitest';
import { encodeTile } from '../../../../tiling/encode-tile.ts';
import { layersAsText } from './sent-layers.ts';
import { readLayersLate } from './worker-layers.ts';

interface Actor {
  remove(): void;
  /** Asks the page for letters and pictures. */
  sendAsync(question: { type: string }): Promise<unknown>;
  completeTask(id: string, error: null, answer: unknown): void;
  processTask(id: string, answer: object): Promise<void>;
  resolveRejects: Record<string, { resolve(answer: unknown): void }>;
}

interface RendererWorker {
  actor: Actor;
  _getLayerIndex(map: string): {
    replace(layers: LayerSpecification[]): void;
    update(layers: LayerSpecification[] | string, removed: string[]): void;
  };
  _getWorkerSource(
    map: string,
    type: string,
    source: string,
  ): { loadTile(params: object): Promise<unknown> };
}

/** What the page gets of a layer. */
interface SentLayer {
  layerIds: string[];
}

const WATER = { type: 'fill', source: 'chart', 'source-layer': 'DEPARE' } as const;
const MARKS = { type: 'circle', source: 'chart', 'source-layer': 'BOYLAT' } as const;
const ofBand = (band: number): ExpressionSpecification => ['==', ['get', 'band'], band];

const RING = [0, 0, 0, 900, 900, 900, 900, 0, 0, 0];
/**
 * Both objects are of band 5, a square and a point inside it, so a layer that filters for band 1
 * finds nothing to draw.
 */
const TILE = encodeTile([
  { layer: 'DEPARE', shape: 3, parts: [RING], properties: { band: 5 } },
  { layer: 'BOYLAT', shape: 1, parts: [[400, 400]], properties: { band: 5, BOYSHP: 2 } },
]);
const WHOLE = { getGranularityForZoomLevel: () => 1 };
const CHART = {
  uid: 1,
  type: 'vector',
  source: 'chart',
  zoom: 13,
  tileSize: 512,
  pixelRatio: 1,
  tileID: { overscaledZ: 13, wrap: 0, canonical: { z: 13, x: 2479, y: 3030 } },
  request: { url: `data:;base64,${Buffer.from(TILE ?? []).toString('base64')}` },
  subdivisionGranularity: { fill: WHOLE, line: WHOLE },
};

const PICTURE = { data: { width: 1, height: 1, data: new Uint8Array(4) }, pixelRatio: 1 };

/** Where a layer stands among the others of its tile, and how its values were found, is the worker's own. */
const pageNeeds = (name: string, value: unknown) =>
  name === 'index' || name === 'expression' ? undefined : value;

/** What the last worker has sent. */
let sent: { data: object } = { data: {} };
/**
 * Cloning with the sender's own options moves the listed buffers away from it, as real posting
 * does, and throws on anything that can't be cloned.
 */
const postMessage = (message: typeof sent, options: StructuredSerializeOptions) => {
  sent = structuredClone(message, options);
};

/** Hands over a worker's answer in the renderer's own way. */
function sendTo(page: Actor, worker: Actor, answer: unknown): Promise<unknown> {
  // Must have filled `sent` by the time it returns, as that is read in the same turn. Both workers
  // load at once, so an await in between could let the other one's answer take its place.
  worker.completeTask('tile', null, answer);
  return new Promise((resolve) => {
    page.resolveRejects.tile = { resolve };
    void page.processTask('tile', { type: '<response>', data: sent.data });
  });
}

const workers: RendererWorker[] = [];
afterAll(() => {
  for (const { actor } of workers) actor.remove();
});

it('lays out what the renderer itself would, after every change of the layers', async () => {
  for (const name of ['self', 'window']) vi.stubGlobal(name, globalThis);
  vi.stubGlobal('location', new URL('http://localhost/'));
  vi.stubGlobal('ImageData', class {});
  // Each comes with classes of its own, or what is changed for one would hold for the others.
  const start = async (name: string, prepare: (worker: unknown) => void = () => {}) => {
    // Modules are cached by their whole URL, so a new query gives a fresh copy.
    const path = `${import.meta.resolve('maplibre-gl/dist/maplibre-gl-worker.mjs')}?${name}`;
    const { default: Worker } = await import(/* @vite-ignore */ path);
    const worker: RendererWorker = new Worker(Object.assign(new EventTarget(), { postMessage }));
    // Answers on the spot, as no page is listening. The picture's name has to match the
    // `icon-image` of the symbols layer.
    worker.actor.sendAsync = async ({ type }) => (type === 'GI' ? { pillar: PICTURE } : {});
    workers.push(worker);
    prepare(worker);
    return worker;
  };
  const both = [await start('plain'), await start('late', readLayersLate)];
  const { actor: page } = await start('page');
  const laidOut = () =>
    Promise.all(
      both.map(async (worker) => {
        const tile = await worker._getWorkerSource('map', 'vector', 'chart').loadTile(CHART);
        const { buckets } = (await sendTo(page, worker.actor, tile)) as { buckets: SentLayer[] };
        // The round trip through JSON leaves plain data without the fields that pageNeeds drops,
        // and sorting by ids keeps the order of buckets out of the comparison.
        return buckets
          .map((layer): SentLayer => JSON.parse(JSON.stringify(layer, pageNeeds)))
          .sort((a, b) => (a.layerIds.join() < b.layerIds.join() ? -1 : 1));
      }),
    );
  const wide: LayerSpecification = { ...MARKS, id: 'buoys', paint: { 'circle-radius': 9 } };
  // Layers sent, ids removed, and the ids expected in each bucket. The steps build on each other:
  // tint stays away from the second one on, because its minzoom of 14 is above the tile's zoom of
  // 13, and coarse joins fine in the third, once both ask for band 5.
  const changes: [LayerSpecification[], string[], string[]][] = [
    [[], [], ['buoys', 'fine,tint', 'symbols']],
    [
      [wide, { ...WATER, id: 'tint', filter: ofBand(5), minzoom: 14 }],
      [],
      ['buoys', 'fine', 'symbols'],
    ],
    [[{ ...WATER, id: 'coarse', filter: ofBand(5) }], ['buoys'], ['coarse,fine', 'symbols']],
    [[wide], ['fine', 'coarse'], ['buoys', 'symbols']],
  ];
  // fine and tint differ only in paint, so they share a bucket. Several others must yield none,
  // each for its own reason: close-in begins at zoom 15, the tile has no WRECKS, and own belongs
  // to another source.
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
      {
        ...MARKS,
        id: 'symbols',
        type: 'symbol',
        filter: ['all', ['has', 'BOYSHP'], ['all', ofBand(5), ['>', ['zoom'], 9]]],
        layout: { 'icon-image': 'pillar' },
        paint: { 'icon-opacity': ['/', 1, ['get', 'BOYSHP']], 'icon-color': '#123456' },
      },
      { ...MARKS, id: 'never', filter: ['all', false] },
      { id: 'own', type: 'circle', source: 'track' },
    ]);
  }
  for (const [layers, removed, expected] of changes) {
    const [plainIndex, lateIndex] = both.map((worker) => worker._getLayerIndex('map'));
    plainIndex?.update(layers, removed);
    // Only the late worker gets its changes as text, which its index has to read itself.
    lateIndex?.update(layersAsText(layers), removed);
    const [plain, late] = await laidOut();
    expect(late).toEqual(plain);
    // Equality alone would also hold if both workers had laid out nothing.
    expect(late?.map(({ layerIds }) => layerIds.join())).toEqual(expected.toSorted());
  }
});
