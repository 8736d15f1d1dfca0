import type { ShellWindow } from '../../shell/shell.ts';

/** Who can need the instrument feed. A holder holds it once, however often it asks. */
export type FeedHolder = 'client' | 'targets' | 'instruments' | 'host';

/** Keeps the instrument feed running for exactly as long as somebody needs it. */
export class FeedDemand {
  readonly #feed: { start(): void; stop(): void };
  readonly #holders = new Set<FeedHolder>();

  constructor(feed: { start(): void; stop(): void }) {
    this.#feed = feed;
  }

  get isHeld(): boolean {
    return this.#holders.size > 0;
  }

  /** Starts the feed each time: one that runs already takes no notice. */
  hold(holder: FeedHolder): void {
    this.#holders.add(holder);
    this.#feed.start();
  }

  /** What the pages of a chart window hold ends with the window; a page that loads again keeps it. */
  follow(chartWindow: Pick<ShellWindow, 'on'>): void {
    chartWindow.on('closed', () => {
      for (const holder of ['client', 'targets'] as const) this.release(holder);
    });
  }

  release(holder: FeedHolder): void {
    if (this.#holders.delete(holder) && !this.isHeld) this.#feed.stop();
  }
}
