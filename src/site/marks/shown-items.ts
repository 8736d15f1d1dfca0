import { createValueStore, type ReadStore } from '../../lib/value-store.ts';
import type { HostPlatform } from '../storage/platform.ts';
import {
  type ChartItemKind,
  ChartVisibility,
  loadChartVisibility,
  onVisibilityStored,
  saveChartVisibility,
  type VisibilityChange,
} from './chart-visibility.ts';

/** What the chart draws of the user's own things: one memory for all tabs. */
export class ShownItems implements ReadStore<ChartVisibility> {
  readonly #platform: Pick<HostPlatform, 'records'>;
  readonly #userId: string;
  readonly #shown = createValueStore(ChartVisibility.initial);
  /** Changes that are on their way to the device: what it holds is older than what is shown. */
  #underWay = 0;
  #isRead = false;

  constructor(platform: Pick<HostPlatform, 'records'>, userId: string) {
    this.#platform = platform;
    this.#userId = userId;
  }

  readonly get = (): ChartVisibility => this.#shown.get();
  readonly subscribe = (listener: () => void): (() => void) => this.#shown.subscribe(listener);

  /** Shows what is stored, and what becomes of it, until the returned function is called. */
  start(): () => void {
    let isOver = false;
    const read = async () => {
      const stored = await loadChartVisibility(this.#platform, this.#userId);
      if (isOver) return;
      this.#isRead = true;
      if (this.#underWay === 0) this.#take(stored);
    };
    const end = onVisibilityStored(() => void read());
    void read();
    return () => {
      isOver = true;
      end();
    };
  }

  readonly change = (change: VisibilityChange): void => {
    const next = change(this.get());
    // Before the first reading, what is stored may differ from what is shown.
    if (this.#isRead && next.equals(this.get())) return;
    this.#take(next);
    this.#underWay += 1;
    void saveChartVisibility(this.#platform, this.#userId, change).then((stored) => {
      this.#underWay -= 1;
      if (stored && this.#underWay === 0) this.#take(stored);
    });
  };

  readonly toggle = (id: string, kind: ChartItemKind): void => {
    const isShown = !this.get().isVisible(id, kind);
    this.change((kept) => kept.setVisible(isShown, id, kind));
  };

  /** What the user has just made is seen, whatever else is hidden. */
  readonly show = (ids: readonly string[], kind: ChartItemKind): void =>
    this.change((kept) => kept.setEachVisible(true, ids, kind));

  /** Drops what was remembered of items that have been deleted. */
  readonly forget = (ids: readonly string[], kind: ChartItemKind): void =>
    this.change((kept) => kept.setEachVisible(kept.showsByDefault(kind), ids, kind));

  #take(next: ChartVisibility): void {
    if (!next.equals(this.get())) this.#shown.set(next);
  }
}
