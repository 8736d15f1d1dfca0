import { fileURLToPath } from 'node:url';
import type { Shell, ShellWindow } from '../../shell/shell.ts';
import { ORIGIN } from '../pages/client-surfaces.ts';
import type { FeedDemand } from './nmea-demand.ts';

const BRIDGE_SCRIPT = fileURLToPath(new URL('../bridges/instruments-bridge.ts', import.meta.url));

const PAGE = `${ORIGIN}/_desktop/instruments.html`;

/** The Instruments window: one at a time. It holds the feed for as long as it is open. */
export class InstrumentsWindow {
  readonly #shell: Pick<Shell, 'createWindow'>;
  readonly #demand: FeedDemand | null;
  readonly #shown: boolean;
  #window: ShellWindow | null = null;

  /** In a self-check run no feed is started and no window is seen. */
  constructor(shell: Pick<Shell, 'createWindow'>, demand: FeedDemand | null) {
    this.#shell = shell;
    this.#demand = demand;
    this.#shown = demand !== null;
  }

  get current(): ShellWindow | null {
    return this.#window;
  }

  /** Opens the window, or brings the open one forward. */
  open(): ShellWindow {
    if (this.#window) {
      if (this.#shown) this.#window.show();
      this.#window.focus();
      if (this.#window.page.crashed) this.#load(this.#window);
      return this.#window;
    }
    const window = this.#shell.createWindow({
      width: 1040,
      height: 800,
      leastWidth: 720,
      leastHeight: 520,
      shown: this.#shown,
      background: '#0b0e13',
      title: 'Instruments',
      bridge: BRIDGE_SCRIPT,
      fixedPage: true,
    });
    window.page.on('bridge-failed', ({ path, message }) =>
      console.error(`[window] the bridge script ${path} failed: ${message}`),
    );
    this.#window = window;
    this.#demand?.hold('instruments');
    window.on('closed', () => {
      this.#window = null;
      this.#demand?.release('instruments');
    });
    this.#load(window);
    return window;
  }

  #load({ page }: ShellWindow): void {
    page
      .load(PAGE)
      .catch((error) => console.error('[window] the Instruments page did not load:', error));
  }
}
