import type { ShellWindow } from '../shell/shell.ts';
import { INSTRUMENTS_CHANNELS } from './channels.ts';

/** What the chart page says it uses for its position, as the Instruments window shows it. */
export class ChartUse<Use> {
  readonly #instrumentsWindow: () => Pick<ShellWindow, 'destroyed' | 'page'> | null;
  #current: Use | null = null;

  constructor(instrumentsWindow: () => Pick<ShellWindow, 'destroyed' | 'page'> | null) {
    this.#instrumentsWindow = instrumentsWindow;
  }

  get current(): Use | null {
    return this.#current;
  }

  setChartUse(use: Use | null): void {
    const same = JSON.stringify(use) === JSON.stringify(this.#current);
    this.#current = use;
    const window = same ? null : this.#instrumentsWindow();
    if (window && !window.destroyed) window.page.push(INSTRUMENTS_CHANNELS.chartUseChanged, use);
  }
}
