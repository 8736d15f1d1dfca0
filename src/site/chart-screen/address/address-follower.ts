import {
  type ChartView,
  canonicalChartQuery,
  chartViewQuery,
  parseChartView,
  readDroppedMark,
} from '../../addresses/chart-address.ts';

/** The most own writes that are remembered until the address shows them. */
const ECHO_LIMIT = 16;

/** What an address brought that this page did not write. */
export interface Arrival {
  view: ChartView;
  sharedPoint: ChartView | null;
}

/**
 * Tells the page's own changes of its address from those that somebody else made. Navigation ends
 * later than it begins, so the address may show a view that the map has left long ago.
 */
export class AddressFollower {
  /** The view that the page shows, as its address would carry it. */
  #own: string | null;
  #lastSeen: string | null;
  readonly #echoes: string[] = [];

  constructor(startView: ChartView | null, query: string) {
    this.#own = startView && chartViewQuery(startView);
    this.#lastSeen = canonicalChartQuery(query);
  }

  moved(view: ChartView): void {
    this.#own = chartViewQuery(view);
  }

  /** To be called before each navigation of the page's own. */
  willWrite(query: string, current: string): void {
    const key = canonicalChartQuery(query);
    if (key === null || query === current) return;
    this.#echoes.push(key);
    if (this.#echoes.length > ECHO_LIMIT) this.#echoes.shift();
  }

  /** What the address says that is new to the page; null for what it knows. */
  observe(query: string): Arrival | null {
    const key = canonicalChartQuery(query);
    const view = parseChartView(query);
    if (key === null || view === null) return null;
    const echo = this.#echoes.indexOf(key);
    if (echo >= 0) {
      this.#echoes.splice(0, echo + 1);
      this.#lastSeen = key;
      return null;
    }
    if (key === this.#lastSeen) return null;
    this.#lastSeen = key;
    if (key === this.#own) return null;
    this.#echoes.length = 0;
    this.#own = key;
    return { view, sharedPoint: readDroppedMark(query) };
  }
}
