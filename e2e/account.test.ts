import { readFile } from 'node:fs/promises';
import type { Browser, BrowserContext, Page, Route } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { DESKTOP, launchBrowser } from './support/browser.ts';
import { openChart, prepareCharts } from './support/chart-screen.ts';
import { order } from './support/trial-page.ts';

const backend = inject('backendUrl');
const BEN = 'bbbbbbbb-0000-4000-8000-000000000001';
let browser: Browser;
let context: BrowserContext;

beforeAll(async () => {
  browser = await launchBrowser();
  const place = { latitude: 42.355, longitude: -71.035, accuracy: 5 };
  context = await browser.newContext({
    ...DESKTOP,
    baseURL: inject('siteUrl'),
    geolocation: place,
    permissions: ['geolocation'],
  });
  await prepareCharts(context);
});
afterAll(() => browser.close());

const sql = (text: string, ...values: unknown[]) =>
  order(backend, 'sql', { text, values }) as Promise<Record<string, unknown>[]>;

async function signIn(page: Page, name: string): Promise<string> {
  const email = `${name.toLowerCase()}@leavers.example`;
  await page.goto('/signin');
  await page.getByRole('button', { name: 'Continue with Apple' }).click();
  await page.getByLabel('Name').fill(`${name} Leaver`);
  await page.getByLabel('Email').fill(email);
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByRole('heading', { name: 'Your account', exact: true }).waitFor();
  const [user] = await sql('select id from auth.users where email = $1', email);
  return String(user!.id);
}

/** A row in every table that a user can have one in, and photographs in two folders. */
async function fillBackend(userId: string): Promise<void> {
  for (const kind of ['waypoint_sync', 'route_sync', 'settings_sync']) {
    await sql(
      `insert into consent_event (id, user_id, kind, granted, occurred_at)
       values (gen_random_uuid(), $1, $2, true, now())`,
      ...[userId, kind],
    );
  }
  const statements = [
    `insert into waypoint values ($1, gen_random_uuid(), 'Reef', 1, 2, null, now(), now(), null, 1, 'd')`,
    `insert into route values ($1, gen_random_uuid(), 'Home', '{}', now(), now(), null, 1, 'd')`,
    `insert into user_setting values ($1, 'chart.theme', '"day"', now(), 'd')`,
    `insert into cruise (user_id) values ($1)`,
    `with made as (insert into passage (user_id) values ($1) returning id, user_id),
       track as (insert into passage_track (passage_id, user_id) select id, user_id from made)
     insert into passage_share (passage_id, recipient_user_id) select id, user_id from made`,
    `insert into route_share (sharer_user_id, route_id) values ($1, gen_random_uuid())`,
    `insert into crew_stats (user_id) values ($1)`,
    `insert into crew_invite (id, user_id, token, kind)
       select gen_random_uuid(), id, upper(left(md5(id::text), 16)), 'crew' from auth.users where id = $1`,
    `insert into maintenance_entry (user_id) values ($1)`,
    `insert into profile_sync values ($1, '211123456')`,
    `insert into storage.objects (bucket_id, name) select 'maintenance-photos',
       $1 || case when n <= 130 then '/engine/' else '/' end || n || '.jpg' from generate_series(1, 250) n`,
  ];
  for (const statement of statements) await sql(statement, userId);
}

/** How many rows of each table name the account. */
async function tracesInBackend(userId: string): Promise<Record<string, number>> {
  const tables = await sql(`select format('%I.%I', table_schema, table_name) as name
    from information_schema.tables
    where table_schema in ('public', 'auth', 'storage') and table_type = 'BASE TABLE'`);
  const traces: Record<string, number> = {};
  for (const { name } of tables) {
    const rows = await sql(`select from ${name} t where position($1 in t::text) > 0`, userId);
    if (rows.length > 0) traces[String(name)] = rows.length;
  }
  return traces;
}

