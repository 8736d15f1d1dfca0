import * as v from 'valibot';
import type { OvernightGrant } from '../../../src/desktop-bridge/overnight-grants.ts';
import {
  isWaiting,
  type NightWindow,
  type OvernightPageJob,
} from '../../../src/desktop-bridge/overnight-jobs.ts';
import { count, record } from '../../../src/lib/schema.ts';
import type { NetworkCostReading } from './overnight-network.ts';

/** One region that the application downloads by itself. */
export interface OvernightJob extends OvernightPageJob {
  /** In milliseconds since the epoch. */
  updatedAt: number;
  /** The end of its part may be torn: the application didn't end it itself. */
  unclean?: true;
}

/** What keeps all downloads back. */
export type OvernightHold = 'power' | 'network' | 'window';

export interface NetworkReading extends NetworkCostReading {
  online: boolean;
}

export const OFFLINE_READING: NetworkReading = {
  online: false,
  metered: null,
  constrained: null,
  basis: 'unknown',
};

const INTERRUPTION_NOTE = {
  power: 'Paused when the power was disconnected.',
  network: 'Paused when the network changed.',
  window: 'Paused at the end of the download hours.',
  stall: 'Paused when the data stopped arriving.',
  suspend: 'Paused when the computer went to sleep.',
  quit: 'Paused when the app closed.',
  /** The address of the pack: a new one comes at once. */
  expired: null,
  user: null,
} as const;

export type InterruptionCause = keyof typeof INTERRUPTION_NOTE;

export type JobEvent =
  | { type: 'conditions'; hold: OvernightHold | null }
  | { type: 'no-app' }
  | { type: 'deferred'; note: string }
  | { type: 'granted'; grant: OvernightGrant }
  | { type: 'progress'; bytesOnDisk: number }
  | { type: 'interrupted'; why: InterruptionCause; bytesOnDisk: number }
  | { type: 'transferred'; bytesOnDisk: number }
  | { type: 'settled'; ok: boolean; note: string | null }
  | { type: 'failed'; note: string }
  | { type: 'resume' };

const HOLD_PHASE = {
  power: 'waiting-power',
  network: 'waiting-network',
  window: 'waiting-window',
} as const;

export const jobId = (userId: string, bundle: string): string => `${userId}::${bundle}`;

export const newJob = (
  order: Pick<OvernightJob, 'userId' | 'bundle' | 'format'>,
  now: number,
): OvernightJob => ({
  ...order,
  id: jobId(order.userId, order.bundle),
  phase: 'queued',
  buildId: null,
  path: null,
  expectedBytes: 0,
  bytesOnDisk: 0,
  note: null,
  updatedAt: now,
});

/** What becomes of a job; the very same record when the event says nothing to it. */
export function reduceJob(job: OvernightJob, event: JobEvent, now: number): OvernightJob {
  const change = changeOf(job, event);
  return change ? { ...job, ...change, updatedAt: now } : job;
}

function changeOf(job: OvernightJob, event: JobEvent): Partial<OvernightJob> | null {
  const { phase } = job;
  const waits = isWaiting(job);
  const isDownloading = phase === 'downloading';
  switch (event.type) {
    case 'conditions': {
      const next = event.hold ? HOLD_PHASE[event.hold] : 'queued';
      return waits && next !== phase ? { phase: next } : null;
    }
    case 'no-app':
      return waits ? { phase: 'waiting-app' } : null;
    case 'deferred':
      return waits ? { phase: 'queued', note: event.note } : null;
    case 'granted': {
      const { buildId, path, bytes: expectedBytes, resumeFrom: bytesOnDisk } = event.grant;
      const build = { buildId, path, expectedBytes, bytesOnDisk };
      return waits ? { phase: 'downloading', ...build, note: null } : null;
    }
    case 'progress':
      return isDownloading ? { bytesOnDisk: event.bytesOnDisk } : null;
    case 'interrupted': {
      if (!isDownloading) return null;
      const { why, bytesOnDisk } = event;
      if (why === 'user') return { phase: 'paused', bytesOnDisk, note: null };
      return { phase: 'queued', bytesOnDisk, note: INTERRUPTION_NOTE[why] ?? job.note };
    }
    case 'transferred':
      return isDownloading
        ? { phase: 'checking', bytesOnDisk: event.bytesOnDisk, note: null }
        : null;
    case 'settled':
      if (phase !== 'checking') return null;
      return event.ok
        ? { phase: 'verified', note: null }
        : { phase: 'failed', note: event.note ?? 'The download did not verify.' };
    case 'failed':
      return phase === 'verified' ? null : { phase: 'failed', note: event.note };
    case 'resume':
      return phase === 'paused' || phase === 'failed' ? { phase: 'queued', note: null } : null;
  }
}

/** A job as it must stand after a start of the application. */
export function reviveJob(job: OvernightJob, now: number): OvernightJob {
  const { bytesOnDisk } = job;
  const revived = reduceJob(job, { type: 'interrupted', why: 'quit', bytesOnDisk }, now);
  return revived.path !== null && bytesOnDisk > 0 ? { ...revived, unclean: true } : revived;
}

/** What the state file must hold of a job; the rest of it is kept as it is. */
const keptJob = v.looseObject({
  id: v.string(),
  userId: v.string(),
  bundle: v.string(),
  format: v.picklist(['pmtiles', 'mbtiles']),
  phase: v.string(),
  expectedBytes: v.number(),
  bytesOnDisk: v.number(),
  updatedAt: v.number(),
});

export const isJob = (value: unknown): value is OvernightJob => v.is(keptJob, value);

export interface Conditions {
  onBattery: boolean;
  network: NetworkReading;
  window: NightWindow | null;
}

/** What keeps downloads back now, the most pressing first. A network that can't be judged is free. */
export function holdFor(
  { onBattery, network, window }: Conditions,
  now: number,
): OvernightHold | null {
  if (onBattery) return 'power';
  if (!network.online || network.metered || network.constrained) return 'network';
  return window && !inNightWindow(now, window) ? 'window' : null;
}

const MINUTES_A_DAY = 24 * 60;

const minute = v.pipe(count, v.maxValue(MINUTES_A_DAY - 1));
const nightWindow = v.pipe(
  record({ startMinute: minute, endMinute: minute }),
  v.check(({ startMinute, endMinute }) => startMinute !== endMinute),
);

export const isValidWindow = (value: unknown): value is NightWindow => v.is(nightWindow, value);

/** A window whose start is later than its end runs over midnight. */
export function inNightWindow(now: number, { startMinute, endMinute }: NightWindow): boolean {
  const local = new Date(now);
  const minute = local.getHours() * 60 + local.getMinutes();
  return startMinute < endMinute
    ? minute >= startMinute && minute < endMinute
    : minute >= startMinute || minute < endMinute;
}

/** The job to start next; none while one is at work. */
export const nextRunnable = (jobs: readonly OvernightJob[]): OvernightJob | null =>
  jobs.some(({ phase }) => phase === 'downloading') ? null : (jobs.find(isWaiting) ?? null);

/** Whether a job goes on with the part that it has. */
export const holdsPartial = ({ path, phase }: OvernightJob): boolean =>
  path !== null && phase !== 'verified' && phase !== 'failed';
