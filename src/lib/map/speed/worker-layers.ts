import type { LayerSpecification } from 'maplibre-gl';
import { type LaidOutTile, LateLayers, type LayerFilter, type TileObjects } from './late-layers.ts';
import { layersFromText, readLayer, sentLayer } from './sent-layers.ts';
import {
  filterOf,
  type RendererLayer,
  setSharedFilter,
  withoutFilter,
} from './shared-expressions.ts';
import { type LaidOutContent, lightenTile } from './tile-parcels.ts';

/** The renderer's worker from within, as far as its layers and tiles go. */

interface ReadLayer extends RendererLayer {
  id: string;
  _featureFilter: LayerFilter;
}

type LayerClass = new (spec: LayerSpecification, globalState: object | undefined) => ReadLayer;

interface LayerIndex {
  familiesBySource: Record<string, Record<string, readonly (readonly ReadLayer[])[]>>;
  replace(layers: readonly LayerSpecification[] | string, globalState?: object): void;
  update(
    layers: readonly LayerSpecification[] | string,
    removed: readonly string[],
    state?: object,
  ): void;
}

interface TileContent {
  layers: Readonly<Record<string, TileObjects>>;
}

interface WorkerTile extends LaidOutTile {
  parse(
    content: TileContent,
    index: Pick<LayerIndex, 'familiesBySource'>,
    ...rest: unknown[]
  ): Promise<LaidOutContent>;
}

interface WorkerSource {
  _parseWorkerTile?(tile: WorkerTile, ...rest: unknown[]): Promise<unknown>;
}

interface Message {
  data: { id: string; type: string };
}

interface Actor {
  receive(message: Message): void;
  /** Begins the task that has waited longest. */
  process(): void;
  processTask(id: string, task: Message['data']): Promise<void>;
}

interface RendererWorker {
  actor: Actor;
  layerIndexes: Record<string, LayerIndex>;
  /** Makes what a map doesn't have yet. */
  _getLayerIndex(mapId: string): LayerIndex;
  _getWorkerSource(mapId: string, type: string, source: string): WorkerSource;
}

/** Has a worker read layers when a tile needs them; one of another make goes on as it is. */
export function readLayersLate(worker: unknown): void {
  if (!isRendererWorker(worker)) return;
  answersFirst(worker.actor);
  const late = new WeakMap<LayerIndex, LateLayers<ReadLayer>>();
  const getIndex = worker._getLayerIndex.bind(worker);
  const getSource = worker._getWorkerSource.bind(worker);
  const newIndex = () => {
    const index = getIndex('');
    delete worker.layerIndexes[''];
    return index;
  };
  worker._getLayerIndex = (mapId) => {
    const index = getIndex(mapId);
    if (!late.has(index)) late.set(index, splitIndex(index, newIndex));
    return index;
  };
  worker._getWorkerSource = (mapId, type, name) => {
    const source = getSource(mapId, type, name);
    const layers = late.get(worker._getLayerIndex(mapId));
    if (type === 'vector' && layers && !Object.hasOwn(source, '_parseWorkerTile')) {
      layOutLate(source, layers);
    }
    return source;
  };
}

/** A tile that has got its letters and symbols is finished before the next one is begun. */
function answersFirst(actor: Actor): void {
  const receive = actor.receive.bind(actor);
  const process = actor.process.bind(actor);
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = process;
  // Queues up behind the answers that have come meanwhile.
  actor.process = () => port2.postMessage(null);
  actor.receive = (message) => {
    const { data } = message;
    if (data.type === '<response>') void actor.processTask(data.id, data);
    else receive(message);
  };
}

/** The members of a filter beside the test itself, as one has them that lets everything through. */
const EVERYTHING = { needGeometry: false, needCamera: false, getGlobalStateRefs: () => new Set() };

/** Takes the layers that draw objects of tiles out of an index, which keeps the others. */
function splitIndex(index: LayerIndex, newIndex: () => LayerIndex): LateLayers<ReadLayer> {
  const replace = index.replace.bind(index);
  const update = index.update.bind(index);
  let state: object | undefined;
  const classes = new Map<string, LayerClass>();
  const readFirst = (spec: LayerSpecification) => {
    const reader = newIndex();
    reader.replace([spec], state);
    const [layer] = Object.values(reader.familiesBySource)
      .flatMap((kinds) => Object.values(kinds))
      .flat(2);
    if (layer) classes.set(spec.type, layer.constructor as LayerClass);
    return layer;
  };
  // An index also compares the layers that it reads, which has been done.
  const read = (spec: LayerSpecification) => {
    const Layer = classes.get(spec.type);
    return Layer ? new Layer(withoutFilter(spec), state) : readFirst(withoutFilter(spec));
  };
  const blank = read({ id: '', type: 'line', source: '' })!;
  const layers = new LateLayers<ReadLayer>({
    readLayers: (specs) => {
      const made = specs.flatMap((spec) => read(spec) ?? []);
      const filter = specs[0] && filterOf(specs[0]);
      for (const layer of made) setSharedFilter(layer, filter);
      return made;
    },
    readFilter: (filter) => {
      setSharedFilter(blank, filter);
      return blank._featureFilter;
    },
    choose: ([first], chosen) => {
      const isChosen: LayerFilter['filter'] = (_, { properties }) => chosen.has(properties);
      if (first) first._featureFilter = { ...EVERYTHING, filter: isChosen };
    },
  });
  index.replace = (sent, globalState) => {
    layers.clear();
    replace([], globalState);
    index.update(sent, [], globalState);
  };
  index.update = (sent, removed, globalState) => {
    const changed = typeof sent === 'string' ? layersFromText(sent) : sent.map(sentLayer);
    state = globalState;
    for (const id of removed) layers.remove(id);
    for (const layer of changed) if (layer.kind !== null) layers.set(layer);
    update(changed.filter(({ kind }) => kind === null).map(readLayer), removed, globalState);
  };
  return layers;
}

/** Has a tile laid out with the layers that draw something in it. */
function layOutLate(source: WorkerSource, layers: LateLayers<ReadLayer>): void {
  const parseTile = source._parseWorkerTile?.bind(source);
  if (!parseTile) return;
  source._parseWorkerTile = (tile, ...rest) => {
    if (!Object.hasOwn(tile, 'parse')) {
      const parse = tile.parse.bind(tile);
      tile.parse = (content, _index, ...others) => {
        const read = readOnce(content);
        const families = Object.entries(read.layers).map(
          ([name, objects]) => [name, layers.familiesFor(tile, name, objects)] as const,
        );
        const familiesBySource = { [tile.source]: Object.fromEntries(families) };
        return parse(read, { familiesBySource }, ...others).then((content) => {
          lightenTile(content);
          return content;
        });
      };
    }
    return parseTile(tile, ...rest);
  };
}

/** Wraps a tile's content so that each object is read only once. */
function readOnce({ layers }: TileContent): TileContent {
  const kinds = Object.entries(layers).map(([name, objects]) => {
    const read: ReturnType<TileObjects['feature']>[] = [];
    const feature = (index: number) => {
      read[index] ??= objects.feature(index);
      return read[index];
    };
    return [name, Object.create(objects, { feature: { value: feature } }) as TileObjects] as const;
  });
  return { layers: Object.fromEntries(kinds) };
}

function isRendererWorker(value: unknown): value is RendererWorker {
  if (typeof value !== 'object' || value === null) return false;
  const makes = ['_getLayerIndex', '_getWorkerSource'].every(
    (name) => typeof Reflect.get(value, name) === 'function',
  );
  return makes && typeof Reflect.get(value, 'layerIndexes') === 'object';
}
