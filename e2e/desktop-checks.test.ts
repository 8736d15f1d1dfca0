/*
 * Runs the desktop application's self-checks and its link handling as real processes on one
 * temporary profile, and judges them by their output, how they ended and the files they leave.
 * start() launches a copy and enters it in `started`, from which the last hook kills whatever is
 * left; check() builds on it for runs that end by themselves. A copy that still runs holds the
 * profile, so a check has to wait for the end of the copy before it.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, inject, it } from 'vitest';
import { DesktopApp, startDisplay } from './support/desktop.ts';

const profile = mkdtempSync(join(tmpdir(), 'desktop-checks-'));
let screen: Awaited<ReturnType<typeof startDisplay>>;
const started: DesktopApp[] = [];

beforeAll(async () => {
  screen = await startDisplay();
  // The smoke test reads this word back, which shows whether a run has rewritten the file.
  writeFileSync(join(profile, 'welcome-seen'), 'kept');
});
afterAll(async () => {
  for (const app of started) {
    app.process.kill('SIGKILL');
    await app.ended;
  }
  screen.end();
  rmSync(profile, { recursive: true, force: true, maxRetries: 10, retryDelay: 300 });
});

function start(...words: string[]): DesktopApp {
  const app = new DesktopApp({
    profile,
    arguments: words,
    env: { DISPLAY: screen.display },
    surroundings: {
      siteFolder: inject('clientDir'),
      MIRL_SUPABASE_URL: inject('backendUrl'),
      TILE_WORKER_BASE: inject('chartsUrl'),
    },
  });
  started.push(app);
  return app;
}

/** How a self-check run ended: its exit code, and what it said. */
async function check(name: string) {
  const run = start(`--${name}`);
  const ended = await run.ended;
  return { ended, output: run.output };
}

it('finds its chart store sound', async () => {
  const { ended, output } = await check('verify');
  expect(output).toContain('VERIFY PASSED');
  expect(ended).toEqual([0, null]);
  expect(readFileSync(join(profile, 'charts', 'spike', 'hello.bin')).toString('hex')).toBe(
    '5a41564f00ff7f80',
  );
});

it('finds its pages whole, and leaves the first run as it was', async () => {
  const { ended, output } = await check('smoke');
  expect(output).toContain('SMOKE PASSED');
  expect(output).toContain('chart assertions NOT EXERCISED — this run judged /signin.');
  expect(ended).toEqual([0, null]);
  expect(readFileSync(join(profile, 'welcome-seen'), 'utf8')).toBe('kept');
});

it('gets the position of the machine, and says how good it is', async () => {
  const { ended, output } = await check('position');
  expect(output).toContain('accuracy radius  12 m');
  expect(output).toContain('POSITION OK');
  expect(ended).toEqual([0, null]);
});

it('answers links while it runs, and turns a check of its profile away', async () => {
  const app = start('dudariva://join#secret', 'dudariva://chart?c=1,2&z=3');
  // The page answers only once it is up, so what follows judges a running copy.
  await app.run('1');
  await expect.poll(() => app.output).toContain('[join] a join link was answered');
  expect(app.output).not.toContain('secret');
  const address = () => app.run('decodeURIComponent(location.href)');
  expect(await address()).not.toContain('c=1,2');
  // This second copy hands its link over and ends; the page of the first one then moves to it.
  await start('dudariva://chart?c=42.357,-71.03&z=13').ended;
  await expect.poll(address).toContain('c=42.357,-71.03&z=13');
  // The first copy still runs here, so the check gives up with code 1 instead of sharing the
  // profile.
  expect(await check('smoke')).toEqual({
    ended: [1, null],
    output: expect.stringContaining(`HARNESS REFUSED: another DUDAriva is running on ${profile}.`),
  });
  await app.close();
});
