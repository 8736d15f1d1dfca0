/*
 * Runs the whole desktop application as a process of its own and judges it from outside: by
 * scripts run in its page, its output, its log and the files in its profile. start() gives every
 * copy the same profile and the addresses of the test services, and enters it in `running`, which
 * is emptied after each test so that the next one finds the profile free. What lies in the profile
 * outlasts a test, and several tests kill one copy and look at what the next makes of it.
 */
import { spawnSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, inject, it, vi } from 'vitest';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { DesktopApp, startDisplay } from './support/desktop.ts';

const folder = mkdtempSync(join(tmpdir(), 'desktop-'));
const profile = join(folder, 'profile');
/**
 * Lies beside the profile and not in it, as does the bin folder, so the application's own files
 * stay apart from the test's.
 */
const opened = join(folder, 'opened.txt');
let screen: Awaited<ReturnType<typeof startDisplay>>;
const running: DesktopApp[] = [];

beforeAll(async () => {
  screen = await startDisplay();
  // Has to come first, since writing the file of the first run makes no folders.
  mkdirSync(profile);
  leaveFirstRun();
  // Stands in for the user's own browser.
  mkdirSync(join(folder, 'bin'));
  // Adds the address it was given to opened.txt as a line, without opening anything. The mode
  // makes it executable, or it couldn't be run as a command.
  writeFileSync(join(folder, 'bin', 'xdg-open'), `#!/bin/sh\necho "$1" >> ${opened}\n`, {
    mode: 0o755,
  });
});
afterEach(async () => {
  // splice(0) empties the list as it hands over its content, so no copy is killed again after a
  // later test.
  for (const app of running.splice(0)) {
    app.process.kill('SIGKILL');
    await app.ended;
  }
});
afterAll(async () => {
  // A browser whose core was killed still tidies its folder for a moment.
  await vi.waitFor(() => expect(browsers()).toEqual([]), { timeout: 60_000 });
  screen.end();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});

function start(...words: string[]): DesktopApp {
  // The bin folder comes first in PATH, so its xdg-open is found before that of the system. The
  // display is read at each call, because one test replaces the screen.
  const app = new DesktopApp({
    profile,
    arguments: words,
    env: {
      DISPLAY: screen.display,
      PATH: `${join(folder, 'bin')}:${process.env.PATH}`,
      ZAVO_OVERNIGHT_TEST_ORIGIN: inject('chartsUrl'),
    },
    surroundings: {
      siteFolder: inject('clientDir'),
      MIRL_SUPABASE_URL: inject('backendUrl'),
      TILE_WORKER_BASE: inject('chartsUrl'),
    },
  });
  running.push(app);
  return app;
}

/** As after its first run, the application opens with the chart. */
const leaveFirstRun = () => writeFileSync(join(profile, 'welcome-seen'), '');
const log = () => readFileSync(join(profile, 'logs', 'dudariva.log'), 'utf8');

/** Processes of the browser that shows the windows. */
const browsers = () =>
  readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .filter((pid) => {
      // A process may end between the listing and this read; it then counts as gone.
      try {
        return readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(`${profile}/browser`);
      } catch {
        return false;
      }
    });

it('shows the client in one window, whose page reaches the core through its bridge alone', async () => {
  const app = start();
  expect(
    await app.run(`[outerWidth, outerHeight, zuruDevivor.kind, zuruDevivor.platform]`),
  ).toEqual([1440, 900, 'desktop', 'linux']);
  // A string where bytes belong comes back as an error result and doesn't reject the call.
  expect(await app.run(`zuruDevivor.files.write('a', 'no bytes')`)).toMatchObject({
    status: 'error',
    code: 'DesktopBridgeError',
  });
  expect(
    await app.run(`Object.keys(globalThis).filter((name) => /zavo|dudariva/i.test(name))`),
  ).toEqual([]);

  const headers = ['content-type', 'content-security-policy', 'x-content-type-options'];
  // Gives the status, the first 15 characters of the body and the first 18 of each header. For a
  // page these are exactly `<!doctype html>` and, for example, `text/html; charset`; a header that
  // isn't there arrives as null.
  const ask = (path: string) =>
    app.run(`fetch('${path}').then(async (answer) => [
      answer.status, (await answer.text()).slice(0, 15),
      ...${JSON.stringify(headers)}.map((name) => answer.headers.get(name)?.slice(0, 18))])`);
  const page = [200, '<!doctype html>', 'text/html; charset', "default-src 'self'", 'nosniff'];
  expect(await ask('/app/chart')).toEqual(page);
  expect(await ask('/signin')).toEqual(page);
  const missing = [404, 'not found', null, null, null];
  expect(await ask('/x.png')).toEqual(missing);
  expect(await ask('/_desktop/none.html')).toEqual(missing);
  // The browser leaves %2f as it is instead of resolving the step upwards, so the application has
  // to answer this path itself.
  expect(await ask('/_desktop/..%2fstart.ts')).toEqual(missing);

  const second = start();
  // A second copy on the same profile ends without an error, and the first one reports its
  // arguments.
  expect(await second.ended).toEqual([0, null]);
  await expect
    .poll(() => app.output)
    .toContain('[launch] a second launch handed this copy its arguments');

  await app.close();
  await expect.poll(browsers).toEqual([]);
  expect(existsSync(join(profile, 'SingletonLock'))).toBe(false);
});