/** Everything that the browser keeps for the site, as texts by their places. */
const keptHere = (page: Page): Promise<Record<string, string>> =>
  page.evaluate(async () => {
    const kept: Record<string, string> = {};
    for (const storage of [localStorage, sessionStorage]) {
      for (const key of Object.keys(storage)) kept[key] = `${key} ${storage.getItem(key)}`;
    }
    const answerOf = <Value>(request: IDBRequest<Value>) =>
      new Promise<Value>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await answerOf(indexedDB.open(name));
      for (const store of database.objectStoreNames) {
        const rows = database.transaction(store).objectStore(store);
        const [keys, values] = await Promise.all([
          answerOf(rows.getAllKeys()),
          answerOf(rows.getAll()),
        ]);
        for (const [index, key] of keys.entries()) {
          kept[`${name}/${store}/${key}`] = `${key} ${JSON.stringify(values[index])}`;
        }
      }
      database.close();
    }
    for (const name of await caches.keys()) {
      const cache = await caches.open(name);
      for (const { url } of await cache.keys()) kept[`${name} ${url}`] = url;
    }
    const list = async (folder: FileSystemDirectoryHandle, path: string): Promise<void> => {
      for await (const [name, entry] of folder.entries()) {
        if (entry.kind === 'directory')
          await list(entry as FileSystemDirectoryHandle, `${path}${name}/`);
        else kept[`file ${path}${name}`] = name;
      }
    };
    await list(await navigator.storage.getDirectory(), '/');
    return kept;
  });

it('leaves nothing of a deleted account, here or there, though another tab was recording for it', async () => {
  const page = await context.newPage();
  const userId = await signIn(page, 'Annabel');
  // The open page would send settings of its own meanwhile.
  await page.goto('about:blank');
  await fillBackend(userId);
  await page.goto('/account?sync=1');
  await page.getByText('diagnostic: Pulled 1, applied 1, pushed 0 · device').waitFor();
  await page.getByRole('button', { name: 'Add a boat' }).click();
  await page.getByLabel('Name', { exact: true }).fill('Annabel Lee');
  await page.getByLabel('Draught (m)', { exact: true }).fill('1,8');
  await page.getByLabel('Under-keel margin (m)').fill('0.5');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('button', { name: /^Annabel Lee/ }).click();
  // A press that comes at once could be a stray one.
  await expect
    .poll(async () => {
      const use = page.getByRole('button', { name: 'Use these numbers' });
      if (await use.isVisible()) await use.click();
      return page.getByText('From ANNABEL LEE: 1.8 m draught + 0.5 m margin.').isVisible();
    })
    .toBe(true);

  const chart = await context.newPage();
  await openChart(chart, '?c=42.355,-71.035&z=13');
  await chart.getByTestId('chart.recordStart').click();
  await chart.getByTestId('chart.recording').waitFor();
  // Somebody else's things on the same device.
  await page.evaluate(async (ben) => {
    const request = indexedDB.open('dudariva');
    await new Promise((resolve) => (request.onsuccess = resolve));
    const record = { id: 'b', name: 'Gull' };
    const change = request.result.transaction('boat', 'readwrite');
    change.objectStore('boat').put({ userId: ben, record }, `${ben}:b`);
    await new Promise((resolve) => (change.oncomplete = resolve));
    request.result.close();
  }, BEN);
  const namesHer = async () =>
    Object.entries(await keptHere(page))
      .filter(([, text]) => text.includes(userId) || text.includes('nnabel'))
      .map(([place]) => place);
  expect((await namesHer()).length).toBeGreaterThan(5);

  // Without a line nothing goes, also later.
  await page.goto('/account/delete');
  const before = await tracesInBackend(userId);
  await page.route(`${backend}/rest/**`, (route) => route.abort());
  await page.getByLabel('Type DELETE MY DATA to confirm').fill('DELETE MY DATA');
  await page.getByRole('button', { name: 'Delete my data permanently' }).click();
  await page.getByText('Nothing was deleted and nothing was changed.').waitFor();
  await page.unroute(`${backend}/rest/**`);
  await page.goto('/account');
  await page.getByText('Waypoint sync is on').waitFor();
  expect(await tracesInBackend(userId)).toEqual(before);
  await chart.getByTestId('chart.recording').waitFor();

  // Then the data alone: one table fails, and everything else is gone.
  await page.goto('/account/delete');
  await order(backend, 'fault', { path: '/rest/v1/crew_stats', method: 'DELETE', status: 500 });
  await page.getByLabel('Type DELETE MY DATA to confirm').fill(' delete my data ');
  await page.getByRole('button', { name: 'Delete my data permanently' }).click();
  await page.getByText('this did not finish: crew statistics.').waitFor();
  expect(await tracesInBackend(userId)).toEqual({
    'auth.users': 1,
    'auth.identities': 1,
    'auth.sessions': 1,
    'public.profiles': 1,
    'public.consent_event': 6,
    'public.crew_stats': 1,
    // How many invitations were made, so that they have an end; it goes with the account.
    'public.crew_invite_count': 1,
  });
  // The other tab has no passage any more, and begins none by itself.
  await chart.getByTestId('chart.recordStart').waitFor();
  expect((await namesHer()).filter((place) => place.startsWith('dudariva/'))).toEqual([]);

  await chart.getByTestId('chart.recordStart').click();
  await chart.getByTestId('chart.recording').waitFor();
  // The answer is lost on the way, and the page finds out.
  await order(backend, 'fault', { path: '/functions/v1/delete-account', cutAfterBytes: 5 });
  await page.getByLabel('Type DELETE to confirm').fill(' delete ');
  await page.getByRole('button', { name: 'Delete my account permanently' }).click();
  await page.getByRole('heading', { name: 'Your account has been deleted' }).waitFor();
  await chart.getByRole('heading', { name: 'Sign in' }).waitFor();
  expect(await tracesInBackend(userId)).toEqual({});
  expect(await namesHer()).toEqual([]);
  const left = Object.keys(await keptHere(page));
  expect(left).toContain(`dudariva/boat/${BEN}:b`);
  // Nor where she was, and the next person gets the first questions.
  expect(left.filter((place) => /lastView|sunPlace|tide\.stations|onboarding/.test(place))).toEqual(
    [],
  );
});

