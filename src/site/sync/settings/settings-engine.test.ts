// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { loadActiveBoat } from '../../boats/active-boat.ts';
import {
  createLocalBoat,
  deleteLocalBoat,
  listLocalBoats,
  setActiveBoat,
  updateLocalBoat,
} from '../../boats/boat-actions.ts';
import type { NetAnswer, NetClient } from '../../device/net-client.ts';
import { readPreference, writePreference } from '../../preferences/preference-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import type { HostPlatform } from '../../storage/platform.ts';
import { SETTINGS_SLICE } from '../consent-records.ts';
import { trialDevice } from '../trial-device.fixture.ts';
import { resolveBoatReview, resolveSettingReview } from './review-actions.ts';
import { SettingsSyncEngine } from './settings-engine.ts';
import { isSetElsewhere, SettingsStore } from './settings-store.ts';

/**
 * One setting as the account keeps it. The dates are ISO text in UTC and of one length, so
 * comparing them as strings puts them in order of time.
 */
interface Row {
  key: string;
  value: unknown;
  updated_at: string;
  device_id: string;
}

const session = { userId: 'ann', accessToken: 'a', restUrl: 'http://x/', anonKey: 'k' };
/**
 * Written out here and not imported, so the boats tests keep running against version 5 when the
 * current words move on.
 */
const WORDS = 'settings-sync-web/5 terms-2026-08-30 addendum-0.1-draft';

/** The account: a later choice stays, whichever comes last. */
let rows: Map<string, Row>;
/**
 * The version the account claims the user agreed to. A test lowers it to take boats out of the
 * consent.
 */
let textVersion: string;
/**
 * Counts write requests, the refused ones too. Tests set it to 0 to show that a further sync sends
 * nothing at all.
 */
let posts: number;

/**
 * Plays the account for every device in a test. Consent is always granted, reads return all rows,
 * and anything else is a write that may be turned down row by row, as a real account would do when
 * another device was quicker.
 */
const net: NetClient = {
  async request({ url, method, body }) {
    const answer = (json: unknown): NetAnswer => ({ status: 200, ok: true, json, text: '' });
    if (url.includes('consent_event')) {
      const grant = { id: 'c', kind: 'settings_sync', granted: true };
      const at = { occurred_at: '2026-01-01T00:00:00Z', consent_text_version: textVersion };
      return answer([{ ...grant, ...at }]);
    }
    if (method === 'GET') return answer([...rows.values()]);
    posts += 1;
    // A date in the address makes the write conditional: it goes through only if the row still has
    // exactly the date the sender last saw. Without it, a row is written when it is new or at
    // least as late as the known one.
    const seen = new URL(url).searchParams.get('updated_at');
    const written = ([JSON.parse(body!)].flat() as Row[]).filter(({ key, updated_at }) => {
      const known = rows.get(key);
      if (seen) return seen === `eq.${known?.updated_at}`;
      return !known || known.updated_at <= updated_at;
    });
    for (const row of written) rows.set(row.key, row);
    // Only rows that were really written come back, so the sender can tell a refused one by its
    // absence.
    return answer(written);
  },
};

const setElsewhere = (key: string, value: unknown, at: number) =>
  rows.set(key, { key, value, updated_at: new Date(at).toISOString(), device_id: 'other' });

/**
 * A new engine for each run, so whatever is remembered between two syncs must come from the
 * device's storage. The time is handed in, which lets a test give each device a clock of its own.
 */
const sync = (platform: HostPlatform, now: number) =>
  new SettingsSyncEngine(platform, { kind: 'shared' }).sync(session, now);

beforeEach(() => {
  // Preferences are read without naming a device, so what one test chose would otherwise still
  // count in the next.
  localStorage.clear();
  rows = new Map();
  textVersion = WORDS;
  posts = 0;
});

