import { PNG } from 'pngjs';
import { QUAY_HEIGHT, sampleHeight } from '../../../sample-harbour/index.ts';

export const RELIEF_ZOOMS = { from: 9, to: 13 } as const;

const TILE_PIXELS = 512;

/**
 * Heights as colours in the terrarium encoding: (red × 256 + green + blue ÷ 256) − 32768 metres.
 * What lies no higher than a quay is flat: the seabed would dent the chart, and each pier shade the water.
 */
export function drawRelief(z: number, x: number, y: number): Uint8Array {
  const image = new PNG({ width: TILE_PIXELS, height: TILE_PIXELS });
  const world = TILE_PIXELS * 2 ** z;
  for (let row = 0; row < TILE_PIXELS; row++) {
    const south = (y * TILE_PIXELS + row + 0.5) / world;
    const lat = (Math.atan(Math.sinh(Math.PI * (1 - 2 * south))) * 180) / Math.PI;
    for (let column = 0; column < TILE_PIXELS; column++) {
      const lon = ((x * TILE_PIXELS + column + 0.5) / world) * 360 - 180;
      const value = Math.round((Math.max(0, sampleHeight(lon, lat) - QUAY_HEIGHT) + 32_768) * 256);
      image.data.set(
        [value >> 16, (value >> 8) & 255, value & 255, 255],
        4 * (row * TILE_PIXELS + column),
      );
    }
  }
  return PNG.sync.write(image, { colorType: 2 });
}
