import type { Map as RendererMap } from 'maplibre-gl';
import {
  bandsForZoom,
  CHART_BAND_ORDER,
  type ChartBand,
} from '../../../portrayal/style/chart-bands.ts';
import type { MapMode } from './chart-settings.ts';

/** Timings for the chart's developers. They are taken on staging hosts and nowhere else. */
const IS_STAGING =
  typeof location !== 'undefined' &&
  location.hostname.startsWith('staging') &&
  typeof performance.mark === 'function';

const PREFIX = 'zavo:tv:';
const CUT_OFF_MS = 30_000;
const LONG_FRAME_MS = 33.4;
const FAST_REQUEST_MS = 20;

export interface BandTrace {
  kind: 'mode-switch' | 'chart-band-switch' | 'zoom-band';
  from: string;
  to: string;
  startedAt: number;
  styleBuildMs: number;
  planMs: number;
  applyMs: number;
  /** Layers hidden, changed in place, and shown or added. */
  removed: number;
  updated: number;
  added: number;
  addsDoneMs: number;
  settleMs: number;
  outcome: 'settled' | 'cut-off' | 'interrupted';
  longTasksMs: number[];
  frameGapsMs: number[];
  requests: number;
  fastRequests: number;
}

type WorkTimes = Pick<BandTrace, 'styleBuildMs' | 'planMs' | 'applyMs'>;

/** How many layers a change of the chart touched, and how many it left alone. */
interface LayerCounts {
  hidden: number;
  updatedInPlace: number;
  shown: number;
  unchanged: number;
  resident: number;
}

const NO_WORK = {
  styleBuildMs: 0,
  planMs: 0,
  applyMs: 0,
  removed: 0,
  updated: 0,
  added: 0,
  addsDoneMs: 0,
  settleMs: 0,
  outcome: 'settled',
  requests: 0,
  fastRequests: 0,
} as const;

/** Marks a step of the start; the last one prints how long each took. */
export function markStart(step: string): void {
  if (!IS_STAGING) return;
  performance.mark(PREFIX + step);
  if (step !== 'symbols-loaded') return;
  const marks = performance.getEntriesByType('mark').filter(({ name }) => name.startsWith(PREFIX));
  console.table(
    marks.slice(1).map(({ name, startTime }, index) => {
      const from = marks[index]!;
      performance.measure(`${from.name} → ${name.slice(PREFIX.length)}`, from.name, name);
      return { step: name.slice(PREFIX.length), ms: Math.round(startTime - from.startTime) };
    }),
  );
}

export const viewName = (mode: MapMode, band: ChartBand): string =>
  mode === 'chart' ? `chart:${band}` : 'continuous';

/** Records how the chart gets from one band to the next; null on every other host. */
export function traceBands(map: RendererMap): BandTracer | null {
  if (!IS_STAGING) return null;
  const traces: BandTrace[] = [];
  Object.assign(globalThis, {
    __zavoMap: map,
    __zavoBandTraces: traces,
    __zavoBandTraceSummary: () => console.table(summariseTraces(traces)),
  });
  return new BandTracer(map, traces);
}

export class BandTracer {
  readonly #map: RendererMap;
  readonly #traces: BandTrace[];
  #open: { trace: BandTrace; end(outcome: BandTrace['outcome']): void } | null = null;
  #band: ChartBand | undefined;

  constructor(map: RendererMap, traces: BandTrace[]) {
    this.#map = map;
    this.#traces = traces;
    this.#band = bandsForZoom(map.getZoom())[0];
  }

