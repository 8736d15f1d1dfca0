import * as v from 'valibot';
import { eachOf, filledText, record } from '../../../lib/schema.ts';
import { parseJson } from '../../../lib/unknown-values.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import type { PackRecord } from '../../tiles/packs/pack-record.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { LEFT_PACKS_KEY } from './unfinished-leavings.ts';

const LEFT_PACKS = eachOf(record({ path: filledText, region: filledText, buildId: filledText }));
type LeftPack = v.InferOutput<typeof LEFT_PACKS>[number];

const readLeft = async ({ kv }: HostPlatform): Promise<LeftPack[]> =>
  v.parse(LEFT_PACKS, parseJson(await kv.get(LEFT_PACKS_KEY).catch(() => null)));

/** Notes files that are to go. A full disk may refuse the note; the records are removed all the same. */
export async function noteLeftPacks(
  platform: HostPlatform,
  packs: readonly PackRecord[],
): Promise<void> {
  if (packs.length === 0) return;
  const left = [...(await readLeft(platform)), ...packs].map(({ path, region, buildId }) => ({
    path,
    region,
    buildId,
  }));
  await platform.kv.set(LEFT_PACKS_KEY, JSON.stringify(left)).catch(() => undefined);
}

/** A file stays when somebody's record names it, also one that was made since. */
export async function removeLeftPacks(
  platform: HostPlatform,
  known: readonly LeftPack[] = [],
): Promise<void> {
  const left = [...known, ...(await readLeft(platform))];
  if (left.length === 0) return;
  const store = new PackStore(platform);
  const byPath = new Map(left.map((pack) => [pack.path, pack]));
  for (const pack of byPath.values()) await store.removeUnusedFiles(pack);
  await platform.kv.remove(LEFT_PACKS_KEY);
}
