/**
 * Each tile has a sheet with the pictures that it shows. The renderer copies them there one number at a
 * time; here it copies whole rows.
 */

export interface Picture {
  width: number;
  data: Uint8Array;
}

interface Place {
  x: number;
  y: number;
}

interface PictureClass {
  copy(
    from: Picture,
    to: Picture,
    start: Place,
    place: Place,
    size: { width: number; height: number },
  ): void;
}

/** Red, green, blue and opacity. */
const PER_PIXEL = 4;

const quick = new WeakSet<object>();

/** Changes the class of a sheet, so that pictures are copied into all sheets row by row. */
export function copyInRows(sheet: Picture): void {
  const pictures: unknown = sheet.constructor;
  if (!isPictureClass(pictures) || quick.has(pictures)) return;
  quick.add(pictures);
  pictures.copy = (from, to, start, place, { width, height }) => {
    for (let row = 0; row < height; row += 1) {
      const first = ((start.y + row) * from.width + start.x) * PER_PIXEL;
      const pixels = from.data.subarray(first, first + width * PER_PIXEL);
      to.data.set(pixels, ((place.y + row) * to.width + place.x) * PER_PIXEL);
    }
  };
}

const isPictureClass = (value: unknown): value is PictureClass =>
  typeof value === 'function' && Object.hasOwn(value, 'copy');
