import type { FillLayerSpecification, LayerSpecification, Map as RendererMap } from 'maplibre-gl';
import { hasStyle } from '../../../lib/map/renderer-questions.ts';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';

/** How bright a chart is in its colours; electronic paper gives no light of its own. */
const BRIGHTNESS: Partial<Record<ColourTableName, number>> = { DAY: 2, DUSK: 1, NIGHT: 0 };

export function getsDarker(from: ColourTableName, to: ColourTableName): boolean {
  const [before, after] = [BRIGHTNESS[from], BRIGHTNESS[to]];
  return before !== undefined && after !== undefined && after < before;
}

/** Hidden ground shows again after this time, even if some tile hasn't come with its new colours. */
const LONGEST_WAIT_MS = 10_000;

/**
 * Ground whose colour depends on its features is coloured with its tile, and all tiles are made anew after
 * a change of colours. Until then it would shine into the night as it did by day: it steps back meanwhile.
 */
export class RepaintedGround {
  readonly #map: RendererMap;
  #hidden: readonly FillLayerSpecification[] = [];
  #since = 0;
  #frames = 0;

  constructor(map: RendererMap) {
    this.#map = map;
  }

  /** To be told after the layers have got their new colours. */
  recoloured(
    from: ColourTableName,
    to: ColourTableName,
    layers: readonly LayerSpecification[],
  ): void {
    this.#show();
    if (!getsDarker(from, to)) return;
    this.#hidden = layers.filter(isColouredWithTile).filter(({ id }) => this.#map.getLayer(id));
    for (const { id } of this.#hidden) this.#map.setPaintProperty(id, 'fill-opacity', 0);
    this.#since = performance.now();
    this.#frames = 0;
    this.#map.on('render', this.#look);
  }

  /** The first frame with the new colours only begins to make the tiles anew, and may be long in coming. */
  readonly #look = () => {
    this.#frames += 1;
    const isLate = performance.now() - this.#since > LONGEST_WAIT_MS && this.#frames > 2;
    if (isLate || this.#map.areTilesLoaded()) this.#show();
  };

  #show(): void {
    this.stop();
    const hidden = this.#hidden;
    this.#hidden = [];
    if (!hasStyle(this.#map)) return;
    for (const { id, paint } of hidden) {
      if (this.#map.getLayer(id)) {
        this.#map.setPaintProperty(id, 'fill-opacity', paint?.['fill-opacity'] ?? 1);
      }
    }
  }

  stop(): void {
    this.#map.off('render', this.#look);
  }
}

const isColouredWithTile = (layer: LayerSpecification): layer is FillLayerSpecification =>
  layer.type === 'fill' && /\["(get|has)"/.test(JSON.stringify(layer.paint?.['fill-color'] ?? ''));
