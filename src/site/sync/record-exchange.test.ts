/*
 * Runs the real mark and route engines on trial devices against one trial backend, and checks what
 * each run reports, what the devices hold and what the tables contain. The backend serves the
 * whole file, so each test signs up an account of its own. Devices of one account share a session
 * but not their local stores, so an edit reaches another device only when both have synced, in
 * that order. Lost answers, cut lines and edits in the middle of a run are staged by putting
 * another client in `platform.net` and, where the test goes on normally, putting `webNet` back.
 */
import * as v from 'valibot';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { startTrial } from '../../../services/backend/trial.ts';
import { addedLater, readerOf, record } from '../../lib/schema.ts';
import { type NetClient, webNet } from '../device/net-client.ts';
import {
  createLocalWaypoint,
  createLocalWaypoints,
  deleteLocalWaypoint,
  listLocalWaypoints,
  moveLocalWaypoint,
  renameLocalWaypoint,
  renoteLocalWaypoint,
} from '../marks/waypoint-actions.ts';
import { WAYPOINT_COLUMNS } from '../marks/waypoint-columns.ts';
import { WaypointSyncEngine } from '../marks/waypoint-sync-engine.ts';
import { accountRecords } from '../records/account-records.ts';
import { revise, SYNCED_MEMBERS } from '../records/synced-record.ts';
import {
  appendMarkToRoute,
  createLocalRoute,
  deleteLocalRoute,
  pruneRoutesForDeletedMark,
  renameLocalRoute,
} from '../routes/route-actions.ts';
import { visibleRoutes } from '../routes/route-model.ts';
import { routeStore } from '../routes/route-store.ts';
import { RouteSyncEngine } from '../routes/route-sync-engine.ts';
import { readDeviceId } from '../storage/device-id.ts';
import type { HostPlatform } from '../storage/platform.ts';
import { grantConsent, ROUTE_SLICE, WAYPOINT_SLICE, withdrawConsent } from './consent-records.ts';
import { readRecordNews } from './record-news.ts';
import type { SyncOutcome } from './record-sync.ts';
import { rowsWith } from './row-forms.ts';
import { readCursor } from './sync-cursor.ts';
import { runExchange } from './sync-run.ts';
import type { SyncSession } from './sync-session.ts';
import type { SyncedKind } from './synced-kind.ts';
import { trialDevice } from './trial-device.fixture.ts';

/**
 * Set in `beforeAll`, so it can be used inside tests but not in the tables given to `it.each`,
 * which are read earlier.
 */
let trial: Awaited<ReturnType<typeof startTrial>>;

beforeAll(async () => {
  trial = await startTrial();
});
afterAll(() => trial.end());

/**
 * The name becomes the account's address and must be unique in the file. Tests with several cases
 * therefore add a suffix, such as "kim-1-10" and "kim-1-20", where the last figure is the length
 * of the case's wording.
 */
async function signUp(name: string): Promise<SyncSession> {
  const member = await trial.member(`${name}@example.com`);
  const { access_token: accessToken, user } = (await member.auth.getSession()).data.session!;
  return {
    userId: user.id,
    accessToken,
    anonKey: trial.anonKey,
    restUrl: `${trial.url}/rest/v1/`,
  };
}

/**
 * One installation of the app. Both engines are built once on the same platform object, so a
 * client swapped in later reaches them too.
 */
class Device {
  readonly session: SyncSession;
  readonly platform: HostPlatform = trialDevice(webNet);
  readonly marks = new WaypointSyncEngine(this.platform);
  readonly routes = new RouteSyncEngine(this.platform);
  /**
   * Taken once when the device is made and not moved on by `sync`; a test that needs a later time
   * has to set it.
   */
  clock = Date.now();

  constructor(session: SyncSession) {
    this.session = session;
  }

  /**
   * Marks come first in the result and routes second, which is why tests pick `[0]` or `[1]`. The
   * runs follow one another, so if the marks' run throws, routes aren't exchanged at all.
   */
  async sync(): Promise<SyncOutcome[]> {
    return [
      await this.marks.sync(this.session, this.clock),
      await this.routes.sync(this.session, this.clock),
    ];
  }

  /**
   * One text per visible mark or route, sorted, so that devices can be compared by count or by
   * wording. `join` turns a missing note into nothing, which leaves "id | name | ".
   */
  async content() {
    const { userId } = this.session;
    const marks = await listLocalWaypoints(this.platform, userId);
    const routes = visibleRoutes(await routeStore(this.platform).list(userId));
    const texts = [
      ...marks.map(({ id, name, note }) => [id, name, note].join(' | ')),
      ...routes.map(({ id, name }) => [id, name].join(' | ')),
    ];
    return texts.sort();
  }
}