/** A mark of hers, on this device alone. */
const keepMark = (page: Page, userId: string) =>
  page.evaluate(async (owner) => {
    const opening = indexedDB.open('dudariva');
    await new Promise((resolve) => {
      opening.onsuccess = resolve;
    });
    const id = '00000000-0000-4000-8000-000000000001';
    const times = { createdAt: 1, updatedAt: 1, deletedAt: null };
    const place = { name: 'Home', lat: 42, lon: -71, note: null };
    const record = { id, ...place, ...times, rev: 1, deviceId: 'd', syncedRev: null };
    const writing = opening.result.transaction('waypoint', 'readwrite');
    writing.objectStore('waypoint').put({ userId: owner, record }, `${owner}:${id}`);
    await new Promise((resolve) => {
      writing.oncomplete = resolve;
    });
    opening.result.close();
  }, userId);

/** Has the page look after its access, as when somebody comes back to it. */
const comeBack = (page: Page) =>
  page.evaluate(() => document.dispatchEvent(new Event('visibilitychange', { bubbles: true })));

it('offers what it has of an account that was deleted elsewhere, and only to whoever was signed in', async () => {
  const own = await browser.newContext({ ...DESKTOP, baseURL: inject('siteUrl') });
  await prepareCharts(own);
  const page = await own.newPage();
  const dialog = page.getByRole('dialog', { name: 'This account was deleted' });
  const userId = await signIn(page, 'Dee');
  await keepMark(page, userId);
  await openChart(page);
  // Her access is renewed for the last time, for little more than a minute.
  const renewed = page.waitForResponse(/grant_type=refresh_token/);
  await order(backend, 'token-life', { sessionSeconds: 70 });
  await page.evaluate(() => {
    const session = JSON.parse(localStorage.getItem('dudariva.auth')!);
    const end = Math.floor(Date.now() / 1000) + 80;
    localStorage.setItem('dudariva.auth', JSON.stringify({ ...session, expires_at: end }));
  });
  await comeBack(page);
  await renewed;
  await sql('delete from auth.users where id = $1', userId);
  await order(backend, 'token-life', { sessionSeconds: 3600 });
  await dialog.getByText('still has its 1 waypoint').waitFor();
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    dialog.getByRole('button', { name: 'Save to a file' }).click(),
  ]);
  expect(await readFile(await file.path(), 'utf8')).toContain('<name>Home</name>');
  await page.clock.install({ time: Date.now() + 120_000 });
  await comeBack(page);
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
  expect(await dialog.isVisible()).toBe(true);

  // Whoever comes later is told of it, and gets nothing.
  await page.reload();
  await page.getByText('still has 1 waypoint of an account').waitFor();
  expect(await dialog.count()).toBe(0);
  await page.getByRole('button', { name: 'Remove them' }).click();
  await page.getByRole('button', { name: 'Remove', exact: true }).click();
  await page.getByText('still has 1 waypoint').waitFor({ state: 'detached' });
  expect(Object.keys(await keptHere(page)).filter((place) => place.includes(userId))).toEqual([]);
  await own.close();
});

