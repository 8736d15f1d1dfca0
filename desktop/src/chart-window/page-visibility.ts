/*
 * Two parts work together here. A watch without timers of its own takes what the page says, when
 * it loaded and whether its window is shown, and decides at each step whether the engine must be
 * asked again. Its owner makes one watch for each attached window, feeds it from window, page and
 * power events, steps it by a timer while something is pending, and also pushes to the page
 * whether it can be seen.
 */
import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { VISIBILITY_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { Engine, Power, ShellPage, ShellWindow } from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';
import type { HandlersOf } from '../channels/page-handlers.ts';

/**
 * How long a loaded page may read hidden in a shown window before the engine is asked; a page that
 * merely lags behind its window gets this long to catch up.
 */
const RESYNC_AFTER_MS = 1000;
/**
 * How long after asking the watch waits for "visible" before it gives up for this load.
 */
const RESYNC_CHECK_MS = 2000;
const STEP_AGAIN_MS = 250;

/**
 * The outcome of one step. A load gives at most one resync, and then one of resynced or
 * still-hidden.
 */
export type VisibilityStep =
  | { kind: 'none' }
  | { kind: 'resync'; hiddenForMs: number }
  | { kind: 'resynced' | 'still-hidden'; afterMs: number };

const NONE: VisibilityStep = { kind: 'none' };

/**
 * A page may go on reading "hidden" after its window is shown again, and then draws nothing. Once a
 * load, the web engine is asked to look again.
 */
export class PageVisibilityWatch {
  #said: string | null = null;
  #hiddenSince: number | null = null;
  /**
   * Null until the load has finished; a page still loading is not held to what it reads.
   */
  #loadedAt: number | null = null;
  #shownSince: number | null = null;
  /**
   * Set once the engine has been asked, which moves the watch from waiting to checking.
   */
  #resyncAt: number | null = null;
  #settled = false;

  /**
   * The time since which the window is shown stays as it is, for it belongs to the window and not
   * to the document.
   */
  loadStarted(): void {
    this.#said = null;
    this.#hiddenSince = null;
    this.#loadedAt = null;
    this.#resyncAt = null;
    this.#settled = false;
  }

  loaded(now: number): void {
    // The first finish counts; a later one in the same load doesn't start the wait again.
    this.#loadedAt ??= now;
  }

  pageSaid(visibility: 'visible' | 'hidden', now: number): void {
    // A repeated word must not move the start of the hidden time, or a page that keeps saying
    // "hidden" would never be due.
    if (visibility === this.#said) return;
    this.#said = visibility;
    this.#hiddenSince = visibility === 'hidden' ? now : null;
  }

  /** Whether another step is due soon. */
  get pending(): boolean {
    if (this.#settled) return false;
    return this.#resyncAt !== null || this.#hiddenInSight() !== null;
  }

  /**
   * For a page hidden at 0, loaded at 500 and shown from 1000, the step at 2000 returns a resync
   * with 2000 ms hidden. Steps up to 4000 then look for "visible", and the first at or after 4000
   * gives up. Times must come from one clock that doesn't run backwards.
   */
  step(now: number, shown: boolean): VisibilityStep {
    // Kept up also when settled, so that the next load starts from the right time. A window out of
    // sight clears it, and the wait begins anew when it is shown.
    this.#shownSince = shown ? (this.#shownSince ?? now) : null;
    if (this.#settled) return NONE;
    if (this.#resyncAt !== null) {
      const afterMs = now - this.#resyncAt;
      const visible = this.#said === 'visible';
      this.#settled = visible || afterMs >= RESYNC_CHECK_MS;
      if (!this.#settled) return NONE;
      return { kind: visible ? 'resynced' : 'still-hidden', afterMs };
    }
    const since = this.#hiddenInSight();
    if (since === null || now - since < RESYNC_AFTER_MS) return NONE;
    this.#resyncAt = now;
    return { kind: 'resync', hiddenForMs: now - (this.#hiddenSince ?? now) };
  }

  /** Since when a loaded page has read hidden in a window that is shown. */
  #hiddenInSight(): number | null {
    const [hidden, loaded, shown] = [this.#hiddenSince, this.#loadedAt, this.#shownSince];
    // All three must hold at once, so the latest of them starts the wait.
    return hidden === null || loaded === null || shown === null
      ? null
      : Math.max(hidden, loaded, shown);
  }
}

export function describeVisibilityStep(step: VisibilityStep, engine: string): string | null {
  const seconds = (ms: number) => `${(ms / 1000).toFixed(1)} s`;
  switch (step.kind) {
    case 'none':
      return null;
    case 'resync':
      return `the page has read hidden for ${seconds(step.hiddenForMs)} in a window that is shown — asking ${engine} to say its visibility again`;
    case 'resynced':
      return `the page reads visible again, ${seconds(step.afterMs)} after`;
    case 'still-hidden':
      return `the page still reads hidden ${seconds(step.afterMs)} after — the chart goes by the window being shown instead`;
  }
}

/** Tells pages whether their windows can be seen, and keeps what they themselves read in step. */
export class PageVisibilities {
  readonly #engine: Pick<Engine, 'name'>;
  readonly #power: Pick<Power, 'on'>;
  /**
   * Keyed weakly, so an entry doesn't keep its page alive.
   */
  readonly #byPage = new WeakMap<
    ShellPage,
    { isShown: () => boolean; said: (visibility: 'visible' | 'hidden') => void }
  >();

  constructor(engine: Pick<Engine, 'name'>, power: Pick<Power, 'on'>) {
    this.#engine = engine;
    this.#power = power;
  }

  get handlers(): HandlersOf<typeof VISIBILITY_CHANNELS> {
    return {
      [VISIBILITY_CHANNELS.page]: ({ page }, word) => {
        // Other words, and pages that were not attached, are ignored.
        if (word === 'visible' || word === 'hidden') this.#byPage.get(page)?.said(word);
      },
      // Null tells a page that was not attached that nothing is known, which is not the same as
      // being out of sight.
      [VISIBILITY_CHANNELS.state]: ({ page }) =>
        ok({ shown: this.#byPage.get(page)?.isShown() ?? null }),
    };
  }

  attach(window: ShellWindow): void {
    const { page } = window;
    const watch = new PageVisibilityWatch();
    // Timers stand still in a sleep; a page that comes into sight again looks at the time.
    let isAsleep = false;
    const isShown = () => window.visible && !window.minimised && !isAsleep;
    // What the present document was last told; null when it has been told nothing.
    let told: boolean | null = null;
    let again: NodeJS.Timeout | undefined;

    const run = () => {
      // Events call this as well as the timer; without clearing, each such call could start a
      // second chain of timers.
      clearTimeout(again);
      if (window.destroyed) return;
      const step = watch.step(performance.now(), isShown());
      const words = describeVisibilityStep(step, this.#engine.name);
      if (words !== null) console.log(`[visibility] ${words}`);
      // The picture is thrown away: capturing serves only to make the engine look at the page
      // again. A failure is logged, and the watch goes on to its check.
      if (step.kind === 'resync') {
        page
          .capture()
          .catch((failure) =>
            console.log(
              `[visibility] ${this.#engine.name} could not be asked: ${failureMessage(failure)}`,
            ),
          );
      }
      if (watch.pending) again = setTimeout(run, STEP_AGAIN_MS);
    };
    const windowChanged = () => {
      const shown = isShown();
      // Several events may leave the state as it was, such as a show of a window still minimised;
      // the page hears of changes only. A crashed page isn't marked as told.
      if (shown !== told && !page.destroyed && !page.crashed) {
        told = shown;
        pushTo(page, VISIBILITY_CHANNELS.changed, { shown });
      }
      run();
    };

    for (const event of ['show', 'hide', 'minimise', 'restore'] as const)
      window.on(event, windowChanged);
    // The power events outlive the window, so the functions that end these listeners are kept for
    // its closing.
    const ends = (['suspend', 'resume'] as const).map((event) =>
      this.#power.on(event, () => {
        isAsleep = event === 'suspend';
        windowChanged();
      }),
    );
    page.on('navigation-starts', ({ mainFrame, sameDocument }) => {
      // Frames inside the page and moves within one document keep the document whose visibility is
      // watched.
      if (!mainFrame || sameDocument) return;
      watch.loadStarted();
      // The new document has heard nothing, so the next event is pushed even if the state is the
      // same.
      told = null;
    });
    page.on('load-finished', () => {
      watch.loaded(performance.now());
      run();
    });
    window.on('closed', () => {
      clearTimeout(again);
      for (const end of ends) end();
    });
    this.#byPage.set(page, {
      isShown,
      said(visibility) {
        if (window.destroyed) return;
        watch.pageSaid(visibility, performance.now());
        run();
      },
    });
  }
}
