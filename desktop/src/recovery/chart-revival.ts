/*
 * Brings a chart window's page back after its process has ended, it has stopped answering or it
 * reports that it can't draw. Signals come from page events, from messages that the page sends and
 * from a timer, and meet in one revival for each attached window. A stuck page isn't reloaded
 * directly: its process is ended, and the 'gone' event that follows has the next step decided and
 * applied. That step either schedules a load of the last chart address or shows an explanation.
 * The pending timer, the open offer and the reader's wish are shared by these paths, so their
 * order matters.
 */
import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import {
  HEARTBEAT_CHANNEL,
  NAVIGATION_CHANNELS,
  NAVIGATION_MAX_CHARS,
  PAGE_FAILED_CHANNEL,
} from '../../../src/desktop-bridge/channels.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import type {
  Application,
  Attendance,
  Dialogs,
  Engine,
  OpenBox,
  Power,
  ShellPage,
  ShellWindow,
} from '../../shell/shell.ts';
import type { PageHandlers } from '../channels/page-handlers.ts';
import { describeNavigation, NavigationKeeper } from '../chart-window/kept-navigation.ts';
import { CLIENT_PATH, ORIGIN, pageOf } from '../pages/client-surfaces.ts';
import type { LastNavigation } from './last-navigation.ts';
import {
  describeBeat,
  describeEnd,
  describeWatch,
  endingMeans,
  PageWatchdog,
  WATCHDOG_TICK_MS,
} from './page-watchdog.ts';
import { describeStep, type RecoveryStep, RendererRecovery } from './reload-decision.ts';

/**
 * Shown when the decision is to explain instead of reloading. Nothing is scheduled then, so the
 * page stays until something else is loaded.
 */
const RECOVERY_PAGE_PATH = '/_desktop/recovery.html';
/** The page that the window shows from a chart page's end until it is loaded again. */
const RELOADING_PAGE_PATH = '/_desktop/reloading.html';

/** A page that has been silent for so long may have somebody waiting at it. */
const SILENCE_TO_ASK_MS = 5000;

/**
 * The default and the cancel choice are both index 0, so a reload needs a deliberate press of the
 * other button.
 */
const HANG_OFFER = {
  type: 'warning',
  message: 'The chart is not responding',
  detail:
    'It has not answered for about 15 seconds. You can wait for it, or reload it now; if it stays stuck, DUDAriva reloads it by itself within a minute. Reloading opens the chart where it was; a position feed that was connected stays connected.',
  buttons: ['Wait', 'Reload the Chart'],
  defaultButton: 0,
  cancelButton: 0,
} as const;
/**
 * An index into the buttons of HANG_OFFER; it has to change with their order.
 */
const RELOAD_BUTTON = 1;

/**
 * One such object serves the revivals of all attached windows, so they also share one
 * lastNavigation.
 */
export interface RevivalSurroundings {
  application: Pick<Application, 'quitting'>;
  dialogs: Pick<Dialogs, 'ask'>;
  power: Pick<Power, 'on'>;
  attendance: Attendance;
  engine: Pick<Engine, 'name' | 'crashCall'>;
  platform: string;
  /** Ends a process of the system; fails when it can't. */
  kill(pid: number): void;
  lastNavigation: Pick<LastNavigation, 'keep' | 'beat'>;
}

type RecoveryChannel =
  | typeof HEARTBEAT_CHANNEL
  | typeof PAGE_FAILED_CHANNEL
  | (typeof NAVIGATION_CHANNELS)['keep' | 'resume'];

/** The revivals of all chart windows. Other windows' pages are nobody here. */
export class ChartRevivals {
  readonly #around: RevivalSurroundings;
  /**
   * Keyed weakly, so an entry doesn't keep a closed window's page alive. A page without an entry
   * is simply ignored by the handlers.
   */
  readonly #byPage = new WeakMap<ShellPage, ChartRevival>();

  constructor(around: RevivalSurroundings) {
    this.#around = around;
  }

  /**
   * Call it once for a window, and before goOn, which finds the revival through this map. A second
   * call would replace the entry while the first revival's listeners and timer went on until the
   * window closes.
   */
  attach(window: ShellWindow): void {
    this.#byPage.set(window.page, new ChartRevival(window, this.#around));
  }