/** What is sent arrives, and nobody hears of it. */
const losesAnswers: NetClient = {
  async request(request) {
    // Awaited before the throw: by then the backend has dealt with the rows, while the device must
    // assume that they may not have arrived. Reads pass unharmed.
    const answer = await webNet.request(request);
    if (request.url.includes('/rpc/push')) throw new Error('lost');
    return answer;
  },
};

const losesRequests: NetClient = {
  // The opposite case: the throw comes before the request leaves, so the account stays as it was.
  // To the engine both look like a failed push.
  request(request) {
    if (request.url.includes('/rpc/push')) throw new Error('no line');
    return webNet.request(request);
  },
};

describe('marks', () => {
  it('go up in batches once they may, and come down page by page', async () => {
    const session = await signUp('ben');
    const { userId } = session;
    const asked: string[] = [];
    const net: NetClient = {
      request(request) {
        // Requests without a body count as an empty object, so only those that carry rows are
        // noted.
        const { p_rows: rows } = JSON.parse(request.body ?? '{}');
        if (rows) asked.push(`sent ${rows.length}`);
        return webNet.request(request);
      },
    };
    const platform = trialDevice(net);
    const engine = new WaypointSyncEngine(platform);
    const marks = Array.from({ length: 1_200 }, (_, n) => ({ name: `Buoy ${n}`, lat: 1, lon: 2 }));
    await createLocalWaypoints(platform, userId, marks);
    // The database would refuse this one, and all that came with it.
    await createLocalWaypoint(platform, userId, { name: 'Half \ud83d', lat: 1, lon: 2 });
    // Without consent a run is no failure: it ends well, gives its reason and sends nothing.
    expect(await engine.sync(session)).toMatchObject({ ok: true, reason: 'consent-not-granted' });
    expect(asked).toEqual([]);
    await grantConsent(WAYPOINT_SLICE, platform, session);
    // There are 1,201 marks on the device. The one with half a character pair is left out, and the
    // run is still a success.
    expect(await engine.sync(session)).toMatchObject({ ok: true, pushed: 1_200 });
    // 1,200 rows in batches of at most 500 make 500, 500 and 200. `splice(0)` also empties the
    // list, so the check after the next run sees only what that run sent.
    expect(asked.splice(0)).toEqual(['sent 500', 'sent 500', 'sent 200']);
    expect(await engine.sync(session)).toMatchObject({ ok: true, applied: 0, pushed: 0 });
    expect(asked).toEqual([]);

    // Written in one go, all rows have nearly the same time.
    const other = trialDevice(webNet);
    // Pages that were told apart by time alone could skip or repeat rows here. Exactly 1,200
    // pulled and applied shows that neither happens.
    const outcome = await new WaypointSyncEngine(other).sync(session);
    expect(outcome).toMatchObject({ pulled: 1_200, applied: 1_200, pushed: 0 });
  });

  it('are looked for without being read', async () => {
    const session = await signUp('joe');
    const { userId } = session;
    const [one, other] = [new Device(session), new Device(session)];
    const news = ({ platform }: Device) => readRecordNews(WAYPOINT_SLICE, platform, session);
    await grantConsent(WAYPOINT_SLICE, one.platform, session);
    const made = await createLocalWaypoint(one.platform, userId, { name: 'Reef', lat: 1, lon: 2 });
    // Asking changes nothing: the mark is still waiting to be sent afterwards, and the sync below
    // sends it.
    expect(await news(one)).toEqual({ toTake: false, toSend: true });
    await one.sync();
    expect(await news(other)).toEqual({ toTake: true, toSend: false });
    await other.sync();
    expect(await news(other)).toEqual({ toTake: false, toSend: false });
    const { id } = made.ok ? made.record : { id: '' };
    for (const { platform } of [one, other]) {
      // The device's own id serves as the new name, so the two edits are sure to differ and the
      // second device to sync meets a real conflict.
      await renameLocalWaypoint(platform, userId, id, await readDeviceId(platform.kv));
    }
    await one.sync();
    await other.sync();
    // Held back until the user edits it once more.
    expect(await news(other)).toEqual({ toTake: false, toSend: false });
  });

  it('beyond what the account can take hold up no other', async () => {
    const device = new Device(await signUp('flo'));
    await grantConsent(WAYPOINT_SLICE, device.platform, device.session);
    // `not valid` spares the rows that are already in the table from the check, but new ones are
    // held to it. The table is shared, so the constraint has to go again before other tests run.
    await trial.sql(`alter table waypoint add constraint small check (name <> 'Vast') not valid`);
    const marks = ['Vast', 'Reef'].map((name) => ({ name, lat: 1, lon: 2 }));
    await createLocalWaypoints(device.platform, device.session.userId, marks);
    const [outcome] = await device.sync();
    // Both marks go up in the same run. The refused one doesn't take the other with it: 1 is
    // pushed, and the outcome still reports the refusal.
    expect(outcome).toMatchObject({ ok: false, reason: 'rows-refused', pushed: 1 });
    await trial.sql('alter table waypoint drop constraint small');
    // The refused mark stayed due on the device, so it goes up without another edit as soon as the
    // table accepts it.
    expect((await device.sync())[0]).toMatchObject({ ok: true, pushed: 1 });
  });

  it('keep in the account what a device has no column for', async () => {
    const device = new Device(await signUp('hal'));
    const { platform, session } = device;
    await grantConsent(WAYPOINT_SLICE, platform, session);
    const reef = { name: 'Reef', lat: 1, lon: 2 };
    const made = await createLocalWaypoint(platform, session.userId, reef);
    await device.sync();
    // Added after the mark was sent, so the device holds no value for it and can't name it when it
    // pushes.
    await trial.sql('alter table waypoint add column trial_colour text');
    await trial.sql(`update waypoint set trial_colour = 'red' where user_id = '${session.userId}'`);
    const { id } = made.ok ? made.record : { id: '' };
    // The push that follows replaces the name. If it wrote whole rows, the colour would be lost
    // with it.
    await renameLocalWaypoint(platform, session.userId, id, 'Kelp reef');
    expect((await device.sync())[0]).toMatchObject({ ok: true, pushed: 1 });
    const kept = await trial.sql(
      'select name, trial_colour from waypoint where trial_colour is not null',
    );
    // Dropped before the check, so that a failing expectation doesn't leave the column behind for
    // the tests after it.
    await trial.sql('alter table waypoint drop column trial_colour');
    expect(kept).toEqual([{ name: 'Kelp reef', trial_colour: 'red' }]);
  });

  it('keep a column that is new to this release, and show no conflict over it', async () => {
    const device = new Device(await signUp('mia'));
    const { platform, session } = device;
    const { userId } = session;
    await grantConsent(WAYPOINT_SLICE, platform, session);
    const made = await createLocalWaypoints(
      platform,
      userId,
      ['Reef', 'Pier'].map((name) => ({ name, lat: 1, lon: 2 })),
    );
    const [reef = '', pier = ''] = made.map((each) => (each.ok ? each.record.id : ''));
    await device.sync();
    await trial.sql('alter table waypoint add column trial_colour text');
    await trial.sql(`update waypoint set trial_colour = 'red' where user_id = '${userId}'`);
    // Edited while the device still lacks the column: the local record has a newer name, and the
    // account's row has a colour that the record knows nothing of.
    await renameLocalWaypoint(platform, userId, reef, 'Kelp reef');

    const columns = { ...WAYPOINT_COLUMNS, trialColour: addedLater(v.string()) };
    const mark = readerOf(record({ ...SYNCED_MEMBERS, ...columns }));
    // The same table, push path and record namespace as the real kind, but with one more column.
    // It stands for a newer release that opens the records an older one has stored.
    const kind: SyncedKind<NonNullable<ReturnType<typeof mark>>> = {
      table: 'waypoint',
      pushPath: 'rpc/push_waypoints_if_unchanged',
      store: accountRecords('waypoint', mark),
      ...rowsWith(columns),
      isPushable: () => true,
    };
    // The trial's tables are read by the columns that they had at its start.
    const rows = `select to_jsonb(w) as row from waypoint w where user_id = '${userId}'`;
    // The request still goes out, and only the rows in its answer are exchanged for ones read by
    // SQL, which include the new column. Pushes and their answers pass unchanged.
    platform.net = {
      async request(request) {
        const answer = await webNet.request(request);
        const isReading = request.url.includes('/waypoint?');
        return isReading
          ? { ...answer, json: (await trial.sql(rows)).map((each) => each.row) }
          : answer;
      },
    };
    const { cursorKey } = WAYPOINT_SLICE;
    const cursor = await readCursor(platform.kv, cursorKey, userId);
    // Both runs get the cursor that was read above, not one read anew in between.
    const run = () =>
      runExchange(kind, platform, session, { cursor, cursorKey, acts: [] }, Date.now());
    // The account's row differs from the record only by the column it lacked. That is filled in
    // beside the unsent name, so there is no conflict and one push.
    expect(await run()).toMatchObject({ ok: true, pushed: 1, conflicts: [] });
    expect(await kind.store(platform).get(userId, reef)).toMatchObject({ trialColour: 'red' });

    // Clearing a value is an edit like any other. "Pier" was red too, so its absence from the
    // query below shows that null was sent, whereas a column the device doesn't know is left
    // alone.
    await kind.store(platform).edit(userId, pier, (kept) => ({
      ok: true,
      record: revise(kept, { now: 1, deviceId: 'd' }, { trialColour: null }),
    }));
    expect(await run()).toMatchObject({ ok: true, pushed: 1 });
    const left = await trial.sql(
      'select name, trial_colour from waypoint where trial_colour is not null',
    );
    await trial.sql('alter table waypoint drop column trial_colour');
    expect(left).toEqual([{ name: 'Kelp reef', trial_colour: 'red' }]);
  });

  it('edited on two devices wait for the next edit, and then both versions stay', async () => {
    const session = await signUp('cat');
    const { userId } = session;
    const [one, other] = [new Device(session), new Device(session)];
    await grantConsent(WAYPOINT_SLICE, one.platform, session);
    const made = await createLocalWaypoint(one.platform, userId, { name: 'Reef', lat: 1, lon: 2 });
    const { id } = made.ok ? made.record : { id: '' };
    await one.sync();
    await other.sync();
    await renameLocalWaypoint(one.platform, userId, id, 'Kelp reef');
    await renameLocalWaypoint(other.platform, userId, id, 'Rocky reef');
    await one.sync();
    // "Kelp reef" reached the account first, so "Rocky reef" is held back. The second run must
    // give the same answer: waiting alone neither settles the conflict nor sends the local version
    // over the other one.
    expect((await other.sync())[0]).toMatchObject({ pushed: 0, conflicts: [id] });
    expect((await other.sync())[0]).toMatchObject({ pushed: 0, conflicts: [id] });
    // Touching the note is enough, since any edit by the user answers for the record. Two rows go
    // up then: the edited version and the one that it would have replaced.
    await renoteLocalWaypoint(other.platform, userId, id, 'Dries');
    expect((await other.sync())[0]).toMatchObject({ pushed: 2, conflicts: [] });
    // This device fills the account anew with the version that the user has answered for.
    await withdrawConsent(WAYPOINT_SLICE, one.platform, session);
    await grantConsent(WAYPOINT_SLICE, one.platform, session);
    await one.sync();
    // The account was filled again from the first device, yet the user has already answered for
    // this pair of versions. Asking once more would end in a third copy.
    expect((await other.sync())[0]).toMatchObject({ conflicts: [] });
    await one.sync();
    const names = (await listLocalWaypoints(one.platform, userId)).map(({ name }) => name);
    expect(names.sort()).toEqual(['Kelp reef', 'Rocky reef']);
  });

  it('come back to an account that was emptied from elsewhere', async () => {
    const session = await signUp('dan');
    const { userId } = session;
    const [one, other] = [new Device(session), new Device(session)];
    await grantConsent(WAYPOINT_SLICE, one.platform, session);
    await createLocalWaypoint(one.platform, userId, { name: 'Reef', lat: 1, lon: 2 });
    await one.sync();
    // Withdrawing on the second device removes the rows from the account, while the first still
    // believes that its mark is there.
    await withdrawConsent(WAYPOINT_SLICE, other.platform, session);
    expect((await one.sync())[0]).toMatchObject({ reason: 'consent-not-granted' });
    await grantConsent(WAYPOINT_SLICE, other.platform, session);
    // Pushed a second time without an edit: the device has to notice that the account was emptied
    // and treat its own records as unsent.
    expect((await one.sync())[0]).toMatchObject({ ok: true, pushed: 1 });
    expect((await other.sync())[0]).toMatchObject({ ok: true, applied: 1 });
  });

  it.each([
    { first: 0, emptied: 'off and on' },
    { first: 1, emptied: 'off and on' },
    { first: 1, emptied: 'off and on elsewhere' },
  ])(
    'removed while the account was emptied ($emptied) stay removed, device $first syncing first',
    async ({ first, emptied }) => {
      const session = await signUp(`kim-${first}-${emptied.length}`);
      const { userId } = session;
      const [one, other, away] = [new Device(session), new Device(session), new Device(session)];
      await grantConsent(WAYPOINT_SLICE, one.platform, session);
      const made = await createLocalWaypoints(
        one.platform,
        userId,
        ['Reef', 'Pier', 'Buoy'].map((name) => ({ name, lat: 1, lon: 2 })),
      );
      const [reef = '', pier = ''] = made.map((each) => (each.ok ? each.record.id : ''));
      await one.sync();
      await other.sync();
      // In the third case a device that takes no part in the edits does the switching, so the
      // device that removes the marks has to learn of the emptying by syncing.
      const switching = emptied === 'off and on' ? one : away;
      await withdrawConsent(WAYPOINT_SLICE, switching.platform, session);
      // "Reef" is removed and nobody edits it, so it must not return from the other device's copy.
      // "Pier" is removed too, but renamed by a device that doesn't know of the removal, so the
      // edit wins. "Buoy" is left alone and shows that untouched marks survive.
      await deleteLocalWaypoint(one.platform, userId, reef);
      await deleteLocalWaypoint(one.platform, userId, pier);
      await renameLocalWaypoint(other.platform, userId, pier, 'New pier');
      await grantConsent(WAYPOINT_SLICE, switching.platform, session);
      // With `first` at 1 the order is 1, 0, 1, 0. Each device needs a second turn to learn what
      // the other sent after its first.
      for (const turn of [first, 1 - first, first, 1 - first]) await [one, other][turn]!.sync();
      for (const { platform } of [one, other]) {
        const names = (await listLocalWaypoints(platform, userId)).map(({ name }) => name);
        expect(names.sort()).toEqual(['Buoy', 'New pier']);
      }
    },
  );

  it.each(['before', 'after'])(
    'keep every version when an emptied account uses revisions again, with an edit settled %s that',
    async (settled) => {
      const session = await signUp(`eve-${settled}`);
      const { userId } = session;
      const [one, other, away] = [new Device(session), new Device(session), new Device(session)];
      await grantConsent(WAYPOINT_SLICE, one.platform, session);
      const reef = { name: 'Reef', lat: 1, lon: 2 };
      const made = await createLocalWaypoint(one.platform, userId, reef);
      const { id } = made.ok ? made.record : { id: '' };
      // All three start from the same revision of the mark, so each rename below is made without
      // knowledge of the other two.
      for (const device of [one, other, away]) await device.sync();
      const rename = ({ platform }: Device, name: string) =>
        renameLocalWaypoint(platform, userId, id, name);
      await rename(one, 'Kelp reef');
      await rename(other, 'Rocky reef');
      await rename(away, 'Drying reef');
      await one.sync();
      expect((await other.sync())[0]).toMatchObject({ conflicts: [id] });

      // Withdrawing removes the account's rows and granting lets them be sent again. New rows may
      // then bear revisions that devices remember for other contents.
      const empty = async () => {
        await withdrawConsent(WAYPOINT_SLICE, one.platform, session);
        await grantConsent(WAYPOINT_SLICE, one.platform, session);
      };
      if (settled === 'after') await empty();
      await rename(other, 'Rocky shoal');
      // Reads still work but each POST fails, so the device settles the conflict locally and can't
      // deliver the result. The emptying comes before or after this state, depending on the case.
      other.platform.net = {
        request: (request) =>
          request.method === 'POST' ? Promise.reject(new Error('cut')) : webNet.request(request),
      };
      await expect(other.sync()).rejects.toThrow('cut');
      other.platform.net = webNet;
      if (settled === 'before') await empty();

      // This one gets the revision that "Kelp reef" had.
      expect((await away.sync())[0]).toMatchObject({ ok: true, conflicts: [] });
      // Equal revisions don't mean equal contents here. Taking "Drying reef" for the version
      // already answered for would overwrite it, so the device must hold back again.
      expect((await other.sync())[0]).toMatchObject({ conflicts: [id] });
      await rename(other, 'Rocky bank');
      expect((await other.sync())[0]).toMatchObject({ conflicts: [] });
      await away.sync();
      const names = (await listLocalWaypoints(away.platform, userId)).map(({ name }) => name);
      // One version from each device: "Rocky bank" is the last edit on the second one, and the
      // first one's name survives although its row was removed with the account's contents.
      expect(names.sort()).toEqual(['Drying reef', 'Kelp reef', 'Rocky bank']);
    },
  );

  it.each([
    { edited: 'while the emptied account is read', status: 200 },
    { edited: 'after the emptied account could not be read', status: 503 },
  ])('are weighed against the new versions when edited $edited', async ({ status }) => {
    const session = await signUp(`fay-${status}`);
    const { userId } = session;
    const [one, other, away] = [new Device(session), new Device(session), new Device(session)];
    await grantConsent(WAYPOINT_SLICE, one.platform, session);
    const reef = { name: 'Reef', lat: 1, lon: 2 };
    const made = await createLocalWaypoint(one.platform, userId, reef);
    const { id } = made.ok ? made.record : { id: '' };
    await one.sync();
    await away.sync();
    await renameLocalWaypoint(one.platform, userId, id, 'Kelp reef');
    await renameLocalWaypoint(away.platform, userId, id, 'Drying reef');
    await one.sync();
    // Now this device holds "Kelp reef" as the account's version, with no edit of its own yet.
    await other.sync();
    await withdrawConsent(WAYPOINT_SLICE, one.platform, session);
    await grantConsent(WAYPOINT_SLICE, one.platform, session);
    // The emptied account is filled with a version that the second device has not seen, so its
    // next edit is based on something that is no longer there.
    await away.sync();

    other.platform.net = {
      async request(request) {
        const answer = await webNet.request(request);
        if (!request.url.includes('/waypoint?')) return answer;
        // The rename falls between the arrival of the rows and their use by the engine, so the
        // engine must not go by the record as it was when the run began. With 503 the rows are
        // withheld as well, and the edit is made before they are known.
        await renameLocalWaypoint(other.platform, userId, id, 'Rocky reef');
        return { ...answer, status, ok: status === 200 };
      },
    };
    // The outcome isn't checked, because the two cases may end differently; what counts is that
    // the next run finds the conflict and sends nothing.
    await other.marks.sync(session);
    other.platform.net = webNet;
    expect(await other.marks.sync(session)).toMatchObject({ pushed: 0, conflicts: [id] });
  });
});

