import { gzipSync } from 'node:zlib';
import { TileArchive } from '../../tiling/tile-archive.ts';
import { isNearWorld, LAND_SET, VECTOR_SETS, WORLD_SET } from '../../tiling/tile-sets.ts';
import type { ChartBuild } from './chart-build.ts';
import { archivePath } from './cutting/cut-archives.ts';
import { Drawings } from './drawings.ts';
import { noticeOf, type TileNotice } from './notices.ts';
import { PUBLIC_SETS, publicTile } from './public-sets.ts';
import { RELIEF_ZOOMS } from './relief/relief-tile.ts';

export const RELIEF_SET = 'ZAVO_RELIEF';

/** Everything that a build of the charts has to give, as it travels: gzipped, but for the relief's pictures. */
export class ChartContents {
  /** The tile sets that this build has: heights are those of the invented harbour. */
  readonly sets: readonly string[];

  private constructor(
    readonly build: ChartBuild,
    readonly archives: ReadonlyMap<string, TileArchive>,
    hasLand: boolean,
    private readonly drawings: Drawings,
  ) {
    this.sets = [
      ...VECTOR_SETS.map(({ id }) => id).filter((id) => hasLand || id !== LAND_SET.id),
      ...(build.hasSample ? [RELIEF_SET] : []),
    ];
  }

  static async open(build: ChartBuild): Promise<ChartContents> {
    const archives = new Map<string, TileArchive>();
    for (const { id } of VECTOR_SETS) {
      archives.set(id, await TileArchive.open(archivePath(build.folder, id)));
    }
    const drawings = new Drawings(build.keptFolder, { world: build.world });
    const hasLand = (await archives.get(LAND_SET.id)!.count()) > 0;
    return new ChartContents(build, archives, hasLand, drawings);
  }

  async close(): Promise<void> {
    await Promise.all([...this.archives.values()].map((archive) => archive.close()));
    await this.drawings.close();
  }

  /** `office` issued the cells whose names don't tell. */
  notice(set: string, office?: string): TileNotice {
    return noticeOf(set, this.build, office);
  }

  /** Null where there is nothing. */
  async tile(set: string, z: number, x: number, y: number): Promise<Uint8Array | null> {
    if (set === RELIEF_SET) {
      const isDrawn = z >= RELIEF_ZOOMS.from && z <= RELIEF_ZOOMS.to;
      return isDrawn ? this.drawings.get({ kind: 'relief', z, x, y }) : null;
    }
    if (!isNearWorld(set, z)) return (await this.archives.get(set)?.tile(z, x, y)) ?? null;
    return z <= WORLD_SET.maxZoom ? this.drawings.get({ kind: 'world', z, x, y }) : null;
  }

  async publicTile(id: string, z: number, x: number, y: number): Promise<Uint8Array | null> {
    const set = PUBLIC_SETS[id]!;
    const source = await this.archives.get(set.from)?.tile(z, x, y);
    return source ? publicTile(set, source) : null;
  }

  /** Null for an unknown font. */
  async glyphs(fontStack: string, start: number): Promise<Uint8Array | null> {
    const drawn = await this.drawings.get({ kind: 'glyphs', fontStack, start });
    return drawn && gzipSync(drawn);
  }
}
