import { setWorkerCount, setWorkerUrl } from 'maplibre-gl';
// The renderer looks for its worker beside its own script, where a bundled client has none.
import workerUrl from 'maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url';

const MOST_WORKERS = 3;

setWorkerUrl(workerUrl);
// A chart lays out more than a thousand layers in every tile, which is too much for one processor.
setWorkerCount(Math.min(MOST_WORKERS, Math.ceil(navigator.hardwareConcurrency / 2)));

export * from 'maplibre-gl';
