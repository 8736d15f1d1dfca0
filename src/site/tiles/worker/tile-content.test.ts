import { expect, it } from 'vitest';
import { encodeTile } from '../../../../tiling/encode-tile.ts';
import { readsAsTile } from './tile-content.ts';

const point = (layer: string, name: string) => ({
  layer,
  shape: 1 as const,
  parts: [[8, 8]],
  properties: { name },
});
// A layer of more than 127 bytes has a length of two.
const tile = encodeTile([point('BOYLAT', 'Green 13'), point('WRECKS', 'Mary '.repeat(40))])!;
const text = (words: string) => new TextEncoder().encode(words);

it.each([
  { what: 'a tile with two layers', bytes: tile, isTile: true },
  { what: 'a tile that breaks off', bytes: tile.subarray(0, -1), isTile: false },
  { what: 'a picture', bytes: new Uint8Array([0x89, 0x50, 0x4e, 0x47, 13, 10]), isTile: true },
  { what: 'an empty tile', status: 204, bytes: new Uint8Array(), isTile: true },
  { what: 'an answer without content', bytes: new Uint8Array(), isTile: false },
  { what: 'a login page', bytes: text('<!doctype html><title>Marina WiFi</title>'), isTile: false },
  {
    what: 'a page that reads as an unknown field',
    bytes: text(`\n${String.fromCharCode(20)}${'x'.repeat(20)}`),
    isTile: false,
  },
])('$what', ({ status = 200, bytes, isTile }) => {
  expect(readsAsTile(status, bytes)).toBe(isTile);
});
