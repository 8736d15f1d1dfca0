import type { LayerSpecification } from 'maplibre-gl';
import { isSameData } from '../../same-data.ts';
import { filterOf, type RendererLayer, setSharedFilter } from './shared-expressions.ts';

/**
 * A chart has many times the layers that a view of it shows, and the renderer works through all of them
 * for each change. A layer that no tile has anything for waits: the renderer knows its place, its zooms and
 * its filter, and reads the rest when a tile brings something for it, or when anybody asks.
 */

interface StyleLayer extends RendererLayer {
  type: string;
  metadata?: unknown;
  minzoom?: number | undefined;
  maxzoom?: number | undefined;
  visibility?: unknown;
  setEventedParent(parent: object, data: object): void;
  setLayoutProperty(name: string, value: unknown): void;
  recalculate(camera: unknown, images: unknown): void;
  queryRadius(bucket: unknown): number;
}

type LayerClass = new (spec: LayerSpecification, globalState: object) => StyleLayer;

interface Style {
  _order: string[];
  _layers: Record<string, object>;
  _removedLayers: object;
  _serializedLayers: object | null;
  _globalState: object;
  _changed: boolean;
  _layerOrderChanged: boolean;
  _checkLoaded(): void;
  _updateLayer(layer: object): void;
}

/** What is still to be read, and what all layers were last worked out for. */
interface Unread {
  spec: LayerSpecification;
  layerClass: LayerClass;
  globalState: object;
  camera: unknown;
  images: unknown;
}

const unread = new WeakMap<object, Unread>();

/** Those whose tiles ask how far a layer reaches before they use anything else of it. */
const TYPES = ['fill', 'line', 'circle', 'symbol'];

/** How the renderer makes a layer of each type, and what such a layer is while it waits. */
const known = new Map<string, { layerClass: LayerClass; waiting: object }>();

/** Notes how the renderer makes layers of this type; from then on others of the type can wait. */
export function learnToWait(made: RendererLayer): void {
  const { type } = made as StyleLayer;
  if (known.has(type) || !TYPES.includes(type)) return;
  const layerClass = made.constructor as LayerClass;
  known.set(type, { layerClass, waiting: waitingLike(layerClass.prototype as StyleLayer) });
}

/** Puts a layer on top that waits; false when it can't. */
export function addWaitingLayer(style: object, spec: LayerSpecification): boolean {
  const kind = known.get(spec.type);
  if (!kind || !isStyle(style) || !('source-layer' in spec) || !spec.source) return false;
  if (spec.id in style._layers || spec.id in style._removedLayers) return false;
  style._checkLoaded();
  const { _globalState: globalState } = style;
  const layer = Object.assign(Object.create(kind.waiting) as StyleLayer, {
    id: spec.id,
    type: spec.type,
    source: spec.source,
    sourceLayer: spec['source-layer'],
    _globalState: globalState,
  });
  const { layerClass } = kind;
  unread.set(layer, { spec, layerClass, globalState, camera: null, images: null });
  takeOver(layer, spec);
  layer.setEventedParent(style, { layer: { id: spec.id } });
  style._order.push(spec.id);
  style._layerOrderChanged = true;
  style._layers[spec.id] = layer;
  style._updateLayer(layer);
  return true;
}

/** Has a waiting layer wait with another spec; false for a layer that doesn't wait. */
export function changeWaitingLayer(style: object, spec: LayerSpecification): boolean {
  const layer = isStyle(style) && (style._layers[spec.id] as StyleLayer | undefined);
  const waited = layer && unread.get(layer);
  if (!waited) return false;
  const before = written(layer, waited);
  waited.spec = spec;
  takeOver(layer, spec);
  if (isLaidOutAlike(before, written(layer, waited))) style._changed = true;
  else style._updateLayer(layer);
  style._serializedLayers = null;
  return true;
}

function takeOver(layer: StyleLayer, spec: LayerSpecification): void {
  layer.metadata = spec.metadata;
  layer.minzoom = spec.minzoom;
  layer.maxzoom = spec.maxzoom;
  layer.filter = filterOf(spec);
  layer.setLayoutProperty('visibility', spec.layout?.visibility);
}

const PLAIN_PAINT = /-(color|opacity|width|blur|radius)$/;

