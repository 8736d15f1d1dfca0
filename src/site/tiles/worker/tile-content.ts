/**
 * The login page of a harbour's network answers every address with status 200, tiles too. Taken for a
 * tile, such a page can even read as one in which nothing is charted.
 */
export function readsAsTile(status: number, bytes: Uint8Array): boolean {
  return status === 204 ? bytes.length === 0 : isPicture(bytes) || isVectorTile(bytes);
}

const PNG = [0x89, 0x50, 0x4e, 0x47];

const isPicture = (bytes: Uint8Array) => PNG.every((byte, index) => bytes[index] === byte);

/** A layer, by the number of its field and the way in which it is written. */
const LAYER = (3 << 3) | 2;

/** A vector tile is a row of layers, each with its length before it, to the last byte. */
function isVectorTile(bytes: Uint8Array): boolean {
  let at = 0;
  while (at < bytes.length) {
    if (bytes[at] !== LAYER) return false;
    at += 1;
    let length = 0;
    let factor = 1;
    let byte: number;
    do {
      byte = bytes[at] ?? 0;
      length += (byte & 0x7f) * factor;
      factor *= 0x80;
      at += 1;
    } while (byte >= 0x80);
    at += length;
  }
  return at === bytes.length && at > 0;
}
