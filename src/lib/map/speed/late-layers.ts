import type { FilterSpecification, LayerSpecification } from 'maplibre-gl';
import { readLayer, readShared, type SentLayer, type SharedSpec } from './sent-layers.ts';

/**
 * The renderer's worker reads every layer of a style, and prepares each of them for each tile, though a
 * tile holds few of the objects that a style can draw. Read late, a layer costs nothing before a tile
 * has an object for it.
 */

/** A filter as the renderer reads it. */
export interface LayerFilter {
  filter(
    globals: { zoom: number },
    object: TileObject & { geometry: unknown },
    place: unknown,
  ): boolean;
  needGeometry: boolean;
  needCamera: boolean;
}

interface TileObject {
  type: number;
  id?: unknown;
  properties: object;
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
  /** Answers the same for all that say the same. */
  readFilter(filter: FilterSpecification): LayerFilter;
  /** Has the layers draw the objects with these properties until they are told otherwise. */
  choose(layers: readonly Layer[], chosen: ReadonlySet<object>): void;
}

/** Layers that differ in nothing but their paint: the renderer lays them out together. */
interface Family<Layer> {
  layers: readonly SentLayer[];
  shared: SharedSpec | null;
  read: readonly Layer[] | null;
  /** All that an object has to meet; null until it is asked for. */
  conditions: readonly LayerFilter[] | null;
}

/** The layers that draw one kind of object. */
interface Kind<Layer> {
  layers: Map<string, SentLayer>;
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

  set(layer: SentLayer): void {
    const name = nameOf(layer.source, layer.kind ?? '');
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
    const answers = new Answers(tile, objects);
    return [...kind.families.values()].flatMap((family) => {
      family.shared ??= readShared(family.layers[0]!);
      if (isHidden(family.shared, tile.zoom)) return [];
      const { filter } = family.shared as { filter?: FilterSpecification };
      family.conditions ??= conditionsOf(filter).map((part) => this.#reader.readFilter(part));
      const chosen = answers.whoMeets(family.conditions);
      if (chosen?.size === 0) return [];
      family.read ??= this.#reader.readLayers(family.layers.map(readLayer));
      if (chosen) this.#reader.choose(family.read, chosen);
      return [family.read];
    });
  }
}

/** The parts of a filter that all have to hold. */
function conditionsOf(filter: FilterSpecification | undefined): FilterSpecification[] {
  if (filter === undefined) return [];
  if (!Array.isArray(filter) || filter[0] !== 'all') return [filter];
  return filter.slice(1).flatMap((part) => conditionsOf(part as FilterSpecification));
}

/** Which objects of a tile meet which conditions: layers share most of theirs, so each is asked once. */
class Answers {
  readonly #tile: LaidOutTile;
  readonly #objects: readonly TileObject[];
  readonly #known = new Map<LayerFilter, (boolean | undefined)[]>();

  constructor(tile: LaidOutTile, objects: TileObjects) {
    this.#tile = tile;
    this.#objects = Array.from({ length: objects.length }, (_, index) => objects.feature(index));
  }

  /** The properties of the objects that meet all; null where more than those has to be known. */
  whoMeets(conditions: readonly LayerFilter[]): ReadonlySet<object> | null {
    if (conditions.some(({ needGeometry, needCamera }) => needGeometry || needCamera)) return null;
    const answers = conditions.map((condition) => this.#answersTo(condition));
    const found = new Set<object>();
    for (const [index, object] of this.#objects.entries()) {
      const meets = (condition: LayerFilter, place: number) =>
        (answers[place]![index] ??= this.#ask(object, condition));
      if (conditions.every(meets)) found.add(object.properties);
    }
    return found;
  }

  #answersTo(condition: LayerFilter): (boolean | undefined)[] {
    const answers = this.#known.get(condition) ?? [];
    this.#known.set(condition, answers);
    return answers;
  }

  #ask({ type, id, properties }: TileObject, { filter }: LayerFilter): boolean {
    const { zoom, tileID } = this.#tile;
    return filter({ zoom }, { type, id, properties, geometry: [] }, tileID.canonical);
  }
}

const nameOf = (source: string, kind: string) => JSON.stringify([source, kind]);

const newKind = <Layer>(): Kind<Layer> => ({
  layers: new Map(),
  families: new Map(),
  isChanged: true,
});

function regroup<Layer>(kind: Kind<Layer>): void {
  const groups = new Map<string, SentLayer[]>();
  for (const layer of kind.layers.values()) {
    const group = groups.get(layer.laidOutBy);
    if (group) group.push(layer);
    else groups.set(layer.laidOutBy, [layer]);
  }
  const families = [...groups].map(([name, layers]): [string, Family<Layer>] => {
    const before = kind.families.get(name) ?? { shared: null, conditions: null };
    const isSame =
      'layers' in before &&
      before.layers.length === layers.length &&
      before.layers.every((layer, index) => layer === layers[index]);
    return [name, isSame ? before : { ...before, layers, read: null }];
  });
  kind.families = new Map(families);
  kind.isChanged = false;
}

/** As the renderer tells it of a tile, whose zoom is whole. */
function isHidden({ minzoom, maxzoom, layout }: SharedSpec, zoom: number): boolean {
  if (minzoom && zoom < Math.floor(minzoom)) return true;
  return Boolean(maxzoom && zoom >= maxzoom) || layout?.visibility === 'none';
}
