/*
 * Starts a trial site and a browser, signs in once and times two kinds of page in turn: loading
 * with a cold and a warm cache, panning, and switching colours. `openPage` loads a page and times
 * its pictures, while `panFrames` and `switchColours` work on two pages that stay open in one
 * context. The saved session goes into each new context, so the user is signed in although the
 * cache is empty. `compared` turns two series of times into their medians and the ratio of these.
 */
import { join } from 'node:path';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { launchBrowser } from '../e2e/support/browser.ts';
import type {} from '../e2e/support/chart-page/page.tsx';
import { signIn, startTrialSite } from '../e2e/support/trial-page.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { type Figure, median, workOf } from './measure.ts';

const PORT = Number(process.env.PORT ?? 4880);
const DATA = join(PROJECT_ROOT, '.local', 'bench-chart');
const VIEW = { center: [-71.03, 42.357] as [number, number], zoom: 13 };
const VIEWPORT = { width: 1280, height: 800 };
const RUNS = 5;
/**
 * Even and odd pans go opposite ways, so an even number brings the chart back to where it began.
 */
const PANS = 4;
/**
 * Counts single changes of palette: 20 are ten rounds of night and day.
 */
const SWITCHES = 20;

/** The chart itself, and a page of the bare renderer with the same tiles and five layers. */
const KINDS = ['chart', 'bare'] as const;
type Kind = (typeof KINDS)[number];
type Both<Value> = Record<Kind, Value>;

/** What the chart costs over the renderer that draws it. */
export default async function measureChart(): Promise<Figure[]> {
  const stack = await startTrialSite(PORT, DATA);
  const browser = await launchBrowser();
  try {
    const user = await browser.newContext({ viewport: VIEWPORT, baseURL: stack.url });
    const userId = await signIn(await user.newPage());
    // Playwright saves cookies and local storage anyway, but IndexedDB only when asked; a sign-in
    // kept there would be missing from the new contexts.
    const session = await user.storageState({ indexedDB: true });
    const newContext = () => freshContext(browser, stack.url, session);
    const figures: Figure[] = [];
    for (const cache of ['cold', 'warm'] as const) {
      const pictures: Both<Picture[]> = { chart: [], bare: [] };
      for (let run = 0; run < RUNS; run += 1) {
        // The kinds take turns within a run, so a computer that grows slower or faster affects
        // both alike.
        for (const kind of KINDS) {
          const context = await newContext();
          // The first load only fills the cache of this context: its page is closed and its times
          // are dropped. The load below then finds the cache warm.
          if (cache === 'warm') await (await openPage(context, kind, userId)).page.close();
          pictures[kind].push((await openPage(context, kind, userId)).picture);
          await context.close();
        }
      }
      const names = {
        first: 'first picture',
        complete: 'complete picture',
        work: 'work of the page',
        workers: 'work of its workers',
      };
      // These are the keys of `Picture`. Four parts with three figures each, for two caches, make
      // 24 figures.
      for (const part of ['first', 'complete', 'work', 'workers'] as const) {
        const times = (kind: Kind) => pictures[kind].map((picture) => picture[part]);
        const name = `${names[part]}, ${cache} cache`;
        figures.push(...compared(name, { chart: times('chart'), bare: times('bare') }));
      }
    }
    // Both pages stay open side by side from here on, so the functions that use them bring their
    // own page to the front first.
    const context = await newContext();
    const pages: Both<Page> = {
      chart: (await openPage(context, 'chart', userId)).page,
      bare: (await openPage(context, 'bare', userId)).page,
    };
    const frames: Both<number[]> = { chart: [], bare: [] };
    for (let pan = 0; pan < PANS; pan += 1) {
      for (const kind of KINDS) frames[kind].push(...(await panFrames(pages[kind], pan)));
    }
    figures.push(...compared('Frame while panning', frames));
    // The entries are awaited in order: the bare page starts switching only when the chart has
    // finished.
    const colours: Both<Colours> = {
      chart: await switchColours(pages.chart, 'chart', userId),
      bare: await switchColours(pages.bare, 'bare', userId),
    };
    const of = (pick: (colours: Colours) => number[]): Both<number[]> => ({
      chart: pick(colours.chart),
      bare: pick(colours.bare),
    });
    const { added, blank, grownMiB } = colours.chart;
    return [
      ...figures,
      ...compared(
        'Colour switch',
        of(({ times }) => times),
      ),
      { name: 'Layers added by colour switches', value: added, unit: 'layers' },
      { name: 'Blank frames in colour switches', value: blank, unit: 'frames' },
      ...compared(
        `Memory after ${SWITCHES} switches`,
        of(({ heapMiB }) => [heapMiB]),
        'MiB',
      ),
      { name: `Memory grown over ${SWITCHES} switches`, value: grownMiB, unit: 'MiB' },
      {
        name: `Memory grown over ${SWITCHES} switches, bare renderer`,
        value: colours.bare.grownMiB,
        unit: 'MiB',
      },
    ];
  } finally {
    // The browser goes before the site, so no open page is left asking a server that has stopped.
    await browser.close();
    await stack.close();
  }
}

