import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { WebSocketServer } from 'ws';
import { ChromiumShell } from '../desktop/shell/chromium/chromium-shell.ts';
import type { ChromiumPage } from '../desktop/shell/chromium/window-page.ts';
import type { ShellWindow } from '../desktop/shell/shell.ts';
import { findPackOrigins } from '../desktop/src/chart-store/pack-cache-scan.ts';
import { startDisplay } from './support/desktop.ts';

/**
 * The links try three ways out of the page: in the same window, to a mail program and into a new
 * window. The navigation test clicks them by their ids.
 */
const PAGE = `<!doctype html><title>Trial</title>
<a id="away" href="https://example.org/away">away</a>
<a id="mail" href="mailto:crew@example.org">write</a>
<a id="new" target="_blank" href="https://example.org/new">new</a>`;

const SIZE = { width: 800, height: 600, leastWidth: 300, leastHeight: 200 };
const LOOK = { shown: true, background: '#0b1220', title: 'Trial' };

/**
 * Answers the requests of its scope by itself, so that a navigation there can succeed without the
 * network.
 */
const WORKER = `addEventListener('fetch', (event) => event.respondWith(new Response('elsewhere')))`;

const profile = mkdtempSync(join(tmpdir(), 'shell-'));
const networkLog = join(profile, 'network.json');
let screen: Awaited<ReturnType<typeof startDisplay>>;
let shell: ChromiumShell;
let window: ShellWindow;

beforeAll(async () => {
  screen = await startDisplay();
  // The shell runs inside the test's own process, so the display has to be in this environment and
  // not in that of a child.
  process.env.DISPLAY = screen.display;
  shell = new ChromiumShell({ version: '1', packaged: false, resources: profile });
  shell.application.setProfileFolder(profile);
  // Stays when its windows are gone: the test goes on.
  shell.application.on('every-window-closed', () => {});
  // Chromium reads its switches when it starts, so this has to come before the shell is ready.
  shell.application.appendEngineSwitch('log-net-log', networkLog);
  await shell.application.whenReady();
  shell.session.reachOnly(['tiles.example.org']);
  // Any address gets the same page, which is why /trial, /frame and /again all work; only
  // addresses that end in .js get the worker. The policy lets the page connect to ws: and http:
  // addresses, so a refusal in the tests below comes from the shell's rules and not from the
  // page's policy.
  shell.session.serve(({ address }) => ({
    status: 200,
    headers: {
      'content-type': address.endsWith('.js') ? 'text/javascript' : 'text/html',
      'content-security-policy': "script-src 'self'; connect-src 'self' ws: http:",
    },
    body: address.endsWith('.js') ? WORKER : PAGE,
  }));
  window = shell.createWindow({
    ...SIZE,
    ...LOOK,
    menu: true,
    bridge: fileURLToPath(new URL('./support/shell-bridge.ts', import.meta.url)),
    bridgeArguments: ['--one'],
  });
  await window.page.load('app://dudariva/trial');
});

afterAll(async () => {
  // The last test closes the shell too, so close() has to bear a second call.
  await shell.close();
  screen.end();
  // The browser's last process may still be writing.
  const remove = () => rmSync(profile, { recursive: true, force: true });
  // Removing the folder throws while new files still appear in it; waitFor then tries again every
  // 250 ms, for a minute at most.
  await vi.waitFor(remove, { timeout: 60_000, interval: 250 });
});

/** Kills the helper process of the browser whose command line has this word. */
function endHelper(word: string): void {
  // Looks through the command lines of all processes. The profile has to be in them too, so that
  // another browser on the same machine is left alone.
  const pid = readdirSync('/proc').find((name) => {
    try {
      const command = readFileSync(`/proc/${name}/cmdline`, 'utf8');
      return command.includes(word) && command.includes(profile);
    } catch {
      // Entries of /proc that are no processes have no command line, and a process may end before
      // it is read.
      return false;
    }
  });
  // When no process matched, the number is NaN and kill throws, so the test fails here instead of
  // going on with nothing killed.
  process.kill(Number(pid), 'SIGKILL');
}