it.each([
  { off: ROUTE_SLICE, left: [1, 0] },
  { off: WAYPOINT_SLICE, left: [0, 0] },
])(
  'leaves $left marks and routes in the account when sync of "$off.table" is turned off',
  async ({ off, left }) => {
    const session = await signUp(`guy-${off.table}`);
    const { userId } = session;
    const device = new Device(session);
    const { platform } = device;
    for (const slice of [WAYPOINT_SLICE, ROUTE_SLICE]) await grantConsent(slice, platform, session);
    const made = await createLocalWaypoint(platform, userId, { name: 'Reef', lat: 1, lon: 2 });
    const waypointIds = made.ok ? [made.record.id] : [];
    await createLocalRoute(platform, userId, { name: 'Run', waypointIds });
    const inAccount = async () => {
      // `count` gives a bigint, which a driver may hand over as text; the cast makes sure that
      // plain numbers are compared.
      const kept = `select (select count(*)::int from waypoint where user_id = '${userId}') as marks,
      (select count(*)::int from route where user_id = '${userId}') as routes`;
      const [counts] = await trial.sql(kept);
      return [counts?.marks, counts?.routes];
    };
    await device.sync();
    expect(await inAccount()).toEqual([1, 1]);
    await withdrawConsent(off, platform, session);
    // A run after the withdrawal must not fill the account again from the local records.
    await device.sync();
    expect(await inAccount()).toEqual(left);
    // Turning sync off concerns the account alone: the mark and the route both stay on the device.
    expect(await device.content()).toHaveLength(2);
  },
);

