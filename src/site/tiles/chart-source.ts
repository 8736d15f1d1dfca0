import type { HostPlatform } from '../sync/platform.ts';
import type { PackRecord } from './pack-protocol.ts';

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

/** Nothing puts chart packs on the device yet, so every tile set comes from the tile service. */
export async function resolveChartSource(_request: ChartSourceRequest): Promise<ChartSourceChoice> {
  return { kind: 'network', reason: 'no-pack' };
}
