import type {
  OvernightPageJob,
  OvernightPageSnapshot,
} from '../../../desktop-bridge/overnight-jobs.ts';
import { isUsablePack, type PackRecord } from '../../tiles/packs/pack-record.ts';
import type { OfflineChoice } from './choices.ts';

/** What is on the device, and what is on its way there. */
export interface DeviceState {
  userId: string | null;
  packs: readonly PackRecord[];
  /** Regions that this page is downloading, or has queued. */
  underWay: { has(region: string): boolean };
  /** Null outside the desktop application. */
  overnight: OvernightPageSnapshot | null;
}

export interface RegionStanding {
  usable: PackRecord | null;
  /** The record of a download that left nothing. */
  failed: PackRecord | null;
}

const leftNothing = ({ state, writtenBytes }: PackRecord): boolean =>
  state === 'failed' || (state === 'partial' && writtenBytes === 0);

export function regionStanding(region: string, { packs }: DeviceState): RegionStanding {
  const own = packs.filter((pack) => pack.region === region);
  return {
    // An older build can be drawn while a newer one is on its way.
    usable: own.find(isUsablePack) ?? own.find((pack) => !leftNothing(pack)) ?? null,
    failed: own.find(leftNothing) ?? null,
  };
}

/** The region's download by the desktop application itself, unless it is over. */
export function activeJobOf(
  region: string,
  { overnight, userId }: DeviceState,
): OvernightPageJob | null {
  const job = overnight?.jobs.find((each) => each.userId === userId && each.bundle === region);
  return job && job.phase !== 'verified' ? job : null;
}

export const isRegionReady = (region: string, device: DeviceState): boolean =>
  regionStanding(region, device).usable?.state === 'ready';

export const isChoiceReady = ({ members }: OfflineChoice, device: DeviceState): boolean =>
  members.every(({ region }) => isRegionReady(region, device));

const isUnderWay = (region: string, device: DeviceState): boolean =>
  device.underWay.has(region) || activeJobOf(region, device) !== null;

/** What a press on "Download" would fetch. */
export const regionsToFetch = ({ members }: OfflineChoice, device: DeviceState): string[] =>
  members
    .map(({ region }) => region)
    .filter((region) => !isRegionReady(region, device) && !isUnderWay(region, device));

export const isDownloadable = (choice: OfflineChoice, device: DeviceState): boolean =>
  choice.pmtilesBytes !== null &&
  !isChoiceReady(choice, device) &&
  !choice.members.some(({ region }) => isUnderWay(region, device));
