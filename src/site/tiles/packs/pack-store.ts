import { isRecord } from '../../../lib/unknown-values.ts';
import { type AccountStore, accountRecords } from '../../records/account-records.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { forgetLeftPacks, leftPacks, noteLeftPacks, type PackFiles } from './left-packs.ts';
import { OFFLINE_PACK_NAMESPACE } from './pack-changes.ts';
import {
  isUsablePack,
  noticePath,
  type PackRecord,
  packId,
  readPackRecord,
} from './pack-record.ts';

export const packRecords = accountRecords(OFFLINE_PACK_NAMESPACE, readPackRecord);

/** The chart packs that each account has on this device: their records, and the files they name. */
export class PackStore {
  readonly #platform: Pick<HostPlatform, 'records' | 'files'>;
  readonly #records: AccountStore<PackRecord>;

  constructor(platform: Pick<HostPlatform, 'records' | 'files'>) {
    this.#platform = platform;
    this.#records = packRecords(platform);
  }

  get(userId: string, region: string, buildId: string): Promise<PackRecord | null> {
    return this.#records.get(userId, packId(region, buildId));
  }

  list(userId: string): Promise<PackRecord[]> {
    return this.#records.list(userId);
  }

  async listUsable(userId: string): Promise<PackRecord[]> {
    return (await this.list(userId)).filter(isUsablePack);
  }

  /** The packs that can serve a tile set, the latest first. */
  async usableForSource(userId: string, source: string): Promise<PackRecord[]> {
    const packs = (await this.listUsable(userId)).filter((pack) => pack.source === source);
    return packs.sort((one, other) => other.updatedAt - one.updatedAt);
  }

  put(userId: string, record: PackRecord): Promise<void> {
    return this.#records.put(userId, record);
  }

  /** Replaces a record by what becomes of it now; one that is gone meanwhile stays away. */
  async change(
    userId: string,
    id: string,
    become: (record: PackRecord) => PackRecord,
  ): Promise<void> {
    await this.#records.edit(userId, id, (record) => ({ ok: true, record: become(record) }));
  }

  remove(userId: string, region: string, buildId: string): Promise<void> {
    return this.removeById(userId, packId(region, buildId));
  }

  /**
   * A file goes with the last record that names it: accounts on one device share them. One that can't be
   * removed now is noted, or keeps its record.
   */
  async removeById(userId: string, id: string): Promise<void> {
    const record = await this.#records.get(userId, id);
    if (record)
      await this.#removeUnusedFiles(record, userId).catch(() =>
        noteLeftPacks(this.#platform, [record]),
      );
    await this.#records.remove(userId, id);
  }

  /**
   * Removes files whose records have gone, these and all that are noted; fails while one is still there. A
   * file stays when somebody's record names it, also one that was made since.
   */
  async removeLeft(known: readonly PackFiles[] = []): Promise<void> {
    const gone: PackFiles[] = [];
    const failures: unknown[] = [];
    const noted = await leftPacks(this.#platform);
    for (const pack of new Map([...known, ...noted].map((each) => [each.path, each])).values()) {
      await this.#removeUnusedFiles(pack).then(
        () => gone.push(pack),
        (failure: unknown) => failures.push(failure),
      );
    }
    if (noted.length > 0) await forgetLeftPacks(this.#platform, gone);
    if (failures.length > 0) throw failures[0];
  }

  /** Removes the files of a pack that nobody's record names, but for the account that gives it up. */
  async #removeUnusedFiles(pack: PackFiles, leaver: string | null = null): Promise<void> {
    const others = (await this.everybodys()).filter(
      ({ userId, record }) => userId !== leaver && record.path === pack.path,
    );
    if (others.length > 0) return;
    const { files } = this.#platform;
    await files.remove(pack.path);
    await files.remove(noticePath(pack.region, pack.buildId));
  }

  /**
   * Leaves a region its one build. The records of all others go at once, so that nobody draws these; their
   * files go with `removeLeft`, at the latest when the application starts next.
   */
  async dropOtherBuilds(userId: string, region: string, keptBuildId: string): Promise<void> {
    for (const record of await this.list(userId)) {
      if (record.region !== region || record.buildId === keptBuildId) continue;
      await noteLeftPacks(this.#platform, [record]).then(
        () => this.#records.remove(userId, record.id),
        // A full device has no room for the note.
        () => this.removeById(userId, record.id),
      );
    }
  }

  /**
   * Makes way for a download: what others met says nothing of it, and nobody can go on with a part of
   * another build.
   */
  async clearEarlierTries(userId: string, { id, region }: PackRecord): Promise<void> {
    for (const earlier of await this.list(userId)) {
      const isOver = earlier.state === 'failed' || earlier.state === 'partial';
      if (isOver && earlier.id !== id && earlier.region === region) {
        await this.removeById(userId, earlier.id);
      }
    }
  }

  async clearAccount(userId: string): Promise<void> {
    for (const { id } of await this.list(userId)) await this.removeById(userId, id);
  }

  /** The packs of all accounts on this device. */
  async everybodys(): Promise<{ userId: string; record: PackRecord }[]> {
    const values = await this.#platform.records.getAll(OFFLINE_PACK_NAMESPACE);
    return values.flatMap((value) => {
      const record = isRecord(value) && readPackRecord(value.record);
      return isRecord(value) && record ? [{ userId: String(value.userId), record }] : [];
    });
  }
}
