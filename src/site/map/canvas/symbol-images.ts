import type { LayerSpecification, Map as RendererMap } from 'maplibre-gl';
import { applySymbolImages, register } from '../../../lib/map/image-drawing.ts';
import type { SymbolImageSpec } from '../../../lib/map/image-sheets.ts';
import type { ColourTableName } from '../../../portrayal/catalogue/colour-tables.ts';
import type { SymbolFamily } from '../../../portrayal/style/chart-style.ts';
import { readSymbolAtlas, writeSymbolAtlas } from './symbol-atlas.ts';
import { familyImageIds, isBaseImage, symbolImageSpec } from './symbol-image-specs.ts';

export interface SymbolImageProgress {
  palette: ColourTableName;
  done: number;
  total: number;
  run: number;
}

export interface SymbolImageResult {
  palette: ColourTableName;
  added: number;
  rethemed: number;
  failed: number;
  aborted: boolean;
}

interface SymbolImageOptions {
  /** Images that the chart on the screen uses; they are redrawn first. */
  drawable?: ReadonlySet<string>;
  onProgress?(progress: SymbolImageProgress): void;
}

interface MapImages {
  table: ColourTableName;
  /** The colour table that each registered image was drawn in. */
  themed: Map<string, ColourTableName>;
  /** Images that tiles wait for. */
  asked: Set<string>;
  drawing: Promise<void> | null;
  job: AbortController | null;
  runs: number;
}

const KEPT_AFTER_MS = 5_000;

const states = new WeakMap<object, MapImages>();

/** Draws each image when the first tile asks for it; the tile waits. */
export function serveSymbolImages(map: RendererMap, table: ColourTableName): void {
  const state: MapImages = {
    table,
    themed: new Map(),
    asked: new Set(),
    drawing: null,
    job: null,
    runs: 0,
  };
  states.set(map, state);
  map.setMissingStyleImageResolver((id) => askFor(map, state, id));
}

/** Backgrounds lie in no tile, so nobody asks for their patterns. */
export function loadWorldHatchImages(
  map: RendererMap,
  layers: readonly LayerSpecification[],
): void {
  const state = states.get(map);
  const backgrounds = layers.filter(({ type }) => type === 'background');
  for (const id of collectLayerImageIds(backgrounds)) {
    if (!state || map.hasImage(id)) continue;
    askFor(map, state, id).catch((error: unknown) => {
      console.warn('[ChartCanvas] world hatch images failed', error);
    });
  }
}

function askFor(map: RendererMap, state: MapImages, id: string): Promise<void> {
  state.asked.add(id);
  // A tile asks for all of its images at once; they are drawn together.
  state.drawing ??= Promise.resolve().then(() => drawAsked(map, state));
  return state.drawing;
}

/** Ends all drawing for a map that goes. */
export function stopSymbolImages(map: RendererMap): void {
  states.get(map)?.job?.abort();
  states.delete(map);
}

/**
 * Brings the map's images to a colour table, and adds those of a symbol family before its layers
 * name them. A newer call takes over from one that is still at work.
 */
export async function loadS52SymbolImages(
  map: RendererMap,
  table: ColourTableName,
  family: SymbolFamily,
  { drawable, onProgress }: SymbolImageOptions = {},
): Promise<SymbolImageResult> {
  const result: SymbolImageResult = {
    palette: table,
    added: 0,
    rethemed: 0,
    failed: 0,
    aborted: true,
  };
  const state = states.get(map);
  if (!state) return result;
  state.job?.abort();
  const job = new AbortController();
  state.job = job;
  state.table = table;

  const isOutdated = (id: string) => state.themed.get(id) !== table;
  const images = [...new Set([...state.themed.keys(), ...familyImageIds(family)])].filter(
    isOutdated,
  );
  const isUsed = (id: string) => !drawable || drawable.has(id);
  const options = {
    signal: job.signal,
    onApplied: (id: string) => state.themed.set(id, table),
  };
  const first = specsOf(images.filter(isUsed), table);
  if (first.length > 0) state.runs += 1;
  const run = state.runs;
  const drawn = await applySymbolImages(map, first, {
    ...options,
    onProgress: (progress) => onProgress?.({ palette: table, run, ...progress }),
  });
  const rest = specsOf(
    images.filter((id) => !isUsed(id)),
    table,
  );
  if (!drawn.aborted && rest.length > 0) {
    applySymbolImages(map, rest, { ...options, sliceMs: 4, repaintEveryMs: Infinity }).catch(
      (error: unknown) => {
        console.warn('[chart-symbol-images] background re-theme failed', error);
      },
    );
  }
  return {
    palette: table,
    added: drawn.added,
    rethemed: drawn.updated,
    failed: drawn.failed,
    aborted: drawn.aborted,
  };
}