  /** Has the window's first chart go on with what an earlier launch has left. */
  goOn(window: ShellWindow, navigation: string): void {
    this.#byPage.get(window.page)?.navigation.goOn(navigation, ORIGIN + CLIENT_PATH);
  }

  watches(page: ShellPage): boolean {
    return this.#byPage.has(page);
  }

  get handlers(): Pick<PageHandlers, RecoveryChannel> {
    return {
      [HEARTBEAT_CHANNEL]: ({ page }) => this.#byPage.get(page)?.beat(),
      [PAGE_FAILED_CHANNEL]: ({ page }) => this.#byPage.get(page)?.pageFailed(),
      [NAVIGATION_CHANNELS.keep]: ({ page }, text) =>
        void this.#byPage.get(page)?.navigation.keep(text, NAVIGATION_MAX_CHARS),
      // A page that isn't watched gets a successful answer with null, the same as one with nothing
      // to go on with.
      [NAVIGATION_CHANNELS.resume]: ({ page }) => ok(this.#byPage.get(page)?.resume() ?? null),
    };
  }
}

/** Brings the page of one chart window back when it dies, fails or gets stuck. */
class ChartRevival {
  readonly navigation: NavigationKeeper;
  readonly #window: ShellWindow;
  readonly #around: RevivalSurroundings;
  readonly #recovery = new RendererRecovery();
  readonly #watchdog = new PageWatchdog();
  /**
   * Stays null until a chart address has been committed or reached in the page; a reload then
   * falls back to CLIENT_PATH.
   */
  #lastAddress: string | null = null;
  #explaining = false;
  /**
   * Set before the reader's reload ends the process and used up by the next 'gone', so that the
   * decision can tell a wanted end from a crash.
   */
  #readerAsked = false;
  /**
   * The one scheduled reload. Each applied step clears it first, so two can't be waiting together.
   */
  #pending: NodeJS.Timeout | undefined;
  /** Whether a page has begun since the last one was gone. */
  #hasBegunAnew = true;
  #offer: { since: number; box: OpenBox<number> } | null = null;

