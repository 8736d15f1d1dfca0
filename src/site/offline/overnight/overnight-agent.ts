/*
 * Stands between the core process, which downloads, and the page, which has the account and the
 * pack records. A job passes through twice: answerGrant asks the service for an address and writes
 * a partial record, and once the job is listed as checking, verifyOvernightJob measures the file
 * against that record. The grant must come first, because the check relies on the record it
 * leaves. Snapshots, pushed or returned by requests, go into the shared snapshot store.
 */
import type { BridgeResult, OvernightBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import type { OvernightGrantAnswer } from '../../../desktop-bridge/overnight-grants.ts';
import {
  type OvernightPageJob,
  readOvernightSnapshot,
} from '../../../desktop-bridge/overnight-jobs.ts';
import { membersOf } from '../../../lib/unknown-values.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import {
  isResumable,
  markPartial,
  newPackRecord,
  type PackFormat,
  packPath,
} from '../../tiles/packs/pack-record.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { keepReadyPack, measurePack } from '../downloads/finished-pack.ts';
import { refusalOf } from '../downloads/refusal.ts';
import { refuseForRoom } from '../downloads/room.ts';
import { failureSentence } from '../offline-sentences.ts';
import { readBundleAnswer } from '../service/catalogue-format.ts';
import type { OfflineTransport } from '../service/offline-transport.ts';
import { setOvernightSnapshot, storeOvernightResult } from './overnight-snapshots.ts';

interface Lender {
  platform: HostPlatform;
  userId: string;
  transport: OfflineTransport;
  now?: () => number;
}

const ALREADY_HERE = 'This build is already on this device.';

/** Lends the page's account to the core's own downloads, and checks what they bring. */
export function startOvernightAgent(lender: Lender, bridge: OvernightBridge): () => void {
  // Ids of the jobs being checked now. Snapshots can list a job again while its file is still
  // being measured, and a second check would settle it twice.
  const checking = new Set<string>();
  const check = async (job: OvernightPageJob) => {
    if (checking.has(job.id)) return;
    checking.add(job.id);
    try {
      const { ok, note } = await verifyOvernightJob(lender, job);
      storeOvernightResult(await bridge.settle(job.id, ok, note));
    } catch (failure) {
      // The next snapshot still lists the download, so it is checked again.
      console.warn('[offline] a finished download could not be checked', failure);
    } finally {
      // Also runs after a failure; otherwise the job would be skipped in later snapshots.
      checking.delete(job.id);
    }
  };
  const take = (value: unknown) => {
    const snapshot = readOvernightSnapshot(value);
    if (!snapshot) return;
    setOvernightSnapshot(snapshot);
    for (const job of snapshot.jobs) {
      // Jobs of other accounts are left to a page of theirs, since the records are kept by user.
      if (job.phase === 'checking' && job.userId === lender.userId) void check(job);
    }
  };
  const ends = [
    bridge.subscribe(take),
    bridge.serveGrants(lender.userId, async (job) => {
      const answer = await answerGrant(lender, job);
      // Nothing is left for the core process to do or to tell.
      if (answer.kind === 'refused' && answer.note === ALREADY_HERE) {
        // The job's shape is unknown here, so its id is read with care. The refusal is returned
        // without waiting for the cancelling, whose answer updates the stored snapshot later.
        void bridge.cancel(String(membersOf(job).id)).then(storeOvernightResult);
      }
      return answer;
    }),
  ];
  // Asked for after subscribing, so that a change in between isn't missed. It also takes up
  // downloads that had finished before the page opened.
  void bridge.snapshot().then((answer: BridgeResult) => {
    if (answer.status === 'ok') take(answer.value);
  });
  return () => {
    for (const end of ends) end();
  };
}