async function drawAsked(map: RendererMap, state: MapImages): Promise<void> {
  const ids = [...state.asked];
  state.asked.clear();
  state.drawing = null;
  let table: ColourTableName;
  do {
    table = state.table;
    await drawNow(map, state, ids, table);
    // The colours may have changed while the images were being drawn.
  } while (states.get(map) === state && table !== state.table);
}

async function drawNow(
  map: RendererMap,
  state: MapImages,
  ids: readonly string[],
  table: ColourTableName,
): Promise<void> {
  const kept = await readSymbolAtlas(table, ids.filter(isBaseImage));
  if (states.get(map) !== state) return;
  const missing: SymbolImageSpec[] = [];
  for (const spec of specsOf(ids, table)) {
    const bitmap = kept.get(spec.id);
    if (bitmap) {
      register(map, spec, bitmap);
      state.themed.set(spec.id, table);
    } else {
      missing.push(spec);
    }
  }
  const drawn: { id: string; pixels: ImageData }[] = [];
  await applySymbolImages(map, missing, {
    onApplied(id, pixels) {
      state.themed.set(id, table);
      if (isBaseImage(id)) drawn.push({ id, pixels });
    },
  });
  // Tiles wait for these images; keeping them for another day can wait for the tiles.
  setTimeout(() => writeSymbolAtlas(table, drawn), KEPT_AFTER_MS);
}

const specsOf = (ids: readonly string[], table: ColourTableName): SymbolImageSpec[] =>
  ids.flatMap((id) => symbolImageSpec(id, table) ?? []);

const IMAGE_PROPERTIES = ['icon-image', 'fill-pattern', 'line-pattern', 'background-pattern'];

/** Every image that layers may name, whatever their features say. */
export function collectLayerImageIds(layers: readonly LayerSpecification[]): Set<string> {
  const ids = new Set<string>();
  for (const { layout = {}, paint = {} } of layers) {
    for (const name of IMAGE_PROPERTIES) {
      collectOutputs(Reflect.get(layout, name) ?? Reflect.get(paint, name), ids);
    }
  }
  return ids;
}

function collectOutputs(value: unknown, ids: Set<string>): void {
  if (typeof value === 'string') {
    if (value) ids.add(value);
    return;
  }
  if (!Array.isArray(value)) return;
  for (const output of outputsOf(value)) collectOutputs(output, ids);
}

/** The parts of an expression that can be its value. */
function outputsOf([operator, ...args]: readonly unknown[]): unknown[] {
  const everyOther = (from: number) =>
    args.filter((_, index) => index >= from && (index - from) % 2 === 0);
  switch (operator) {
    case 'match':
      return [...everyOther(2), args.at(-1)];
    case 'case':
      return [...everyOther(1), args.at(-1)];
    case 'step':
      return everyOther(1);
    case 'interpolate':
      return everyOther(3);
    case 'coalesce':
    case 'image':
    case 'literal':
      return args;
    case 'get':
    case 'has':
    case 'var':
    case 'zoom':
    case 'concat':
      return [];
    default:
      return args.filter(Array.isArray);
  }
}
