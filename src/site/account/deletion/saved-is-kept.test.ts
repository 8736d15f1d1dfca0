/*
 * Plays a long random run of saving, syncing, downloading, consenting, deleting and leaving on
 * three simulated devices of one user, against a trial backend whose line is cut now and then.
 * Each device keeps its own list of the waypoints whose saving was confirmed and which no
 * completed clearing has taken since. The run compares that list with the device's storage every
 * tenth act and again at the end. The backend and the session must exist before a Device is made,
 * because it reads the user's id as it is built.
 */
import 'fake-indexeddb/auto';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startTrial } from '../../../../services/backend/trial.ts';
import type { SyncSession } from '../../sync/sync-session.ts';

/** More by hand: ACCOUNT_TRIAL_ACTS=5000 ACCOUNT_TRIAL_SEED=7 */
const ACTS = Number(process.env.ACCOUNT_TRIAL_ACTS ?? 250);
const SEED = Number(process.env.ACCOUNT_TRIAL_SEED ?? 1);

/**
 * Hoisted because the mock's factory runs before the module's own constants exist. The session is
 * filled in later and read at each call, so all devices share one user.
 */
const USER = vi.hoisted(() => ({ session: null as SyncSession | null }));
vi.mock('../../sync/sync-session.ts', async (original) => ({
  ...(await original<object>()),
  requireSyncSession: async () => USER.session,
}));

let trial: Awaited<ReturnType<typeof startTrial>>;
beforeAll(async () => {
  trial = await startTrial();
  const member = await trial.member('ann@example.com');
  const { access_token: accessToken, user } = (await member.auth.getSession()).data.session!;
  // The slash at the end is needed: deleteServerData puts the table's name directly behind it.
  const restUrl = `${trial.url}/rest/v1/`;
  USER.session = { userId: user.id, accessToken, anonKey: trial.anonKey, restUrl };
});
afterAll(() => trial.end());

let state = SEED;
/** From 0 up to 1, the same for the same seed. */
function chance(): number {
  // Math.imul wraps to 32 bits and the mask clears the sign, so the quotient stays below 1. Seed 1
  // gives 1103527590, about 0.514, and the first pick among three devices is index 1. Downloads
  // and the cut line draw from the same sequence, so timing decides who gets which number.
  state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff;
  return state / 0x80000000;
}
const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(chance() * items.length)]!;

/** A page on a device of its own: its modules and its database are nobody else's. */
async function openDevice() {
  vi.resetModules();
  vi.stubGlobal('indexedDB', new IDBFactory());
  const { webPlatform } = await import('../../storage/platform.ts');
  // Opens the database while this device's factory is the global one; the next device replaces it.
  await webPlatform.kv.get('opens the database');
  return {
    platform: webPlatform,
    ...(await import('../../marks/waypoint-actions.ts')),
    ...(await import('../../marks/waypoint-sync-engine.ts')),
    ...(await import('../../records/account-work.ts')),
    ...(await import('../../records/endable-platform.ts')),
    ...(await import('../../sync/consent-records.ts')),
    ...(await import('../../sync/sync-worker-client.ts')),
    ...(await import('./account-teardown.ts')),
    ...(await import('./deletion-runs.ts')),
  };
}

class Device {
  readonly at: Awaited<ReturnType<typeof openDevice>>;
  readonly userId = USER.session!.userId;
  /** What was answered with "saved", and not removed by the user since. */
  readonly saved = new Set<string>();
  #asked = new Set<string>();
  #named = 0;

