import { setWorkerUrl } from 'maplibre-gl';
// The renderer looks for its worker beside its own script, where a bundled client has none.
import workerUrl from 'maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url';

setWorkerUrl(workerUrl);

export * from 'maplibre-gl';
