import RendererWorker from 'maplibre-gl/dist/maplibre-gl-worker.mjs';
import { readLayersLate } from './worker-layers.ts';

const worker: unknown = Reflect.get(globalThis, 'worker');
// It has made itself known by now; a bundler leaves out a module that nothing is asked of.
if (worker instanceof RendererWorker) readLayersLate(worker);
