import { setWorkerUrl } from 'maplibre-gl';
// The renderer looks for its worker beside its own script, where a bundled client has none.
import workerUrl from './renderer-worker.ts?worker&url';

setWorkerUrl(workerUrl);

export * from 'maplibre-gl';