/** Asks the offline service for a region that the core process is to download. */
export async function answerGrant(lender: Lender, job: unknown): Promise<OvernightGrantAnswer> {
  const { platform, userId, transport, now = Date.now } = lender;
  const { userId: owner, bundle, format: asked } = membersOf(job);
  // A job of another user gets the same answer as one that can't be read: this page can't lend its
  // account to it.
  if (owner !== userId || typeof bundle !== 'string') return { kind: 'no-app' };
  const format: PackFormat = asked === 'mbtiles' ? 'mbtiles' : 'pmtiles';
  let sent: unknown;
  try {
    sent = await transport.bundle(bundle, format);
  } catch (failure) {
    const refusal = refusalOf(failure);
    // Too many requests is a passing state, so it counts as unreachable like a failure that is no
    // refusal at all. Other refusals are passed on with their sentence.
    if (!refusal || refusal.status === 429) return { kind: 'unreachable' };
    return refused(failureSentence(refusal) ?? '');
  }
  const answer = readBundleAnswer(sent);
  if (!answer) return { kind: 'unreachable' };
  const { buildId, buildTag, bytes, sha256, source, signedUrl: url } = answer;
  // Without a published digest the finished file could not be held against anything.
  if (sha256 === null) return refused('This build cannot be checked, so it is not downloaded.');

  const store = new PackStore(platform);
  const known = await store.get(userId, bundle, buildId);
  // Checked before the disk is looked at: a ready record of this user settles the matter without
  // measuring.
  if (known?.state === 'ready') return refused(ALREADY_HERE);
  const path = packPath(bundle, buildId, format);
  const pack = { region: bundle, source, buildId, buildTag, format };
  const record = newPackRecord({ ...pack, expectedBytes: bytes, expectedSha256: sha256 }, now());
  // Another account on this device may have the very same pack.
  if ((await platform.files.size(path).catch(() => null)) === bytes) {
    // An equal size is only a hint, so the file is measured as well. If it is sound, this user
    // gets a record of their own and nothing is downloaded; if not, the grant goes on as usual.
    const checked = await measurePack(platform.files, record, now);
    if (checked.state === 'ready') {
      await keepReadyPack(lender, transport, checked);
      return refused(ALREADY_HERE);
    }
  }
  const kept = await platform.files.partialSize(path);
  // Bytes on the disk count only if the earlier record fits this answer; otherwise the download
  // starts at 0, whatever is there.
  const resumeFrom = isResumable(known, answer, kept) ? kept : 0;
  await store.clearEarlierTries(userId, record);
  const noRoom = await refuseForRoom(platform, bytes, resumeFrom);
  if (noRoom) return refused(failureSentence(noRoom) ?? '');
  // Written before the grant is given: verifyOvernightJob looks up this record and reports the
  // download as unknown without it.
  await store.put(userId, markPartial(record, resumeFrom, null, now()));
  return { kind: 'granted', url, grant: { buildId, path, bytes, sha256, resumeFrom } };
}

const refused = (note: string): OvernightGrantAnswer => ({ kind: 'refused', note });

/** Holds a finished download against what was published. */
export async function verifyOvernightJob(
  lender: Lender,
  { bundle, buildId }: Pick<OvernightPageJob, 'bundle' | 'buildId'>,
): Promise<{ ok: boolean; note: string | null }> {
  const { platform, userId, transport, now = Date.now } = lender;
  const store = new PackStore(platform);
  const record = buildId === null ? null : await store.get(userId, bundle, buildId);
  if (!record) {
    const note = 'This device has no record of starting that download. Download it again.';
    return { ok: false, note };
  }
  // A job may be checked again after its pack was kept, for example when the settling failed. It
  // then gets the same good answer without a new measurement.
  if (record.state === 'ready') return { ok: true, note: null };
  const checked = await measurePack(platform.files, record, now);
  if (checked.state !== 'ready') {
    // A failed removal is swallowed so that the failed record is still written and the core
    // process gets its answer.
    await platform.files.remove(record.path).catch(() => undefined);
    await store.put(userId, checked);
    // Two kinds of failure have a sentence of their own; others, or none, get the general one.
    return { ok: false, note: DELETED[checked.failure?.kind ?? ''] ?? UNCHECKED };
  }
  await keepReadyPack(lender, transport, checked);
  return { ok: true, note: null };
}

const DELETED: Readonly<Record<string, string>> = {
  'digest-mismatch':
    'The download arrived but did not match the published chart, so it was deleted.',
  short: 'The download was incomplete when it was checked, so it was deleted.',
};
const UNCHECKED = 'The download could not be checked, so it was deleted.';