  constructor(at: Device['at']) {
    this.at = at;
    const { records } = at.platform;
    const { clearAll } = records;
    // Only names asked for before the clearing began are struck off. If mark 1 is saved and mark 2
    // is asked for while clearAll runs, mark 1 is forgiven and mark 2 must still be found. A
    // clearing that throws strikes off nothing.
    records.clearAll = async (...given) => {
      const before = [...this.#asked];
      await clearAll(...given);
      // The user has asked for it. What was saved after this moment is no part of it.
      for (const name of before) this.saved.delete(name);
      for (const name of before) this.#asked.delete(name);
    };
  }

  async save(): Promise<void> {
    this.#named += 1;
    const name = `mark ${this.#named}`;
    this.#asked.add(name);
    const place = { name, lat: 42, lon: -71, note: null };
    const answer = await this.at.createLocalWaypoint(this.at.platform, this.userId, place);
    // A name no longer in #asked was cleared while its save was under way, so its "saved" promises
    // nothing.
    if (answer.ok && this.#asked.has(name)) this.saved.add(name);
  }

  sync = (): Promise<unknown> =>
    this.at.atWork((session, platform) => new this.at.WaypointSyncEngine(platform).sync(session));

  allow = (): Promise<unknown> =>
    this.at.grantConsent(this.at.WAYPOINT_SLICE, this.at.platform, USER.session!);

  /** Of the charts, for which the service may never answer. */
  async download(): Promise<void> {
    const { platform, end } = this.at.endablePlatform(this.at.platform);
    const rest = () => {
      end();
      return late;
    };
    const endWork = this.at.workFor(this.userId, { writer: 'download', rest });
    // Writes up to 100 ms later, possibly after the work was told to rest, and through the endable
    // platform rather than the device's own.
    const late = new Promise((done) => setTimeout(done, chance() * 100)).then(() =>
      platform.records.put('offline_pack', `${this.userId}:a`, {}),
    );
    await late.finally(endWork);
  }

  deleteData = (): Promise<unknown> =>
    this.at.deleteMyData(this.at.platform, USER.session!, {
      bucket: () => ({ list: async () => [], remove: async () => 0 }) as never,
    });

  leaveAndComeBack = (): Promise<unknown> =>
    this.at.forgetAccountData(this.at.platform, this.userId);

  async missing(): Promise<string[]> {
    const kept = await this.at.listLocalWaypoints(this.at.platform, this.userId);
    const names = new Set(kept.map(({ name }) => name));
    // Looks one way only: a stored waypoint whose answer is still awaited is no error.
    return [...this.saved].filter((name) => !names.has(name));
  }
}

it('keeps all that was answered with "saved", whatever is deleted, left or cut off meanwhile', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const wait = globalThis.setTimeout;
  // Work that hangs is waited for in earnest elsewhere.
  vi.stubGlobal('setTimeout', (act: () => void, ms = 0, ...given: []) =>
    wait(act, ms >= 2_000 && ms < 3_000 ? 20 : ms, ...given),
  );
  // Taken before the stub goes in, which would otherwise call itself.
  const request = globalThis.fetch;
  let isCut = false;
  vi.stubGlobal('fetch', (...given: Parameters<typeof fetch>) =>
    isCut && chance() < 0.7 ? Promise.reject(new TypeError('cut')) : request(...given),
  );
  const devices = [
    new Device(await openDevice()),
    new Device(await openDevice()),
    new Device(await openDevice()),
  ];
  const counts = { saved: 0, ended: 0 };
  const under = new Set<Promise<unknown>>();
  for (let act = 0; act < ACTS; act += 1) {
    const device = pick(devices);
    const luck = chance();
    // The same number also chooses the act: 0.03 flips the line and then saves.
    if (luck < 0.05) isCut = !isCut;
    const doing = (
      luck < 0.6
        ? device.save()
        : luck < 0.8
          ? device.sync()
          : luck < 0.88
            ? device.download()
            : luck < 0.92
              ? device.allow()
              : luck < 0.96
                ? device.deleteData()
                : device.leaveAndComeBack()
    ).catch(() => undefined);
    under.add(doing);
    // Failures were turned into undefined above, so every act leaves the set, whether it worked or
    // not.
    void doing.then(() => under.delete(doing));
    // Several things are under way at a time, on each device.
    if (under.size > 6) await Promise.race(under);
    if (act % 10 === 0)
      for (const each of devices) expect(await each.missing(), `after act ${act}`).toEqual([]);
  }
  // The line is restored first, so that what is still under way can end.
  isCut = false;
  await Promise.all(under);
  for (const each of devices) {
    expect(await each.missing()).toEqual([]);
    counts.saved += each.saved.size;
  }
  // Without a single save kept, the checks above would pass on empty lists.
  expect(counts.saved).toBeGreaterThan(0);
  vi.unstubAllGlobals();
});
