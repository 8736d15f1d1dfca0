import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { DownloadReport } from '../menu/update-status.ts';
import { isActionId, type StripActionId, type StripView } from './strip-view.ts';
import {
  cancelledView,
  DownloadTracker,
  failedView,
  failureReason,
  menuPercent,
  offerView,
  readyView,
} from './update-progress.ts';

const MIN_VIEW_GAP_MS = 250;
const TICK_MS = 1_000;

export interface StripOffer {
  version: string;
  bytes: number | null;
  /** The sizes of all files that the feed lists. */
  fileSizes: readonly number[];
  /** It can't be installed here: why, and the page that has it. */
  elsewhere: { why: string; page: string | null } | null;
}

/** One attempt to download. */
export interface DownloadHandle {
  /** Fails when the attempt does, or when what came is not to be trusted. */
  done: Promise<void>;
  cancel(): void;
  readonly cancelled: boolean;
}

/** What a session runs on. Every subscription gives back what ends it. */
export interface StripSessionDeps {
  target: {
    send(view: StripView): void;
    onReload(listener: () => void): () => void;
    onClosed(listener: () => void): () => void;
  };
  /** Hears the strip's buttons; only this window's page is heard. */
  actions(listener: (action: string) => void): () => void;
  download(): DownloadHandle;
  onProgress(listener: (event: unknown) => void): () => void;
  restart(): void;
  /** Shows the page that has the new version. */
  openPage(): void;
  isOnline(): boolean;
  /** The user has put the strip away. */
  onDismissed(): void;
  onReady(version: string): void;
  onDownload(report: DownloadReport): void;
  log(line: string): void;
}

/** One conversation about one update, in the chart window's strip. Settles when it is over. */
export const runStripSession = (offer: StripOffer, deps: StripSessionDeps): Promise<void> =>
  new Promise((resolve) => new StripSession(offer, deps, resolve).begin());

class StripSession {
  readonly #offer: StripOffer;
  readonly #deps: StripSessionDeps;
  readonly #settle: () => void;
  readonly #tracker: DownloadTracker;
  #ends: (() => void)[] = [];
  #view: StripView;
  #sent: { text: string; at: number } | null = null;
  #sending: NodeJS.Timeout | undefined;
  #ticking: NodeJS.Timeout | undefined;
  #attempt: DownloadHandle | null = null;
  #retries = false;
  #reported = '';
  #closed = false;
  #over = false;

  constructor(offer: StripOffer, deps: StripSessionDeps, settle: () => void) {
    this.#offer = offer;
    this.#deps = deps;
    this.#settle = settle;
    this.#tracker = new DownloadTracker(offer.version, offer.fileSizes);
    this.#view = offerView(offer.version, offer.bytes, offer.elsewhere);
  }

  begin(): void {
    const { target, actions, onProgress } = this.#deps;
    this.#ends = [
      actions((action) => this.#act(action)),
      onProgress((event) => {
        if (this.#attempt && this.#tracker.progress(event, performance.now())) this.#refresh();
      }),
      target.onReload(() => {
        this.#sent = null;
        this.#show(this.#view);
      }),
      target.onClosed(() => {
        this.#closed = true;
        // A download goes on, and the menu tells of it.
        if (!this.#attempt) this.#finish();
      }),
    ];
    this.#show(this.#view);
  }

  #act(action: string): void {
    const { phase, actions } = this.#view;
    if (!isActionId(action) || !actions.some(({ id }) => id === action)) {
      this.#deps.log(`[updater] ignored "${action}" while the strip shows ${phase}`);
      return;
    }
    this.#perform(action, phase);
  }

  #perform(action: StripActionId, phase: StripView['phase']): void {
    const { log, restart, openPage, onDismissed } = this.#deps;
    const { version, elsewhere } = this.#offer;
    switch (action) {
      case 'update':
        // The strip stays: who has fetched the new version by hand closes this one anyway.
        if (elsewhere) openPage();
        else this.#start();
        break;
      case 'retry':
        this.#start();
        break;
      case 'cancel':
        this.#retries = false;
        this.#attempt?.cancel();
        break;
      case 'later':
      case 'close':
        log(
          `[updater] ${phase === 'offer' ? 'dismissed for this launch' : `closed after ${phase}`}`,
        );
        onDismissed();
        this.#finish();
        break;
      case 'install-on-quit':
        log(`[updater] ${version} installs on quit`);
        this.#finish();
        break;
      case 'restart':
        log('[updater] Restart now pressed in the strip');
        restart();
    }
  }

