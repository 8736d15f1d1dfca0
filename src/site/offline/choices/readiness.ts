import type {
  OvernightPageJob,
  OvernightPageSnapshot,
} from '../../../desktop-bridge/overnight-jobs.ts';
import { isUsablePack, type PackRecord } from '../../tiles/packs/pack-record.ts';
import type { CatalogueBundle } from '../service/catalogue-format.ts';
import type { OfflineChoice } from './choices.ts';

/** What is on the device, and what is on its way there. */
export interface DeviceState {
  userId: string | null;
  packs: readonly PackRecord[];
  /** Ids of those that were here when the catalogue was asked for: no later one is older than it. */
  packsBefore: ReadonlySet<string>;
  /** Regions that this page is downloading, or has queued. */
  underWay: { has(region: string): boolean };
  /** Null outside the desktop application. */
  overnight: OvernightPageSnapshot | null;
}

/** What there is of one region. */
export interface RegionStanding {
  /** The pack that the chart can draw. */
  ready: PackRecord | null;
  /** That pack is of the build that is published now. */
  isCurrent: boolean;
  /** What an unfinished download has left that can be gone on with. */
  partial: PackRecord | null;
  /** That, and what is left of older builds. */
  unfinished: readonly PackRecord[];
  /** How the last try ended that brought no whole pack. */
  stopped: PackRecord | null;
}

export function regionStanding(
  { region, buildId }: Pick<CatalogueBundle, 'region' | 'buildId'>,
  { packs, packsBefore }: Pick<DeviceState, 'packs' | 'packsBefore'>,
): RegionStanding {
  const own = packs
    .filter((pack) => pack.region === region)
    .sort((one, other) => other.updatedAt - one.updatedAt);
  const isPublished = (pack: PackRecord) => pack.buildId === buildId || !packsBefore.has(pack.id);
  const whole = own.filter(isUsablePack);
  const ready = whole.find((pack) => pack.buildId === buildId) ?? whole[0] ?? null;
  if (ready && isPublished(ready)) {
    return { ready, isCurrent: true, partial: null, unfinished: [], stopped: null };
  }
  const rest = own.filter((pack) => !isUsablePack(pack));
  const unfinished = rest.filter(
    ({ state, writtenBytes }) => state === 'partial' && writtenBytes > 0,
  );
  return {
    ready,
    isCurrent: false,
    partial: unfinished.find(isPublished) ?? null,
    unfinished,
    stopped: rest[0] ?? null,
  };
}

/** The region's download by the desktop application itself, unless it is over. */
export function activeJobOf(
  region: string,
  { overnight, userId }: Pick<DeviceState, 'overnight' | 'userId'>,
): OvernightPageJob | null {
  const job = overnight?.jobs.find((each) => each.userId === userId && each.bundle === region);
  return job && job.phase !== 'verified' ? job : null;
}

export const isRegionReady = (member: CatalogueBundle, device: DeviceState): boolean =>
  regionStanding(member, device).isCurrent;

export const isChoiceReady = ({ members }: OfflineChoice, device: DeviceState): boolean =>
  members.every((member) => isRegionReady(member, device));

const isUnderWay = (region: string, device: DeviceState): boolean =>
  device.underWay.has(region) || activeJobOf(region, device) !== null;

/** What a press on "Download" would fetch. */
export const regionsToFetch = ({ members }: OfflineChoice, device: DeviceState): string[] =>
  members
    .filter((member) => !isRegionReady(member, device) && !isUnderWay(member.region, device))
    .map(({ region }) => region);

export const isDownloadable = (choice: OfflineChoice, device: DeviceState): boolean =>
  choice.pmtilesBytes !== null &&
  !isChoiceReady(choice, device) &&
  !choice.members.some(({ region }) => isUnderWay(region, device));
