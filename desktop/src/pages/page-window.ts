import { ownPlace } from '../../shell/own-files.ts';
import type { Shell, ShellWindow, WindowOptions } from '../../shell/shell.ts';
import { ORIGIN } from './client-surfaces.ts';

export interface PageWindowOptions
  extends Pick<WindowOptions, 'width' | 'height' | 'leastWidth' | 'leastHeight' | 'title'> {
  /** The name of the page's file and of its bridge script, without the ending: "instruments". */
  name: string;
  fixedTitle?: boolean;
  /** False in a self-check run. */
  shown: boolean;
  onOpen?(): void;
  onClose?(): void;
}

/** A window beside the chart's, for one of the application's own pages: one at a time. */
export class PageWindow {
  readonly #shell: Pick<Shell, 'createWindow'>;
  readonly #options: PageWindowOptions;
  #window: ShellWindow | null = null;

  constructor(shell: Pick<Shell, 'createWindow'>, options: PageWindowOptions) {
    this.#shell = shell;
    this.#options = options;
  }

  get current(): ShellWindow | null {
    return this.#window;
  }

  /** Opens the window, or brings the open one forward. */
  open(): ShellWindow {
    const { name, onOpen, onClose, ...options } = this.#options;
    if (this.#window) {
      if (options.shown) this.#window.show();
      this.#window.focus();
      if (this.#window.page.crashed) this.#load(this.#window);
      return this.#window;
    }
    const window = this.#shell.createWindow({
      ...options,
      background: '#0b0e13',
      bridge: ownPlace(`desktop/src/bridges/${name}-bridge.ts`),
      fixedPage: true,
    });
    window.page.on('bridge-failed', ({ path, message }) =>
      console.error(`[window] the bridge script ${path} failed: ${message}`),
    );
    this.#window = window;
    onOpen?.();
    window.on('closed', () => {
      this.#window = null;
      onClose?.();
    });
    this.#load(window);
    return window;
  }

  #load({ page }: ShellWindow): void {
    const { name } = this.#options;
    page
      .load(`${ORIGIN}/_desktop/${name}.html`)
      .catch((error) => console.error(`[window] the page ${name}.html did not load:`, error));
  }
}
