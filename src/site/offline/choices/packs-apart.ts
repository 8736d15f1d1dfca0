import { isUsablePack, type PackRecord } from '../../tiles/packs/pack-record.ts';
import { groupLabel, memberRegionsOf, type OfflineChoice } from './choices.ts';

/** Charts of one region that lie on the device, and that no choice tells of. */
export interface RegionApart {
  id: string;
  /** Null for a whole producer. */
  name: string | null;
  packs: readonly PackRecord[];
}

/** What is kept though the catalogue can't be read, or no longer has it; the largest region first. */
export function packsApart(
  packs: readonly PackRecord[],
  choices: readonly OfflineChoice[],
): RegionApart[] {
  const offered = new Set(memberRegionsOf(choices));
  const regions = new Map<string, RegionApart>();
  for (const pack of packs) {
    if (offered.has(pack.region) || bytesAboard([pack]) === 0) continue;
    // The tile set of a producer, or that and one of its areas.
    const [set = '', area = null] = pack.region.split(/-(.*)/, 2);
    const id = area ?? set;
    const known = regions.get(id)?.packs ?? [];
    regions.set(id, { id, name: area && groupLabel(area), packs: [...known, pack] });
  }
  return [...regions.values()].sort(
    (one, other) => bytesAboard(other.packs) - bytesAboard(one.packs),
  );
}

/** The room that packs take on the device. */
export const bytesAboard = (packs: readonly PackRecord[]): number =>
  packs.reduce((sum, pack) => {
    if (isUsablePack(pack)) return sum + pack.expectedBytes;
    return pack.state === 'partial' ? sum + pack.writtenBytes : sum;
  }, 0);
