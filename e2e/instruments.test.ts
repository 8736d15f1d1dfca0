import { mkdtempSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, inject, it } from 'vitest';
import { LinePlayer } from '../services/instruments/line-player.ts';
import { DesktopApp, startDisplay } from './support/desktop.ts';

const GLL = '$GPGLL,4916.45,N,12311.12,W,225444,A,*1D';

const profile = mkdtempSync(join(tmpdir(), 'instruments-'));
let screen: Awaited<ReturnType<typeof startDisplay>>;
const player = new LinePlayer();
let port: number;
const running: DesktopApp[] = [];

beforeAll(async () => {
  screen = await startDisplay();
  port = await player.listen(0);
});
afterEach(async () => {
  for (const app of running.splice(0)) {
    app.process.kill('SIGKILL');
    await app.ended;
  }
});
afterAll(async () => {
  player.close();
  screen.end();
  // The browser of an application that was killed writes on for a while.
  await rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 300 });
});

function start(): DesktopApp {
  const app = new DesktopApp({
    profile,
    env: { DISPLAY: screen.display },
    surroundings: {
      siteFolder: inject('clientDir'),
      MIRL_SUPABASE_URL: inject('backendUrl'),
      TILE_WORKER_BASE: inject('chartsUrl'),
    },
  });
  running.push(app);
  return app;
}

it('brings the lines of an instrument to the page, and remembers it', async () => {
  const app = start();
  const stored = (name: string) => JSON.parse(readFileSync(join(profile, name), 'utf8'));
  await app.run(`void (globalThis.heard = [],
    zuruDevivor.nmea.subscribe((event) => heard.push(event.status?.kind ?? event.lines)))`);
  expect(stored('instrument-mode.json')).toMatchObject({ mode: 'automatic' });
  // The page reads its position from the instruments by itself, too.
  await app.run('zuruDevivor.nmea.start()');

  expect(
    await app.run(`zuruDevivor.nmea.setSource({ kind: 'tcp', host: 'boat:10110', port: 1 })`),
  ).toEqual({ status: 'error', code: 'hostLooksLikeUrl', message: 'source refused' });
  const source = { kind: 'tcp', host: '127.0.0.1', port };
  expect(await app.run(`zuruDevivor.nmea.setSource(${JSON.stringify(source)})`)).toEqual({
    status: 'ok',
    value: source,
  });
  await expect.poll(() => player.clients).toBe(1);
  player.send([GLL]);
  await expect.poll(() => app.run('heard.slice(-3)')).toEqual(['connecting', 'open', [GLL]]);
  expect(app.output).toContain('[feed] source set: tcp');
  expect(stored('nmea-endpoint.json')).toEqual(source);
  await app.close();

  const again = start();
  await again.run('1');
  await expect
    .poll(() => again.output)
    .toContain('[feed] saved source at launch: tcp · mode: pinned');
});

it('shows in a window of its own what a feed sends, and stands still when asked to', async () => {
  const app = start();
  await app.choose('Instruments…');
  const inWindow = (script: string) => app.run(script, 1);
  const banner = () => inWindow(`document.getElementById('banner-headline')?.textContent`);
  await expect.poll(banner).toMatch(/^CONNECTED/);
  const logged = () => inWindow(`document.querySelectorAll('#log-rows tr').length`);
  player.send([GLL]);
  await expect.poll(banner).toBe('SENTENCES ARRIVING');
  expect(await logged()).toBe(1);

  const press = (id: string) => inWindow(`document.getElementById('${id}').click()`);
  const rate = async () =>
    Number(await inWindow(`parseFloat(document.querySelector('.chip').textContent.slice(6))`));
  await press('pause');
  const before = await rate();
  player.send([GLL, GLL]);
  await expect.poll(rate).toBeGreaterThan(before);
  expect(await logged()).toBe(1);
  await press('pause');
  expect(await logged()).toBe(3);
});
