import type { LayerSpecification } from 'maplibre-gl';
import { call, entriesOf, member } from '../members.ts';
import { layersAsText } from './sent-layers.ts';

/**
 * Before each frame the renderer asks every property of every layer whether it is still changing. In a
 * style whose changes take no time none ever is.
 */
export function skipLayerTransitions(map: object): boolean {
  const style = member(map, 'style');
  const hasTransitions = member(style, 'hasTransitions');
  const { duration, delay } = (call(style, 'getTransition') ?? {}) as Record<string, unknown>;
  if (typeof style !== 'object' || !style || typeof hasTransitions !== 'function') return false;
  if (duration !== 0 || delay !== 0 || Object.hasOwn(style, 'hasTransitions')) return true;
  const withoutLayers: unknown = Object.create(style, { _layers: { value: {} } });
  return Reflect.set(style, 'hasTransitions', () => hasTransitions.call(withoutLayers));
}

/**
 * The renderer hears its own news of a changed style as one more change, and takes labels that were placed
 * all at once for half placed: either has it draw a whole frame again that shows nothing new.
 */
export function drawChangesOnce(map: object): boolean {
  const style = member(map, 'style');
  const update = member(style, 'update');
  const place = member(style, '_updatePlacement');
  const askForFrame = member(map, '_update');
  if (typeof style !== 'object' || !style) return false;
  if (typeof update !== 'function' || typeof place !== 'function') return false;
  if (typeof askForFrame !== 'function') return false;
  if (Object.hasOwn(style, 'update')) return true;
  Reflect.set(style, 'update', (parameters: unknown) => {
    // Whoever else asks for a frame meanwhile gets it: the news comes in any case, and one request is left.
    let isToldOfNews = member(style, '_changed') === true;
    Reflect.set(map, '_update', (isOfStyle?: boolean) => {
      if (!isOfStyle || !isToldOfNews) return askForFrame.call(map, isOfStyle);
      isToldOfNews = false;
      return map;
    });
    try {
      update.call(style, parameters);
    } finally {
      Reflect.deleteProperty(map, '_update');
    }
  });
  return Reflect.set(style, '_updatePlacement', (...camera: unknown[]) => {
    const isUnfinished: unknown = place.call(style, ...camera);
    const fadeMs = camera[FADE_ARGUMENT];
    const placement = member(style, 'placement');
    // Labels that fade are placed bit by bit, and others may have come meanwhile.
    if (fadeMs !== 0 || typeof placement !== 'object' || !placement) return isUnfinished;
    Reflect.set(placement, 'stale', false);
    return false;
  });
}

const FADE_ARGUMENT = 3;

/**
 * For each source and frame the renderer goes through all layers in search of symbols that stand above the
 * ground. The sources that there are now have none.
 */
export function expectSymbolsOnGround(map: object): boolean {
  return entriesOf(member(member(map, 'style'), 'tileManagers')).every(
    ([, manager]) =>
      typeof member(manager, HIGHEST_SYMBOL) === 'function' &&
      Reflect.set(manager as object, HIGHEST_SYMBOL, () => 0),
  );
}

const HIGHEST_SYMBOL = '_updateMaxContentElevation';

/**
 * Changed layers go to the worker as one text, which takes a fraction of the time that their many parts
 * take one by one; the worker reads either.
 */
export function sendLayersAsText(map: object): boolean {
  const style = member(map, 'style');
  const serialize = member(style, '_serializeByIds');
  if (typeof style !== 'object' || !style || typeof serialize !== 'function') return false;
  if (Object.hasOwn(style, '_serializeByIds')) return true;
  // Layers that are not asked for as a copy are only sent to the worker, so text will do.
  return Reflect.set(style, '_serializeByIds', (ids: string[], isCopy?: boolean) => {
    const layers: unknown = serialize.call(style, ids, isCopy);
    return isCopy ? layers : layersAsText(layers as LayerSpecification[]);
  });
}