it('offers them also where the chart of the deleted account is loaded anew', async () => {
  const own = await browser.newContext({ ...DESKTOP, baseURL: inject('siteUrl') });
  const page = await own.newPage();
  const userId = await signIn(page, 'Dot');
  await keepMark(page, userId);
  await sql('delete from auth.users where id = $1', userId);
  await page.goto('/app/chart');
  await page.getByRole('button', { name: 'I understand — continue' }).click();
  const dialog = page.getByRole('dialog', { name: 'This account was deleted' });
  await dialog.getByRole('button', { name: 'Remove them' }).click();
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
  await dialog.waitFor({ state: 'detached' });
  await page.reload();
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
  expect(Object.keys(await keptHere(page)).filter((place) => place.includes(userId))).toEqual([]);
  await own.close();
});

it('keeps a sign-in that the account service cannot renew, and offers nobody its records', async () => {
  const own = await browser.newContext({ ...DESKTOP, baseURL: inject('siteUrl') });
  const page = await own.newPage();
  for (const owner of [await signIn(page, 'Una'), BEN]) await keepMark(page, owner);
  await page.evaluate(() => {
    const session = JSON.parse(localStorage.getItem('dudariva.auth')!);
    localStorage.setItem('dudariva.auth', JSON.stringify({ ...session, expires_at: 1 }));
    indexedDB.deleteDatabase('dudariva-auth');
  });
  const renewal = /grant_type=refresh_token/;
  const headers = { 'access-control-allow-origin': '*' };
  const busy = { status: 429, headers, json: { code: 'over_request_rate_limit' } };
  for (const refuse of [(route: Route) => route.abort(), (route: Route) => route.fulfill(busy)]) {
    await page.route(renewal, refuse);
    await page.goto('/signin');
    await page.getByText('still has 1 waypoint of an account').waitFor();
    await page.unroute(renewal);
  }
  await page.reload();
  await page.getByRole('heading', { name: 'Your account', exact: true }).waitFor();
  await own.close();
});

it('says without a line what a sign-out loses, and removes it', async () => {
  const own = await browser.newContext({ ...DESKTOP, baseURL: inject('siteUrl') });
  const page = await own.newPage();
  const userId = await signIn(page, 'Sal');
  await keepMark(page, userId);
  await page.evaluate((owner) => {
    const outbox = [{ client_report_id: 'a', subject: 'a', message: 'b', user_id: owner }];
    localStorage.setItem('dudariva.reports.v1', JSON.stringify(outbox));
  }, userId);
  const isFetched = (code: string) =>
    page.evaluate(
      (name) => performance.getEntriesByType('resource').some((each) => each.name.includes(name)),
      code,
    );
  await expect.poll(() => isFetched('undelivered')).toBe(true);
  await expect.poll(() => isFetched('account-teardown')).toBe(true);
  await own.setOffline(true);
  await page.getByRole('button', { name: 'Sign out' }).click();
  await page.getByText('lost if you sign out now').waitFor();
  await page.getByRole('button', { name: 'Sign out and remove local data' }).click();
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
  expect(Object.keys(await keptHere(page)).filter((place) => place.includes(userId))).toEqual([]);
  await own.close();
});

it('turns a sync off that was pressed without a line, and says that none was turned on', async () => {
  const own = await browser.newContext({ ...DESKTOP, baseURL: inject('siteUrl') });
  const page = await own.newPage();
  const userId = await signIn(page, 'Sue');
  const sync = page.getByRole('switch', { name: 'Waypoint sync' });
  const decisions = () =>
    sql('select granted from consent_event where user_id = $1 order by occurred_at', userId);
  await sync.waitFor();
  await page.route(`${backend}/**`, (route) => route.abort());
  await sync.click();
  await page.getByText('It was not turned on').waitFor();
  await page.unroute(`${backend}/**`);
  await page.evaluate(() => dispatchEvent(new Event('online')));
  // The account hears of it, and its answer is lost.
  const decision = `${backend}/rest/v1/consent_event`;
  await page.route(decision, (route) => route.fetch().then(() => route.abort()));
  await sync.click();
  await page.getByRole('button', { name: 'Try again' }).first().waitFor();
  await page.unroute(decision);
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await page.getByText('Waypoint sync is on.').waitFor();
  expect(await page.getByText('It was not turned on').count()).toBe(0);

  // At sea the session has run out, too.
  await page.route(`${backend}/**`, (route) => route.abort());
  await page.clock.install({ time: Date.now() + 2 * 3_600_000 });
  await sync.click();
  await page.getByRole('button', { name: 'Turn off' }).click();
  await page.getByText('Uploading from this browser has stopped').waitFor();
  await page.unroute(`${backend}/**`);
  await page.reload();
  await expect.poll(decisions).toEqual([{ granted: true }, { granted: false }]);
  await own.close();
});
