import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { INSTRUMENTS_CHANNELS, NMEA_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import type { ChartPositionUse } from '../../../src/instruments/feeds/feed-records.ts';
import { asChartPositionUse } from '../../../src/instruments/feeds/position-use-check.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';
import type { PageHandlers } from '../channels/page-handlers.ts';

/** What the chart page says it uses for its position, as the Instruments window shows it. */
export class ChartUse {
  readonly #instrumentsWindow: () => Pick<ShellWindow, 'destroyed' | 'page'> | null;
  #chartWindow: ShellWindow | null = null;
  #current: ChartPositionUse | null = null;

  constructor(instrumentsWindow: () => Pick<ShellWindow, 'destroyed' | 'page'> | null) {
    this.#instrumentsWindow = instrumentsWindow;
  }

  readonly handlers = {
    [NMEA_CHANNELS.reportUse]: ({ window }, use) => {
      if (window === this.#chartWindow) this.setChartUse(asChartPositionUse(use));
    },
    [INSTRUMENTS_CHANNELS.chartUse]: () => ok(this.#current),
  } satisfies Partial<PageHandlers>;

  /** Believes this window from now on, for as long as it shows one document. */
  follow(chartWindow: ShellWindow): void {
    this.#chartWindow = chartWindow;
    const forget = () => {
      if (this.#chartWindow === chartWindow) this.setChartUse(null);
    };
    chartWindow.page.on('navigation-starts', ({ mainFrame, sameDocument }) => {
      if (mainFrame && !sameDocument) forget();
    });
    chartWindow.on('closed', forget);
  }

  setChartUse(use: ChartPositionUse | null): void {
    const same = JSON.stringify(use) === JSON.stringify(this.#current);
    this.#current = use;
    const window = same ? null : this.#instrumentsWindow();
    if (window && !window.destroyed) pushTo(window.page, INSTRUMENTS_CHANNELS.chartUseChanged, use);
  }
}