  #start(): void {
    if (this.#attempt) {
      // The next attempt begins once this one has let go.
      this.#retries = true;
      this.#attempt.cancel();
      return;
    }
    this.#tracker.start(performance.now());
    this.#reported = '';
    const attempt = this.#deps.download();
    this.#attempt = attempt;
    this.#refresh();
    this.#ticking ??= setInterval(() => this.#refresh(), TICK_MS);
    attempt.done.then(
      () => this.#downloaded(),
      (failure: unknown) => this.#stopped(attempt, failure),
    );
  }

  #downloaded(): void {
    const { version } = this.#offer;
    this.#rest();
    this.#deps.onReady(version);
    this.#show(readyView(version));
    if (this.#closed) this.#finish();
  }

  #stopped({ cancelled }: DownloadHandle, failure: unknown): void {
    const { log, onDownload } = this.#deps;
    const { version } = this.#offer;
    this.#rest();
    if (cancelled && this.#retries) {
      this.#retries = false;
      log(`[updater] retrying the download of ${version}`);
      this.#start();
      return;
    }
    log(
      cancelled
        ? `[updater] download of ${version} cancelled by the reader`
        : `[updater] download of ${version} failed: ${failureMessage(failure)}`,
    );
    this.#retries = false;
    onDownload({ kind: 'stopped', version });
    this.#show(cancelled ? cancelledView() : failedView(failureReason(failure)));
    if (this.#closed) this.#finish();
  }

  /** Stops the timers, since no attempt runs any more. */
  #rest(): void {
    this.#attempt = null;
    clearInterval(this.#ticking);
    this.#ticking = undefined;
  }

  /** The strip and the menu follow the download. */
  #refresh(): void {
    const view = this.#tracker.view(performance.now(), this.#deps.isOnline());
    // A retry takes the place of the attempt before it without a word.
    if (!this.#retries) this.#show(view);
    const report: DownloadReport =
      view.phase === 'verifying'
        ? { kind: 'verifying' }
        : { kind: 'downloading', percent: menuPercent(this.#tracker.percent) };
    const text = JSON.stringify(report);
    if (text === this.#reported) return;
    this.#reported = text;
    this.#deps.onDownload(report);
  }

  /** At most a few times a second; the view that is current then is the one that goes. */
  #show(view: StripView): void {
    this.#view = view;
    if (this.#sending || this.#closed || this.#over) return;
    const waitMs = throttleDelay(this.#sent?.at ?? null, performance.now());
    if (waitMs === 0) this.#send();
    else
      this.#sending = setTimeout(() => {
        this.#sending = undefined;
        this.#send();
      }, waitMs);
  }

  #send(): void {
    const text = JSON.stringify(this.#view);
    if (this.#over || this.#closed || text === this.#sent?.text) return;
    this.#deps.target.send(this.#view);
    this.#sent = { text, at: performance.now() };
  }

  #finish(): void {
    if (this.#over) return;
    this.#over = true;
    clearTimeout(this.#sending);
    this.#rest();
    for (const end of this.#ends) end();
    this.#settle();
  }
}

/** How long the next view has to wait. */
export const throttleDelay = (
  sentAt: number | null,
  now: number,
  gapMs = MIN_VIEW_GAP_MS,
): number => (sentAt === null ? 0 : Math.max(0, sentAt + gapMs - now));