it('a mark deleted on one device leaves the routes that another one knows only from before', async () => {
  const session = await signUp('ida');
  const { userId } = session;
  const [home, phone] = [new Device(session), new Device(session)];
  for (const slice of [WAYPOINT_SLICE, ROUTE_SLICE])
    await grantConsent(slice, home.platform, session);
  const marks = ['Reef', 'Pier', 'Buoy'].map((name) => ({ name, lat: 1, lon: 2 }));
  const made = await createLocalWaypoints(home.platform, userId, marks);
  const [reef = '', pier = '', buoy = ''] = made.map((one) => (one.ok ? one.record.id : ''));
  // The last id belongs to no mark. It must stay, because a route may arrive before a mark it
  // leads over, and an unknown mark isn't a deleted one.
  const route = { name: 'Run', waypointIds: [reef, pier, 'on-its-way'] };
  const drawn = await createLocalRoute(home.platform, userId, route);
  await home.sync();
  await phone.sync();
  await appendMarkToRoute(home.platform, userId, drawn.ok ? drawn.record.id : '', buoy);
  // Only the mark is deleted; the test doesn't prune the routes itself, so it is left to the sync
  // to take the mark out of them on both devices.
  await deleteLocalWaypoint(home.platform, userId, reef);
  await home.sync();
  expect((await phone.sync())[1]).toMatchObject({ ok: true, conflicts: [] });
  for (const { platform } of [home, phone]) {
    const [kept] = await routeStore(platform).list(userId);
    // From reef, pier, "on-its-way" and the appended buoy only reef is gone, and the order of the
    // others is kept.
    expect(kept?.waypointIds).toEqual([pier, 'on-its-way', buoy]);
  }
  // Both devices reached the same list by themselves. If either counted that as an edit, the
  // routes would go back and forth, and this run would not be idle.
  expect((await home.sync())[1]).toMatchObject({ applied: 0, pushed: 0, conflicts: [] });
});