describe('settings', () => {
  it('take the account’s on the first run, and the later choice from then on', async () => {
    const device = trialDevice(net);
    writePreference(PREFERENCES.chartTheme, 'night', 400);
    setElsewhere('chart.theme', 'dusk', 1_000);
    setElsewhere('chart.complexity', 'medium', 1_000);
    setElsewhere('chart.symbolFamily', 'of tomorrow', 1_000);
    // Three rows came from elsewhere but one is applied: the theme. The complexity is already
    // 'medium' here, and the symbol family is a word this release doesn't know.
    expect(await sync(device, 500)).toMatchObject({ ok: true, applied: 1 });
    expect(readPreference(PREFERENCES.chartTheme)).toBe('dusk');
    expect(readPreference(PREFERENCES.symbolFamily)).toBe('s52');
    expect(rows.get('display.unitSystem')).toMatchObject({ value: 'metric' });
    // The unknown word is still on the account: a device that can't use a value must not replace
    // it with its own.
    expect(rows.get('chart.symbolFamily')).toMatchObject({ value: 'of tomorrow' });
    // The account's word counts as an answer also where it is what a new device has anyway.
    expect(await isSetElsewhere(device, 'ann', 'chart.complexity')).toBe(true);
    expect(await isSetElsewhere(device, 'ann', 'display.unitSystem')).toBe(false);
    posts = 0;
    // Nothing was chosen in between, so the second run is silent, even with the unusable symbol
    // family still differing.
    expect(await sync(device, 2_000)).toMatchObject({ ok: true, applied: 0, pushed: 0 });
    expect(posts).toBe(0);

    // Chosen with a clock that is slow, and still after what was seen.
    writePreference(PREFERENCES.chartTheme, 'day', 100);
    // 'day' was chosen at 100 by this clock, while the account's 'dusk' is from 1000. It is sent
    // all the same, as the user had already seen 'dusk' when choosing.
    expect(await sync(device, 100)).toMatchObject({ pushed: 1 });
    expect(rows.get('chart.theme')).toMatchObject({ value: 'day' });
    setElsewhere('chart.theme', 'night', 5_000);
    await sync(device, 6_000);
    expect(readPreference(PREFERENCES.chartTheme)).toBe('night');
  });

  it('count from when they were chosen, however late they are sent', async () => {
    const device = trialDevice(net);
    const theme = () => readPreference(PREFERENCES.chartTheme);
    await sync(device, 1_000);
    writePreference(PREFERENCES.chartTheme, 'night', 2_000);
    setElsewhere('chart.theme', 'dusk', 3_000);
    // Sent at 9000 but chosen at 2000, 'night' loses to the 'dusk' of 3000.
    await sync(device, 9_000);
    expect(theme()).toBe('dusk');
    // The same again is a later choice, too.
    writePreference(PREFERENCES.chartTheme, 'night', 10_000);
    writePreference(PREFERENCES.chartTheme, 'dusk', 12_000);
    setElsewhere('chart.theme', 'day', 11_000);
    // The device ends on 'dusk', the value it had last exchanged. Going by values alone it would
    // look unchanged and take 'day' from 11000; the choice at 12000 is what makes it win.
    await sync(device, 13_000);
    expect([theme(), rows.get('chart.theme')?.value]).toEqual(['dusk', 'dusk']);
  });

  it('that somebody chose outlast defaults once sync was off', async () => {
    const device = trialDevice(net);
    writePreference(PREFERENCES.chartTheme, 'night', 2_000);
    await sync(device, 3_000);
    rows.clear();
    // Forgets what was exchanged, not what was chosen: 'night' keeps its date of 2000 in the
    // preference itself.
    await SETTINGS_SLICE.forgetCopies(device, 'ann');
    // Another device was there first, on which nobody had chosen anything.
    setElsewhere('chart.theme', 'day', 0);
    await sync(device, 4_000);
    expect(readPreference(PREFERENCES.chartTheme)).toBe('night');
    const told = { value: 'night', updated_at: '1970-01-01T00:00:02.000Z' };
    expect(rows.get('chart.theme')).toMatchObject(told);
    // A default that nobody chose goes up with date 0, so any real choice made elsewhere is later.
    expect(rows.get('chart.complexity')?.updated_at).toBe('1970-01-01T00:00:00.000Z');
  });

  it('that keep a boat safe are asked about', async () => {
    const device = trialDevice(net);
    const store = new SettingsStore(device);
    setElsewhere('safety.showDepthWash', true, 1_000);
    await sync(device, 2_000);
    // The second run makes sure that an open question is neither applied nor overwritten just
    // because time has passed.
    await sync(device, 3_000);
    expect(readPreference(PREFERENCES.safetyDepthWash)).toBe(false);
    expect(rows.get('safety.showDepthWash')).toMatchObject({ value: true });
    const [review] = (await store.readFacts('ann')).reviews;
    expect(review).toMatchObject({ localValue: false, remoteValue: true });
    // Answered at 500 on a slow clock, against a row from 1000. The account takes `false` after
    // the next sync only because the answer is dated later than that row.
    expect(await resolveSettingReview(device, 'ann', review!, 'keepThisDevice', 500)).toBe(true);
    await sync(device, 4_000);
    expect(rows.get('safety.showDepthWash')).toMatchObject({ value: false });

    setElsewhere('safety.showDepthWash', true, 9_000);
    await sync(device, 9_500);
    const [again] = (await store.readFacts('ann')).reviews;
    expect(await resolveSettingReview(device, 'ann', again!, 'takeAccount')).toBe(true);
    expect(readPreference(PREFERENCES.safetyDepthWash)).toBe(true);
    expect((await store.readFacts('ann')).reviews).toEqual([]);
  });

  it('go up again after the account was emptied', async () => {
    const device = trialDevice(net);
    await sync(device, 1_000);
    rows.clear();
    // The device had noted its rows as sent, yet it has to notice that they are missing and send
    // them again.
    await sync(device, 2_000);
    expect(rows.size).toBe(6);
  });
});