it('carries bytes, functions, failures and pushes between the core and the page', async () => {
  const { page } = window;
  shell.channels.handle('echo', ({ page: sender }, value) => [sender === page, value]);
  shell.channels.handle('fails', () => {
    throw new Error('no such chart');
  });
  // subarray(1, 3) is a view of 2 and 3 within a buffer of four bytes. Just these two may arrive,
  // still as a Uint8Array; `true` in front says that the handler was given the page of this window
  // as the sender.
  expect(
    await page.run(`trial.send('echo', new Uint8Array([1, 2, 3, 4]).subarray(1, 3))
      .then(([mine, bytes]) => [mine, bytes instanceof Uint8Array, ...bytes, ...trial.words])`),
  ).toEqual([true, true, 2, 3, '--one']);
  const failure = (script: string) => page.run(`${script}.catch((error) => error.message)`);
  expect(await failure(`trial.send('fails')`)).toBe('no such chart');
  expect(await failure(`trial.send('nobody')`)).toContain('nobody');
  // A function can't be sent. The error has to come as a rejected promise: thrown at the call
  // itself, it would miss the `.catch` in the script.
  expect(await failure(`trial.send('echo', { f() {} })`)).toContain("can't be copied");

  await page.run(
    `globalThis.heard = []; globalThis.end = trial.hear((news) => heard.push(news)), 0`,
  );
  for (const news of [1, 2, 3]) page.push('news', news);
  await expect.poll(() => page.run('heard')).toEqual([1, 2, 3]);
  await page.run('end()');
  // Pushed after end() but before the job, so a listener that was still in place would have put 4
  // into the list that the job's answer brings back.
  page.push('news', 4);
  // Listens before the job is pushed, so that the answer can't come too early.
  const done = new Promise((resolve) =>
    shell.channels.listen('done', (_, answer) => resolve(answer)),
  );
  await page.run('trial.serve(async (job) => ({ job, heard })), 0');
  page.push('job', 'count');
  expect(await done).toEqual({ job: 'count', heard: [1, 2, 3] });
});

// What comes after it holds for a browser whose network was started anew.
it('connects its bridge again when the browser’s network process has died', async () => {
  await window.page.run(`globalThis.heard = []; trial.hear((news) => heard.push(news)), 0`);
  endHelper('network.mojom.NetworkService');
  // While the bridge is down a send may fail; the catch turns that into null and the poll asks
  // again until the echo is back.
  await expect
    .poll(() => window.page.run(`trial.send('echo', 7).catch(() => null)`))
    .toEqual([true, 7]);
  // The listener was set before the network process died and isn't set again, so the page's side
  // has to have kept it.
  window.page.push('news', 'after');
  await expect.poll(() => window.page.run('heard')).toEqual(['after']);
});

it('gives the bridge to no frame, no other window and no connection of the page’s own', async () => {
  // The frame has the same origin, so the page may look into it and see for itself that `trial`
  // isn't there.
  expect(
    await window.page.run(`new Promise((done) => {
      const frame = document.createElement('iframe');
      frame.src = '/frame';
      frame.onload = () => done([typeof trial, typeof frame.contentWindow.trial]);
      document.body.append(frame);
    })`),
  ).toEqual(['object', 'undefined']);
  expect(
    await window.page.run(`new Promise((done) => {
      const lane = new WebSocket('ws://' + location.host + '/.window/lane');
      lane.onopen = () => lane.send('0'.repeat(48));
      lane.onmessage = () => done('answered');
      lane.onclose = () => done('closed');
    })`),
  ).toBe('closed');

  // Made without a bridge and with a fixed page: `trial` has to be missing, and neither attempt to
  // move below may change the address.
  const plain = shell.createWindow({ ...SIZE, ...LOOK, fixedPage: true });
  await plain.page.load('app://dudariva/plain/page');
  expect(await plain.page.run(`location.href = '/elsewhere', typeof trial`)).toBe('undefined');
  // Such an address is answered without the network.
  await plain.page.run(`navigator.serviceWorker.register('/plain/worker.js').then(() => 0)`);
  // Only a worker that is active answers navigations. Its scope is the folder of its script,
  // /plain/, which is why both pages of this window lie there.
  await plain.page.run('navigator.serviceWorker.ready.then(() => 0)');
  await plain.page.run(`location.href = '/plain/other', 0`);
  // A navigation that must not happen gives nothing to poll for, so it gets 300 ms in which it
  // could show.
  await plain.page.run('new Promise((done) => setTimeout(done, 300))');
  plain.close();
  await expect.poll(() => shell.windows).toEqual([window]);
  // The address can still be read after the window is closed; had the page moved, it would end in
  // /plain/other.
  expect(plain.page.address).toBe('app://dudariva/plain/page');
});

