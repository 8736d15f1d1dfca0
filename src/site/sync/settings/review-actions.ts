import type { BoatRecord } from '../../boats/boat.ts';
import { boatStore } from '../../boats/boat-store.ts';
import { announceGarageChange } from '../../boats/garage-events.ts';
import { readDeviceId } from '../../storage/device-id.ts';
import { inTurnWithin } from '../../storage/in-turn.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { boatFigures } from './garage-adopt.ts';
import { boatStampSeconds } from './garage-wire.ts';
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
      const value = findSyncedSetting(key)?.applyInbound(remoteValue);
      if (value === undefined) return false;
      const agreed = { updatedAt: remoteUpdatedAt, syncedAt: remoteUpdatedAt };
      await store.putMany(userId, [{ id: key, value, deviceId: remoteDeviceId, ...agreed }]);
    } else {
      const deviceId = await readDeviceId(platform.kv);
      const updatedAt = nextUpdatedAt(now, remoteUpdatedAt);
      const record = { id: key, value: localValue, deviceId, updatedAt, syncedAt: null };
      await store.putMany(userId, [record]);
    }
    const { reviews } = await store.readFacts(userId);
    await store.changeFacts(userId, { reviews: reviews.filter((each) => each.key !== key) });
    return true;
  });

/** Takes the account's version of the boat in force, with its safety figures or with this device's. */
export const resolveBoatReview = (
  platform: HostPlatform,
  userId: string,
  theirs: BoatRecord,
  answer: ReviewAnswer,
  now = Date.now(),
): Promise<void> =>
  inTurnWithin(RUN_WAIT_MS, SETTINGS_TURN, async () => {
    const stamp = boatStampSeconds(theirs);
    await boatStore(platform).edit(userId, theirs.id, (ours) => {
      // Edited here since: that was an answer, too.
      if (ours.deletedAt !== null || boatStampSeconds(ours) >= stamp)
        return { ok: true, record: ours };
      if (answer === 'takeAccount') return { ok: true, record: theirs };
      const updatedAt = Math.max(now, Math.floor(stamp * 1000) + 1, ours.updatedAt + 1);
      return { ok: true, record: { ...theirs, ...boatFigures(ours), updatedAt } };
    });
    const store = new SettingsStore(platform);
    const { heldBoats } = await store.readFacts(userId);
    await store.changeFacts(userId, { heldBoats: heldBoats.filter(({ id }) => id !== theirs.id) });
    announceGarageChange();
  });
