/*
 * Draws the sample harbour in several colour tables, symbol families and zooms, and compares it
 * with stored thumbnails. One `ChartPictures`, opened before the tests and closed after them,
 * draws all views. A drawing is kept at full size for people to look at, shrunk by averaging
 * blocks, and judged by the share of blocks that differ noticeably.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { afterAll, beforeAll, describe, expect, inject, it } from 'vitest';
import { TileTokens } from '../services/tile-tokens.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { ChartPictures, type ChartView } from './support/chart-pictures.ts';

/** Thumbnails of how the chart should look. UPDATE_PICTURES=1 takes them anew. */
const EXPECTED = join(PROJECT_ROOT, 'e2e', 'pictures');
const DRAWN = join(PROJECT_ROOT, '.local', 'pictures');

/** A thumbnail's pixel stands for this many of the picture, each way. */
const BLOCK_PX = 8;
/** Blocks that differ by more than this, of 255, look different. */
const NOTICEABLE = 24;
/** Letters fall a little differently from one machine to the next. */
const MAY_DIFFER = 0.02;

const HARBOUR: ChartView['center'] = [-71.03, 42.357];

let pictures: ChartPictures;
beforeAll(async () => {
  const tileTokens = TileTokens.fromFile(join(inject('dataDir'), 'keys', 'tile-tokens'));
  pictures = await ChartPictures.open(inject('chartsUrl'), tileTokens);
});
// Nothing is there to close if the setup failed before `pictures` was set.
afterAll(() => pictures?.close());

// Side by side: much of the time each waits for something else.
describe.concurrent('the sample harbour looks like a chart', () => {
  it.each([
    { table: 'DAY', family: 's52', zoom: 9 },
    { table: 'DAY', family: 's52', zoom: 12 },
    { table: 'DAY', family: 'zavo', zoom: 14 },
    { table: 'DUSK', family: 's101', zoom: 14 },
    { table: 'NIGHT', family: 's52', zoom: 13 },
    { table: 'EINK_MONO', family: 'raster', zoom: 13 },
  ] as const)('$table, $family, zoom $zoom', async (view) => {
    // Makes a thumbnail of 100 by 75 blocks. Of these 7500 fewer than 150 may differ.
    const size = { width: 800, height: 600 };
    const { png, notes } = await pictures.draw({ center: HARBOUR, ...view, ...size });
    expect(notes).toEqual([]);
    const name = `${view.table}-${view.family}-${view.zoom}.png`;
    mkdirSync(DRAWN, { recursive: true });
    // Written before the comparison, so that the file named in the failure message exists.
    writeFileSync(join(DRAWN, name), png);
    const drawn = thumbnail(PNG.sync.read(png));
    const expected = join(EXPECTED, name);
    // Any value that isn't empty counts, even 0. The new thumbnail is then read back and compared
    // with itself, so the test passes.
    if (process.env.UPDATE_PICTURES) writeFileSync(expected, PNG.sync.write(drawn));
    const share = differingShare(drawn, PNG.sync.read(readFileSync(expected)));
    expect(share, `See ${join(DRAWN, name)}`).toBeLessThan(MAY_DIFFER);
  });
});

/**
 * Averages blocks of 8 by 8 pixels. Pixels left over at the right and the bottom are dropped: a
 * width of 803 still gives 100 blocks.
 */
function thumbnail(picture: PNG): PNG {
  const small = new PNG({
    width: Math.floor(picture.width / BLOCK_PX),
    height: Math.floor(picture.height / BLOCK_PX),
  });
  for (let y = 0; y < small.height; y++) {
    for (let x = 0; x < small.width; x++) {
      for (let channel = 0; channel < 4; channel++) {
        let sum = 0;
        for (let row = 0; row < BLOCK_PX; row++) {
          // Four bytes a pixel, row after row. In a picture 800 wide, block x = 2, y = 1 at row 3
          // starts at (11 * 800 + 16) * 4 = 35264 for red.
          const start = ((y * BLOCK_PX + row) * picture.width + x * BLOCK_PX) * 4 + channel;
          for (let column = 0; column < BLOCK_PX; column++) {
            sum += picture.data[start + column * 4] ?? 0;
          }
        }
        small.data[(y * small.width + x) * 4 + channel] = Math.round(sum / BLOCK_PX ** 2);
      }
    }
  }
  return small;
}

function differingShare(a: PNG, b: PNG): number {
  // Thumbnails of different sizes fail here, before pixels that don't belong together are
  // compared.
  expect([a.width, a.height]).toEqual([b.width, b.height]);
  let differing = 0;
  for (let pixel = 0; pixel < a.data.length; pixel += 4) {
    // One colour channel is enough to count the block; alpha isn't looked at.
    const isNoticeable = [0, 1, 2].some(
      (channel) =>
        Math.abs((a.data[pixel + channel] ?? 0) - (b.data[pixel + channel] ?? 0)) > NOTICEABLE,
    );
    if (isNoticeable) differing++;
  }
  return differing / (a.width * a.height);
}
