import { mkdtempSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, inject, it, vi } from 'vitest';
import { LinePlayer } from '../services/instruments/line-player.ts';
import { SCENARIOS } from '../services/instruments/scenarios.ts';
import { launchBrowser } from './support/browser.ts';
import { SET_UP } from './support/chart-screen.ts';
import { DesktopApp, startDisplay } from './support/desktop.ts';
import { signIn } from './support/trial-page.ts';

const profile = mkdtempSync(join(tmpdir(), 'other-vessels-'));
const player = new LinePlayer();
let screen: Awaited<ReturnType<typeof startDisplay>>;
let app: DesktopApp;
let playing: ReturnType<typeof setInterval> | undefined;

beforeAll(async () => {
  screen = await startDisplay();
  const port = await player.listen(0);
  writeFileSync(join(profile, 'welcome-seen'), '');
  app = new DesktopApp({
    profile,
    env: { DISPLAY: screen.display },
    surroundings: {
      siteFolder: inject('clientDir'),
      MIRL_SUPABASE_URL: inject('backendUrl'),
      TILE_WORKER_BASE: inject('chartsUrl'),
    },
  });
  const source = { kind: 'tcp', host: '127.0.0.1', port };
  const kept = {
    ...SET_UP,
    ...(await sessionOfNewUser()),
    'zavo.chart.aisTargets': 'on',
    'zavo.position.nmeaEndpoint': JSON.stringify(source),
  };
  await app.run(`zuruDevivor.nmea.setSource(${JSON.stringify(source)})`);
  // Only then does the page itself go nowhere any more.
  await until(`location.pathname === '/signin' && document.querySelector('h1') !== null`);
  await app.run(`void (Object.assign(localStorage, ${JSON.stringify(kept)}),
    location.assign('/app/chart?c=42.347,-70.907&z=13'))`);
  await press('I understand — continue');
  await until(`document.querySelector('[data-testid="chart.boot"]') === null`);
});
afterAll(async () => {
  clearInterval(playing);
  player.close();
  app.process.kill('SIGKILL');
  await app.ended;
  screen.end();
  await rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 300 });
});

async function sessionOfNewUser(): Promise<Record<string, string>> {
  const browser = await launchBrowser();
  const page = await browser.newPage({ baseURL: inject('siteUrl') });
  await signIn(page);
  const session = await page.evaluate(() =>
    Object.entries(localStorage).filter(([key]) => key.startsWith('dudariva.auth')),
  );
  await browser.close();
  return Object.fromEntries(session);
}

/** Plays a scenario from a moment on, with what was said in the minute before. */
function play(name: keyof typeof SCENARIOS, from: number): void {
  clearInterval(playing);
  const heard = (second: number) => SCENARIOS[name].heard(second, new Date());
  for (let second = from - 60; second < from; second += 1) player.send(heard(second));
  let second = from;
  playing = setInterval(() => {
    player.send(heard(second));
    second += 1;
  }, 1000);
}

const until = (condition: string) =>
  vi.waitFor(async () => expect(await app.run(condition), condition).toBe(true), {
    timeout: 150_000,
    interval: 200,
  });
const button = (name: string) =>
  `[...document.querySelectorAll('button')].find((one) =>
    [one.ariaLabel, one.textContent].includes(${JSON.stringify(name)}))`;
async function press(name: string): Promise<void> {
  await until(`${button(name)} !== undefined`);
  await app.run(`void ${button(name)}.click()`);
}

it('raises the alarm before anybody has touched the window, and a beacon breaks the silence', async () => {
  await app.run(`void (globalThis.sounded = [], globalThis.start = OscillatorNode.prototype.start,
    OscillatorNode.prototype.start = function (at) {
      sounded.push(this.context.state + ' ' + this.frequency.value);
      start.call(this, at);
    })`);
  play('traffic', 60);
  await until(`document.querySelector('[data-kind="approach"][data-sounding="true"]') !== null`);
  await until(`sounded.includes('running 1760')`);

  await press('Silence 5 min');
  await app.run('void (sounded.length = 0)');
  play('distress', 240);
  await until(`sounded.includes('running 1200')`);
  expect(await app.run(`sounded.includes('running 1760')`)).toBe(false);
});

it('shows what a vessel has told when its mark is pressed, until AIS is switched off', async () => {
  const title = `document.querySelector('[data-layer="ais-card"] h2')?.textContent`;
  await press('SART ACTIVE, AIS-SART, distress beacon');
  await until(`${title} === 'SART ACTIVE'`);
  await app.run(`void (localStorage.setItem('zavo.chart.aisTargets', 'off'),
    dispatchEvent(new CustomEvent('zavo:chart-preference', {
      detail: { key: 'zavo.chart.aisTargets' } })))`);
  await until(`document.querySelector('[data-mark^="vessel"]') === null && ${title} === undefined`);
  // Her name is wiped off as well.
  await until(`document.querySelector('canvas[data-night-watch]').width === 0`);
  // The beacon goes on sounding: its alert stands without the layer.
  await until(`document.querySelector('[data-kind="distress"]') !== null`);
});