  /** While every scale is shown, a zoom changes the band too. */
  zoomed(mode: MapMode): void {
    const band = bandsForZoom(this.#map.getZoom())[0];
    if (mode === 'continuous' && band && this.#band && band !== this.#band) {
      this.begin('zoom-band', this.#band, band);
    }
    this.#band = band;
  }

  begin(kind: BandTrace['kind'], from: string, to: string): void {
    this.#open?.end('interrupted');
    const startedAt = performance.now();
    const trace: BandTrace = {
      ...NO_WORK,
      kind,
      from,
      to,
      startedAt,
      longTasksMs: [],
      frameGapsMs: [],
    };
    const tasks = new PerformanceObserver((list) => {
      trace.longTasksMs.push(...list.getEntries().map(({ duration }) => duration));
    });
    tasks.observe({ entryTypes: ['longtask'] });
    let lastFrame = startedAt;
    let frame = requestAnimationFrame(function look(now) {
      if (now - lastFrame > LONG_FRAME_MS) trace.frameGapsMs.push(now - lastFrame);
      lastFrame = now;
      frame = requestAnimationFrame(look);
    });
    const settled = () => this.#open?.end('settled');
    const end = (outcome: BandTrace['outcome']) => {
      this.#open = null;
      clearTimeout(cutOff);
      cancelAnimationFrame(frame);
      tasks.disconnect();
      this.#map.off('idle', settled);
      const requests = performance
        .getEntriesByType('resource')
        .filter(
          ({ name, startTime }) => startTime >= startedAt && /\/v1\/(tiles|glyphs)\//.test(name),
        );
      trace.settleMs = performance.now() - startedAt;
      trace.outcome = outcome;
      trace.requests = requests.length;
      trace.fastRequests = requests.filter(({ duration }) => duration < FAST_REQUEST_MS).length;
      this.#traces.push(trace);
    };
    const cutOff = setTimeout(() => this.#open?.end('cut-off'), CUT_OFF_MS);
    this.#map.on('idle', settled);
    this.#open = { trace, end };
  }

  /** What a change of the layers cost. */
  reconciled(times: WorkTimes, counts: LayerCounts): void {
    console.debug('[ChartCanvas] ENC switch', counts);
    if (!this.#open) return;
    const { trace } = this.#open;
    const { hidden: removed, updatedInPlace: updated, shown: added } = counts;
    const addsDoneMs = performance.now() - trace.startedAt;
    Object.assign(trace, times, { removed, updated, added, addsDoneMs });
  }

  stop(): void {
    this.#open?.end('interrupted');
  }
}

/** For each kind of switch, what most of them and what the slowest take. */
export function summariseTraces(traces: readonly BandTrace[]) {
  return [...new Set(traces.map(({ kind }) => kind))].map((kind) => {
    const own = traces.filter((trace) => trace.kind === kind);
    const of = (part: number, pick: (trace: BandTrace) => number) =>
      percentile(own.map(pick), part);
    const stall = ({ frameGapsMs }: BandTrace) => frameGapsMs.reduce((sum, ms) => sum + ms, 0);
    return {
      kind,
      count: own.length,
      settle50: of(50, ({ settleMs }) => settleMs),
      settle95: of(95, ({ settleMs }) => settleMs),
      apply95: of(95, ({ applyMs }) => applyMs),
      longestTask: Math.max(0, ...own.flatMap(({ longTasksMs }) => longTasksMs)),
      stall95: of(95, stall),
    };
  });
}

function percentile(values: readonly number[], part: number): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.ceil((part / 100) * sorted.length) - 1] ?? 0;
}

const TRACED_ZOOMS = [4.6, 5.2, 6, 6.8, 7.4, 8.2, 8.8, 9.3, 10.2, 10.8, 11.4, 10.4, 8.4, 6.4, 4.6];
const LONGEST_TRACE_MS = 35_000;
const QUIET_STEP_MS = 2_500;

/** Offers a walk through all bands and zooms on the console, to fill the list of traces. */
export function offerTraceRun(
  map: RendererMap,
  choose: (mode: MapMode, band?: ChartBand) => void,
): () => void {
  if (!IS_STAGING) return () => {};
  const scope = globalThis as { __zavoBandTraces?: BandTrace[] };
  const step = async (act: () => void) => {
    const before = scope.__zavoBandTraces?.length ?? 0;
    const start = performance.now();
    act();
    const isOver = () => (scope.__zavoBandTraces?.length ?? 0) > before;
    while (!isOver() && performance.now() - start < LONGEST_TRACE_MS) {
      await new Promise((resolve) => setTimeout(resolve, 100));
      if (performance.now() - start > QUIET_STEP_MS && map.loaded() && !map.isMoving()) return;
    }
  };
  const run = async () => {
    const upAndBack = [...CHART_BAND_ORDER, ...CHART_BAND_ORDER.toReversed()];
    for (const band of upAndBack) await step(() => choose('chart', band));
    await step(() => choose('continuous'));
    for (const zoom of TRACED_ZOOMS) await step(() => map.zoomTo(zoom));
  };
  Object.assign(globalThis, { bandTraceRun: run });
  return () => void Reflect.deleteProperty(globalThis, 'bandTraceRun');
}
