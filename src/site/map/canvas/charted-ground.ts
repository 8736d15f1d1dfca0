/*
 * Turns the arrival of chart data and the end of map moves into one look at the tiles in view,
 * made in the next animation frame. A look renews the coverage from the former one, then writes a
 * polygon for each tile without a purpose into the hatch source. The questions about the ground
 * are answered from what the last look left, so they may lag behind the map.
 */
import type { GeoJSONSource, Map as RendererMap } from 'maplibre-gl';
import { hasStyle } from '../../../lib/map/renderer-questions.ts';
import { ringOfTile } from '../../../lib/map/tile-box.ts';
import { type TilePlace, tileName } from '../../../lib/map/tile-place.ts';
import {
  type NavigationalPurpose,
  PURPOSE_MINZOOM,
} from '../../../portrayal/style/navigational-purposes.ts';
import { type ChartCoverage, chartTilesInView, readCoverage } from './chart-coverage.ts';
import { UNCHARTED_SOURCE } from './uncharted-hatch.ts';

/** Follows which tiles in view the charts cover, and has the rest hatched. */
export class ChartedGround {
  readonly #map: RendererMap;
  readonly #region: string;
  #coverage: ChartCoverage = new Map();
  #hatched = '';
  #frame = 0;

  constructor(map: RendererMap, region: string) {
    this.#map = map;
    this.#region = region;
    map.on('sourcedata', this.#onSourceData);
    map.on('moveend', this.#schedule);
  }

  /** The finest cells that are drawn now and cover the tile whole. */
  purposeOf(place: TilePlace): NavigationalPurpose | undefined {
    // The list has to run from coarse to fine, because the last purpose whose minimum zoom is
    // reached is taken.
    const zoom = this.#map.getZoom();
    return this.#coverage
      .get(tileName(place))
      ?.findLast((purpose) => PURPOSE_MINZOOM[purpose] <= zoom);
  }

  /** Whether charts cover all that has come, so that nothing below them is seen. */
  get isWhole(): boolean {
    // Also true before the first look, when no tile has been found uncharted yet.
    return this.#hatched === '';
  }

  stop(): void {
    cancelAnimationFrame(this.#frame);
    this.#map.off('sourcedata', this.#onSourceData);
    this.#map.off('moveend', this.#schedule);
  }

  readonly #onSourceData = ({ sourceId }: { sourceId?: string }) => {
    if (sourceId === this.#region) this.#schedule();
  };

  /**
   * Events that come before the next frame replace the pending look, so a burst of tiles costs one
   * look.
   */
  readonly #schedule = () => {
    cancelAnimationFrame(this.#frame);
    this.#frame = requestAnimationFrame(() => this.#look());
  };

  #look(): void {
    const source = hasStyle(this.#map) && this.#map.getSource<GeoJSONSource>(UNCHARTED_SOURCE);
    if (!source) return;
    const places = chartTilesInView(this.#map, this.#region);
    this.#coverage = readCoverage(this.#map, this.#region, places, this.#coverage);
    const uncharted = places.filter((place) => !this.#coverage.get(tileName(place))?.length);
    // Sorted, so that the same tiles in another order give the same key and the source isn't set
    // again.
    const hatched = uncharted.map(tileName).sort().join();
    if (hatched === this.#hatched) return;
    this.#hatched = hatched;
    void source.setData({
      type: 'FeatureCollection',
      features: uncharted.map((place) => ({
        type: 'Feature',
        properties: {},
        geometry: { type: 'Polygon', coordinates: [ringOfTile(place)] },
      })),
    });
  }
}
