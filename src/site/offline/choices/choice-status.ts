import type { OvernightPageJob } from '../../../desktop-bridge/overnight-jobs.ts';
import type { PackFailure, PackRecord } from '../../tiles/packs/pack-record.ts';
import type { RegionProgress } from '../downloads/region-progress.ts';
import type { OfflineChoice } from './choices.ts';
import { activeJobOf, type DeviceState, regionStanding } from './readiness.ts';

/** What a choice's row says of it, and which control it offers. */
export type ChoiceStatus =
  | { kind: 'awaiting-republish'; packs: readonly PackRecord[] }
  | { kind: 'overnight'; jobs: readonly OvernightPageJob[] }
  | { kind: 'ready'; packs: readonly PackRecord[] }
  /** This page has no say in a download of another tab. */
  | { kind: 'downloading'; soFar: number; isElsewhere: boolean }
  | { kind: 'queued'; isCutOff: boolean }
  | {
      kind: 'idle';
      /** Why the last try didn't bring all. */
      failure: PackFailure | null;
      /** What lies on the device, and can be removed. */
      packs: readonly PackRecord[];
      /** Bytes that an unfinished download has left, with what is whole; null when none has. */
      kept: number | null;
      action: 'download' | 'resume' | 'retry' | 'update';
      /** All of it can be drawn, but newer charts have been published. */
      isOutdated: boolean;
    };

export interface DownloadState extends DeviceState {
  underWay: ReadonlyMap<string, RegionProgress>;
}

export function choiceStatus(choice: OfflineChoice, device: DownloadState): ChoiceStatus {
  const regions = choice.members.map(({ region }) => region);
  const standings = choice.members.map((member) => regionStanding(member, device));
  const ready = standings.flatMap((standing) => standing.ready ?? []);
  const isWhole = ready.length === standings.length;
  if (isWhole && (choice.pmtilesBytes === null || standings.every(({ isCurrent }) => isCurrent))) {
    return { kind: 'ready', packs: ready };
  }
  const packs = [...ready, ...standings.flatMap(({ unfinished }) => unfinished)];
  if (choice.pmtilesBytes === null) return { kind: 'awaiting-republish', packs };
  const jobs = regions.flatMap((region) => activeJobOf(region, device) ?? []);
  if (jobs.length > 0) return { kind: 'overnight', jobs };

  const running = regions.flatMap((region) => device.underWay.get(region) ?? []);
  if (running.some(({ queued }) => !queued)) {
    const isElsewhere = running.every((each) => each.isElsewhere);
    return { kind: 'downloading', soFar: bytesSoFar(choice, device), isElsewhere };
  }
  if (running.length > 0) {
    return { kind: 'queued', isCutOff: running.some(({ isCutOff }) => isCutOff) };
  }

  const partials = standings.flatMap(({ partial }) => partial ?? []);
  const [latest] = standings
    .flatMap(({ stopped }) => (stopped?.failure ? stopped : []))
    .sort((one, other) => other.updatedAt - one.updatedAt);
  const failure = latest?.failure ?? null;
  return {
    kind: 'idle',
    failure,
    packs,
    kept: partials.length > 0 ? bytesSoFar(choice, device) : null,
    action: partials.length > 0 ? 'resume' : failure ? 'retry' : isWhole ? 'update' : 'download',
    isOutdated: isWhole,
  };
}

function bytesSoFar({ members }: OfflineChoice, device: DownloadState): number {
  return members.reduce((sum, member) => {
    const progress = device.underWay.get(member.region);
    const { ready, isCurrent, partial } = regionStanding(member, device);
    const present = (isCurrent ? ready?.expectedBytes : partial?.writtenBytes) ?? 0;
    // A download that goes on says so only when the service has answered.
    return sum + (progress && progress.total > 0 ? progress.bytes : present);
  }, 0);
}