/** Whether a tile that is on its way fits both: one colour for all objects is no part of it. */
function isLaidOutAlike(one: LayerSpecification, other: LayerSpecification): boolean {
  const laidOut = ({ paint = {}, ...spec }: LayerSpecification) => {
    const isLaidOut = ([name, value]: [string, unknown]) =>
      Array.isArray(value) || !PLAIN_PAINT.test(name);
    return { ...spec, paint: Object.fromEntries(Object.entries(paint).filter(isLaidOut)) };
  };
  return isSameData(laidOut(one), laidOut(other));
}

/** As the renderer itself writes a layer down: its worker tells by the text which layers are alike. */
function written(layer: StyleLayer, { spec }: Unread): LayerSpecification {
  const { visibility: _, ...layout } = spec.layout ?? {};
  const { source, 'source-layer': sourceLayer } = spec as {
    source?: string;
    'source-layer'?: string;
  };
  const { visibility, minzoom, maxzoom, filter } = layer;
  const all = {
    ...{ id: spec.id, type: spec.type, source, 'source-layer': sourceLayer },
    ...{ metadata: spec.metadata, minzoom, maxzoom, filter },
    layout: unlessEmpty(visibility ? { ...layout, visibility } : layout),
    paint: unlessEmpty(spec.paint),
  };
  const said = Object.entries(all).filter(([, value]) => value !== undefined);
  return Object.fromEntries(said) as unknown as LayerSpecification;
}

const unlessEmpty = (properties: object = {}) =>
  Object.keys(properties).length > 0 ? properties : undefined;

/** Makes a waiting layer one like all others. */
function wake(layer: StyleLayer): void {
  const waited = unread.get(layer);
  if (!waited) return;
  unread.delete(layer);
  const { layerClass, globalState, camera, images } = waited;
  const { filter: _, ...spec } = written(layer, waited) as { filter?: unknown };
  Object.setPrototypeOf(layer, layerClass.prototype as object);
  const read = new layerClass(spec as LayerSpecification, globalState);
  for (const [name, value] of Object.entries(read)) {
    if (!Object.hasOwn(layer, name)) Reflect.set(layer, name, value);
  }
  setSharedFilter(layer, layer.filter);
  if (camera) layer.recalculate(camera, images);
}

/** What a layer has only once it is read. */
const READ_PARTS = [
  '_featureFilter',
  'paint',
  '_unevaluatedLayout',
  '_transitionablePaint',
  '_transitioningPaint',
  '_visibilityExpression',
];

function waitingLike(prototype: StyleLayer): object {
  const parts = READ_PARTS.map((name) => {
    const get = function (this: StyleLayer): unknown {
      wake(this);
      return Reflect.get(this, name);
    };
    return [name, { get }] as const;
  });
  const acts = {
    recalculate(this: StyleLayer, camera: unknown, images: unknown) {
      const waited = unread.get(this);
      if (waited) Object.assign(waited, { camera, images });
    },
    setLayoutProperty(this: StyleLayer, name: string, value: unknown) {
      if (name === 'visibility' && !Array.isArray(value)) {
        Object.assign(this, { visibility: value, _evaluatedVisibility: value });
        return;
      }
      wake(this);
      this.setLayoutProperty(name, value);
    },
    setFilter(this: StyleLayer, filter: StyleLayer['filter']) {
      this.filter = filter;
    },
    // A tile asks this of each layer that it brings something for.
    queryRadius(this: StyleLayer, bucket: unknown) {
      wake(this);
      return this.queryRadius(bucket);
    },
    serialize(this: StyleLayer) {
      return written(this, unread.get(this)!);
    },
    hasTransition: () => false,
  };
  return Object.create(prototype, {
    ...Object.fromEntries(parts),
    ...Object.fromEntries(Object.entries(acts).map(([name, value]) => [name, { value }])),
    // The renderer passes over layers whose layout it has not worked out yet.
    layout: { value: undefined },
  }) as object;
}

function isStyle(value: object): value is Style {
  const isOf = (type: string, names: readonly string[]) =>
    names.every((name) => typeof Reflect.get(value, name) === type);
  return (
    Array.isArray(Reflect.get(value, '_order')) &&
    isOf('object', ['_layers', '_removedLayers', '_serializedLayers', '_globalState']) &&
    isOf('boolean', ['_changed', '_layerOrderChanged']) &&
    isOf('function', ['_checkLoaded', '_updateLayer'])
  );
}
