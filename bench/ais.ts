/*
 * Measures AIS in two places: the lookout that takes in reports, run in this process under a clock
 * moved by hand, and the painter that draws the vessels, run in a real browser. `watchPort` feeds
 * the lookout sentences from `reportsOf`, and `drawPort` bundles the painter and runs the script
 * text of `drawFrames` in a page. Both time many single steps and give the median, so one slow
 * step hardly moves the figure.
 */
import { build } from 'esbuild';
import { launchBrowser } from '../e2e/support/browser.ts';
import { classAPosition, classAStatic } from '../services/instruments/ais-sentences.ts';
import type { NmeaEvent } from '../src/desktop-bridge/desktop-bridge.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { AisLookout } from '../src/site/ais/ais-lookout.ts';
import { type Figure, median } from './measure.ts';

/**
 * With 500 reports a second the 2000 vessels come round every 4 seconds, so in 60 seconds each one
 * reports 15 times.
 */
const VESSELS = 2000;
const REPORTS_A_SECOND = 500;
const SECONDS = 60;
const FRAMES = 300;

/** What a busy port costs: each second of its reports, and each frame of a chart that moves. */
export default async function (): Promise<Figure[]> {
  // The port is watched to its end before `drawPort` starts a browser, so the two don't compete
  // for the processor.
  const { second, kept } = await watchPort();
  return [
    { name: `AIS, a second of ${REPORTS_A_SECOND} reports`, value: second, unit: 'ms' },
    { name: `AIS, vessels kept of ${VESSELS}`, value: kept, unit: 'vessels' },
    { name: 'AIS, a frame of a moving chart', value: await drawPort(), unit: 'ms' },
  ];
}

async function watchPort(): Promise<{ second: number; kept: number }> {
  // The lookout reads its time from here. Each turn of the loop adds 1000, so a minute of traffic
  // passes without a minute of waiting.
  let now = 0;
  // Does nothing until the lookout subscribes and its listener takes this place; the loop then
  // calls that listener directly.
  let feed = (_event: NmeaEvent) => {};
  const ok = async (value?: unknown) => ({ status: 'ok', value }) as never;
  const lookout = new AisLookout({
    bridge: {
      status: () => ok({ kind: 'open', since: 0 }),
      subscribe(listener) {
        feed = listener;
        return () => {};
      },
    },
    // The fix carries the present time at each call, so own ship's position never grows old while
    // the clock moves on.
    ownShip: () => ({
      kind: 'current',
      fixAt: now,
      latitude: 42.35,
      longitude: -71,
      sogKnots: 6,
      cogDegreesTrue: 90,
    }),
    speaker: { play() {}, dispose() {} },
    now: () => now,
  });
  const end = lookout.start();
  const limits = { cpaMetres: 926, tcpaSeconds: 600 };
  const look = () => lookout.setTerms({ isLayerShown: true, ownMmsi: null, limits });
  look();
  const times: number[] = [];
  for (let at = 0; at < SECONDS; at += 1) {
    // The sentences are made before the timer starts, so the cost of encoding them stays out of
    // the figure.
    const lines = reportsOf(at);
    now += 1000;
    const start = performance.now();
    feed({ kind: 'lines', lines });
    // The terms are set again within the timed part, so a measured second holds both the intake of
    // the reports and this call.
    look();
    times.push(performance.now() - start);
  }
  // Counted before `end()`, while the lookout is still running.
  const kept = lookout.get().picture.targets.length;
  end();
  return { second: median(times), kept };
}

/** Each vessel reports every four seconds, and says who she is once a minute. */
function reportsOf(second: number): string[] {
  return Array.from({ length: REPORTS_A_SECOND }, (_, index) => {
    // Second 0 covers vessels 0 to 499 and second 3 covers 1500 to 1999; second 4 begins again at
    // 0.
    const vessel = (second * REPORTS_A_SECOND + index) % VESSELS;
    const station = { mmsi: 244_000_000 + vessel, name: `Vessel ${vessel}`, shipType: 70 };
    // A grid of 50 columns with steps of 300: vessel 123 is in column 23 and row 2, at [6900,
    // 600].
    const at: [number, number] = [(vessel % 50) * 300, Math.floor(vessel / 50) * 300];
    const motion = { at, courseTrue: vessel % 360, knots: 12 };
    // True in a vessel's first report only: vessel 1200 gives 2, and second 2 is when vessels 1000
    // to 1499 first report.
    const isNew = second === Math.floor(vessel / REPORTS_A_SECOND);
    return [
      ...classAPosition({ station, motion, second: second % 60 }),
      ...(isNew ? classAStatic(station) : []),
    ];
  }).flat();
}

async function drawPort(): Promise<number> {
  // The bundle stays in memory. `resolveDir` gives the relative imports their root, and
  // `globalName` puts the exports into `trial`, where the script of `drawFrames` looks for them.
  const { outputFiles } = await build({
    stdin: {
      contents: `
        export { VesselPainter } from './src/site/ais/vessels/vessel-painter.ts';
        export { planAisMarks } from './src/site/ais/vessels/ais-mark.ts';
        export { aisTarget } from './src/instruments/ais/ais-target.fixture.ts';`,
      resolveDir: PROJECT_ROOT,
    },
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'trial',
  });
  const browser = await launchBrowser();
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
    await page.setContent('<!doctype html><main><canvas></canvas><canvas></canvas></main>');
    await page.addScriptTag({ content: outputFiles[0]!.text });
    // A string is evaluated in the page, and its promise is awaited. The page can't see this
    // module's constants, so the number of frames is written into the text.
    const times = await page.evaluate(drawFrames(FRAMES));
    return median(times as number[]);
  } finally {
    await browser.close();
  }
}

/** 500 vessels with names, on a flat chart that moves by a pixel with each frame. */
const drawFrames = (frames: number): string => `(async () => {
  const { VesselPainter, planAisMarks, aisTarget } = trial;
  const targets = Array.from({ length: 500 }, (_, index) => aisTarget({
    mmsi: 244000000 + index, name: 'VESSEL ' + index, cogDegreesTrue: index % 360,
    longitude: (index % 25) * 0.056, latitude: Math.floor(index / 25) * 0.044,
  }));
  const scene = { marks: planAisMarks(targets, []), selected: new Set(), look: {} };
  let shift = 0;
  const map = {
    project: ([x, y]) => ({ x: x * 1000 + shift, y: y * 1000 }), unproject: () => ({ lng: 0, lat: 0 }),
    getCenter: () => ({ lng: 0, lat: 0 }), getZoom: () => 12, getBearing: () => shift,
    getPitch: () => 0, getVerticalFieldOfView: () => 36,
    getContainer: () => ({ clientWidth: 1440, clientHeight: 900 }),
  };
  const painter = new VesselPainter(document.querySelector('main'));
  painter.draw(map, scene, true);
  const times = [];
  for (shift = 1; shift <= ${frames}; shift += 1) {
    const start = performance.now();
    painter.draw(map, scene, false);
    times.push(performance.now() - start);
    await new Promise(requestAnimationFrame);
  }
  return times;
})()`;
