import type { FillLayerSpecification, LayerSpecification, Map as RendererMap } from 'maplibre-gl';
import { hasStyle } from '../../../lib/map/renderer-internals.ts';
import type { ColourTableName } from '../../portrayal/catalogue/colour-tables.ts';

/** How bright a chart is in its colours; electronic paper gives no light of its own. */
const BRIGHTNESS: Partial<Record<ColourTableName, number>> = { DAY: 2, DUSK: 1, NIGHT: 0 };

/** A chart that never comes to rest must not lack its dredged water for good. */
const LONGEST_WAIT_MS = 10_000;

/**
 * Ground whose colour depends on its features is coloured with its tile, and all tiles are made anew after
 * a change of colours. Until then it would shine into the night as it did by day: it steps back meanwhile.
 */
export class RepaintedGround {
  readonly #map: RendererMap;
  #hidden: readonly FillLayerSpecification[] = [];
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(map: RendererMap) {
    this.#map = map;
  }

  /** To be told after the layers have got their new colours. */
  recoloured(
    from: ColourTableName,
    to: ColourTableName,
    layers: readonly LayerSpecification[],
  ): void {
    this.show();
    const [before, after] = [BRIGHTNESS[from], BRIGHTNESS[to]];
    if (before === undefined || after === undefined || after >= before) return;
    this.#hidden = layers.filter(isColouredWithTile).filter(({ id }) => this.#map.getLayer(id));
    for (const { id } of this.#hidden) this.#map.setPaintProperty(id, 'fill-opacity', 0);
    this.#map.once('idle', this.show);
    this.#timer = setTimeout(this.show, LONGEST_WAIT_MS);
  }

  readonly show = (): void => {
    clearTimeout(this.#timer);
    this.#map.off('idle', this.show);
    const hidden = this.#hidden;
    this.#hidden = [];
    if (!hasStyle(this.#map)) return;
    for (const { id, paint } of hidden) {
      if (this.#map.getLayer(id)) {
        this.#map.setPaintProperty(id, 'fill-opacity', paint?.['fill-opacity'] ?? 1);
      }
    }
  };

  stop(): void {
    clearTimeout(this.#timer);
    this.#map.off('idle', this.show);
  }
}

const isColouredWithTile = (layer: LayerSpecification): layer is FillLayerSpecification =>
  layer.type === 'fill' && /\["(get|has)"/.test(JSON.stringify(layer.paint?.['fill-color'] ?? ''));
