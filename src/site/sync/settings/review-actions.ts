/*
 * Carries out what the user decided about a value that differs between this device and the
 * account. Both functions take SETTINGS_TURN, change the local record first and only then drop the
 * question from the stored facts, so a failure in between leaves the question open. Nothing is
 * sent from here: a kept value gets a date later than the account's, and the next sync carries it
 * there.
 */
import type { BoatRecord } from '../../boats/boat.ts';
import { boatStore } from '../../boats/boat-store.ts';
import { announceGarageChange } from '../../boats/garage-events.ts';
import { readDeviceId } from '../../storage/device-id.ts';
import { inTurnWithin } from '../../storage/in-turn.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { differingFigures, only } from './boat-merge.ts';
import { findSyncedSetting } from './settings-catalogue.ts';
import { nextUpdatedAt } from './settings-merge.ts';
import { type SettingReview, SettingsStore } from './settings-store.ts';
import { SETTINGS_TURN } from './settings-turn.ts';

/** What the user says of a safety value that is another one elsewhere. */
export type ReviewAnswer = 'takeAccount' | 'keepThisDevice';

const RUN_WAIT_MS = 30_000;

/** False when this release can't represent the account's value: then the question stays. */
export const resolveSettingReview = (
  platform: HostPlatform,
  userId: string,
  review: SettingReview,
  answer: ReviewAnswer,
  now = Date.now(),
): Promise<boolean> =>
  inTurnWithin(RUN_WAIT_MS, SETTINGS_TURN, async () => {
    const { key, localValue, remoteValue, remoteUpdatedAt, remoteDeviceId } = review;
    const store = new SettingsStore(platform);
    if (answer === 'takeAccount') {
      const value = findSyncedSetting(key)?.applyInbound(remoteValue, remoteUpdatedAt);
      // Leaves before anything is stored, so the review is still there to be answered with the
      // other choice.
      if (value === undefined) return false;
      // Equal times mark the row as already agreed with the account, with nothing left to send.
      const agreed = { updatedAt: remoteUpdatedAt, syncedAt: remoteUpdatedAt };
      await store.putMany(userId, [{ id: key, value, deviceId: remoteDeviceId, ...agreed }]);
    } else {
      const deviceId = await readDeviceId(platform.kv);
      // The device's clock may be behind the account's date. With now = 500 and a remote date of
      // 1000, the kept value must still come out later than 1000, or the account would win again.
      const updatedAt = nextUpdatedAt(now, remoteUpdatedAt);
      const version = { deviceId, updatedAt, syncedAt: null };
      await store.putMany(userId, [{ id: key, value: localValue, ...version }]);
    }
    const { reviews } = await store.readFacts(userId);
    await store.changeFacts(userId, { reviews: reviews.filter((each) => each.key !== key) });
    return true;
  });

/** Settles the figures in question: the account's, or those of this device, which then go there. */
export const resolveBoatReview = (
  platform: HostPlatform,
  userId: string,
  theirs: BoatRecord,
  answer: ReviewAnswer,
  now = Date.now(),
): Promise<void> =>
  inTurnWithin(RUN_WAIT_MS, SETTINGS_TURN, async () => {
    // Filled inside the edit and used after it, because the figures that differ are known only
    // once the stored boat has been read.
    let settled: Partial<BoatRecord> = {};
    await boatStore(platform).edit(userId, theirs.id, (ours) => {
      // A boat deleted here stays as she is: `settled` remains empty, and below only the question
      // goes away.
      if (ours.deletedAt !== null) return { ok: true, record: ours };
      settled = only(theirs, differingFigures(theirs, ours));
      // Later than both versions, whichever answer was given, so that the settled boat counts as
      // the newest.
      const updatedAt = nextUpdatedAt(now, Math.max(theirs.updatedAt, ours.updatedAt));
      const taken = answer === 'takeAccount' ? settled : {};
      return { ok: true, record: { ...ours, ...taken, updatedAt } };
    });
    const store = new SettingsStore(platform);
    const { heldBoats, agreedBoats } = await store.readFacts(userId);
    // With 2.4 m on the account and 1.8 m kept here, the boat stays at 1.8 while agreedBoats gets
    // 2.4. The next merge then sees 1.8 as a change made on this device.
    await store.changeFacts(userId, {
      heldBoats: heldBoats.filter(({ id }) => id !== theirs.id),
      // The user has seen the account's: what differs from now on was decided here.
      agreedBoats:
        agreedBoats?.map((boat) => (boat.id === theirs.id ? { ...boat, ...settled } : boat)) ??
        null,
    });
    announceGarageChange();
  });
