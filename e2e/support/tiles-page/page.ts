import 'maplibre-gl/dist/maplibre-gl.css';
import { Map as ChartMap } from '../../../src/lib/map/renderer.ts';
import { buildChartSources } from '../../../src/portrayal/catalogue/tile-sources.ts';
import {
  erroredTilesOf,
  refreshErroredTiles,
  trackErroredTiles,
} from '../../../src/site/tiles/errored-tiles.ts';
import * as access from '../../../src/site/tiles/mirl-tile-token.ts';
import {
  mountPackReader,
  registerPackProtocol,
} from '../../../src/site/tiles/packs/pack-protocol.ts';
import { newPackRecord } from '../../../src/site/tiles/packs/pack-record.ts';
import { RESOLVED_TILE_BASE_URL } from '../../../src/site/tiles/tile-base-url.ts';
import {
  armOfflineShell,
  postBuildTagsToWorker,
  registerTileWorker,
  tellClientComplete,
} from '../../../src/site/tiles/tile-worker.ts';
import { flatFill } from '../flat-fill.ts';

/** A chart of three layers over the client's tile access; what the browser tests drive. */
const trial = {
  ...access,
  armOfflineShell,
  postBuildTagsToWorker,
  tellClientComplete,
  erroredTilesOf,
  refreshErroredTiles,
  tilesUrl: `${RESOLVED_TILE_BASE_URL}/v1/tiles`,

  /** Draws the harbour as the user; `tiles` stands in for the chart's own address. */
  async draw(userId: string, tiles?: string): Promise<ChartMap> {
    const provider = access.createMirlTokenProvider(userId);
    const { buildTags, baseBundle } = await provider.mint();
    postBuildTagsToWorker(buildTags);
    const sources = buildChartSources({
      tileBaseUrl: RESOLVED_TILE_BASE_URL,
      buildTags,
      land: true,
    });
    if (tiles) sources.NOAA_ENC = { type: 'vector', tiles: [tiles], maxzoom: 14 };
    if (baseBundle) {
      sources.ZAVO_BASE = { type: 'vector', tiles: [baseBundle.tiles], maxzoom: 6 };
    }
    const map = new ChartMap({
      container: 'map',
      center: [-71.05, 42.36],
      zoom: 12,
      fadeDuration: 0,
      transformRequest: provider.transformRequest,
      style: {
        version: 8,
        sources,
        layers: [
          { id: 'sea', type: 'background', paint: { 'background-color': '#a7d9fb' } },
          ...(baseBundle ? [flatFill('ZAVO_BASE', 'base_earth', '#d9cf9a')] : []),
          flatFill('NOAA_ENC', 'DEPARE', '#61b7ff'),
          flatFill('NOAA_ENC', 'LNDARE', '#c9b97a'),
          flatFill('ZAVO_LAND', 'land_base', '#c9b97a'),
        ],
      },
    });
    trackErroredTiles(map);
    trial.map = map;
    await map.once('idle');
    return map;
  },
  map: null as ChartMap | null,

  /** How many features of a class are on the screen. */
  drawn: (layer: string): number =>
    trial.map?.getLayer(layer) ? trial.map.queryRenderedFeatures({ layers: [layer] }).length : 0,

  /** A stored pack that holds what the tile service gives the user. */
  async mountPack(userId: string): Promise<void> {
    const { token } = await access.getMirlTileToken(userId, access.DEFAULT_REGION);
    await registerPackProtocol();
    const pack = newPackRecord(
      {
        region: access.DEFAULT_REGION,
        format: 'pmtiles',
        buildId: 'b1',
        buildTag: 'stored',
        expectedBytes: 1,
        expectedSha256: null,
      },
      Date.now(),
    );
    const { region, source } = pack;
    mountPackReader({
      region,
      source,
      pack,
      minZoom: 0,
      maxZoom: 14,
      async readTile(z, x, y) {
        const headers = { Authorization: `Bearer ${token}` };
        const url = `${trial.tilesUrl}/${access.DEFAULT_REGION}/${z}/${x}/${y}.mvt`;
        const answer = await fetch(url, { headers });
        return answer.status === 200 ? new Uint8Array(await answer.arrayBuffer()) : null;
      },
    });
  },
};

export type Trial = typeof trial;

declare global {
  interface Window {
    trial: Trial;
  }
}

window.trial = trial;
registerTileWorker();
