import type { GeoJSONSource, LayerSpecification, Map as RendererMap } from 'maplibre-gl';
import { addLayer, addSource } from '../../../lib/map/added.ts';
import { updateLayerInPlace } from '../../../lib/map/layer-reconcile.ts';
import { hasStyle } from '../../../lib/map/renderer-questions.ts';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import {
  ABOVE_CHART,
  BELOW_LIGHT_SYMBOLS,
  isLamp,
  lightSymbolAnchor,
  type OverlayId,
  type PlacedLayer,
  sectorAnchor,
} from './overlay-order.ts';

/** Something that is drawn over the chart. */
export interface Overlay {
  /** Decides the overlay's place among the others, and names the source of its layers. */
  id: OverlayId;
  /** Lowest first; the same layers for every colour table. */
  layers(table: ColourTableName): LayerSpecification[];
}

export interface ShownOverlay {
  setFeatures(features: readonly GeoJSON.Feature[]): void;
  remove(): void;
}

interface Held {
  overlay: Overlay;
  /** The layers as the map last got them. */
  layers: LayerSpecification[];
  features: readonly GeoJSON.Feature[];
}

const overlaysOfMaps = new WeakMap<object, MapOverlays>();

/** Draws an overlay over a chart until it is removed. */
export function showOverlay(map: RendererMap, overlay: Overlay): ShownOverlay {
  const overlays = overlaysOfMaps.get(map);
  if (!overlays) throw new Error('This map is no chart that is ready');
  return overlays.show(overlay);
}

/** Keeps the overlays of a chart where they belong, whatever becomes of the layers below them. */
export class MapOverlays {
  readonly #map: RendererMap;
  #table: ColourTableName;
  readonly #held = new Map<OverlayId, Held>();
  /** Removed while the map had no style; they come back with it. */
  readonly #leftBehind: Held[] = [];

  constructor(map: RendererMap, table: ColourTableName) {
    this.#map = map;
    this.#table = table;
    overlaysOfMaps.set(map, this);
  }

  show(overlay: Overlay): ShownOverlay {
    const { id } = overlay;
    if (this.#held.has(id)) throw new Error(`The chart shows ${id} already`);
    const held: Held = { overlay, layers: [], features: [] };
    this.#held.set(id, held);
    this.#draw(held);
    this.place();
    return {
      setFeatures: (features) => {
        // Given nothing again, the map would still draw the whole chart anew.
        if (features.length === 0 && held.features.length === 0) return;
        held.features = features;
        this.#give(held);
      },
      remove: () => {
        if (this.#held.get(id) !== held) return;
        this.#held.delete(id);
        if (hasStyle(this.#map)) this.#takeOff(held);
        else this.#leftBehind.push(held);
      },
    };
  }

  recolour(table: ColourTableName): void {
    if (table === this.#table) return;
    this.#table = table;
    for (const held of this.#held.values()) this.#draw(held);
  }

  /** After the map has lost its style and got it back as it was then. */
  restore(): void {
    for (const held of this.#leftBehind.splice(0)) this.#takeOff(held);
    for (const held of this.#held.values()) {
      this.#draw(held);
      this.#give(held);
    }
    this.place();
  }

  /** After layers of the chart have come or moved. */
  place(): void {
    if (!hasStyle(this.#map)) return;
    const map = this.#map;
    const layersOf = (ids: readonly OverlayId[]) =>
      ids.flatMap((id) => this.#held.get(id)?.layers ?? []);
    const placed = map.getLayersOrder().flatMap((id): PlacedLayer | [] => map.getLayer(id) ?? []);
    const ofLights = layersOf(BELOW_LIGHT_SYMBOLS);
    const others = ofLights.filter((layer) => !isLamp(layer));
    putBelow(map, others, sectorAnchor(placed));
    putBelow(map, ofLights.filter(isLamp), lightSymbolAnchor(placed));
    putBelow(this.#map, layersOf(ABOVE_CHART), undefined);
  }

  #draw(held: Held): void {
    const map = this.#map;
    if (!hasStyle(map)) return;
    const { id, layers } = held.overlay;
    if (!map.getSource(id)) {
      addSource(map, id, { type: 'geojson', data: collection(held.features) });
    }
    const previous = new Map(held.layers.map((layer) => [layer.id, layer]));
    held.layers = layers(this.#table);
    for (const layer of held.layers) {
      if (map.getLayer(layer.id)) updateLayerInPlace(map, layer, previous.get(layer.id) ?? null);
      else addLayer(map, layer);
    }
  }

  #give({ overlay, features }: Held): void {
    if (!hasStyle(this.#map)) return;
    void this.#map.getSource<GeoJSONSource>(overlay.id)?.setData(collection(features));
  }

  #takeOff({ overlay, layers }: Held): void {
    const map = this.#map;
    for (const { id } of layers) if (map.getLayer(id)) map.removeLayer(id);
    if (map.getSource(overlay.id)) map.removeSource(overlay.id);
  }
}

/** Puts layers right below another one, or on top. */
function putBelow(
  map: RendererMap,
  layers: readonly PlacedLayer[],
  above: string | undefined,
): void {
  const ids = layers.map(({ id }) => id);
  const order = map.getLayersOrder();
  const end = above === undefined ? order.length : order.indexOf(above);
  if (order.slice(Math.max(0, end - ids.length), end).join() === ids.join()) return;
  for (const id of ids) map.moveLayer(id, above);
}

const collection = (features: readonly GeoJSON.Feature[]): GeoJSON.FeatureCollection => ({
  type: 'FeatureCollection',
  features: [...features],
});
