import type { OvernightPageJob } from '../../../desktop-bridge/overnight-jobs.ts';
import { isUsablePack, type PackFailure, type PackRecord } from '../../tiles/packs/pack-record.ts';
import type { RegionProgress } from '../downloads/region-progress.ts';
import type { OfflineChoice } from './choices.ts';
import { activeJobOf, type DeviceState, isChoiceReady, regionStanding } from './readiness.ts';

/** What a choice's row says of it, and which control it offers. */
export type ChoiceStatus =
  | { kind: 'awaiting-republish' }
  | { kind: 'overnight'; jobs: readonly OvernightPageJob[] }
  | { kind: 'ready'; packs: readonly PackRecord[] }
  /** This page has no say in a download of another tab. */
  | { kind: 'downloading'; soFar: number; isElsewhere: boolean }
  | { kind: 'queued' }
  | {
      kind: 'idle';
      /** Why the last try brought nothing. */
      failure: PackFailure | null;
      /** What is there of an unfinished download, and why that stopped. */
      kept: { packs: readonly PackRecord[]; bytes: number; reason: PackFailure | null } | null;
      action: 'download' | 'resume' | 'retry';
    };

export interface DownloadState extends DeviceState {
  underWay: ReadonlyMap<string, RegionProgress>;
}

export function choiceStatus(choice: OfflineChoice, device: DownloadState): ChoiceStatus {
  const regions = choice.members.map(({ region }) => region);
  if (isChoiceReady(choice, device)) {
    return { kind: 'ready', packs: readyPacksOf(choice, device) };
  }
  if (choice.pmtilesBytes === null) return { kind: 'awaiting-republish' };
  const jobs = regions.flatMap((region) => activeJobOf(region, device) ?? []);
  if (jobs.length > 0) return { kind: 'overnight', jobs };

  const running = regions.flatMap((region) => device.underWay.get(region) ?? []);
  if (running.some(({ queued }) => !queued)) {
    const isElsewhere = running.every((each) => each.isElsewhere);
    return { kind: 'downloading', soFar: bytesSoFar(choice, device), isElsewhere };
  }
  if (running.length > 0) return { kind: 'queued' };

  const standings = regions.map((region) => regionStanding(region, device));
  const partials = standings.flatMap(({ usable }) => (usable?.state === 'partial' ? usable : []));
  const failed = standings.find(
    ({ usable, failed }) => failed && usable?.state !== 'ready',
  )?.failed;
  const reason = partials.find(({ failure }) => failure)?.failure ?? null;
  return {
    kind: 'idle',
    failure: failed?.failure ?? null,
    kept:
      partials.length > 0
        ? { packs: packsOf(choice, device), bytes: bytesSoFar(choice, device), reason }
        : null,
    action: partials.length > 0 ? 'resume' : failed ? 'retry' : 'download',
  };
}

/** What lies on the device of a choice, whole or in part. */
const packsOf = ({ members }: OfflineChoice, device: DeviceState): PackRecord[] =>
  members.flatMap(({ region }) => regionStanding(region, device).usable ?? []);

export const readyPacksOf = (choice: OfflineChoice, device: DeviceState): PackRecord[] =>
  packsOf(choice, device).filter(isUsablePack);

function bytesSoFar({ members }: OfflineChoice, device: DownloadState): number {
  return members.reduce((sum, { region }) => {
    const progress = device.underWay.get(region);
    const { usable } = regionStanding(region, device);
    const present = usable?.state === 'ready' ? usable.expectedBytes : (usable?.writtenBytes ?? 0);
    // A download that goes on says so only when the service has answered.
    return sum + (progress && progress.total > 0 ? progress.bytes : present);
  }, 0);
}
