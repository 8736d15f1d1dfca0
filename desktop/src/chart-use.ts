import type { ShellWindow } from '../shell/shell.ts';
import { pushTo } from './broadcast.ts';
import type { SentPositionUse } from './channel-values.ts';
import { INSTRUMENTS_CHANNELS } from './channels.ts';

/** What the chart page says it uses for its position, as the Instruments window shows it. */
export class ChartUse {
  readonly #instrumentsWindow: () => Pick<ShellWindow, 'destroyed' | 'page'> | null;
  #current: SentPositionUse | null = null;

  constructor(instrumentsWindow: () => Pick<ShellWindow, 'destroyed' | 'page'> | null) {
    this.#instrumentsWindow = instrumentsWindow;
  }

  get current(): SentPositionUse | null {
    return this.#current;
  }

  setChartUse(use: SentPositionUse | null): void {
    const same = JSON.stringify(use) === JSON.stringify(this.#current);
    this.#current = use;
    const window = same ? null : this.#instrumentsWindow();
    if (window && !window.destroyed) pushTo(window.page, INSTRUMENTS_CHANNELS.chartUseChanged, use);
  }
}
