import { parentPort } from 'node:worker_threads';
import { openFace } from './glyphs/fonts.ts';
import { writeGlyphRange } from './glyphs/glyph-range.ts';
import { drawRelief } from './relief/relief-tile.ts';

export type DrawOrder =
  | { kind: 'glyphs'; fontStack: string; start: number }
  | { kind: 'relief'; z: number; x: number; y: number };

/** `bytes` is null for a font that isn't known. */
export type Drawn = { id: number; bytes: Uint8Array | null } | { id: number; failure: string };

parentPort?.on('message', ({ id, order }: { id: number; order: DrawOrder }) => {
  let drawn: Drawn;
  try {
    drawn = { id, bytes: draw(order) };
  } catch (error) {
    drawn = { id, failure: String(error) };
  }
  parentPort?.postMessage(drawn);
});

function draw(order: DrawOrder): Uint8Array | null {
  if (order.kind === 'relief') return drawRelief(order.z, order.x, order.y);
  const face = openFace(order.fontStack);
  return face && writeGlyphRange(face, order.fontStack, order.start);
}