it('a mark that was moved before another device deleted it stays in its route', async () => {
  const session = await signUp('pia');
  const { userId } = session;
  const [home, phone] = [new Device(session), new Device(session)];
  for (const slice of [WAYPOINT_SLICE, ROUTE_SLICE])
    await grantConsent(slice, home.platform, session);
  const made = await createLocalWaypoint(home.platform, userId, { name: 'Reef', lat: 1, lon: 2 });
  const reef = made.ok ? made.record.id : '';
  await createLocalRoute(home.platform, userId, { name: 'Out', waypointIds: [reef] });
  await home.sync();
  await phone.sync();
  await moveLocalWaypoint(home.platform, userId, reef, 1.1, 2);
  await home.sync();
  // This device has not heard of the move, so its removal refers to an older version and has to
  // give way to the edit.
  await deleteLocalWaypoint(phone.platform, userId, reef);
  // Routes may be exchanged before marks.
  await phone.routes.sync(session, phone.clock);
  for (const device of [phone, home, phone]) await device.sync();
  for (const { platform } of [home, phone]) {
    expect(await listLocalWaypoints(platform, userId)).toMatchObject([{ lat: 1.1 }]);
    expect(await routeStore(platform).list(userId)).toMatchObject([{ waypointIds: [reef] }]);
  }
});

