import RendererWorker from 'maplibre-gl/dist/maplibre-gl-worker.mjs';
import { readLayersLate } from './speed/worker-layers.ts';

const worker: unknown = Reflect.get(globalThis, 'worker');
// The import has created the worker by now. It is used here, or a bundler would leave it out.
if (worker instanceof RendererWorker) readLayersLate(worker);
