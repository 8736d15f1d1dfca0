declare module 'maplibre-gl/dist/maplibre-gl-worker.mjs' {
  /** Waits for the messages of the maps of a page. */
  export default class RendererWorker {
    constructor(scope: object);
  }
}
