import {
  finiteOrNull,
  isRecord,
  membersOf,
  oneOf,
  readEach,
  textOrNull,
} from '../lib/unknown-values.ts';

/** Downloads that the desktop's core process makes by itself, as the pages know them. */

/** Where a download stands. */
export const OVERNIGHT_PHASES = [
  'queued',
  'waiting-power',
  'waiting-network',
  'waiting-window',
  'waiting-app',
  'downloading',
  'paused',
  'checking',
  'verified',
  'failed',
] as const;

export type OvernightPhase = (typeof OVERNIGHT_PHASES)[number];

/** Hours of the day in which downloads may run, in minutes after local midnight. */
export interface NightWindow {
  startMinute: number;
  endMinute: number;
}

export interface OvernightPageJob {
  id: string;
  userId: string;
  bundle: string;
  format: 'pmtiles' | 'mbtiles';
  phase: OvernightPhase;
  buildId: string | null;
  path: string | null;
  expectedBytes: number;
  bytesOnDisk: number;
  /** One sentence about what happened last. */
  note: string | null;
}

export interface OvernightPageSnapshot {
  jobs: readonly OvernightPageJob[];
  window: NightWindow | null;
  onBattery: boolean;
  online: boolean;
  /** Null when the computer can't tell. */
  metered: boolean | null;
  /** Whether a page is open that can ask the service for packs. */
  appAttached: boolean;
}

const isWaitingPhase = (phase: OvernightPhase): boolean =>
  phase === 'queued' || phase.startsWith('waiting-');

export const isWaiting = ({ phase }: { phase: OvernightPhase }): boolean => isWaitingPhase(phase);

export function readOvernightJob(value: unknown): OvernightPageJob | null {
  if (!isRecord(value)) return null;
  const { id, userId, bundle } = value;
  const phase = oneOf(OVERNIGHT_PHASES, value.phase);
  const isNamed =
    typeof id === 'string' && typeof userId === 'string' && typeof bundle === 'string';
  if (!isNamed || !phase) return null;
  return {
    id,
    userId,
    bundle,
    phase,
    format: value.format === 'mbtiles' ? 'mbtiles' : 'pmtiles',
    buildId: textOrNull(value.buildId),
    path: textOrNull(value.path),
    expectedBytes: bytesOf(value.expectedBytes),
    bytesOnDisk: bytesOf(value.bytesOnDisk),
    note: textOrNull(value.note),
  };
}

export function readOvernightSnapshot(value: unknown): OvernightPageSnapshot | null {
  if (!isRecord(value) || !Array.isArray(value.jobs)) return null;
  const { startMinute, endMinute } = membersOf(value.window);
  const { online, metered } = membersOf(value.network);
  const hasWindow = typeof startMinute === 'number' && typeof endMinute === 'number';
  return {
    jobs: readEach(value.jobs, readOvernightJob),
    window: hasWindow ? { startMinute, endMinute } : null,
    onBattery: value.onBattery === true,
    online: online === true,
    metered: typeof metered === 'boolean' ? metered : null,
    appAttached: value.appAttached === true,
  };
}

const bytesOf = (value: unknown): number => Math.max(0, finiteOrNull(value) ?? 0);
