import type { HostPlatform } from '../../storage/platform.ts';
import { markFailed, markPartial, type PackRecord } from '../../tiles/packs/pack-record.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { pathsBeingWritten } from './pack-lock.ts';

interface Settling {
  /** Packs whose downloads run now. */
  inFlight: ReadonlySet<string>;
  now?: () => number;
}

/** Settles the downloads that died with their page, and clears away what nobody goes on with. */
export async function settleInterrupted(
  platform: Pick<HostPlatform, 'records' | 'files'>,
  userId: string,
  { inFlight, now = Date.now }: Settling,
): Promise<PackRecord[]> {
  const { files } = platform;
  const store = new PackStore(platform);
  const written = await pathsBeingWritten();
  const settled: PackRecord[] = [];
  for (const record of await store.list(userId)) {
    const isAlive = inFlight.has(record.id) || written.has(record.path);
    if (record.state !== 'downloading' || isAlive) continue;
    const kept = await files.partialSize(record.path);
    const failure = { kind: 'interrupted', kept } as const;
    const next =
      kept > 0 ? markPartial(record, kept, failure, now()) : markFailed(record, failure, now());
    await store.put(userId, next);
    settled.push(next);
  }
  // Other accounts go on with theirs when they are back.
  const kept = (await store.everybodys())
    .map(({ record }) => record)
    .filter(({ state }) => state === 'partial' || state === 'downloading');
  await files.sweepPartials(kept.map(({ path }) => path));
  return settled;
}
