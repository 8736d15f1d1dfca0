import type { ShownState } from '../../../src/desktop-bridge/channel-values.ts';

/** Whether the page's window can be seen, as the core process last said. */
export class WindowShown {
  #shown: boolean | null = null;
  readonly #handlers = new Set<(shown: boolean) => void>();

  /** Null until the core process has said so. */
  readonly shown = (): boolean | null => this.#shown;

  readonly subscribe = (handler: (shown: boolean) => void): (() => void) => {
    const entry = (shown: boolean) => handler(shown);
    this.#handlers.add(entry);
    return () => {
      this.#handlers.delete(entry);
    };
  };

  take({ shown }: ShownState): void {
    if (shown === null || shown === this.#shown) return;
    this.#shown = shown;
    for (const handler of this.#handlers) handler(shown);
  }
}
