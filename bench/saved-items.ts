import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { launchBrowser } from '../e2e/support/browser.ts';
import { chartIsDrawn, openChart, SET_UP } from '../e2e/support/chart-screen.ts';
import { signIn } from '../e2e/support/trial-page.ts';
import { startStack } from '../services/stack.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import type { WaypointRecord } from '../src/site/marks/waypoint-model.ts';
import { newRecord } from '../src/site/records/synced-record.ts';
import type { RouteRecord } from '../src/site/routes/route-model.ts';
import { IDB_NAME } from '../src/site/storage/browser-database.ts';
import { type Figure, median } from './measure.ts';
import { chartIsStill, opening } from './panels.ts';

const PORT = Number(process.env.PORT ?? 4870);
const LOCAL = join(PROJECT_ROOT, '.local');
const VIEW = {
  west: -71.11,
  south: 42.31,
  across: 0.16,
  up: 0.09,
  address: '?c=42.355,-71.03&z=12',
};
/** Small, because every pixel of the chart is drawn without a graphics card. */
const VIEWPORT = { width: 900, height: 620 };
const MARKS_IN_A_ROW = 20;
const TURNS = 5;
const FRAMES = 12;

const LOADS = {
  few: { marks: 20, routes: 0 },
  many: { marks: 5_000, routes: 300 },
};

/** How much slower the chart moves, and panels answer, under thousands of the user's own marks. */
export default async function measureSavedItems(): Promise<Figure[]> {
  const dataDir = join(LOCAL, 'bench-panels');
  const outDir = join(dataDir, 'site');
  const stack = await startStack({ port: PORT, dataDir, chartsDir: LOCAL, outDir, log: () => {} });
  const browser = await launchBrowser();
  try {
    const context = await browser.newContext({ viewport: VIEWPORT, baseURL: stack.url });
    await context.addInitScript((kept) => Object.assign(localStorage, kept), SET_UP);
    const page = await context.newPage();
    // The compiler that runs this script calls `__name` in every function, the page's included.
    await page.addInitScript('globalThis.__name = (value) => value');
    const userId = await signIn(page);
    await openChart(page, VIEW.address);
    const timesWith = async ({ marks, routes }: (typeof LOADS)[keyof typeof LOADS]) => {
      await page.evaluate(store, { name: IDB_NAME, userId, ...recordsOf(marks, routes) });
      await openChart(page, VIEW.address);
      await chartIsDrawn(page);
      await page.locator('[data-mark]').first().waitFor({ state: 'attached' });
      await page.evaluate(chartIsStill);
      const times: Record<keyof typeof ACTS, number[]> = { panning: [], zooming: [], panel: [] };
      for (let turn = 0; turn < TURNS; turn += 1) {
        times.panning.push(...(await panFrames(page, turn)));
        times.zooming.push(...(await zoomFrames(page, turn)));
      }
      await page.evaluate(chartIsStill);
      for (let turn = 0; turn < TURNS; turn += 1) {
        times.panel.push((await opening(page, 'chart.settingsButton')).opens);
      }
      return times;
    };
    const few = await timesWith(LOADS.few);
    const many = await timesWith(LOADS.many);
    return Object.entries(ACTS).flatMap(([act, name]): Figure[] => {
      const [little, much] = [few, many].map((times) => median(times[act as keyof typeof ACTS]));
      return [
        { name: `${name}, ${LOADS.few.marks} marks`, value: little!, unit: 'ms' },
        { name: `${name}, ${LOADS.many.marks} marks`, value: much!, unit: 'ms' },
        { name: `${name}, many marks, ratio`, value: much! / little!, unit: '×' },
      ];
    });
  } finally {
    await browser.close();
    await stack.close();
  }
}

const ACTS = {
  panning: 'Frame while panning',
  zooming: 'Frame while zooming',
  panel: 'Press that opens a panel',
};

/** Marks in rows all over the view, and routes from neighbour to neighbour. */
function recordsOf(marks: number, routes: number) {
  const record = (kind: string, index: number) =>
    newRecord(`${kind}-${String(index).padStart(5, '0')}`, { now: index, deviceId: 'bench' });
  const waypoint: WaypointRecord[] = Array.from({ length: marks }, (_, index) => ({
    ...record('mark', index),
    name: `Mark ${index}`,
    note: null,
    lon: VIEW.west + (VIEW.across * (index % MARKS_IN_A_ROW)) / MARKS_IN_A_ROW,
    lat: VIEW.south + (VIEW.up * Math.floor(index / MARKS_IN_A_ROW)) / (marks / MARKS_IN_A_ROW),
  }));
  const route: RouteRecord[] = Array.from({ length: routes }, (_, index) => ({
    ...record('route', index),
    name: `Route ${index}`,
    waypointIds: waypoint.slice(index * 9, index * 9 + 10).map(({ id }) => id),
  }));
  return { waypoint, route };
}

interface Stored {
  name: string;
  userId: string;
  waypoint: readonly WaypointRecord[];
  route: readonly RouteRecord[];
}

/** Runs in the page. */
async function store({ name, userId, waypoint, route }: Stored): Promise<void> {
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(name);
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
  const transaction = database.transaction(['waypoint', 'route', 'kv'], 'readwrite');
  // Routes are hidden until somebody shows them.
  const visibility = JSON.stringify({ defaults: { route: true }, exceptions: {} });
  transaction.objectStore('kv').put(visibility, 'zavo.chart.visibility');
  for (const [kind, records] of Object.entries({ waypoint, route })) {
    for (const record of records)
      transaction.objectStore(kind).put({ userId, record }, `${userId}:${record.id}`);
  }
  await new Promise((resolve, reject) => {
    transaction.oncomplete = resolve;
    transaction.onerror = () => reject(transaction.error);
  });
  database.close();
}

/** The times between two frames while the chart is dragged, there and back in turns. */
async function panFrames(page: Page, turn: number): Promise<number[]> {
  return page.evaluate(
    async ({ frames, step }) => {
      const chart = document.querySelector('.maplibregl-canvas');
      if (!chart) throw new Error('There is no chart');
      let clientX = 450 - (frames / 2) * step;
      const send = (type: string, buttons: number) =>
        chart.dispatchEvent(
          new MouseEvent(type, { clientX, clientY: 300, buttons, bubbles: true }),
        );
      send('mousedown', 1);
      const times: number[] = [];
      let last = await new Promise(requestAnimationFrame);
      for (let frame = 0; frame < frames; frame += 1) {
        clientX += step;
        send('mousemove', 1);
        const now = await new Promise(requestAnimationFrame);
        times.push(now - last);
        last = now;
      }
      send('mouseup', 0);
      return times.slice(1);
    },
    { frames: FRAMES, step: turn % 2 ? -6 : 6 },
  );
}

/** The same while the wheel zooms in and out in turns. */
async function zoomFrames(page: Page, turn: number): Promise<number[]> {
  return page.evaluate(
    async ({ frames, deltaY }) => {
      const chart = document.querySelector('.maplibregl-canvas');
      if (!chart) throw new Error('There is no chart');
      const times: number[] = [];
      let last = await new Promise(requestAnimationFrame);
      for (let frame = 0; frame < frames; frame += 1) {
        const place = { clientX: 450, clientY: 300, bubbles: true, cancelable: true };
        chart.dispatchEvent(new WheelEvent('wheel', { ...place, deltaY }));
        const now = await new Promise(requestAnimationFrame);
        times.push(now - last);
        last = now;
      }
      return times.slice(1);
    },
    { frames: FRAMES, deltaY: turn % 2 ? 12 : -12 },
  );
}
