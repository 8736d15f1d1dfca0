import type { FilterSpecification, LayerSpecification } from 'maplibre-gl';

/**
 * A chart's layers say much the same in many places: which object has which colour, symbol or name. The
 * renderer reads every such expression anew, which is most of its work when layers are added. Here each
 * is read once.
 */

/** A layer of the renderer, in a page or in a worker. */
export interface RendererLayer {
  filter?: FilterSpecification | undefined;
  _featureFilter: unknown;
  setFilter(filter: FilterSpecification | undefined): void;
  _unevaluatedLayout?: LayoutValues;
  _transitionablePaint?: PaintValues;
}

interface LayoutValues {
  _values: Record<string, unknown>;
  setValue(name: string, value: unknown): void;
}

interface PaintValues {
  _values: Record<string, { value: unknown }>;
  setValue(name: string, value: unknown): void;
  setTransition(name: string, value: unknown): void;
}

/** Enough for all that a chart's layers say in a few sets of colours. */
const MOST_KEPT = 2_000;

class ReadOnce {
  readonly #known = new Map<string, unknown>();

  take(text: string): unknown {
    return this.#known.get(text);
  }

  keep(text: string, read: unknown): void {
    if (this.#known.size >= MOST_KEPT) this.#known.clear();
    this.#known.set(text, read);
  }
}

const filters = new ReadOnce();

export const filterOf = (layer: LayerSpecification): FilterSpecification | undefined =>
  'filter' in layer ? layer.filter : undefined;

export const withoutFilter = (layer: LayerSpecification): LayerSpecification =>
  filterOf(layer) ? ({ ...layer, filter: undefined } as LayerSpecification) : layer;

/**
 * Gives a layer its filter, which is read when it is first asked for: a page seldom does, because its
 * worker picks the objects. One that other layers have is not read again.
 */
export function setSharedFilter(
  layer: RendererLayer,
  filter: FilterSpecification | undefined,
): void {
  const text = textOf(filter);
  if (!text) {
    layer.setFilter(filter);
    return;
  }
  layer.filter = filter;
  const hold = (value: unknown) =>
    Object.defineProperty(layer, '_featureFilter', { value, writable: true, configurable: true });
  Object.defineProperty(layer, '_featureFilter', {
    configurable: true,
    set: hold,
    get() {
      const known = filters.take(text);
      if (known) {
        hold(known);
        return known;
      }
      layer.setFilter(filter);
      const read = layer._featureFilter;
      filters.keep(text, read);
      return read;
    },
  });
}

const sharing = new WeakSet<object>();

/**
 * From the first layer on, all layers of its page or worker share what they say of their looks. Of the
 * properties that are left to others, an expression is read only when it is asked for an answer.
 */
export function shareExpressions(
  { _unevaluatedLayout, _transitionablePaint }: RendererLayer,
  leftToOthers: readonly string[] = [],
): void {
  if (_unevaluatedLayout) {
    const prototype = Object.getPrototypeOf(_unevaluatedLayout) as LayoutValues;
    if (!sharing.has(prototype)) readLate(prototype, leftToOthers);
    share(prototype, {
      get: ({ _values }, name) => _values[name],
      set: ({ _values }, name, read) => {
        _values[name] = read;
      },
    });
  }
  if (_transitionablePaint) {
    share(Object.getPrototypeOf(_transitionablePaint) as PaintValues, {
      get: ({ _values }, name) => _values[name]?.value,
      set: (paint, name, read) => {
        // Makes a place of the layer's own for the value.
        if (!Object.hasOwn(paint._values, name)) paint.setTransition(name, undefined);
        paint._values[name]!.value = read;
      },
    });
  }
}

function readLate(prototype: LayoutValues, names: readonly string[]): void {
  const { setValue } = prototype;
  prototype.setValue = function (this: LayoutValues, name, value) {
    const text = names.includes(name) ? textOf(value) : null;
    // Parts of a text can have colours of their own, which the renderer looks for.
    if (!text || text.includes('"text-color"')) {
      setValue.call(this, name, value);
      return;
    }
    const unset = Object.getPrototypeOf(this._values) as LayoutValues['_values'];
    let read: ReadValue | undefined;
    const evaluate = (...asked: unknown[]): unknown => {
      if (!read) {
        const _values = Object.create(unset) as LayoutValues['_values'];
        setValue.call(Object.create(this, { _values: { value: _values } }), name, value);
        read = _values[name] as ReadValue;
      }
      return read.expression.evaluate(...asked);
    };
    const expression = { kind: 'source', evaluate };
    this._values[name] = Object.assign(Object.create(unset[name] as object), { value, expression });
  };
}

interface ReadValue {
  expression: { evaluate(...asked: unknown[]): unknown };
}

interface Place<Values> {
  get(values: Values, name: string): unknown;
  set(values: Values, name: string, read: unknown): void;
}

function share<Values extends LayoutValues | PaintValues>(
  prototype: Values,
  place: Place<Values>,
): void {
  if (sharing.has(prototype)) return;
  sharing.add(prototype);
  const { setValue } = prototype;
  const known = new ReadOnce();
  prototype.setValue = function (this: Values, name, value) {
    const text = textOf(value);
    const read = text && known.take(name + text);
    if (read) {
      place.set(this, name, read);
      return;
    }
    setValue.call(this, name, value);
    if (text) known.keep(name + text, place.get(this, name));
  };
}

const texts = new WeakMap<object, string | null>();

/** Null for what is read in no time, and for what means something else in another map. */
function textOf(value: unknown): string | null {
  if (!Array.isArray(value)) return null;
  // Many layers hold the same part.
  const known = texts.get(value);
  if (known !== undefined) return known;
  const written = JSON.stringify(value);
  const text = written.includes('"global-state"') ? null : written;
  texts.set(value, text);
  return text;
}

export const isRendererLayer = (value: unknown): value is RendererLayer =>
  typeof value === 'object' &&
  value !== null &&
  typeof Reflect.get(value, 'setFilter') === 'function' &&
  '_featureFilter' in value;
