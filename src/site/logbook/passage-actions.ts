import { heardElsewhere } from '../../lib/dropped-failures.ts';
import type { NotFound } from '../records/account-records.ts';
import { type ActionResult, refused } from '../records/action-result.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { mintRowId } from '../storage/uuid.ts';
import { OpenPassage } from './open-passage.ts';
import {
  buryPassage,
  editPassageMetadata,
  judgeReopenGap,
  keepPassage,
  newPassage,
  PASSAGE_TUNING,
  type PassageEdit,
  type PassageTuning,
  pausePassage,
  recordPassageFix,
  resumePassage,
  settleReopenedPassage,
  stopPassage,
} from './passage-model.ts';
import type { PassagePoint, PassageRecord } from './passage-record.ts';
import { loggedPassages, passageStore } from './passage-store.ts';
import type { PassageSummary } from './passage-summary.ts';

/**
 * What is done to the passages of an account. One action runs after another, so that a fix on its
 * way to the disk can't bring back a passage that was just ended. What concerns the open passage is for
 * the one page that writes it.
 */

type NotRecording = { kind: 'not-recording' };

export interface StartOptions {
  timeZone?: string | null;
  boat?: { id: string; name: string } | null;
}

export const startLocalPassage = (
  platform: HostPlatform,
  userId: string,
  at: number,
  { timeZone = deviceTimeZone(), boat = null }: StartOptions = {},
): Promise<ActionResult<PassageRecord, { kind: 'already-recording' }>> =>
  acting(platform, userId, async (open) => {
    if (await open.load()) return refused({ kind: 'already-recording' });
    const record = newPassage(mintRowId(), at, timeZone, boat);
    await open.begin(record);
    return { ok: true, record };
  });

export const loadOpenPassage = (
  platform: HostPlatform,
  userId: string,
): Promise<PassageRecord | null> => acting(platform, userId, (open) => open.load());

export interface ReopenAnswer {
  passage: PassageRecord | null;
  outcome: 'none' | 'closed' | 'resumed';
  gapMs: number;
  discarded: boolean;
}

/** Takes over the open passage after another page has stopped writing it. */
export const takeOverPassage = (
  platform: HostPlatform,
  userId: string,
  seen: PassageRecord | null,
): Promise<PassageRecord | null> => acting(platform, userId, (open) => open.takeOver(seen));

/** Writes what the device has refused so far. */
export const savePassage = (platform: HostPlatform, userId: string): Promise<void> =>
  acting(platform, userId, (open) => open.save());

/** When the page comes back: goes on with what was open, or ends it where it was last heard of. */
export const resumeOpenPassage = (
  platform: HostPlatform,
  userId: string,
  now: number,
  tuning: PassageTuning = PASSAGE_TUNING,
): Promise<ReopenAnswer> =>
  acting(platform, userId, async (open) => {
    const before = await open.load();
    if (!before) return { passage: null, outcome: 'none', gapMs: 0, discarded: false };
    const judgement = judgeReopenGap(before, now, tuning);
    const passage = settleReopenedPassage(before, judgement, tuning);
    const { gapMs } = judgement;
    if (judgement.outcome === 'resume') {
      // On a full disk it goes on in hand: the next fix offers it again, and tells of the failure.
      await open.change(passage).catch(heardElsewhere);
      return { passage, outcome: 'resumed', gapMs, discarded: false };
    }
    const verdict = await endPassage(open, passage, tuning);
    const discarded = !verdict.keep;
    return { passage: discarded ? null : passage, outcome: 'closed', gapMs, discarded };
  });

export const recordLocalFix = (
  platform: HostPlatform,
  userId: string,
  point: PassagePoint,
  tuning: PassageTuning = PASSAGE_TUNING,
  mayWait = false,
): Promise<ActionResult<PassageRecord, NotRecording>> => {
  const jot = (open: OpenPassage) =>
    open.jot((passage, grow) => recordPassageFix(passage, point, tuning, grow), mayWait);
  const answer = (record: PassageRecord) => ({ ok: true as const, record });
  const jotted = underWay.get(userId) ? null : jot(new OpenPassage(platform, userId));
  if (jotted) return jotted.then(answer);
  return acting(platform, userId, async (open) => {
    await open.load();
    const record = await jot(open);
    return record ? answer(record) : refused({ kind: 'not-recording' });
  });
};