describe('boats', () => {
  // Two devices of one user with the same boat, 1.8 m deep and already exchanged, so that both
  // have an agreed version to compare later changes with.
  async function fleet() {
    const [one, other] = [trialDevice(net), trialDevice(net)];
    const made = await createLocalBoat(one, 'ann', { name: 'Tern / 2', draftMeters: 1.8 }, 1_000);
    if (!made.ok) throw new Error();
    await sync(one, 1_100);
    expect(await sync(other, 1_200)).toMatchObject({ boatsAdopted: 1 });
    return { one, other, id: made.record.id };
  }

  it('are the same on both devices, also after one was removed', async () => {
    const { one, other, id } = await fleet();
    await updateLocalBoat(other, 'ann', id, { name: 'Arctic Tern' }, 2_000);
    await createLocalBoat(one, 'ann', { name: 'Gull' }, 2_000);
    // Three runs are needed: the first sends the new name, the second takes it and sends Gull, and
    // the third brings Gull to the other device.
    await sync(other, 2_100);
    await sync(one, 2_200);
    await sync(other, 2_300);
    const names = async (device: HostPlatform) =>
      (await listLocalBoats(device, 'ann')).map(({ name }) => name).sort();
    expect(await names(one)).toEqual(['Arctic Tern', 'Gull']);
    expect(await names(other)).toEqual(['Arctic Tern', 'Gull']);
    await deleteLocalBoat(one, 'ann', id, 3_000);
    await sync(one, 3_100);
    expect(await sync(other, 3_200)).toMatchObject({ boatsRemoved: 1 });
    expect(await names(other)).toEqual(['Gull']);
    posts = 0;
    // After the deletion both devices must come to rest, not pass the same garage back and forth.
    await sync(one, 3_300);
    await sync(other, 3_400);
    expect(posts).toBe(0);
  });

  it('in force keep their figures until the user here decides', async () => {
    const { one, other, id } = await fleet();
    await setActiveBoat(other, 'ann', id);
    await updateLocalBoat(one, 'ann', id, { draftMeters: 2.4 }, 2_000);
    await sync(one, 2_100);
    const draught = async () => (await loadActiveBoat(other, 'ann'))?.draftMeters;
    // Asked twice, because the first run stores the question and the second must keep it open
    // without adopting the figure.
    for (const now of [2_200, 2_300]) {
      expect(await sync(other, now)).toMatchObject({ boatsAdopted: 0, isAskingForBoat: true });
    }
    expect(await draught()).toBe(1.8);
    expect(rows.get('boat.garage')?.value).toContain('"draftMeters":2.4');
    const { heldBoats } = await new SettingsStore(other).readFacts('ann');
    // The clock is later than the change of 2000 here; what counts is that 1.8 goes up to the
    // account instead of being asked about again.
    await resolveBoatReview(other, 'ann', heldBoats[0]!, 'keepThisDevice', 2_400);
    expect(await sync(other, 2_500)).toMatchObject({ isAskingForBoat: false });
    expect(await draught()).toBe(1.8);
    expect(rows.get('boat.garage')?.value).toContain('"draftMeters":1.8');

    // Removed ashore, she stays under the user's feet, and doesn't come back to the account.
    await sync(one, 2_600);
    await deleteLocalBoat(one, 'ann', id, 3_000);
    await sync(one, 3_100);
    expect(await sync(other, 3_200)).toMatchObject({
      boatsRemoved: 0,
      pushed: 0,
      isBoatRemoved: true,
    });
    expect(await draught()).toBe(1.8);
    // Once she is no longer in force, the removal that was held back takes place on the next run.
    await setActiveBoat(other, 'ann', null);
    expect(await sync(other, 3_300)).toMatchObject({ boatsRemoved: 1, isBoatRemoved: false });
  });

  it('keep what was changed on either device, however wrong the clocks', async () => {
    const { one, other, id } = await fleet();
    // The first clock is far ahead. Both devices change the name, and the later date, 9000, wins;
    // draught and type were each changed on one side only, so both survive.
    await updateLocalBoat(one, 'ann', id, { draftMeters: 2.4, name: 'Arctic Tern' }, 9_000);
    await updateLocalBoat(other, 'ann', id, { type: 'First 27', name: 'Gull' }, 2_000);
    await sync(one, 9_100);
    await sync(other, 2_200);
    // Dated 2300, long before the 9000 already merged into the record, and it still has to last.
    // The motor shows up below as propulsion 'power'.
    await updateLocalBoat(other, 'ann', id, { vesselType: 'motor' }, 2_300);
    for (const device of [other, one, other]) await sync(device, 2_400);
    const boat = { draftMeters: 2.4, type: 'First 27', name: 'Arctic Tern', propulsion: 'power' };
    for (const device of [one, other]) {
      expect(await listLocalBoats(device, 'ann')).toMatchObject([boat]);
    }
  });

  it('keep what two devices send at the same moment', async () => {
    const { one, other, id } = await fleet();
    await updateLocalBoat(one, 'ann', id, { draftMeters: 2.4 }, 3_000);
    await updateLocalBoat(other, 'ann', id, { type: 'First 27' }, 2_000);
    // Both read the account before either of them writes.
    const inStep = (net: NetClient): NetClient => ({
      async request(request) {
        const answer = await net.request(request);
        // Holds back the answer to a read until both devices have asked, so each goes on to write
        // from the same old garage. Later reads find the count above 1 and pass at once.
        if (request.method === 'GET' && request.url.includes('user_setting')) await bothHaveRead();
        return answer;
      },
    });
    let readers = 0;
    const bothHaveRead = async () => {
      readers += 1;
      await vi.waitFor(() => expect(readers).toBeGreaterThan(1));
    };
    one.net = inStep(net);
    other.net = inStep(net);
    await Promise.all([sync(one, 3_100), sync(other, 2_100)]);
    // One more run each, since the device that wrote first can't yet know what the other one
    // added.
    await sync(one, 3_200);
    await sync(other, 3_200);
    for (const device of [one, other]) {
      const boat = { draftMeters: 2.4, type: 'First 27' };
      expect(await listLocalBoats(device, 'ann')).toMatchObject([boat]);
    }
  });

  it('in force are asked about until a figure in question is typed, whatever else is changed', async () => {
    const { one, other, id } = await fleet();
    await setActiveBoat(other, 'ann', id);
    const figures = { draftMeters: 2.4, underKeelMarginMeters: 0.8 };
    await updateLocalBoat(one, 'ann', id, figures, 2_000);
    await updateLocalBoat(other, 'ann', id, { airDraftMeters: 14 }, 2_000);
    await sync(one, 2_100);
    // Draught and margin are in question here. The air draught was changed on this device only, so
    // it isn't.
    await sync(other, 2_200);
    await updateLocalBoat(other, 'ann', id, { type: 'First 27' }, 2_300);
    expect(await sync(other, 2_400)).toMatchObject({ isAskingForBoat: true });
    const ours = { draftMeters: 1.8, underKeelMarginMeters: null, type: 'First 27' };
    expect(await loadActiveBoat(other, 'ann')).toMatchObject(ours);
    // The open question doesn't hold up the rest: air draught and type reach the first device,
    // while its own 2.4 and 0.8 stay.
    await sync(one, 2_500);
    const both = { ...figures, airDraftMeters: 14, type: 'First 27' };
    expect(await listLocalBoats(one, 'ann')).toMatchObject([both]);
    const { heldBoats } = await new SettingsStore(other).readFacts('ann');
    expect(heldBoats).toMatchObject([both]);

    // Typing one of the figures in question answers for all of them: 2.1 goes up, and so does this
    // device's empty margin in place of 0.8.
    await updateLocalBoat(other, 'ann', id, { draftMeters: 2.1 }, 2_600);
    expect(await sync(other, 2_700)).toMatchObject({ isAskingForBoat: false });
    await sync(one, 2_800);
    const typed = { draftMeters: 2.1, underKeelMarginMeters: null, airDraftMeters: 14 };
    expect(await listLocalBoats(one, 'ann')).toMatchObject([typed]);
  });

  it('in force are asked about again when sync was off before there was an answer', async () => {
    const { one, other, id } = await fleet();
    await setActiveBoat(other, 'ann', id);
    await updateLocalBoat(one, 'ann', id, { draftMeters: 2.4 }, 2_000);
    await sync(one, 2_100);
    expect(await sync(other, 2_200)).toMatchObject({ isAskingForBoat: true });
    // This drops the held boat and the agreed version. With nothing left to compare with, a
    // differing figure of the boat in force must still lead to a question and not to a silent
    // choice.
    await SETTINGS_SLICE.forgetCopies(other, 'ann');
    expect(await sync(other, 2_300)).toMatchObject({ isAskingForBoat: true });
    await setActiveBoat(other, 'ann', null);
    await sync(other, 2_400);
    expect(await listLocalBoats(other, 'ann')).toMatchObject([{ draftMeters: 2.4 }]);
  });

  it('that were removed stay removed when the account has been emptied', async () => {
    const { one, id } = await fleet();
    rows.clear();
    // Deleted while the account has no garage at all, so the deletion is known to this device
    // alone and must not be lost in the merge.
    await deleteLocalBoat(one, 'ann', id, 2_000);
    expect(await sync(one, 2_100)).toMatchObject({ boatsAdopted: 0 });
    expect(await listLocalBoats(one, 'ann')).toEqual([]);
  });

  it('in force with a draught typed in feet are not asked about for digits that don’t travel', async () => {
    const { one, other, id } = await fleet();
    // 5.3 ft is 1.61544 m, more digits than are sent. The other device returns the shortened
    // figure together with a new name, and that difference must not pass for a changed draught.
    await updateLocalBoat(one, 'ann', id, { draftMeters: 5.3 * 0.3048 }, 2_000);
    await setActiveBoat(one, 'ann', id);
    await sync(one, 2_100);
    await sync(other, 2_200);
    await updateLocalBoat(other, 'ann', id, { name: 'Arctic Tern' }, 2_300);
    await sync(other, 2_400);
    expect(await sync(one, 2_500)).toMatchObject({ boatsAdopted: 1, isAskingForBoat: false });
  });

  it('stay here as long as the user was told of settings only, or there are too many', async () => {
    // Version 4 is below the 5 from which the words mention boats, so settings go up and the
    // garage waits.
    textVersion = WORDS.replace('/5', '/4');
    const device = trialDevice(net);
    await createLocalBoat(device, 'ann', { name: 'Tern' }, 1_000);
    expect(await sync(device, 1_100)).toMatchObject({ garageAwaitingConsent: true });
    expect([...rows.keys()]).not.toContain('boat.garage');
    textVersion = WORDS;
    // Thirty more boats with 60 letters each in `type` alone come to 1800 characters, enough to
    // outgrow one setting.
    for (let n = 0; n < 30; n += 1) {
      await createLocalBoat(device, 'ann', { name: `Tender ${n}`, type: 'x'.repeat(60) }, 1_200);
    }
    // Zero pushed means that no part of the garage is sent: it travels whole or not at all. The
    // settings had already gone up in the run before.
    expect(await sync(device, 1_300)).toMatchObject({ garageTooLarge: true, pushed: 0 });
  });
});
