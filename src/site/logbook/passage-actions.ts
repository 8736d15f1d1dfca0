import type { NotFound } from '../sync/account-records.ts';
import { type ActionResult, refused } from '../sync/action-result.ts';
import { inTurn } from '../sync/in-turn.ts';
import type { HostPlatform } from '../sync/platform.ts';
import { mintRowId } from '../sync/uuid.ts';
import { OpenPassage } from './open-passage.ts';
import {
  buryPassage,
  editPassageMetadata,
  judgeReopenGap,
  keepPassage,
  newPassage,
  PASSAGE_TUNING,
  type PassageEdit,
  type PassagePoint,
  type PassageRecord,
  type PassageTuning,
  pausePassage,
  recordPassageFix,
  resumePassage,
  settleReopenedPassage,
  stopPassage,
} from './passage-model.ts';
import { loggedPassages, passageStore } from './passage-store.ts';
import type { PassageSummary } from './passage-summary.ts';

/**
 * What is done to the passages of an account. One action runs after another, so that a fix on its
 * way to the disk can't bring back a passage that was just ended.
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
      await open.write(passage);
      return { passage, outcome: 'resumed', gapMs, discarded: false };
    }
    const verdict = await endPassage(platform, userId, open, passage, tuning);
    const discarded = !verdict.keep;
    return { passage: discarded ? null : passage, outcome: 'closed', gapMs, discarded };
  });

export const recordLocalFix = (
  platform: HostPlatform,
  userId: string,
  point: PassagePoint,
  tuning: PassageTuning = PASSAGE_TUNING,
): Promise<ActionResult<PassageRecord, NotRecording>> => {
  const add = (passage: PassageRecord) => recordPassageFix(passage, point, tuning);
  const jotted = underWay.get(userId) ? null : new OpenPassage(platform, userId).jot(add);
  return jotted?.then((record) => ({ ok: true, record })) ?? changeOpen(platform, userId, add);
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
    // Another tab may have written the latest fixes.
    const passage = await open.loadAnew();
    if (!passage) return refused({ kind: 'not-recording' });
    const record = stopPassage(passage, at, tuning);
    const verdict = await endPassage(platform, userId, open, record, tuning);
    return verdict.keep
      ? { ok: true, kind: 'saved', record }
      : { ok: true, kind: 'discarded', recordedMs: verdict.recordedMs };
  });

export const editLocalPassage = (
  platform: HostPlatform,
  userId: string,
  passageId: string,
  edit: PassageEdit,
  now: number,
): Promise<ActionResult<PassageRecord, NotFound>> =>
  acting(platform, userId, () =>
    changeStored(platform, userId, passageId, (passage) =>
      passage.deletedAt === null ? editPassageMetadata(passage, edit, now) : null,
    ),
  );

export const deleteLocalPassage = (
  platform: HostPlatform,
  userId: string,
  passageId: string,
  now: number,
): Promise<ActionResult<PassageRecord, NotFound>> =>
  acting(platform, userId, async (open) => {
    const current = await open.load();
    const answer = await changeStored(platform, userId, passageId, (passage) =>
      buryPassage(passage, now),
    );
    if (answer.ok && current?.id === passageId) await open.forget();
    return answer;
  });

export const listLocalPassages = async (
  platform: HostPlatform,
  userId: string,
): Promise<PassageSummary[]> => loggedPassages(await passageStore(platform).list(userId));

/** How many actions of each account wait or are under way in this page. */
const underWay = new Map<string, number>();

function acting<Answer>(
  platform: HostPlatform,
  userId: string,
  act: (open: OpenPassage) => Promise<Answer>,
): Promise<Answer> {
  const count = (change: number) => underWay.set(userId, (underWay.get(userId) ?? 0) + change);
  count(1);
  return inTurn(`dudariva.passage.${userId}`, async () => {
    try {
      return await act(new OpenPassage(platform, userId));
    } finally {
      count(-1);
    }
  });
}

/** Null for what can't be changed any more. */
async function changeStored(
  platform: HostPlatform,
  userId: string,
  passageId: string,
  change: (passage: PassageRecord) => PassageRecord | null,
): Promise<ActionResult<PassageRecord, NotFound>> {
  const store = passageStore(platform);
  const before = await store.get(userId, passageId);
  const record = before && change(before);
  if (!record) return refused({ kind: 'not-found' });
  if (record !== before) await store.put(userId, record);
  return { ok: true, record };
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
    if (record !== before) await open.save(before, record);
    return { ok: true, record };
  });

/** The ended record is safe before anything forgets that it was open. */
async function endPassage(
  platform: HostPlatform,
  userId: string,
  open: OpenPassage,
  passage: PassageRecord,
  tuning: PassageTuning,
) {
  const verdict = keepPassage(passage, tuning);
  if (verdict.keep) await passageStore(platform).put(userId, passage);
  else await passageStore(platform).remove(userId, passage.id);
  await open.forget();
  return verdict;
}

function deviceTimeZone(): string | null {
  return Intl.DateTimeFormat().resolvedOptions().timeZone || null;
}
