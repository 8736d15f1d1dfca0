/*
 * Holds one file per bundle, keyed by the bundle's id, ready to be sent. Filling cuts the bundles
 * one after another and opens each result; afterwards a pack can be looked up, or its delivery
 * changed without cutting it again.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { TileArchive } from '../../../tiling/tile-archive.ts';
import { VECTOR_SETS } from '../../../tiling/tile-sets.ts';
import type { ChartBuild } from '../chart-build.ts';
import { archivePath } from '../cutting/cut-archives.ts';
import { BUNDLES } from './bundles.ts';
import { cutPack, type Delivery, PackFile } from './pack-file.ts';

/** The packs of all bundles, cut when somebody first asks for one. */
export class PackShelf {
  readonly #packs: Map<string, PackFile>;

  private constructor(packs: Map<string, PackFile>) {
    this.#packs = packs;
  }

  static async fill(
    build: ChartBuild,
    archives: ReadonlyMap<string, TileArchive>,
  ): Promise<PackShelf> {
    const folder = join(build.folder, 'packs');
    await mkdir(folder, { recursive: true });
    const packs = new Map<string, PackFile>();
    for (const { id, source, area } of BUNDLES) {
      const archive = archives.get(source);
      const plan = VECTOR_SETS.find((set) => set.id === source);
      if (!archive || !plan) throw new Error(`There is no tile set ${source} to cut ${id} from.`);
      // A whole set's pack is the archive that its tiles are served from.
      const path = area ? join(folder, `${id}.pmtiles`) : archivePath(build.folder, source);
      if (area) {
        await cutPack(archive, { path, box: area.box, name: id, maxZoom: plan.archiveZoom });
      }
      // Opened after the cut, because opening reads the file's size from disk.
      packs.set(id, await PackFile.open(path));
    }
    return new PackShelf(packs);
  }

  pack(id: string): PackFile {
    const pack = this.#packs.get(id);
    if (!pack) throw new RangeError(`there is no pack "${id}"`);
    return pack;
  }

  async deliver(id: string, delivery: Delivery): Promise<void> {
    // A new PackFile takes the old one's place, so settings left out fall back to their defaults,
    // and whoever holds the old one keeps its delivery. An unknown id rejects before anything is
    // replaced.
    this.#packs.set(id, await PackFile.open(this.pack(id).path, delivery));
  }
}
