import type { FilterSpecification, LayerSpecification } from 'maplibre-gl';

/**
 * The renderer's worker reads every layer of a style, and prepares each of them for each tile, though a
 * tile holds few of the objects that a style can draw. Read late, a layer costs nothing before a tile
 * has an object for it.
 */

export interface LayerFilter {
  filter(globals: { zoom: number }, object: TileObject, place: unknown): boolean;
  needGeometry: boolean;
  needCamera: boolean;
}

interface TileObject {
  type: number;
  id?: unknown;
  properties: object;
  geometry?: unknown;
}

/** The objects of one kind in a tile. */
export interface TileObjects {
  length: number;
  feature(index: number): TileObject;
}

export interface LaidOutTile {
  source: string;
  zoom: number;
  tileID: { canonical: unknown };
}

/** Makes what the renderer draws with. */
export interface LayerReader<Layer> {
  readLayers(layers: readonly LayerSpecification[]): readonly Layer[];
  readFilter(filter: FilterSpecification): LayerFilter;
}

/** Layers that differ in nothing but their paint: the renderer lays them out together. */
interface Family<Layer> {
  layers: readonly LayerSpecification[];
  read: readonly Layer[] | null;
  /** Null until it is asked for. */
  filter: LayerFilter | null;
}

/** The layers that draw one kind of object. */
interface Kind<Layer> {
  layers: Map<string, LayerSpecification>;
  families: Map<string, Family<Layer>>;
  isChanged: boolean;
}

export class LateLayers<Layer> {
  readonly #reader: LayerReader<Layer>;
  readonly #kinds = new Map<string, Kind<Layer>>();
  readonly #kindOf = new Map<string, Kind<Layer>>();

  constructor(reader: LayerReader<Layer>) {
    this.#reader = reader;
  }

  set(layer: LayerSpecification & { 'source-layer'?: string }): void {
    const name = nameOf('source' in layer ? layer.source : '', layer['source-layer'] ?? '');
    const kind = this.#kinds.get(name) ?? newKind<Layer>();
    this.#kinds.set(name, kind);
    this.#kindOf.set(layer.id, kind);
    kind.layers.set(layer.id, layer);
    kind.isChanged = true;
  }

  clear(): void {
    this.#kinds.clear();
    this.#kindOf.clear();
  }

  remove(id: string): void {
    const kind = this.#kindOf.get(id);
    if (!kind) return;
    this.#kindOf.delete(id);
    kind.layers.delete(id);
    kind.isChanged = true;
  }

  /** The families that have something to draw in a tile. */
  familiesFor(tile: LaidOutTile, name: string, objects: TileObjects): (readonly Layer[])[] {
    const kind = this.#kinds.get(nameOf(tile.source, name));
    if (!kind) return [];
    if (kind.isChanged) regroup(kind);
    return [...kind.families.values()]
      .filter((family) => this.#draws(family, tile, objects))
      .map((family) => {
        family.read ??= this.#reader.readLayers(family.layers);
        return family.read;
      });
  }

  #draws(family: Family<Layer>, { zoom, tileID }: LaidOutTile, objects: TileObjects): boolean {
    const [first] = family.layers;
    if (!first || isHidden(first, zoom)) return false;
    if (!('filter' in first) || !first.filter) return objects.length > 0;
    family.filter ??= this.#reader.readFilter(first.filter);
    const { filter } = family;
    if (filter.needGeometry || filter.needCamera) return true;
    for (let index = 0; index < objects.length; index += 1) {
      const { type, id, properties } = objects.feature(index);
      const object = { type, id, properties, geometry: [] };
      if (filter.filter({ zoom }, object, tileID.canonical)) return true;
    }
    return false;
  }
}

const nameOf = (source: string, kind: string) => JSON.stringify([source, kind]);

const newKind = <Layer>(): Kind<Layer> => ({
  layers: new Map(),
  families: new Map(),
  isChanged: true,
});

function regroup<Layer>(kind: Kind<Layer>): void {
  const groups = new Map<string, LayerSpecification[]>();
  for (const layer of kind.layers.values()) {
    const { id: _, metadata: __, paint: ___, ...shared } = layer;
    const name = JSON.stringify(shared);
    groups.set(name, [...(groups.get(name) ?? []), layer]);
  }
  const families = [...groups].map(([name, layers]): [string, Family<Layer>] => {
    const before = kind.families.get(name);
    const isSame =
      before?.layers.length === layers.length &&
      before.layers.every((layer, index) => layer === layers[index]);
    return [name, isSame ? before : { layers, read: null, filter: before?.filter ?? null }];
  });
  kind.families = new Map(families);
  kind.isChanged = false;
}

/** As the renderer tells it of a tile, whose zoom is whole. */
function isHidden({ minzoom, maxzoom, layout }: LayerSpecification, zoom: number): boolean {
  if (minzoom && zoom < Math.floor(minzoom)) return true;
  return Boolean(maxzoom && zoom >= maxzoom) || layout?.visibility === 'none';
}
