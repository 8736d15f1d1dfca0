import { parentPort, workerData } from 'node:worker_threads';
import { worldDetail, worldGround } from '../../basemap/natural-earth.ts';
import { TileCutter } from '../../tiling/cut.ts';
import type { ChartFeature } from '../../tiling/feature-files.ts';
import { WORLD_SET } from '../../tiling/tile-sets.ts';
import { openFace } from './glyphs/fonts.ts';
import { writeGlyphRange } from './glyphs/glyph-range.ts';
import { drawRelief } from './relief/relief-tile.ts';

export interface DrawWorkerData {
  /** What the charts hold of the world around. */
  world: readonly ChartFeature[];
}

export type DrawOrder =
  | { kind: 'glyphs'; fontStack: string; start: number }
  | { kind: 'relief'; z: number; x: number; y: number }
  | { kind: 'world'; z: number; x: number; y: number };

/** `bytes` is null for an unknown font and an empty tile. */
export type Drawn = { id: number; bytes: Uint8Array | null } | { id: number; failure: string };

parentPort?.on('message', async ({ id, order }: { id: number; order: DrawOrder }) => {
  let drawn: Drawn;
  try {
    drawn = { id, bytes: await draw(order) };
  } catch (error) {
    drawn = { id, failure: String(error) };
  }
  parentPort?.postMessage(drawn);
});

async function draw(order: DrawOrder): Promise<Uint8Array | null> {
  if (order.kind === 'relief') return drawRelief(order.z, order.x, order.y);
  if (order.kind === 'world') return openWorld().tile(order.z, order.x, order.y);
  const face = openFace(order.fontStack);
  return face && writeGlyphRange(face, order.fontStack, order.start);
}

let world: TileCutter | null = null;

function openWorld(): TileCutter {
  const { world: charted } = workerData as DrawWorkerData;
  world ??= new TileCutter([...worldGround(), ...worldDetail(), ...charted], WORLD_SET);
  return world;
}
