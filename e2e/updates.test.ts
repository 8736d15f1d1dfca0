import { spawn } from 'node:child_process';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, inject, it } from 'vitest';
import { isNodeWhole, packDesktop } from '../desktop/build/package.ts';
import { appImage, MAKER } from '../desktop/src/updates/appimage.fixture.ts';
import { startUpdates, type UpdateService } from '../services/updates/index.ts';
import { findBrowser } from '../src/node/find-browser.ts';
import { DesktopApp, startDisplay } from './support/desktop.ts';

const LONGEST_RUN_MS = 90_000;
const SYSTEM = `linux-${process.arch}`;

const folder = mkdtempSync(join(tmpdir(), 'updates-'));
const place = (...names: string[]) => join(folder, ...names);
const programs = place('My "Boat" $1');
const releases = place('releases', SYSTEM);
const profile = place('profile');
const RELEASES = { '1.2.3': appImage('1.2.3'), '1.3.0': appImage('1.3.0') };
const release = (version: keyof typeof RELEASES) => RELEASES[version];

let screen: Awaited<ReturnType<typeof startDisplay>>;
let feed: UpdateService;
let app: DesktopApp | null = null;

beforeAll(async () => {
  screen = await startDisplay();
  feed = await startUpdates({ port: 0, folder: place('releases') });
  for (const name of [
    programs,
    releases,
    profile,
    place('resources'),
    place('config', 'autostart'),
  ])
    mkdirSync(name, { recursive: true });
  writeFileSync(join(releases, 'DUDAriva-1.3.0.AppImage'), release('1.3.0'));
  writeFileSync(place('resources', 'app-update.yml'), `url: ${feed.url}/desktop/${SYSTEM}.json\n`);
  writeFileSync(join(profile, 'welcome-seen'), '');
  writeFileSync(
    join(profile, 'launcher-prompt.json'),
    JSON.stringify({ answer: 'never', at: new Date().toISOString() }),
  );
});
afterEach(async () => {
  app?.process.kill('SIGKILL');
  await app?.ended;
});
afterAll(async () => {
  await feed.close();
  screen.end();
  await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 300 });
});

const running = join(programs, 'DUDAriva-1.2.3.AppImage');
const newer = join(programs, 'DUDAriva-1.3.0.AppImage');

function start(): DesktopApp {
  app = new DesktopApp({
    profile,
    env: {
      DISPLAY: screen.display,
      APPIMAGE: running,
      HOME: folder,
      XDG_CONFIG_HOME: place('config'),
      XDG_DATA_HOME: place('data'),
    },
    surroundings: {
      siteFolder: inject('clientDir'),
      MIRL_SUPABASE_URL: inject('backendUrl'),
      TILE_WORKER_BASE: inject('chartsUrl'),
    },
    installed: {
      release: { feed: feed.url, domain: 'localhost', keys: [MAKER.pinned], ca: feed.ca },
      resources: place('resources'),
    },
  });
  return app;
}

const STRIP = `document.getElementById('zavo-desktop-update-banner')`;
const button = (id: string) => `${STRIP}.shadowRoot.querySelector('[data-action="${id}"]')`;

/** The page begins below the strip, whose height may still change with its letters. */
async function stripStandsStill(copy: DesktopApp): Promise<void> {
  const gap = `Math.round(${STRIP}?.getBoundingClientRect().bottom
    - parseFloat(getComputedStyle(document.body).paddingTop))`;
  await expect.poll(() => copy.run(gap)).toBe(0);
}

