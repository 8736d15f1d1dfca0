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
const PANS = 5;
const FRAMES = 12;

const LOADS = {
  few: { marks: 20, routes: 0 },
  many: { marks: 2_000, routes: 200 },
};

/** How much slower the chart moves under thousands of the user's own marks. */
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
    const frameWith = async ({ marks, routes }: (typeof LOADS)[keyof typeof LOADS]) => {
      await page.evaluate(store, { name: IDB_NAME, userId, ...recordsOf(marks, routes) });
      await openChart(page, VIEW.address);
      await chartIsDrawn(page);
      await page.locator('[data-mark]').first().waitFor({ state: 'attached' });
      const times: number[] = [];
      for (let pan = 0; pan < PANS; pan += 1) times.push(...(await panFrames(page, pan)));
      return median(times);
    };
    const few = await frameWith(LOADS.few);
    const many = await frameWith(LOADS.many);
    return [
      { name: 'Frame while panning, 20 marks', value: few, unit: 'ms' },
      { name: 'Frame while panning, 2000 marks and 200 routes', value: many, unit: 'ms' },
      { name: 'Frame while panning, many marks, ratio', value: many / few, unit: '×' },
    ];
  } finally {
    await browser.close();
    await stack.close();
  }
}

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
