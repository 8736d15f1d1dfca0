import type { Map as RendererMap } from 'maplibre-gl';
import { drawGlobeExactly } from './corrections/globe-precision.ts';
import { countUnfinishedTiles } from './corrections/unfinished-tiles.ts';
import { canAnswer, hasStyle } from './renderer-questions.ts';
import { type SparedPainting, sparePainting } from './speed/painting.ts';
import { isSpeedOn } from './speed/speed-switch.ts';
import {
  drawChangesOnce,
  expectSymbolsOnGround,
  sendLayersAsText,
  skipLayerTransitions,
} from './speed/style-changes.ts';

/** Something that the renderer doesn't promise; false when this release has it elsewhere. */
type Part = (map: RendererMap, painting: SparedPainting) => boolean;

/** Without these the chart would be wrong in places. */
const CORRECTIONS: Readonly<Record<string, Part>> = {
  'globe as exact as the places on it': drawGlobeExactly,
  'tiles under way count as unfinished': countUnfinishedTiles,
};

/** Without these it would be the same, and slower. */
const SPEED: Readonly<Record<string, Part>> = {
  'painting only what shows': sparePainting,
  'no look for transitions': skipLayerTransitions,
  'one frame for a change': drawChangesOnce,
  'symbols stand on the ground': expectSymbolsOnGround,
  'layers go to the worker as text': sendLayersAsText,
};

/**
 * Puts everything in force that a map of ours takes from the renderer's inner parts, and names what this
 * release doesn't have where it is looked for. To be called again when the map has got a new style, new
 * sources or its drawing context back.
 */
export function putPartsInForce(map: RendererMap, painting: SparedPainting): string[] {
  if (!hasStyle(map)) return [];
  const parts = { ...CORRECTIONS, ...(isSpeedOn() ? SPEED : {}) };
  const missing = Object.entries(parts).flatMap(([name, put]) =>
    put(map, painting) ? [] : [name],
  );
  return canAnswer(map) ? missing : ['answers about tiles, letters and the horizon', ...missing];
}
