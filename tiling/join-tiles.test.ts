import { expect, it } from 'vitest';
import type { ArchiveTile } from './archive.ts';
import { pack } from './cut.ts';
import { decodeTile } from './decode-tile.ts';
import { joinTiles } from './join-tiles.ts';

const tile = (id: number, run: number, depth: number): ArchiveTile => {
  const parts = [[0, 0, 4096, 0, 4096, 4096, 0, 4096]];
  return { id, run, data: pack([{ layer: 'DEPARE', shape: 3, parts, properties: { depth } }])! };
};

it('shows both charts where two have a tile, the first lowest, and each where it is alone', () => {
  const joined = [...joinTiles([[tile(100, 8, 30)], [tile(99, 1, 2), tile(102, 2, 2.5)]])];
  const shown = joined.map(({ id, run, data }) => {
    const { DEPARE = [] } = decodeTile(data, 4, 0, 0);
    return [id, run, ...DEPARE.map(({ properties }) => properties?.depth)];
  });
  expect(shown).toEqual([
    [99, 1, 2],
    [100, 2, 30],
    [102, 2, 30, 2.5],
    [104, 4, 30],
  ]);
});
