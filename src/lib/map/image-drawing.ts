/*
 * Turns SVG drawings into pixels and puts them into the map under their ids. The drawings are
 * packed into sheets, each sheet is decoded as one picture, and every member is then cut out of it
 * on a canvas that all of them share. The loop keeps to the order of the sheets and lets the page
 * work between slices, while an abort signal can end it between two images.
 */
import type { Map as RendererMap } from 'maplibre-gl';
import {
  aloneSheet,
  packSymbolSheets,
  type SymbolImageSpec,
  type SymbolSheet,
} from './image-sheets.ts';

export interface ImageRun {
  /** Images that the map had already and got anew; `added` counts those it didn't have. */
  updated: number;
  /**
   * An image whose size has changed counts here too, since it is removed and added anew.
   */
  added: number;
  failed: number;
  /**
   * The counts then cover only the images handled before the stop; those stay in the map.
   */
  aborted: boolean;
}

export interface ImageRunOptions {
  /** How long the page may be held up at a time. */
  sliceMs?: number;
  repaintEveryMs?: number;
  signal?: AbortSignal;
  onApplied?(id: string, pixels: ImageData): void;
  onProgress?(progress: { done: number; total: number }): void;
}

export type ImageMap = Pick<
  RendererMap,
  'getImage' | 'addImage' | 'updateImage' | 'removeImage' | 'triggerRepaint'
>;

/** Draws images into the map in slices, so that the chart stays in motion meanwhile. */
export async function applySymbolImages(
  map: ImageMap,
  specs: readonly SymbolImageSpec[],
  options: ImageRunOptions = {},
): Promise<ImageRun> {
  const { sliceMs = 8, repaintEveryMs = 250, signal, onApplied, onProgress } = options;
  const run: ImageRun = { updated: 0, added: 0, failed: 0, aborted: false };
  const total = specs.length;
  let done = 0;
  let sliceStart = performance.now();
  let repaintedAt = sliceStart;
  const report = () => {
    map.triggerRepaint();
    onProgress?.({ done, total });
  };

  // Every sheet starts decoding here, before the first is awaited, so later ones get ready while
  // earlier ones are drawn. As `decode` answers null instead of rejecting, pictures left behind by
  // an abort raise no unhandled rejection.
  const decoded = packSymbolSheets(specs).map((sheet) => ({ sheet, picture: decode(sheet) }));
  for (const { sheet, picture } of decoded) {
    if (signal?.aborted) return { ...run, aborted: true };
    const whole = await picture;
    const parts = whole
      ? sheet.members.map((member) => ({ ...member, sheet, picture: whole }))
      : [];
    // One drawing that can't be read must not cost its neighbours.
    const pieces = whole || sheet.members.length === 1 ? parts : await decodeApart(sheet);
    for (const { spec } of sheet.members) {
      if (signal?.aborted) return { ...run, aborted: true };
      // Matched by the object, not by its id: pieces decoded apart may be fewer than the members,
      // so positions don't agree.
      const piece = pieces.find((each) => each.spec === spec);
      if (piece) {
        const pixels = rasterise(piece.picture, piece.sheet, piece.top, spec);
        run[register(map, spec, pixels)] += 1;
        onApplied?.(spec.id, pixels);
      } else {
        run.failed += 1;
      }
      done += 1;
      const now = performance.now();
      // With the defaults, images that take 5 ms and 4 ms end a slice at 9 ms, but the map is
      // repainted only if 250 ms have passed since the last time.
      if (now - sliceStart < sliceMs) continue;
      if (now - repaintedAt >= repaintEveryMs) {
        repaintedAt = now;
        report();
      }
      await yieldToPage();
      sliceStart = performance.now();
    }
  }
  if (signal?.aborted) return { ...run, aborted: true };
  // Comes whatever the interval, so that the last progress told has `done` equal to `total`.
  if (total > 0) report();
  return run;
}

/** Puts an image into the map, in place of the one of that name. */
export function register(
  map: ImageMap,
  { id, pixelRatio, sdf }: SymbolImageSpec,
  pixels: ImageData | ImageBitmap,
): 'updated' | 'added' {
  const held = map.getImage(id)?.data;
  if (held && held.width === pixels.width && held.height === pixels.height) {
    map.updateImage(id, pixels);
    return 'updated';
  }
  // The held image has another size here, and its id must be free before it can be added again.
  if (held) map.removeImage(id);
  map.addImage(id, pixels, { pixelRatio, sdf });
  return 'added';
}

async function decode({ svg, width, height }: SymbolSheet): Promise<HTMLImageElement | null> {
  const picture = new Image(width, height);
  picture.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
  try {
    await picture.decode();
    return picture;
  } catch {
    return null;
  }
}

/**
 * Gives each member a document of its own, so only the unreadable ones drop out.
 */
async function decodeApart({ members }: SymbolSheet) {
  const pieces = await Promise.all(
    members.map(async ({ spec }) => {
      const sheet = aloneSheet(spec);
      const picture = await decode(sheet);
      return picture && { spec, top: 0, sheet, picture };
    }),
  );
  return pieces.filter((piece) => piece !== null);
}

let canvas: CanvasRenderingContext2D | null = null;

function rasterise(
  picture: HTMLImageElement,
  sheet: SymbolSheet,
  top: number,
  { width, height }: SymbolImageSpec,
): ImageData {
  canvas ??= document.createElement('canvas').getContext('2d', { willReadFrequently: true });
  if (!canvas) throw new Error('symbol-images: no 2d canvas context');
  // Setting the size also clears the canvas.
  canvas.canvas.width = width;
  canvas.canvas.height = height;
  // Moved up by `top`, the sheet shows just this member: with a top of 100 and a height of 20,
  // rows 100 to 119 land on the canvas.
  canvas.drawImage(picture, 0, -top, sheet.width, sheet.height);
  return canvas.getImageData(0, 0, width, height);
}

/** Lets the page answer its user before work goes on. */
function yieldToPage(): Promise<void> {
  const scheduler: unknown = Reflect.get(globalThis, 'scheduler');
  if (typeof scheduler === 'object' && scheduler !== null && 'yield' in scheduler) {
    const { yield: pause } = scheduler;
    if (typeof pause === 'function') return pause.call(scheduler);
  }
  return new Promise((resolve) => {
    // A message arrives as a task of its own, without the least delay that browsers impose on
    // nested timeouts.
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve();
    port2.postMessage(null);
  });
}