function freshContext(
  browser: Browser,
  baseURL: string,
  storageState: Awaited<ReturnType<BrowserContext['storageState']>>,
): Promise<BrowserContext> {
  return browser.newContext({ viewport: VIEWPORT, baseURL, storageState });
}

function compared(name: string, values: Both<number[]>, unit = 'ms'): Figure[] {
  // The ratio is taken between medians, not between single runs: 300 ms against 200 ms gives 1.5.
  const [chart, bare] = [median(values.chart), median(values.bare)];
  return [
    { name, value: chart, unit },
    { name: `${name}, bare renderer`, value: bare, unit },
    { name: `${name}, ratio`, value: chart / bare, unit: '×' },
  ];
}

/** Milliseconds since the navigation. */
interface Picture {
  first: number;
  /**
   * The bare page has nothing to add after its first picture, so there this equals `first`.
   */
  complete: number;
  /** How long the page's own thread was busy until then, without what it waited for. */
  work: number;
  /** The same for the threads that lay the tiles out. */
  workers: number;
}

async function openPage(context: BrowserContext, kind: Kind, userId: string) {
  const page = await context.newPage();
  // The compiler that runs this script calls `__name` in every function, the page's included.
  await page.addInitScript('globalThis.__name = (value) => value');
  // Counting and tracing both begin before the navigation, or the earliest work of the page and
  // its workers would be missed.
  const work = await workOf(page);
  const browser = context.browser()!;
  await browser.startTracing(page, { categories: ['toplevel'] });
  await page.goto('/trial/');
  await page.waitForFunction(() => window.canvas);
  // This function runs in the page and can't see this module's constants, so what it needs is
  // handed over as an argument.
  const picture = await page.evaluate(
    async ({ kind, userId, view }) => {
      const { canvas } = window;
      if (kind === 'chart') {
        canvas.draw(userId, { land: true, base: true, chrome: 'bare', initialView: view });
        // `draw` doesn't wait for the map, so the page looks for it once a frame.
        while (!canvas.map) await new Promise(requestAnimationFrame);
      } else {
        const provider = canvas.access.createMirlTokenProvider(userId);
        const { buildTags } = await provider.mint();
        canvas.map = canvas.bare({ ...view, provider, buildTags });
      }
      const { map } = canvas;
      // Checked again after each render: the source must exist and be loaded, the tiles in view
      // must be there, and the canvas must show something. The listener is taken off before the
      // promise resolves, so later renders change nothing.
      const first = await new Promise<number>((resolve) => {
        const look = () => {
          if (!map.getSource('NOAA_ENC') || !map.isSourceLoaded('NOAA_ENC')) return;
          if (!map.areTilesLoaded() || canvas.isBlank()) return;
          map.off('render', look);
          // The browser shows a frame when the task that drew it has ended.
          setTimeout(() => resolve(performance.now()));
        };
        map.on('render', look);
      });
      if (kind === 'bare') return { first, complete: first };
      // The first picture can come before the chart has all its layers; complete means layered and
      // then loaded.
      while (canvas.state?.bootStep !== 'layered') await new Promise(requestAnimationFrame);
      // A chart whose ground came late may be complete by now.
      if (!map.loaded()) await map.once('idle');
      return { first, complete: performance.now() };
    },
    { kind, userId, view: VIEW },
  );
  // The page's work is read before the trace is fetched, so that collecting the trace doesn't
  // count towards it.
  const busy = await work();
  const workers = workersBusyMs(await browser.stopTracing());
  return { page, picture: { ...picture, work: busy, workers } };
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  args?: { name?: string };
  /** What a task took of the processor, in microseconds. */
  tdur?: number;
}