export const pauseLocalPassage = (platform: HostPlatform, userId: string, at: number) =>
  changeOpen(platform, userId, (passage) => pausePassage(passage, at));

export const resumeLocalPassage = (platform: HostPlatform, userId: string, at: number) =>
  changeOpen(platform, userId, (passage) => resumePassage(passage, at));

export type StopAnswer =
  | { ok: true; kind: 'saved'; record: PassageRecord }
  | { ok: true; kind: 'discarded'; recordedMs: number }
  | { ok: false; rejection: NotRecording };

export const stopLocalPassage = (
  platform: HostPlatform,
  userId: string,
  at: number,
  tuning: PassageTuning = PASSAGE_TUNING,
): Promise<StopAnswer> =>
  acting(platform, userId, async (open) => {
    const passage = await open.gather();
    if (!passage) return refused({ kind: 'not-recording' });
    const record = stopPassage(passage, at, tuning);
    const verdict = await endPassage(open, record, tuning);
    return verdict.keep
      ? { ok: true, kind: 'saved', record }
      : { ok: true, kind: 'discarded', recordedMs: verdict.recordedMs };
  });

/** Ends the open passage and leaves nothing of it. */
export const discardLocalPassage = (platform: HostPlatform, userId: string): Promise<void> =>
  acting(platform, userId, async (open) => {
    await open.load();
    await open.end(null);
  });

export const editLocalPassage = (
  platform: HostPlatform,
  userId: string,
  passageId: string,
  edit: PassageEdit,
  now: number,
): Promise<ActionResult<PassageRecord, NotFound>> =>
  passageStore(platform).edit(userId, passageId, (passage) =>
    passage.deletedAt === null ? editPassageMetadata(passage, edit, now) : null,
  );

export const deleteLocalPassage = (
  platform: HostPlatform,
  userId: string,
  passageId: string,
  now: number,
): Promise<ActionResult<PassageRecord, NotFound>> =>
  acting(platform, userId, async (open) => {
    const answer = await passageStore(platform).edit(userId, passageId, (passage) =>
      buryPassage(passage, now),
    );
    if (answer.ok && (await open.isOpen(passageId))) await open.forget();
    return answer;
  });

export const listLocalPassages = async (
  platform: HostPlatform,
  userId: string,
): Promise<PassageSummary[]> => loggedPassages(await passageStore(platform).list(userId));

/** What is under way in this page, of each account: the last of it settles when all has. */
const underWay = new Map<string, Promise<unknown>>();

function acting<Answer>(
  platform: HostPlatform,
  userId: string,
  act: (open: OpenPassage) => Promise<Answer>,
): Promise<Answer> {
  const before = underWay.get(userId) ?? Promise.resolve();
  const answer = before.then(async () => {
    try {
      return await act(new OpenPassage(platform, userId));
    } finally {
      if (underWay.get(userId) === settled) underWay.delete(userId);
    }
  });
  const settled = answer.catch(() => undefined);
  underWay.set(userId, settled);
  return answer;
}

const changeOpen = (
  platform: HostPlatform,
  userId: string,
  change: (passage: PassageRecord) => PassageRecord,
): Promise<ActionResult<PassageRecord, NotRecording>> =>
  acting(platform, userId, async (open) => {
    const before = await open.load();
    if (!before) return refused({ kind: 'not-recording' });
    const record = change(before);
    if (record !== before) await open.change(record);
    return { ok: true, record };
  });

async function endPassage(open: OpenPassage, passage: PassageRecord, tuning: PassageTuning) {
  const verdict = keepPassage(passage, tuning);
  await open.end(verdict.keep ? passage : null);
  return verdict;
}

function deviceTimeZone(): string | null {
  return Intl.DateTimeFormat().resolvedOptions().timeZone || null;
}