  constructor(window: ShellWindow, around: RevivalSurroundings) {
    this.#window = window;
    this.#around = around;
    this.navigation = new NavigationKeeper((text) => around.lastNavigation.keep(text));
    const { page } = window;
    const { power } = around;
    const now = () => performance.now();
    page.on('navigation-starts', ({ address, mainFrame, sameDocument }) => {
      // Frames and moves within a document don't replace the page. The reloading page is only an
      // interlude: if it set #hasBegunAnew, a late commit from the dead page could cancel the
      // scheduled reload.
      if (!mainFrame || sameDocument || isReloadingPage(address)) return;
      this.#hasBegunAnew = true;
      this.navigation.pageStarted(address);
      // Only chart addresses are timed. The watchdog stops for others, such as the explanation, so
      // that their silence isn't taken for a hang.
      if (isChartAddress(address)) this.#watchdog.loadStarted(now());
      else this.#watchdog.stop();
    });
    page.on('navigation-commits', ({ address }) => this.#committed(address));
    page.on('navigation-in-page', ({ address }) => this.#remember(address));
    page.on('gone', (end) => this.#gone(end));
    page.on('unresponsive', () => this.#offerReload());
    page.on('responsive', () => this.#respondsAgain());
    page.on('input', () => this.#watchdog.input(now()));
    // Each subscription returns the function that ends it. The power source is shared between
    // windows, so a closed window has to end its own.
    const ends = [
      power.on('suspend', () => this.#watchdog.suspend(now())),
      power.on('resume', () => this.#watchdog.wake(now())),
    ];
    const ticking = setInterval(() => this.#tick(), WATCHDOG_TICK_MS);
    // The interval and a scheduled reload would otherwise outlive the window.
    window.on('closed', () => {
      clearInterval(ticking);
      clearTimeout(this.#pending);
      for (const end of ends) end();
      this.#watchdog.stop();
      this.#closeOffer();
    });
  }

  beat(): void {
    // A beat serves two purposes: the kept navigation can renew its time on the disk, and the
    // watchdog learns that the page is alive.
    this.#around.lastNavigation.beat();
    const heard = this.#watchdog.beat(performance.now());
    const words = heard && describeBeat(heard, pageOf(this.#window.page.address));
    if (words !== null) console.log(`[watchdog] ${words}`);
  }

  /** The client itself says that it can't draw the chart. */
  pageFailed(): void {
    if (this.#window.destroyed) return;
    // The page's process still runs, so no 'gone' event will follow and the step has to be applied
    // here. The failed page stays visible until the reload's delay is over.
    const step = this.#decide('page-error', false);
    const path = pageOf(this.#lastAddress ?? '');
    console.log(
      `[recovery] the chart's page failed to render (on ${path}) — ${describeStep(step)}`,
    );
    this.#apply(step);
  }

  resume(): string | null {
    const { text, recovered } = this.navigation.resume();
    if (recovered)
      console.log(
        `[recovery] the reloaded chart asked what it was doing — handed back: ${describeNavigation(text)}`,
      );
    return text;
  }

  #gone({ reason, exitCode }: { reason: string; exitCode: number }): void {
    // The decision reads #readerAsked, so it must come before the reset below.
    const step = this.#decide(reason, this.#readerAsked);
    this.#readerAsked = false;
    this.#hasBegunAnew = false;
    this.#watchdog.stop();
    // A question about a page that has ended is moot, and a late answer to it must not end the
    // next one.
    this.#closeOffer();
    const path = pageOf(this.#lastAddress ?? '');
    console.log(
      `[recovery] the chart's page is gone (${reason}, exit code ${exitCode}, on ${path}) — ${describeStep(step)}`,
    );
    // The interim page is only worth showing if there is a wait: with afterMs at 2000 it stands
    // for two seconds, with 0 the chart is loaded straight away.
    if (step.kind === 'reload' && step.afterMs > 0) this.#load(ORIGIN + RELOADING_PAGE_PATH);
    this.#apply(step);
  }

  #decide(reason: string, readerAsked: boolean): RecoveryStep {
    const { quitting } = this.#around.application;
    return this.#recovery.decide(reason, performance.now(), { quitting, readerAsked });
  }

  /**
   * The newest step wins. A step of another kind than these two only cancels the scheduled reload.
   */
  #apply(step: RecoveryStep): void {
    clearTimeout(this.#pending);
    if (step.kind === 'explain') {
      this.#explaining = true;
      this.#load(ORIGIN + RECOVERY_PAGE_PATH);
    } else if (step.kind === 'reload') {
      // Fixed now and not when the timer fires, so a later change of #lastAddress doesn't move the
      // target.
      const target = this.#lastAddress ?? ORIGIN + CLIENT_PATH;
      // Now already: the reader may press the dead page's own "Reload" first.
      this.navigation.reloading(target);
      this.#pending = setTimeout(() => this.#load(target), step.afterMs);
    }
  }

  #load(address: string): void {
    // The window may have closed while a process was ending or a timer was running.
    if (this.#window.destroyed) return;
    this.#window.page
      .load(address)
      .catch((failure) =>
        console.log(`[recovery] loading ${pageOf(address)} failed: ${failureMessage(failure)}`),
      );
  }

  #committed(address: string): void {
    // Going on here would let the interim page cancel the very reload it announces.
    if (isReloadingPage(address)) return;
    // A page that died may still be heard of; only a new one takes the place of the reload.
    if (this.#hasBegunAnew) clearTimeout(this.#pending);
    // #apply cancelled the scheduled reload before it showed the explanation, so another page
    // committed after it counts as the reader's doing. The explanation's own commit must not
    // count, hence the comparison of paths.
    if (this.#explaining && pageOf(address) !== RECOVERY_PAGE_PATH) {
      this.#explaining = false;
      this.#recovery.readerReloaded();
      console.log('[recovery] the reader reloaded the chart from the explanation');
    }
    this.#remember(address);
  }

  #remember(address: string): void {
    // Other addresses leave the former one in place, so a reload after an explanation still finds
    // the chart's last address.
    if (isChartAddress(address)) this.#lastAddress = address;
  }

  #offerReload(): void {
    // One offer at a time: further 'unresponsive' events change nothing while it is open.
    if (this.#offer || this.#window.destroyed) return;
    console.log('[recovery] the chart is not responding — offering a reload');
    // A new object for each offer, because the answer is matched to it by identity.
    const offer = {
      since: performance.now(),
      box: this.#around.dialogs.ask(this.#window, HANG_OFFER),
    };
    this.#offer = offer;
    offer.box.answer.then(
      (button) => {
        // The core took the offer back, or a later one has its place.
        if (this.#offer !== offer) return;
        this.#offer = null;
        if (!this.#around.application.quitting) void this.#answered(button);
      },
      (failure) => {
        if (this.#offer === offer) this.#offer = null;
        console.log(`[recovery] the offer failed: ${failureMessage(failure)}`);
      },
    );
  }

  async #answered(button: number): Promise<void> {
    // Cancelling counts as waiting, since it gives index 0.
    if (button !== RELOAD_BUTTON || this.#window.destroyed) {
      this.#watchdog.readerWaited(performance.now());
      console.log('[recovery] the reader chose to wait');
      return;
    }
    // Must be set before the process is ended, because #gone reads it.
    this.#readerAsked = true;
    const how = await this.#endPage(1);
    console.log(`[recovery] the reader chose to reload the chart: ${how}`);
  }

  #respondsAgain(): void {
    if (!this.#offer) {
      console.log('[recovery] the chart is responding again');
      return;
    }
    // Rounded to whole seconds: an offer open for 4600 ms is logged as 5 s.
    const seconds = Math.round((performance.now() - this.#offer.since) / 1000);
    this.#closeOffer();
    console.log(`[recovery] the chart is responding again after ${seconds} s — offer withdrawn`);
  }

  #closeOffer(): void {
    const offer = this.#offer;
    // Cleared before the box is closed, so that an answer which the closing itself brings about no
    // longer matches and is dropped.
    this.#offer = null;
    offer?.box.close();
  }

  #tick(): void {
    const { page, visible, minimised, destroyed } = this.#window;
    if (this.#around.application.quitting || destroyed) return;
    const conditions = { shown: visible, minimised, debugger: page.debugged };
    // Not awaited, so what it finds reaches the watchdog after this tick's decision and counts
    // from a later one.
    if (this.#watchdog.silentFor(performance.now()) >= SILENCE_TO_ASK_MS) void this.#lookForUser();
    const step = this.#watchdog.tick(performance.now(), conditions);
    if (step.kind !== 'end') {
      const words = describeWatch(step, pageOf(page.address));
      if (words !== null) console.log(`[watchdog] ${words}`);
      return;
    }
    this.#closeOffer();
    // The watchdog ends the page now, so a wish left from an earlier attempt must not colour the
    // decision in #gone.
    this.#readerAsked = false;
    // Nothing is loaded here: the reload follows from the 'gone' event once the process has ended.
    void this.#endPage(step.attempt).then((how) =>
      console.log(`[watchdog] ${describeEnd(step)} — ending it so it is reloaded: ${how}`),
    );
  }

  /** A page that is stuck can't tell that somebody clicks on it; the system can. */
  async #lookForUser(): Promise<void> {
    // Only a definite true counts as somebody being there.
    if ((await this.#around.attendance.inUse()) === true) this.#watchdog.input(performance.now());
  }

  /** Ends the page's process and answers how. */
  async #endPage(attempt: 1 | 2): Promise<string> {
    const { page } = this.#window;
    const { engine, platform, kill } = this.#around;
    // A page that is stuck may not tell its process; the browser then ends it.
    const pid = await page.processId().catch(() => null);
    // Attempts count from 1 and the list from 0, so attempt 2 takes the second means.
    if (endingMeans(platform)[attempt - 1] === 'kill signal' && pid !== null) {
      try {
        kill(pid);
        return `SIGKILL to pid ${pid}`;
      } catch (failure) {
        console.log(
          `[watchdog] SIGKILL to pid ${pid} failed (${failureMessage(failure)}) — asking ${engine.name} instead`,
        );
      }
    }
    // Reached when this attempt's means is no signal, the process is unknown or the signal failed.
    page.crash();
    return `${engine.name}'s ${engine.crashCall}, pid ${pid ?? 'unknown'}`;
  }
}

/**
 * Compares the whole address, which is exactly what #gone loads.
 */
const isReloadingPage = (address: string): boolean => address === ORIGIN + RELOADING_PAGE_PATH;

/** A page of the application that can be loaded again: any but the explanations. */
const isChartAddress = (address: string): boolean =>
  address.startsWith(`${ORIGIN}/`) &&
  pageOf(address) !== RECOVERY_PAGE_PATH &&
  !isReloadingPage(address);