it('a mark deleted elsewhere neither brings back a deleted route nor settles a held one', async () => {
  const session = await signUp('lea');
  const { userId } = session;
  const [home, phone] = [new Device(session), new Device(session)];
  for (const slice of [WAYPOINT_SLICE, ROUTE_SLICE])
    await grantConsent(slice, home.platform, session);
  const made = await createLocalWaypoint(home.platform, userId, { name: 'Reef', lat: 1, lon: 2 });
  const reef = made.ok ? made.record.id : '';
  const routes = ['Out', 'Back'].map((name) => ({ name, waypointIds: [reef] }));
  const drawn = [];
  // Created one after the other, so the ids in `drawn` have the order of the names.
  for (const route of routes) drawn.push(await createLocalRoute(home.platform, userId, route));
  const [out = '', back = ''] = drawn.map((each) => (each.ok ? each.record.id : ''));
  await home.sync();
  await phone.sync();
  await deleteLocalRoute(home.platform, userId, out);
  await renameLocalRoute(home.platform, userId, back, 'Home');
  await renameLocalRoute(phone.platform, userId, back, 'Back again');
  await home.sync();
  // Both devices renamed "Back", and home sent its name first, so the phone's is held. The removal
  // of "Out" arrives in the same run.
  expect((await phone.sync())[1]).toMatchObject({ conflicts: [back] });
  await deleteLocalWaypoint(phone.platform, userId, reef);
  // Pruning changes the held route on this device, but it isn't the user's answer to the conflict.
  // The next run must therefore still list the route as held and not send both versions.
  await pruneRoutesForDeletedMark(phone.platform, userId, reef);
  expect((await phone.sync())[1]).toMatchObject({ conflicts: [back] });
  await home.sync();
  const names = async ({ platform }: Device) =>
    visibleRoutes(await routeStore(platform).list(userId)).map(({ name }) => name);
  // Each device keeps its own name for the held route, and "Out" is back on neither, although it
  // led over the deleted mark as well.
  expect(await names(home)).toEqual(['Home']);
  expect(await names(phone)).toEqual(['Back again']);
});

