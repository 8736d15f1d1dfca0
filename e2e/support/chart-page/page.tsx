import type { Map as RendererMap } from 'maplibre-gl';
import plainWorkerUrl from 'maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { reaskVectorTile } from '../../../src/lib/map/corrections/tile-requests.ts';
import { globeOcclusionTest } from '../../../src/lib/map/globe-occlusion.ts';
import { Map as Renderer, setWorkerUrl } from '../../../src/lib/map/renderer.ts';
import { putPartsInForce } from '../../../src/lib/map/renderer-parts.ts';
import * as questions from '../../../src/lib/map/renderer-questions.ts';
import { goWithoutSpeed } from '../../../src/lib/map/speed/speed-switch.ts';
import { buildChartSources } from '../../../src/portrayal/catalogue/tile-sources.ts';
import {
  ChartCanvas,
  type ChartCanvasProps,
  type ChartCanvasState,
} from '../../../src/site/map/canvas/ChartCanvas.tsx';
import { showOverlay } from '../../../src/site/map/overlays/map-overlays.ts';
import * as access from '../../../src/site/tiles/mirl-tile-token.ts';
import { RESOLVED_TILE_BASE_URL } from '../../../src/site/tiles/tile-base-url.ts';
import { registerTileWorker } from '../../../src/site/tiles/tile-worker.ts';
import { tokenColour } from '../../../src/site/ui/token-colour.ts';
import '../../../src/site/ui/tokens.css';
import '../../../src/site/ui/base.css';
import { flatFill } from '../flat-fill.ts';

const root = createRoot(document.getElementById('root')!);
// The renderer as it is made, for the trial of a chart that nothing speeds up.
if (location.search === '?plain') {
  goWithoutSpeed();
  setWorkerUrl(plainWorkerUrl);
}

let provider: access.TileTokenProvider | null = null;
let props: Partial<ChartCanvasProps> = {};

/** The canvas alone, with its properties in the hands of the browser tests. */
const trial = {
  access,
  internals: { ...questions, reaskVectorTile, putPartsInForce },
  showOverlay,
  globeOcclusionTest,
  tokenColour,
  map: null as RendererMap | null,
  state: null as ChartCanvasState | null,
  steps: [] as string[],
  views: [] as Parameters<NonNullable<ChartCanvasProps['onViewChange']>>[0][],
  camera: null as Parameters<NonNullable<ChartCanvasProps['onCamera']>>[0],

  /** Draws the canvas, with these properties changed. */
  draw(userId: string, changes: Partial<ChartCanvasProps> = {}): void {
    provider ??= access.createMirlTokenProvider(userId);
    const tokenProvider = provider;
    props = { ...props, ...changes };
    // The map knows of the change when this returns.
    flushSync(() =>
      root.render(
        <MemoryRouter>
          <ChartCanvas
            tokenProvider={tokenProvider}
            region={access.DEFAULT_REGION}
            footer={noteState}
            onMapReady={noteMap}
            onViewChange={noteView}
            onCamera={noteCamera}
            {...props}
          />
        </MemoryRouter>,
      ),
    );
  },
  end: () => root.render(null),

  /** Waits until the picture is drawn; answers whether a line across it has one colour only. */
  isBlank(): boolean {
    const gl = trial.map?.getCanvas().getContext('webgl2');
    if (!gl) return true;
    const pixels = new Uint32Array(gl.drawingBufferWidth);
    const middle = gl.drawingBufferHeight >> 1;
    const bytes = new Uint8Array(pixels.buffer);
    gl.readPixels(0, middle, pixels.length, 1, gl.RGBA, gl.UNSIGNED_BYTE, bytes);
    return pixels.every((pixel) => pixel === pixels[0]);
  },

  /** What the screen shows in the middle of the map, as red, green and blue. */
  async middleColour(): Promise<number[]> {
    const map = trial.map!;
    const drawn = map.once('render');
    map.triggerRepaint();
    await drawn;
    const gl = map.getCanvas().getContext('webgl2')!;
    const pixel = new Uint8Array(4);
    const [x, y] = [gl.drawingBufferWidth >> 1, gl.drawingBufferHeight >> 1];
    gl.readPixels(x, y, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
    return [...pixel.slice(0, 3)];
  },

  /** Waits until nothing has been drawn for half a second. */
  async settled(): Promise<void> {
    let drawnAt = performance.now();
    const note = () => {
      drawnAt = performance.now();
    };
    trial.map?.on('render', note);
    while (performance.now() - drawnAt < 500) await new Promise((wake) => setTimeout(wake, 50));
    trial.map?.off('render', note);
  },

  /** The renderer alone, with the same tiles and five layers: what the chart is measured against. */
  bare({ provider, buildTags, ...view }: BareMap): RendererMap {
    const sources = buildChartSources({
      tileBaseUrl: RESOLVED_TILE_BASE_URL,
      buildTags,
      land: true,
      base: true,
    });
    return new Renderer({
      container: document.getElementById('root')!,
      ...view,
      transformRequest: provider.transformRequest,
      style: {
        version: 8,
        sources,
        layers: [
          { id: 'sea', type: 'background', paint: { 'background-color': '#a7d9fb' } },
          flatFill('ZAVO_BASE', 'base_earth', '#d9cf9a'),
          flatFill('ZAVO_LAND', 'land_base', '#c9b97a'),
          flatFill('NOAA_ENC', 'DEPARE', '#61b7ff'),
          flatFill('NOAA_ENC', 'LNDARE', '#c9b97a'),
        ],
      },
    });
  },
};

function noteState(state: ChartCanvasState) {
  trial.state = state;
  if (trial.steps.at(-1) !== state.bootStep) trial.steps.push(state.bootStep);
  return null;
}

function noteMap(map: RendererMap | null) {
  trial.map = map;
}

function noteCamera(camera: typeof trial.camera) {
  trial.camera = camera;
}

function noteView(view: (typeof trial.views)[number]) {
  trial.views.push(view);
}

interface BareMap {
  center: [number, number];
  zoom: number;
  provider: access.TileTokenProvider;
  buildTags: access.BuildTags;
}

declare global {
  interface Window {
    canvas: typeof trial;
  }
}

window.canvas = trial;
registerTileWorker();