it('keeps the page where it is and reports where it wanted to go', async () => {
  const wanted: string[] = [];
  const started: string[] = [];
  // Each `on` hands back a function that takes the listener off again. They are called at the end,
  // since a listener left here would go on preventing navigations in later tests.
  const ends = [
    window.page.on('navigation-wanted', (navigation) => {
      wanted.push(navigation.address);
      navigation.prevent();
    }),
    window.page.on('window-wanted', ({ address }) => wanted.push(address)),
    window.page.on('navigation-starts', ({ address }) => started.push(address)),
  ];
  await window.page.run(`document.querySelector('#new').click()`);
  expect(await window.page.run(`window.open('https://example.org/open')`)).toBeNull();
  await window.page.run(`document.querySelector('#away').click()`);
  await expect.poll(() => wanted).toHaveLength(3);
  expect(wanted).toEqual(['new', 'open', 'away'].map((path) => `https://example.org/${path}`));
  await window.page.run(`document.querySelector('#mail').click()`);
  for (const place of [`'about:blank'`, `URL.createObjectURL(new Blob(['x']))`])
    await window.page.run(`void (location.href = ${place})`);
  expect(await window.page.run('location.pathname')).toBe('/trial');
  // Else all that serves the page would take leave of it.
  expect([started, window.page.loading]).toEqual([[], false]);
  expect(shell.windows).toEqual([window]);
  for (const end of ends) end();
});

it('lets a page draw again after its graphics process has died twice', async () => {
  // Each try makes a new canvas, since a context that was lost once says nothing about new ones.
  // It is kept in a global so that the loss can be asked for after the kill.
  const draws = () =>
    window.page.run(`(globalThis.drawn = document.createElement('canvas').getContext('webgl2'),
      drawn !== null && !drawn.isContextLost())`);
  // Two rounds, since a browser that recovers from the first death might still give up after the
  // second.
  for (const _ of [1, 2]) {
    await expect.poll(draws).toBe(true);
    endHelper('--type=gpu-process');
    await expect.poll(() => window.page.run('drawn.isContextLost()')).toBe(true);
  }
  await expect.poll(draws).toBe(true);
});

it('lets plain sockets through only where the rule says so', async () => {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  server.on('connection', (socket) => socket.send('hello'));
  await new Promise((resolve) => server.once('listening', resolve));
  const { port } = server.address() as AddressInfo;
  const open = (path: string) =>
    window.page.run(`new Promise((done) => {
      const socket = new WebSocket('ws://127.0.0.1:${port}${path}');
      socket.onmessage = ({ data }) => done(data);
      socket.onerror = () => done('refused');
    })`);
  expect(await open('/stream')).toBe('refused');
  // The rule is given the whole address. For /stream?a=1 the pathname is /stream, so the query
  // doesn't matter, while /other stays refused.
  shell.session.setSocketRule((address) => new URL(address).pathname === '/stream');
  expect(await open('/stream?a=1')).toBe('hello');
  expect(await open('/other')).toBe('refused');
  // Closing the server doesn't end the connections that are already open.
  for (const socket of server.clients) socket.terminate();
  server.close();
});

it('lets the core mend the answer headers of chosen hosts, preflights included', async () => {
  // The server turns the preflight down with 403 and sends no headers that allow other origins, so
  // the page gets its answer only if both are mended.
  const answer = ({ method }: IncomingMessage, response: ServerResponse) =>
    method === 'OPTIONS' ? response.writeHead(403).end() : response.writeHead(206).end('56789');
  const server = createServer(answer);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // The header x-part isn't among those a page may send freely, so the browser asks with OPTIONS
  // before the real request.
  const ask = () =>
    window.page.run(`fetch('${origin}/pack', { headers: { 'x-part': '5' } })
      .then(async (answer) => [answer.status, await answer.text()], () => 'refused')`);
  expect(await ask()).toBe('refused');
  // For OPTIONS the status line becomes 204 in place of 403. For GET the spread of `false` adds
  // nothing, so the server's own 206 stays.
  shell.session.onAnswerHeaders([`${origin}/*`], ({ method, headers }) => ({
    ...(method === 'OPTIONS' && { statusLine: 'HTTP/1.1 204 No Content' }),
    headers: {
      ...headers,
      'Access-Control-Allow-Origin': ['app://dudariva'],
      'Access-Control-Allow-Headers': ['x-part'],
    },
  }));
  expect(await ask()).toEqual([206, '56789']);
  server.close();
});