it.each(['', 'renamed since', 'renamed by who removes them'])(
  'a route and a mark stay removed though the answer to their maker was lost %s',
  async (edited) => {
    const session = await signUp(`oli-${edited.length}`);
    const { userId } = session;
    const [home, phone] = [new Device(session), new Device(session)];
    for (const slice of [WAYPOINT_SLICE, ROUTE_SLICE])
      await grantConsent(slice, home.platform, session);
    const made = await createLocalWaypoint(home.platform, userId, { name: 'Reef', lat: 1, lon: 2 });
    const drawn = await createLocalRoute(home.platform, userId, { name: 'Out' });
    const [reef, out] = [made, drawn].map((each) => (each.ok ? each.record.id : ''));
    // Renamed before anything was sent, so the first version that the account gets is already an
    // edited one.
    await renameLocalWaypoint(home.platform, userId, reef!, 'Kelp reef');
    home.platform.net = losesAnswers;
    // The engines are called one by one because `sync` of the device would stop at the first throw
    // and leave the route unsent.
    await expect(home.marks.sync(session)).rejects.toThrow('lost');
    await expect(home.routes.sync(session)).rejects.toThrow('lost');
    home.platform.net = webNet;
    // The phone receives both although home doesn't know that they arrived. Its removals below
    // thus refer to exactly the versions that home still regards as unsent.
    await phone.sync();
    if (edited === 'renamed by who removes them') {
      await renameLocalWaypoint(phone.platform, userId, reef!, 'Rock');
      await renameLocalRoute(phone.platform, userId, out!, 'Back');
    }
    await deleteLocalWaypoint(phone.platform, userId, reef!);
    await deleteLocalRoute(phone.platform, userId, out!);
    await phone.sync();
    const isEdited = edited === 'renamed since';
    // This is an edit that the phone can't have seen when it removed them, so both come back.
    // Without it, home must understand that its unsent versions are the very ones that were
    // removed.
    if (isEdited) {
      await renameLocalWaypoint(home.platform, userId, reef!, 'Rocky reef');
      await renameLocalRoute(home.platform, userId, out!, 'Out again');
    }
    // Home goes first and the phone second, each checked right after its own run, so the phone
    // sees what home has made of the removal. Both the mark and the route count: 2 or 0.
    for (const device of [home, phone]) {
      await device.sync();
      expect(await device.content()).toHaveLength(isEdited ? 2 : 0);
    }
  },
);

