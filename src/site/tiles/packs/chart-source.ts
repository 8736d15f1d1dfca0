import type { HostPlatform } from '../../storage/platform.ts';
import {
  mountedPackReaders,
  mountPackReader,
  type PackReader,
  registerPackProtocol,
  unmountPackReader,
} from './pack-protocol.ts';
import { openPackReader } from './pack-reader.ts';
import { isUsablePack, markFailed, type PackRecord } from './pack-record.ts';
import { PackStore } from './pack-store.ts';

export interface ChartSourceRequest {
  platform: HostPlatform;
  userId: string;
  /** The tile set that is to be drawn. */
  region: string;
  /** The build that the tile service has; null when it is out of reach. */
  liveBuildTag: string | null;
  preferPack: boolean;
}

/** Where a tile set is drawn from, and why. */
export type ChartSourceChoice =
  | { kind: 'network'; reason: 'no-pack' }
  | { kind: 'network'; reason: 'fresher-online'; pack: PackRecord }
  | {
      kind: 'pack';
      reason: 'chosen' | 'no-network' | 'same-build';
      pack: PackRecord;
      packs: readonly PackRecord[];
    };

const NO_PACK = { kind: 'network', reason: 'no-pack' } as const;

/** A pack is drawn when the user wants it, when there is nothing else, and when it is up to date. */
export function decideChartSource(
  packs: readonly PackRecord[],
  liveBuildTag: string | null,
  preferPack: boolean,
): ChartSourceChoice {
  const usable = packs.filter(isUsablePack);
  const [pack] = usable;
  if (!pack) return NO_PACK;
  if (preferPack) return { kind: 'pack', reason: 'chosen', pack, packs: usable };
  if (liveBuildTag === null) return { kind: 'pack', reason: 'no-network', pack, packs: usable };
  const current = usable.filter(({ buildTag }) => buildTag === liveBuildTag);
  return current[0]
    ? { kind: 'pack', reason: 'same-build', pack: current[0], packs: current }
    : { kind: 'network', reason: 'fresher-online', pack };
}

/**
 * Decides what a tile set is drawn from, and mounts the packs when it is these. Fails while the list of
 * packs can't be read, and leaves what is mounted.
 */
export async function resolveChartSource(request: ChartSourceRequest): Promise<ChartSourceChoice> {
  const { platform, userId, region, liveBuildTag, preferPack } = request;
  const packs = await new PackStore(platform).usableForSource(userId, region);
  const choice = decideChartSource(packs, liveBuildTag, preferPack);
  const wanted = choice.kind === 'pack' ? choice.packs : [];
  const readers = await openAll(request, wanted);
  if (readers.length > 0) await registerPackProtocol();
  // In one step: the chart may be asking for tiles meanwhile.
  unmountPackReader(region);
  for (const reader of readers) {
    mountPackReader(reader, (_, failure) => void loseReader(request, reader, failure));
  }
  const [first] = readers;
  if (choice.kind === 'network') return choice;
  if (!first) return NO_PACK;
  return { ...choice, pack: first.pack, packs: readers.map(({ pack }) => pack) };
}

async function openAll(
  { platform, userId, region }: ChartSourceRequest,
  packs: readonly PackRecord[],
): Promise<PackReader[]> {
  const mounted = mountedPackReaders(region);
  const readers: PackReader[] = [];
  for (const pack of packs) {
    // The latest build of a region that can be read; an older one may still be there.
    if (readers.some((reader) => reader.region === pack.region)) continue;
    const open = mounted.find(
      (reader) => reader.pack.id === pack.id && reader.pack.updatedAt === pack.updatedAt,
    );
    if (open) readers.push(open);
    else {
      const opened = await openPackReader(platform, userId, pack).catch(() => null);
      if (opened?.kind === 'open') readers.push(opened.reader);
    }
  }
  return readers;
}

/** Notes in the record that the pack is gone, which makes the chart choose its source anew. */
async function loseReader(
  { platform, userId }: ChartSourceRequest,
  reader: PackReader,
  failure: unknown,
): Promise<void> {
  const { region, source, pack } = reader;
  console.warn(`[offline] the chart pack ${region} stopped answering mid-session`, failure);
  // A newer build may stand in its place by now.
  if (mountedPackReaders(source).includes(reader)) unmountPackReader(source, region);
  const evicted = { kind: 'evicted', expected: pack.expectedBytes, found: null } as const;
  await new PackStore(platform)
    .change(userId, pack.id, (record) => markFailed(record, evicted, Date.now()))
    .catch(() => undefined);
}
