import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { zxyToTileId } from 'pmtiles';
import { type ArchiveTile, writeArchive } from '../../../tiling/archive.ts';
import type { Box } from '../../../tiling/boxes.ts';
import { tileAt } from '../../../tiling/decode-tile.ts';
import type { TileArchive } from '../../../tiling/tile-archive.ts';

/** How a pack is sent; tests and the curious change it by an order. */
export interface Delivery {
  /** Published anew, as the build of this name. */
  build?: string;
  /** Filled up with zeros to this size, which readers of archives pass over. */
  bytes?: number;
  /** A fault for tests: the byte at this place is sent wrong. */
  spoiledByte?: number;
  /** The whole file is sent whatever range was asked for. */
  ignoresRange?: boolean;
  /** A fault for tests: after so many bytes the connection falls silent. Resuming there works. */
  holdsAt?: number;
}

const MOST_ZEROS = Buffer.alloc(1 << 20);

/** The file of a pack as it goes out. */
export class PackFile {
  readonly path: string;
  readonly bytes: number;
  readonly delivery: Delivery;
  readonly #archiveBytes: number;
  #digest: Promise<string> | null = null;

  private constructor(path: string, archiveBytes: number, delivery: Delivery) {
    this.path = path;
    this.#archiveBytes = archiveBytes;
    this.bytes = Math.max(archiveBytes, delivery.bytes ?? 0);
    this.delivery = delivery;
  }

  static async open(path: string, delivery: Delivery = {}): Promise<PackFile> {
    return new PackFile(path, (await stat(path)).size, delivery);
  }

  /** Whether an answer from there stops half way. */
  holds(from: number): boolean {
    return from < (this.delivery.holdsAt ?? 0);
  }

  /** The checksum of the file without faults. */
  sha256(): Promise<string> {
    this.#digest ??= this.#measure();
    return this.#digest;
  }

  async *read(from: number): AsyncGenerator<Buffer> {
    const { spoiledByte } = this.delivery;
    const end = this.holds(from) ? this.delivery.holdsAt! : this.bytes;
    let at = from;
    for await (const sound of this.#sound(from)) {
      if (at >= end) return;
      const piece = sound.subarray(0, end - at);
      const spoils = spoiledByte !== undefined && spoiledByte >= at;
      if (spoils && spoiledByte < at + piece.length) {
        const spoiled = Buffer.from(piece);
        spoiled[spoiledByte - at]! ^= 0xff;
        yield spoiled;
      } else yield piece;
      at += piece.length;
    }
  }

  async *#sound(from: number): AsyncGenerator<Buffer> {
    if (from < this.#archiveBytes) yield* createReadStream(this.path, { start: from });
    let left = this.bytes - Math.max(from, this.#archiveBytes);
    while (left > 0) {
      const zeros = MOST_ZEROS.subarray(0, left);
      yield zeros;
      left -= zeros.length;
    }
  }

  async #measure(): Promise<string> {
    const hash = createHash('sha256');
    for await (const piece of this.#sound(0)) hash.update(piece);
    return hash.digest('hex');
  }
}

/** Whole tiles, none clipped: neighbours both hold those that their common border crosses. */
export async function cutPack(
  archive: TileArchive,
  { path, box, name, maxZoom }: { path: string; box: Box; name: string; maxZoom: number },
): Promise<void> {
  const [west, south, east, north] = box;
  const tiles: ArchiveTile[] = [];
  for (let z = 0; z <= maxZoom; z++) {
    const first = tileAt(west, north, z);
    const last = tileAt(east, south, z);
    for (let x = first.x; x <= last.x; x++) {
      for (let y = first.y; y <= last.y; y++) {
        const data = await archive.tile(z, x, y);
        if (data) tiles.push({ id: zxyToTileId(z, x, y), run: 1, data });
      }
    }
  }
  tiles.sort((a, b) => a.id - b.id);
  const metadata = { name, format: 'pbf' };
  await writeArchive(path, tiles, { minZoom: 0, maxZoom, bounds: [...box], metadata });
}