it('tells what the browser keeps of the network’s answers, and forgets it', async () => {
  const headers = { 'cache-control': 'max-age=600', 'access-control-allow-origin': '*' };
  const server = createServer((_, response) =>
    response.writeHead(200, headers).end(Buffer.alloc(2_000_000)),
  );
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/pack`;
  // The body is read to its end, so that the browser can keep it whole, but only a 0 comes back
  // instead of two million bytes.
  await window.page.run(`fetch('${address}').then((answer) => answer.arrayBuffer()).then(() => 0)`);
  const { host, origin } = new URL(address);
  await expect.poll(() => findPackOrigins(shell.session.cacheFolder, [host])).toEqual([origin]);
  expect(await shell.session.cacheSize()).toBeGreaterThan(2_000_000);
  await shell.session.clearCache();
  // Compared with the size of the body and not with 0, since the emptied cache may still take up
  // some room.
  await expect.poll(() => shell.session.cacheSize()).toBeLessThan(2_000_000);
  server.close();
});

it('hears the menu’s keys before the browser does', async () => {
  const chosen = new Promise((resolve) =>
    shell.setMenu([
      {
        label: 'View',
        submenu: [
          { label: 'Weather', accelerator: 'CmdOrCtrl+W', click: () => resolve('weather') },
        ],
      },
    ]),
  );
  // The bar is drawn once the page knows the menu; until then these keys do nothing.
  const pressing = setInterval(() => (window.page as ChromiumPage).press('w', 87), 50);
  expect(await chosen).toBe('weather');
  clearInterval(pressing);
  // Ctrl+W would close the window in Chromium itself; that it is still there shows that the menu
  // took the key.
  expect(shell.windows).toEqual([window]);
});

it('asks and is answered while the page is stuck, ends the page, and loads it again', async () => {
  const gone = new Promise((resolve) => window.page.once('gone', resolve));
  // Never ends, so it isn't awaited; the catch takes the failure that comes when the page crashes.
  window.page.run('for (;;);').catch(() => {});
  const box = shell.dialogs.ask(window, {
    type: 'warning',
    message: 'The chart is not responding',
    buttons: ['Wait', 'Reload'],
    cancelButton: 0,
  });
  // Whether anybody waits for the page is told by the system, not by the page.
  expect(await shell.attendance.inUse()).toEqual(expect.any(Boolean));
  setTimeout(box.close, 500);
  // Nobody presses a button: closing the box counts as its cancel button, number 0, here "Wait".
  expect(await box.answer).toBe(0);
  window.page.crash();
  expect(await gone).toMatchObject({ reason: 'crashed' });
  await window.page.load('app://dudariva/again');
  expect(await window.page.run(`trial.send('echo', 5)`)).toEqual([true, 5]);
});

it('asks while there is no profile, in a browser of its own', async () => {
  const box = shell.dialogs.askApart({ type: 'warning', message: 'The folder is read-only' });
  setTimeout(box.close, 500);
  expect(await box.answer).toBe(0);
});

it('has looked up no name that its pages may not reach', async () => {
  const look = (host: string) => window.page.run(`fetch('https://${host}/').catch(() => 0)`);
  await window.page.run(`document.body.append(Object.assign(new Image(),
    { src: 'https://tiles.example.org/' }), Object.assign(new Image(), { src: 'https://example.com/' }))`);
  await look('example.com');
  // The log is read only after the browser has ended, when it is written out.
  await shell.close();
  const lines = readFileSync(networkLog, 'utf8').split('\n');
  // The first line of the log maps the names of events to numbers. The number is looked up there,
  // since it may differ between versions of the browser.
  const [, lookUp] = /"HOST_RESOLVER_MANAGER_JOB":(\d+)/.exec(lines[0] ?? '') ?? [];
  const names = lines
    .filter((line) => line.includes(`"type":${lookUp}`))
    .flatMap((line) => /"host":"(?:\w+:\/\/)?([^":]+)/.exec(line)?.[1] ?? []);
  // The allowed host has to be there, so a log without any look-up fails the test as well.
  expect(new Set(names)).toEqual(new Set(['tiles.example.org']));
});