it('lets no page open a plain socket, and reaches the services of its build', async () => {
  let reached = false;
  // Fires as soon as a connection is made, before anything is said over it. "refused" alone
  // wouldn't be enough, since this server speaks no WebSocket and the page would see an error
  // either way.
  const server = createServer().on('connection', () => {
    reached = true;
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const app = start();
  const socket = (host: string) =>
    app.run(`new Promise((done) => {
      const socket = new WebSocket('ws://${host}:${port}/signalk/v1/stream');
      socket.onopen = () => done('open');
      socket.onerror = () => done('refused');
    })`);
  expect(await socket('127.0.0.1')).toBe('refused');
  expect(await socket('localhost')).toBe('refused');
  expect(reached).toBe(false);
  server.close();
  // With no-cors a fetch succeeds even when the service allows no other origins, and fails only
  // when it isn't reached or the page's policy forbids it.
  expect(
    await app.run(`Promise.all(${JSON.stringify([inject('backendUrl'), inject('chartsUrl')])}
      .map((url) => fetch(url, { mode: 'no-cors' }).then(() => 'reached')))`),
  ).toEqual(['reached', 'reached']);
});

it('downloads a pack by itself, as soon as the machine is plugged in', async () => {
  const url = `${inject('chartsUrl')}/v1/sprites/pack-trial.png`;
  // Fetched once by the test to learn the size, which goes into the grant and is compared with the
  // stored file at the end.
  const bytes = (await (await fetch(url)).arrayBuffer()).byteLength;
  const grant = { buildId: 'b1', path: 'packs/bay/b1.pmtiles', bytes, sha256: null, resumeFrom: 0 };
  const app = start();
  await app.run('zuruDevivor.kind');
  // Set before the order is placed, so that the job has to wait for power and can't begin at once.
  await app.setMachine({ onBattery: true });
  const night = 'zuruDevivor.overnight';
  const order = { userId: 'u', bundle: 'bay', format: 'pmtiles' };
  await app.run(
    `void ${night}.serveGrants('u', () => (${JSON.stringify({ kind: 'granted', url, grant })}))`,
  );
  await app.run(`${night}.enqueue(${JSON.stringify(order)})`);
  // Polls the phase of the first job in the queue, the only one this test orders.
  const isIn = (phase: string) =>
    expect
      .poll(() => app.run(`${night}.snapshot().then(({ value }) => value.jobs[0].phase)`))
      .toBe(phase);
  // Seen first, this shows that the download was held back by the battery and didn't merely start
  // late.
  await isIn('waiting-power');
  await app.setMachine({ onBattery: false });
  await isIn('checking');
  expect(await app.run(`zuruDevivor.files.size('${grant.path}')`)).toEqual({
    status: 'ok',
    value: bytes,
  });
});

it('starts again at once after it was killed, says so, and goes on with what its pages stored and steered by', async () => {
  // Builds a script for one transaction on the store. It answers on `oncomplete` and not when the
  // request succeeds, and asks for strict durability, so that what was written is on the disk
  // before the test kills the application.
  const transact = (mode: string, work: string) => `new Promise((done, fail) => {
    const opening = indexedDB.open('trial');
    opening.onupgradeneeded = () => opening.result.createObjectStore('kept');
    opening.onsuccess = () => {
      const change = opening.result.transaction('kept', '${mode}', { durability: 'strict' });
      const request = change.objectStore('kept').${work};
      change.oncomplete = () => done(request.result);
      change.onabort = fail;
    };
  })`;
  const killed = start();
  await killed.run(transact('readwrite', `put('yes', 'key')`));
  await killed.run('zuruDevivor.recovery.keepNavigation({ following: true })');
  const navigation = join(profile, 'navigation.json');
  // The kill has to wait for this file, or there would be nothing to resume.
  await expect.poll(() => existsSync(navigation)).toBe(true);
  killed.process.kill('SIGKILL');
  await killed.ended;
  const again = start();
  const resumed = await again.run('zuruDevivor.recovery.resumeNavigation()');
  expect(resumed).toEqual({ following: true });
  expect(await again.run(transact('readonly', `get('key')`))).toBe('yes');
  // The log names the process that was killed, so an entry about another session can't satisfy
  // this.
  expect(log()).toMatch(
    new RegExp(`the previous session \\(pid ${killed.process.pid}, .*ended WITHOUT A QUIT`),
  );
  // Nobody is asked about menus while he steers.
  await expect.poll(() => again.output).toContain('[updater]');
  // The updater's line is awaited first to give the start time to get that far; right after the
  // launch a missing prompt would prove little.
  expect(again.output).not.toContain('[launcher-prompt]');

  // The copy that was made before this start counts now, and comes back when a page misses its records.
  expect(await again.run('zuruDevivor.database.opened()')).toEqual({ status: 'ok', value: null });
  // Takes the record away, so that the "yes" read at the end can only come from the copy.
  await again.run(transact('readwrite', `delete('key')`));
  again.process.kill('SIGKILL');
  await again.ended;
  const bereft = start();
  // The application ends over this request, so the script may never get its answer; that failure
  // is expected here.
  await bereft.run('void zuruDevivor.database.takeBack()').catch(() => {});
  await bereft.ended;
  // The application starts its successor itself, so the test has no handle on it and it isn't in
  // `running`. Its process number is taken from the log instead, from in front of [window].
  const successor = () => / (\d+) \[window\] a copy of .* damaged database/.exec(log())?.[1];
  await expect.poll(successor).toBeDefined();
  // As the system does when it shuts down.
  process.kill(Number(successor()), 'SIGTERM');
  const last = start();
  expect(await last.run(transact('readonly', `get('key')`))).toBe('yes');
  // Nobody has ended the navigation all the while.
  expect(await last.run('zuruDevivor.recovery.resumeNavigation()')).toEqual({ following: true });
});

it('says so when what shows its windows dies, or its screen', async () => {
  const app = start();
  await app.run('1');
  // Only the browser's processes are killed; the core lives on to report the loss and end with
  // code 1.
  for (const pid of browsers()) process.kill(Number(pid), 'SIGKILL');
  expect(await app.ended).toEqual([1, null]);
  expect(app.output).toContain('has ended by itself (SIGKILL)');

  const dark = start();
  await dark.run('1');
  // The screen's server removes it, too, but maybe after the browser has ended.
  rmSync(`/tmp/.X11-unix/X${screen.display.slice(1)}`);
  // The second copy loses its screen and not its browser, and has to end with code 1 as well.
  screen.end();
  expect(await dark.ended).toEqual([1, null]);
  // The tests that follow and the last hook use this variable, so it needs a screen that works.
  screen = await startDisplay();
});

it('brings a page back that died, with what it was steering by, and stops when it dies too often', async () => {
  const recovery = 'zuruDevivor.recovery';
  const resumed = `${recovery}.resumeNavigation()`;
  const ended = start();
  await ended.run(`${recovery}.keepNavigation({ following: true })`);
  // A copy that is closed in order forgets its navigation: the next one gets null, unlike after a
  // kill.
  await ended.close();
  const app = start();
  expect(await app.run(resumed)).toBeNull();
  await app.run(`${recovery}.keepNavigation({ following: true })`);
  // Answered after what was told before it.
  await app.run('zuruDevivor.fullScreen.state()');
  // A mark on the old document. A page that was loaded anew doesn't have it, which tells the
  // reload from a page that never left.
  await app.run('void (globalThis.old = true)');
  await app.killPage();
  const shows = (script: string) => expect.poll(() => app.run(script)).toBe(true);
  // The browser begins with an empty document, and the chart may lead to the sign-in.
  const isBack = `['/app/chart', '/signin'].includes(location.pathname)`;
  await shows(`!globalThis.old && ${isBack}`);
  // The first call hands the navigation over and the second finds nothing, so a page can't take it
  // up twice.
  expect([await app.run(resumed), await app.run(resumed)]).toEqual([{ following: true }, null]);
  expect(log()).toMatch(
    /the chart's page is gone \(killed, exit code 9, on .*\) — reload 1 in 1 s/,
  );

  // Three more failures in short order, each before the reload after it.
  await app.run(`[1, 2, 3].forEach(() => ${recovery}.pageFailed())`);
  await shows(`document.querySelector('h1')?.textContent === 'The chart stopped'`);
  // The reload after the kill was the first. Two of the three failures use up the others, and the
  // last one meets the limit of three.
  expect(log()).toContain('stopped reloading (3 automatic reloads in the last 10 minutes)');
  await app.run(`document.querySelector('a').click()`);
  await expect.poll(log).toContain('the reader reloaded the chart');
});

it('follows red night into full screen and back, and reminds of the nav lights once', async () => {
  const app = start();
  const bridge = 'zuruDevivor';
  expect(await app.run(`${bridge}.windowShown.shown()`)).toBe(true);
  // First on, then off, so that the way back out of full screen is checked too.
  for (const redNight of [true, false]) {
    await app.run(`${bridge}.fullScreen.reportNight({ redNight: ${redNight}, follow: true })`);
    const state = `${bridge}.fullScreen.state().then(({ value }) => value.fullScreen)`;
    await expect.poll(() => app.run(state)).toBe(redNight);
  }
  const notify = `${bridge}.navLights.notify({ sunsetAt: Date.now(), leadMinutes: 15 })`;
  // The sunset is now and so within the 15 minutes of lead; the second call comes right after the
  // first and is held back for that reason alone.
  expect([await app.run(notify), await app.run(notify)]).toEqual([
    { status: 'ok', value: { shown: true } },
    { status: 'ok', value: { shown: false, reason: 'tooSoon' } },
  ]);
});

it('begins with the first-run page until that was left for the chart once', async () => {
  // Undoes what the first hook wrote, so that this start counts as the first one.
  rmSync(join(profile, 'welcome-seen'));
  const app = start();
  expect(await app.run('location.pathname')).toBe('/_desktop/welcome.html');
  expect(await app.run(`getComputedStyle(document.body).backgroundColor`)).toBe('rgb(11, 14, 19)');
  await app.run(`document.querySelector('#continue').click()`);
  await expect.poll(() => app.run('location.pathname')).toMatch(/^\/app/);
  // The application writes a date into the file. The empty file that the first hook leaves would
  // give NaN and fail here. From now on the profile counts as past its first run again.
  expect(Date.parse(readFileSync(join(profile, 'welcome-seen'), 'utf8').trim())).toBeGreaterThan(0);
});

it('signs in with a provider in the user’s browser, and leaves no records or course when signing out', async () => {
  const app = start();
  // Looks for the first button or link whose text contains the words and clicks it within the same
  // script. While there is none the script says false and the poll tries again, so the click
  // happens once, as soon as the element is there.
  const press = (words: string) =>
    expect
      .poll(() =>
        app.run(`(() => {
          const button = [...document.querySelectorAll('button, a')]
            .find((each) => each.textContent.includes(${JSON.stringify(words)}));
          button?.click();
          return button !== undefined;
        })()`),
      )
      .toBe(true);
  await app.run(`void (location.href = '/signin?returnTo=%2Faccount')`);
  await press('Yes');
  await press('with Google');
  // Until xdg-open has run there is no such file; the read then throws, and the poll takes that as
  // one more miss.
  const inBrowser = () => readFileSync(opened, 'utf8').trim();
  await expect.poll(inBrowser).not.toBe('');
  const address = new URL(inBrowser());
  expect(address.pathname).toBe('/auth/v1/authorize');

  // The test plays the user at the provider: it adds a name and an address to the query that the
  // application made, and posts all of it to the callback on the same server.
  address.searchParams.set('name', 'Ida Sound');
  address.searchParams.set('email', 'ida@example.com');
  const back = await fetch(new URL('/auth/v1/callback', address), {
    method: 'POST',
    body: address.searchParams,
  });
  expect(await back.text()).toContain('Signed in. You can close this window');
  await expect
    .poll(() => app.run('document.body.innerText'))
    .toMatch(/Your account[\s\S]*Ida Sound/);
  // Still the page that the sign-in began on.
  start('dudariva://chart?c=42.3,-71&z=13');
  // The link was given to another copy, but the signed-in page is the one that moves.
  await expect.poll(() => app.run('location.href')).toContain('42.3');
  await app.run(`void (location.href = '/account')`);

  const copies = join(profile, 'browser', 'Database copies');
  // A copy made by hand, so that there is surely something for the sign-out to remove.
  mkdirSync(join(copies, 'good'), { recursive: true });
  await app.run('zuruDevivor.recovery.keepNavigation({ following: true })');
  const navigation = join(profile, 'navigation.json');
  // Without this wait the file might be missing at the end because it had not been written yet.
  await expect.poll(() => existsSync(navigation)).toBe(true);
  await press('Sign out');
  await press('Sign out and remove local data');
  await expect.poll(() => existsSync(copies)).toBe(false);
  await expect.poll(() => existsSync(navigation)).toBe(false);
});

it('says in one sentence that it needs a screen', () => {
  // Takes both display variables out and keeps the rest of the environment.
  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...env } = process.env;
  // Started directly and not by start(), which would set DISPLAY. The call blocks until the
  // process has ended, so its output is complete.
  const { status, stderr } = spawnSync(
    process.execPath,
    ['--import', 'tsx', join(PROJECT_ROOT, 'desktop', 'start.ts'), `--user-data-dir=${profile}`],
    { cwd: PROJECT_ROOT, env, encoding: 'utf8' },
  );
  expect(status).toBe(1);
  // Compared as a whole: a stack trace or a second line would fail the test.
  expect(stderr.trim()).toBe(
    'DUDAriva needs a screen: start it from a desktop session, or set DISPLAY.',
  );
});
