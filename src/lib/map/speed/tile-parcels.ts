/**
 * What a tile draws goes from the worker to its page. The renderer looks through every part of every layer
 * for what can't be copied as it is, though most hold a few plain values, and sends whole expressions
 * whose results it sends as well.
 */

/** A tile as the renderer has laid it out. */
export interface LaidOutContent {
  buckets: readonly LaidOutLayer[];
  imageAtlas?: { iconPositions: object; patternPositions: object };
}

interface LaidOutLayer extends Partial<LayerPart> {
  text?: LayerPart;
  icon?: LayerPart;
}

interface LayerPart {
  segments: object;
  segments2?: object;
  programConfigurations: {
    programConfigurations: Readonly<Record<string, { binders: Readonly<Record<string, Paint>> }>>;
    _featureMap: ObjectPlaces;
  };
}

/** Where the objects with an id stand in the lists; charted objects have none. */
interface ObjectPlaces {
  ids: ArrayLike<number>;
}

/** A property of the layer: one value for all objects, or a list with one for each. */
interface Paint {
  expression?: { kind: string; isStateDependent?: boolean };
}

/** Makes what goes to the page smaller and quicker to pack; the page unpacks the same. */
export function lightenTile({ buckets, imageAtlas }: LaidOutContent): void {
  for (const positions of [imageAtlas?.iconPositions, imageAtlas?.patternPositions]) {
    sendAsItIs(Object.values(positions ?? {})[0]);
  }
  for (const part of buckets.flatMap((layer) => [layer, layer.text, layer.icon])) {
    if (!part?.programConfigurations) continue;
    sendAsItIs(part.segments);
    sendOnlyFilled(part.programConfigurations._featureMap);
    for (const { binders } of Object.values(part.programConfigurations.programConfigurations)) {
      for (const paint of Object.values(binders)) lightenPaint(paint);
    }
  }
}

function lightenPaint(paint: Paint): void {
  const { expression } = paint;
  if (!expression) sendAsItIs(paint);
  else if (expression.kind === 'source' && !expression.isStateDependent) {
    // The page draws by the list of results, and asks the expression for nothing but these two members.
    paint.expression = { kind: 'source', isStateDependent: false };
  }
}

const plain = new WeakSet<object>();

/** Changes the class of an object, so that all of that class are copied without a look at what they hold. */
function sendAsItIs(sent: unknown): void {
  if (typeof sent !== 'object' || sent === null || plain.has(sent.constructor)) return;
  plain.add(sent.constructor);
  if ('serialize' in sent.constructor) return;
  Object.assign(sent.constructor, {
    serialize: ({ value, ...rest }: { value?: unknown }) =>
      value === undefined ? rest : { ...rest, value: withItsClass(value) },
  });
}

const NO_PLACES = { ids: new Float64Array(), positions: new Uint32Array() };

/** Changes the class of the places, so that only lists that hold any are made ready for the page. */
function sendOnlyFilled({ constructor: kind }: ObjectPlaces): void {
  const serialize: unknown = Reflect.get(kind, 'serialize');
  if (plain.has(kind) || typeof serialize !== 'function') return;
  plain.add(kind);
  Object.assign(kind, {
    serialize: (sent: ObjectPlaces, handedOver?: unknown[]) =>
      sent.ids.length > 0 ? serialize.call(kind, sent, handedOver) : { ...NO_PLACES },
  });
}

/** A colour says what it is; other values are plain. */
function withItsClass(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const name: unknown = Reflect.get(value.constructor, '_classRegistryKey');
  return { ...value, $name: name };
}
