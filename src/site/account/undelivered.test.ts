// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { expect, it } from 'vitest';
import { createLocalBoat, updateLocalBoat } from '../boats/boat-actions.ts';
import { createLocalWaypoint } from '../marks/waypoint-actions.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { SETTINGS_SLICE, WAYPOINT_SLICE } from '../sync/consent-records.ts';
import { SettingsStore } from '../sync/settings/settings-store.ts';
import { newPackRecord } from '../tiles/packs/pack-record.ts';
import { PackStore } from '../tiles/packs/pack-store.ts';
import { ACCOUNT_DATA_WORDS as WORDS } from './account-words.ts';
import { lostBySignOut } from './undelivered.ts';

// The cases share one hostPlatform with no reset between them, so each works under a user id of
// its own.
it('names the first marks as soon as the account was read once for them, and not without sync', async () => {
  await createLocalWaypoint(hostPlatform, 'ann', { name: 'Reef', lat: 1, lon: 2, note: null });
  expect(await lostBySignOut('ann')).toEqual([]);
  // The mark has no syncedRev yet, so only a lastFullPulledAt in the cursor makes sync count as
  // on. One waypoint and no routes then give signOutLosesRecords(1, 0).
  const read = JSON.stringify({ userId: 'ann', lastFullPulledAt: 1 });
  await hostPlatform.kv.set(WAYPOINT_SLICE.cursorKey, read);
  expect(await lostBySignOut('ann')).toEqual([WORDS.signOutLosesRecords(1, 0)]);
});

it('names the boat whose figures the account has otherwise, as long as settings sync is on', async () => {
  const made = await createLocalBoat(hostPlatform, 'ben', { name: 'Tern', draftMeters: 2.9 });
  if (!made.ok) throw new Error('no boat');
  const versions = { updatedAt: 1, deviceId: 'd', syncedAt: 1 };
  const store = new SettingsStore(hostPlatform);
  // The agreed draft is a millionth of a metre off the local 2.9, which must not count as a change
  // still to be sent.
  await store.changeFacts('ben', {
    // 2.9 m, as it travels.
    agreedBoats: [{ ...made.record, draftMeters: 2.900_001 }],
    garage: { value: '', ...versions },
  });
  expect(await lostBySignOut('ben')).toEqual([]);
  await store.changeFacts('ben', { heldBoats: [made.record] });
  expect(await lostBySignOut('ben')).toEqual([WORDS.signOutLosesBoats(['Tern'])]);
  await store.changeFacts('ben', { heldBoats: [] });
  // With no boat held any more, the local 3.1 against the agreed 2.900001 is enough to name it
  // again.
  await updateLocalBoat(hostPlatform, 'ben', made.record.id, { draftMeters: 3.1 });
  expect(await lostBySignOut('ben')).toEqual([WORDS.signOutLosesBoats(['Tern'])]);
  // The draft still differs after this, but with the copies forgotten there is nothing left to
  // lose by signing out.
  await SETTINGS_SLICE.forgetCopies(hostPlatform, 'ben');
  expect(await lostBySignOut('ben')).toEqual([]);
});

it('tells whoever has charts for the sea that none opens after it', async () => {
  const build = { region: 'bay', buildId: 'b1', buildTag: 't', format: 'pmtiles' } as const;
  const pack = newPackRecord({ ...build, expectedBytes: 1, expectedSha256: null }, 1);
  // Eve has nothing here but this pack, so the sentence about charts must stand alone.
  await new PackStore(hostPlatform).put('eve', { ...pack, state: 'ready' });
  expect(await lostBySignOut('eve')).toEqual([WORDS.signOutLosesCharts]);
});