/** The browser counts what a page's own thread does, but tells of workers only in a trace. */
function workersBusyMs(trace: Buffer): number {
  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: TraceEvent[] };
  // A thread number is joined with its process number, since the same number may turn up in
  // another process.
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`;
  // Names of threads come as events of their own, apart from the tasks. The workers are therefore
  // gathered first and the tasks matched to them in a second pass.
  const workers = new Set(
    traceEvents
      .filter(({ name, args }) => name === 'thread_name' && args?.name === 'DedicatedWorker thread')
      .map(threadOf),
  );
  const tasks = traceEvents.filter(
    (event) => event.name.endsWith('::RunTask') && workers.has(threadOf(event)),
  );
  // Microseconds become milliseconds: tasks of 200,000 and 50,000 give 250. A task without `tdur`
  // adds nothing.
  return tasks.reduce((sum, { tdur = 0 }) => sum + tdur, 0) / 1000;
}

/** The times between two frames while the chart is moved for two seconds, there and back in turns. */
async function panFrames(page: Page, turn: number): Promise<number[]> {
  // Browsers hold back the frames of a page in the background, which would spoil the times.
  await page.bringToFront();
  return page.evaluate(async (turn) => {
    await window.canvas.settled();
    const map = window.canvas.map!;
    const times: number[] = [];
    let last = performance.now();
    const note = () => {
      const now = performance.now();
      times.push(now - last);
      last = now;
    };
    map.on('render', note);
    // An even turn moves by 600 pixels and an odd one by -600. The even easing keeps the speed the
    // same from start to end, so frames are comparable.
    map.panBy([turn % 2 ? -600 : 600, 0], { duration: 2_000, easing: (part) => part });
    await map.once('moveend');
    map.off('render', note);
    // The first entry runs from the start of the listening to the first render, not between two
    // frames, so it is dropped: five renders give four times.
    return times.slice(1);
  }, turn);
}

interface Colours {
  times: number[];
  added: number;
  /**
   * Renders that found the canvas blank, counted until the page has settled after a switch and not
   * just until the new colour shows.
   */
  blank: number;
  heapMiB: number;
  grownMiB: number;
}

async function switchColours(page: Page, kind: Kind, userId: string): Promise<Colours> {
  await page.bringToFront();
  const cdp = await page.context().newCDPSession(page);
  // Garbage is collected first, so only memory still in use counts. The backing storage adds what
  // array buffers hold outside the script heap.
  const heapMiB = async () => {
    await cdp.send('HeapProfiler.collectGarbage');
    const { usedSize, backingStorageSize } = await cdp.send('Runtime.getHeapUsage');
    return (usedSize + backingStorageSize) / 2 ** 20;
  };
  // Times one change, from the call to the first render with a new background. The palette must
  // differ from the present one: otherwise the colour never changes, `shownAt` stays 0 and the
  // function throws.
  const switchTo = (palette: 'DAY' | 'NIGHT') =>
    page.evaluate(
      async ({ kind, palette, userId }) => {
        const { canvas } = window;
        const map = canvas.map!;
        const ground = kind === 'chart' ? 'zavo-background' : 'sea';
        // A paint value may be an array as well as a string; as JSON both compare by content.
        const colour = () => JSON.stringify(map.getPaintProperty(ground, 'background-color'));
        const [layers, before] = [map.getLayersOrder().length, colour()];
        let blank = 0;
        let shownAt = 0;
        const look = () => {
          if (canvas.isBlank()) blank += 1;
          // `||=` keeps the time of the first render in the new colour and ignores the later ones.
          if (colour() !== before) shownAt ||= performance.now();
        };
        map.on('render', look);
        const start = performance.now();
        if (kind === 'chart') {
          canvas.draw(userId, { palette });
        } else {
          const [sea, land] = palette === 'DAY' ? ['#a7d9fb', '#c9b97a'] : ['#0a1520', '#2b2716'];
          map.setPaintProperty('sea', 'background-color', sea);
          map.setPaintProperty('DEPARE', 'fill-color', sea);
          for (const id of ['base_earth', 'land_base', 'LNDARE']) {
            map.setPaintProperty(id, 'fill-color', land);
          }
        }
        // The symbols follow the colours.
        await canvas.settled();
        map.off('render', look);
        if (!shownAt) throw new Error(`The colours of ${palette} did not appear`);
        return { ms: shownAt - start, added: map.getLayersOrder().length - layers, blank };
      },
      { kind, palette, userId },
    );
  const both = async () => [await switchTo('NIGHT'), await switchTo('DAY')];
  // One round goes unmeasured, so what the palettes load on first use counts neither as time nor
  // as growth.
  await both();
  const before = await heapMiB();
  const switches = [];
  // Each round adds two results, so the loop ends at exactly 20 after ten rounds.
  while (switches.length < SWITCHES) switches.push(...(await both()));
  const after = await heapMiB();
  return {
    times: switches.map(({ ms }) => ms),
    added: switches.reduce((sum, { added }) => sum + added, 0),
    blank: switches.reduce((sum, { blank }) => sum + blank, 0),
    heapMiB: after,
    grownMiB: after - before,
  };
}
