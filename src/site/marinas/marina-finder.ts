import type { Box } from '../../lib/schema.ts';
import {
  type ChartedPoi,
  type PoiAnswer,
  poiAnswerTruncated,
} from '../backend/transports/poi-answer.ts';
import {
  POI_CATEGORY_MARINA,
  PoiError,
  type PoiTransport,
} from '../backend/transports/poi-transport.ts';
import { MARINA_WORDS } from './marina-words.ts';

/** The marinas on the chart, and how they fare. */
export interface MarinaLayerState {
  status: 'idle' | 'too-coarse' | 'loading' | 'ready' | 'failed';
  pois: readonly ChartedPoi[];
  answer: PoiAnswer | null;
  error: PoiError | null;
}

export const NO_MARINAS: MarinaLayerState = { status: 'idle', pois: [], answer: null, error: null };

export interface MarinaView {
  box: Box;
  zoom: number;
}

const LEAST_ZOOM = 9;

/** Failures that pass by themselves. */
const PASSING: readonly PoiError['code'][] = [
  'network',
  'rate',
  'upstream',
  'coverage_indeterminate',
];

/** Asks for the charted marinas of a view, and only when the last answer doesn't serve for it. */
export class MarinaFinder {
  readonly #transport: PoiTransport;
  readonly #onLayer: (layer: MarinaLayerState) => void;
  #layer = NO_MARINAS;
  #asked: { box: Box; isComplete: boolean; etag: string | null } | null = null;
  #request = new AbortController();

  constructor(transport: PoiTransport, onLayer: (layer: MarinaLayerState) => void) {
    this.#transport = transport;
    this.#onLayer = onLayer;
  }

  async look({ box: view, zoom }: MarinaView): Promise<void> {
    this.stop();
    if (zoom < LEAST_ZOOM) {
      this.#asked = null;
      this.#show({ ...NO_MARINAS, status: 'too-coarse' });
      return;
    }
    const asked = this.#asked;
    if (asked?.isComplete && holds(asked.box, view)) {
      this.#show({ ...this.#layer, status: 'ready', error: null });
      return;
    }
    const box = widened(view, zoom);
    const known = asked?.box.join() === box.join() ? asked : null;
    this.#show({ ...this.#layer, status: 'loading', error: null });
    const request = new AbortController();
    this.#request = request;
    try {
      const outcome = await this.#transport.pois({
        bbox: box,
        category: POI_CATEGORY_MARINA,
        ifNoneMatch: known?.etag,
        signal: request.signal,
      });
      if (request.signal.aborted) return;
      const answer = outcome.kind === 'answer' ? outcome.answer : this.#layer.answer;
      const isComplete = answer !== null && !poiAnswerTruncated(answer);
      this.#asked = { box, isComplete, etag: outcome.etag ?? known?.etag ?? null };
      this.#show({ status: 'ready', pois: answer?.pois ?? [], answer, error: null });
    } catch (failure) {
      if (request.signal.aborted) return;
      const error =
        failure instanceof PoiError ? failure : new PoiError('upstream', MARINA_WORDS.unreadable);
      this.#asked = null;
      this.#show({ ...NO_MARINAS, status: 'failed', error });
    }
  }

  /** Looks again after a failure that passes: the chart of a boat at anchor may not move for days. */
  async lookAgain(view: MarinaView): Promise<void> {
    const { error } = this.#layer;
    if (error && PASSING.includes(error.code)) await this.look(view);
  }

  stop(): void {
    this.#request.abort();
  }

  #show(layer: MarinaLayerState): void {
    this.#layer = layer;
    this.#onLayer(layer);
  }
}

/** Out to a grid of half a view or more, so that a small move asks for nothing new. */
export function widened([west, south, east, north]: Box, zoom: number): Box {
  const step = 360 / 2 ** Math.floor(zoom);
  const down = (degrees: number) => Math.floor((degrees - step / 2) / step) * step;
  const up = (degrees: number) => Math.ceil((degrees + step / 2) / step) * step;
  return [
    Math.max(-180, down(west)),
    Math.max(-90, down(south)),
    Math.min(180, up(east)),
    Math.min(90, up(north)),
  ];
}

const holds = (outer: Box, inner: Box): boolean =>
  outer[0] <= inner[0] && outer[1] <= inner[1] && outer[2] >= inner[2] && outer[3] >= inner[3];