it('offers a new version, downloads it when asked, and is replaced by it at its end', async () => {
  writeFileSync(running, release('1.2.3'));
  chmodSync(running, 0o755);
  const copy = start();
  const headline = () =>
    copy.run(`${STRIP}?.shadowRoot.querySelector('[part=headline]').textContent ?? ''`);
  await expect.poll(headline).toBe('DUDAriva 1.3.0 is available · 0 MB');
  await stripStandsStill(copy);

  await copy.choose('Open DUDAriva at Login');
  const autostart = place('config', 'autostart', 'dudariva.desktop');
  await expect.poll(() => existsSync(autostart)).toBe(true);

  // A script of the page can press nothing.
  await copy.run(`void ${button('update')}.click()`);
  await copy.run('new Promise((done) => setTimeout(done, 300))');
  expect(await copy.run(`${STRIP}.dataset.phase`)).toBe('offer');
  await copy.click(button('update'));
  await expect.poll(headline).toBe('DUDAriva 1.3.0 is ready');
  await copy.click(button('install-on-quit'));
  expect(await copy.run(`${STRIP} === null`)).toBe(true);
  expect(readFileSync(running)).toEqual(release('1.2.3'));
  await copy.close();
  expect(readdirSync(programs)).toEqual(['DUDAriva-1.3.0.AppImage']);
  expect(readFileSync(newer)).toEqual(release('1.3.0'));
  const links = place('data', 'applications', 'dudariva-links.desktop');
  for (const entry of [autostart, links])
    expect(readFileSync(entry, 'utf8')).toContain('DUDAriva-1.3.0.AppImage');
});

it('leaves what is navigated to the new version that it restarts into', async () => {
  writeFileSync(running, release('1.2.3'));
  chmodSync(running, 0o755);
  const copy = start();
  await stripStandsStill(copy);
  await copy.run('zuruDevivor.recovery.keepNavigation({ following: true })');
  await copy.click(button('update'));
  await expect.poll(() => copy.run(`${STRIP}.dataset.phase`)).toBe('ready');
  // The window may be gone before the whole press is told.
  await copy.click(button('restart')).catch(() => undefined);
  await copy.ended;
  expect(readFileSync(join(profile, 'navigation.json'), 'utf8')).toContain('following');
});

/** Helpers of some desktops run what the file's sections cover, without the mark of such files. */
function helpersCopyOf(program: string): string {
  const file = readFileSync(program);
  const [table, count] = [Number(file.readBigUInt64LE(40)), file.readUInt16LE(60)];
  const last = table + (count - 1) * 64;
  const end = Number(file.readBigUInt64LE(last + 24) + file.readBigUInt64LE(last + 32));
  const copy = place('copy');
  writeFileSync(copy, file.fill(0, 8, 11).subarray(0, end), { mode: 0o755 });
  return copy;
}

it.runIf(isNodeWhole())(
  'makes one program that shows its pages and finds its feed on a machine without Node',
  async () => {
    const program = await packDesktop({
      version: '1.3.0',
      client: inject('clientDir'),
      settings: { MIRL_SUPABASE_URL: inject('backendUrl'), TILE_WORKER_BASE: inject('chartsUrl') },
      feed: { feed: `${feed.url}/desktop/${SYSTEM}.json`, domain: 'localhost', ca: feed.ca },
      signer: MAKER,
      folder: place('packages'),
    });
    /** In an account with nothing in it, and without a path on which Node could be found. */
    const run = (home: string, words: string[], until: string | null, file = program, more = {}) =>
      new Promise<string>((resolve) => {
        const own = { HOME: place(home), DISPLAY: screen.display };
        const env = { ...own, DUDARIVA_BROWSER: findBrowser(), ...more };
        const copy = spawn(file, words, { env, cwd: folder, timeout: LONGEST_RUN_MS });
        let said = '';
        for (const stream of [copy.stdout, copy.stderr])
          stream.on('data', (bytes) => {
            said += bytes;
            if (until !== null && said.includes(until)) copy.kill();
          });
        copy.on('exit', (code) => resolve(`${said}ended with ${code}`));
      });
    const handedOver = { TARGET_APPIMAGE: program };
    const [checked, used, helped, version] = await Promise.all([
      run('checked', ['--smoke'], null),
      run('used', [], 'no newer version'),
      run('helped', [], 'no newer version', helpersCopyOf(program), handedOver),
      run('asked', ['--version'], null),
    ]);
    expect(version).toBe('DUDAriva 1.3.0\nended with 0');
    expect(helped).toContain(`AppImage ${program}`);
    expect(helped).toContain('[launch] DUDAriva 1.3.0 ');
    expect(checked).toContain('SMOKE PASSED');
    expect(used).toContain('[launch] DUDAriva 1.3.0 ');
    expect(used).toContain('watching /_desktop/welcome.html');
    expect(used).toMatch(/no newer version\n(.*\n)*ended with 0/);
  },
);
