import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { launchBrowser } from '../e2e/support/browser.ts';
import { chartIsDrawn, openChart, SET_UP } from '../e2e/support/chart-screen.ts';
import { signIn } from '../e2e/support/trial-page.ts';
import { startStack } from '../services/stack.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import type { WaypointRecord } from '../src/site/marks/waypoint-model.ts';
import { newRecord } from '../src/site/records/synced-record.ts';
import type { RouteRecord } from '../src/site/routes/route-model.ts';
import { IDB_NAME } from '../src/site/storage/browser-database.ts';
import { type Figure, median, pageIsStill, workOf } from './measure.ts';
import { opening } from './panels.ts';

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
const TURNS = 6;
/** A computer with other work to do takes long to open a chart, and is no reason to end. */
const PATIENCE_MS = 180_000;
const FRAMES = 12;

const LOADS = {
  few: { marks: 20, routes: 0 },
  many: { marks: 5_000, routes: 300 },
};

/** What is done to the chart, turn by turn; answers how long each step took. */
const ACTS: Readonly<Record<string, (page: Page, turn: number) => Promise<number[]>>> = {
  'Frame while panning': panFrames,
  'Frame while zooming': zoomFrames,
  'Press that opens a panel': async (page) => [(await opening(page, 'chart.settingsButton')).opens],
};

/**
 * How much slower the chart moves, and panels answer, under thousands of the user's own marks. Times say
 * what the user feels, but on a busy computer most of them is waiting. The page's work isn't; there, though,
 * frames are so rare that marks are drawn anew in each, and not in every tenth at most.
 */
export default async function measureSavedItems(): Promise<Figure[]> {
  const dataDir = join(LOCAL, 'bench-panels');
  const outDir = join(dataDir, 'site');
  const stack = await startStack({ port: PORT, dataDir, chartsDir: LOCAL, outDir, log: () => {} });
  const browser = await launchBrowser();
  try {
    const charts = [
      await chartWith(browser, stack.url, LOADS.few),
      await chartWith(browser, stack.url, LOADS.many),
    ];
    const figures: Figure[] = [];
    for (const [name, act] of Object.entries(ACTS)) {
      const taken = charts.map(() => ({ times: [] as number[], work: [] as number[] }));
      // In turns, so that whatever else the computer does is the same for both. The first ones warm up.
      for (let turn = -2; turn < TURNS; turn += 1) {
        for (const [index, { page, work }] of charts.entries()) {
          await page.bringToFront();
          const before = await work();
          const times = await act(page, turn);
          const worked = (await work()) - before;
          if (turn < 0) continue;
          taken[index]!.times.push(...times);
          taken[index]!.work.push(worked / times.length);
        }
      }
      for (const [kind, label] of [
        ['times', name],
        ['work', `${name}, work of the page`],
      ] as const) {
        const [few, many] = taken.map((each) => median(each[kind])) as [number, number];
        figures.push(
          { name: `${label}, ${LOADS.few.marks} marks`, value: few, unit: 'ms' },
          { name: `${label}, ${LOADS.many.marks} marks`, value: many, unit: 'ms' },
          { name: `${label}, many marks, ratio`, value: many / few, unit: '×' },
        );
      }
    }
    return figures;
  } finally {
    await browser.close();
    await stack.close();
  }
}

/** The chart of a new user who has so many marks and routes. */
async function chartWith(
  browser: Browser,
  baseURL: string,
  { marks, routes }: (typeof LOADS)[keyof typeof LOADS],
) {
  const context = await browser.newContext({ viewport: VIEWPORT, baseURL });
  context.setDefaultTimeout(PATIENCE_MS);
  await context.addInitScript((kept) => Object.assign(localStorage, kept), SET_UP);
  const page = await context.newPage();
  // The compiler that runs this script calls `__name` in every function, the page's included.
  await page.addInitScript('globalThis.__name = (value) => value');
  const userId = await signIn(page);
  await openChart(page, VIEW.address);
  await page.evaluate(store, { name: IDB_NAME, userId, ...recordsOf(marks, routes) });
  await openChart(page, VIEW.address);
  await chartIsDrawn(page);
  await page.locator('[data-mark]').first().waitFor({ state: 'attached' });
  const work = await workOf(page);
  await pageIsStill(page, work);
  return { page, work };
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
