/*
 * Turns the states of downloads, outlines and overnight jobs into the sentences a reader sees. The
 * functions hold no state: each picks an entry of OFFLINE_CHARTS by the kind or phase it is given,
 * and passes on the numbers that entry needs. A ready-made text inside the input can win over the
 * stock sentence, as a storage message or a job's note does.
 */
import type {
  OvernightPageJob,
  OvernightPageSnapshot,
} from '../../desktop-bridge/overnight-jobs.ts';
import { formatBytes } from '../../lib/format-bytes.ts';
import { tellsFullDisk } from '../../lib/tells-full-disk.ts';
import type { PackFailure } from '../tiles/packs/pack-record.ts';
import { OFFLINE_CHARTS } from './offline-words.ts';
import type { OutlineState } from './outlines/outline-state.ts';

/** Why a download ended, in words. */
export function failureSentence(failure: PackFailure | null): string | null {
  const words = OFFLINE_CHARTS.failure;
  switch (failure?.kind) {
    case undefined:
      return null;
    case 'unreachable':
      return words.unreachable;
    case 'not-started':
      return words.notStarted(failure.detail);
    case 'refused':
      return words.refused(failure.status, failure.code);
    case 'short':
      return words.short;
    case 'digest-mismatch':
      return words.digestMismatch;
    case 'no-digest':
      return words.noDigest;
    case 'storage':
      // A full disk can also arrive as a raw storage error. That carries no figure for the missing
      // bytes, so null makes the sentence say "some".
      if (tellsFullDisk(failure.message)) return words.full(null);
      // The refusal built by refuseForRoom is already a full sentence and is shown as it stands; a
      // blank message falls back to the host's own words.
      return failure.message.trim() ? failure.message : words.storage;
    case 'full':
      return words.full(failure.missing);
    case 'evicted':
      return words.evicted;
    case 'interrupted':
      return words.interrupted(failure.kept);
  }
}

export function outlineSentence(state: OutlineState | null): string {
  const words = OFFLINE_CHARTS.outline;
  if (state === null) return words.loading;
  // The kind itself is the key, so a new kind of outline state needs an entry of the same name in
  // OFFLINE_CHARTS.outline.
  if (state.kind !== 'drawn') return words[state.kind];
  const { polygons, cellCount, cellsWithoutCoverage } = state.outline;
  return polygons.length === 0
    ? words.empty(cellCount)
    : words.drawn(cellCount, cellsWithoutCoverage.length);
}

export function overnightSentence(
  { phase, note, bytesOnDisk, expectedBytes }: OvernightPageJob,
  { online }: Pick<OvernightPageSnapshot, 'online'>,
): string {
  const words = OFFLINE_CHARTS.overnight;
  switch (phase) {
    case 'queued':
      return note ?? words.queued;
    case 'waiting-power':
      return words.waitingPower;
    case 'waiting-network':
      return online ? words.waitingWifiMetered : words.waitingWifiOffline;
    case 'waiting-window':
      return words.waitingWindow;
    case 'waiting-app':
      return words.waitingApp;
    case 'downloading':
      return `${words.downloading} · ${formatBytes(bytesOnDisk)} / ${formatBytes(expectedBytes)}`;
    case 'paused':
      return words.paused(bytesOnDisk, expectedBytes);
    case 'checking':
      return words.checking;
    case 'verified':
      return words.verified;
    case 'failed':
      return note ?? words.failed;
  }
}