it.each([false, true])(
  'an edit whose answer was lost outlives a removal by who never saw it in an emptied account; sent once more in vain: %s',
  async (isSentAgain) => {
    const session = await signUp(`pam-${isSentAgain}`);
    const { userId } = session;
    const [home, phone] = [new Device(session), new Device(session)];
    await grantConsent(WAYPOINT_SLICE, home.platform, session);
    const made = await createLocalWaypoint(home.platform, userId, { name: 'Reef', lat: 1, lon: 2 });
    const reef = made.ok ? made.record.id : '';
    await home.sync();
    await phone.sync();
    await renameLocalWaypoint(home.platform, userId, reef, 'Kelp reef');
    home.platform.net = losesAnswers;
    // "Kelp reef" is in the account now, but the phone hasn't fetched it and home has no
    // confirmation.
    await expect(home.marks.sync(session)).rejects.toThrow('lost');
    home.platform.net = webNet;
    // Emptying the account removes "Kelp reef" unseen. The phone still has "Reef", and all it does
    // from here on is based on that.
    await withdrawConsent(WAYPOINT_SLICE, phone.platform, session);
    await grantConsent(WAYPOINT_SLICE, phone.platform, session);
    // A further attempt that doesn't reach the backend must not make home forget that its edit may
    // be unknown to others.
    if (isSentAgain) {
      home.platform.net = losesRequests;
      await expect(home.marks.sync(session)).rejects.toThrow('no line');
      home.platform.net = webNet;
    }
    // Sent before the removal, so the account holds a newer revision of the same mark when home
    // returns, and the removal covers "Rock" but not "Kelp reef".
    await renameLocalWaypoint(phone.platform, userId, reef, 'Rock');
    await phone.sync();
    await deleteLocalWaypoint(phone.platform, userId, reef);
    for (const device of [phone, home, phone]) await device.sync();
    for (const device of [home, phone])
      expect(await device.content()).toEqual([`${reef} | Kelp reef | `]);
  },
);

it('a route stays removed though another device took a deleted mark out of it first', async () => {
  const session = await signUp('ned');
  const { userId } = session;
  const [home, phone] = [new Device(session), new Device(session)];
  for (const slice of [WAYPOINT_SLICE, ROUTE_SLICE])
    await grantConsent(slice, home.platform, session);
  const made = await createLocalWaypoint(home.platform, userId, { name: 'Reef', lat: 1, lon: 2 });
  const reef = made.ok ? made.record.id : '';
  const route = { name: 'Out', waypointIds: [reef] };
  const drawn = await createLocalRoute(home.platform, userId, route);
  await home.sync();
  await phone.sync();
  // Deleted without knowledge of the phone's pruning, which reaches the account first and makes
  // the removal look out of date.
  await deleteLocalRoute(home.platform, userId, drawn.ok ? drawn.record.id : '');
  await deleteLocalWaypoint(phone.platform, userId, reef);
  await pruneRoutesForDeletedMark(phone.platform, userId, reef);
  // Unlike a rename, pruning is no wish to keep the route, so the removal must still win. The
  // phone's second turn lets it learn of that.
  for (const device of [phone, home, phone]) await device.sync();
  expect(await home.content()).toEqual([]);
  expect(await phone.content()).toEqual([]);
});
