import { UPDATE_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { tellsFullDisk } from '../../../src/lib/tells-full-disk.ts';
import { membersOf } from '../../../src/lib/unknown-values.ts';
import { Emitter } from '../../shell/events.ts';
import type { Dialogs, Sender, Shell, ShellWindow } from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';
import type { PageHandlers } from '../channels/page-handlers.ts';
import {
  type DownloadReport,
  statusAfterCheck,
  type UpdateCheckOutcome,
  type UpdateStatus,
  updateStatusLabel,
} from '../menu/update-status.ts';
import { UPDATE_SUCCESSOR_ENV } from '../profile/predecessor.ts';
import { relaunchOptions } from '../recovery/gpu-watch.ts';
import { tidyNotes } from './release-notes.ts';
import type { Release, UpdateClient } from './update-client.ts';
import {
  closedFolderText,
  decideOnFound,
  decideUpdateAction,
  type FoundUpdate,
  offerText,
  RECHECK_INTERVAL_MS,
  shouldRecheck,
  type UpdateEnvironment,
} from './update-policy.ts';
import { DownloadTracker, menuPercent, OPEN_PAGE } from './update-progress.ts';
import { type DownloadHandle, runStripSession, type StripSessionDeps } from './update-session.ts';

const DOWNLOAD = 0;
const NOT_NOW = 1;
const RESTART = 1;

const NO_ROOM = 'There was not enough free disk space.';

export interface FailedInstall {
  version: string;
  /** As a sentence. */
  why: string;
}

export interface UpdaterSurroundings {
  shell: Pick<Shell, 'application' | 'power' | 'windows'> & { dialogs: Pick<Dialogs, 'ask'> };
  /** The chart window that was opened last. */
  chartWindow(): ShellWindow | null;
  /** The circumstances of an update, read anew for every check. */
  environment(): Promise<UpdateEnvironment>;
  /** The client of the update service; fails in builds that have none. */
  client(): Promise<UpdateClient>;
  /** Keeps over a restart what an update could not be installed for. */
  lastFailure: { note(failed: FailedInstall): void; take(): Promise<FailedInstall | null> };
  /** Where the site tells of releases, if the build has a site. */
  releasePage: string | null;
  /** The menu shows another status from now on. */
  onStatus(): void;
}

/**
 * Finds new versions, offers and downloads them, and puts them in this one's place when the application
 * ends. Nothing is downloaded before the user has said so, and it never restarts by itself.
 */
export class Updater {
  readonly #around: UpdaterSurroundings;
  readonly #actions = new Emitter<{ action: { sender: Sender; id: string } }>();
  #client: Promise<UpdateClient> | null = null;
  /** The client, once it has been made. */
  #ready: UpdateClient | null = null;
  #status: UpdateStatus = { kind: 'idle' };
  /** For the whole launch, whatever else is found later. */
  #downloaded: string | null = null;
  #dismissed = false;
  #lastCheck: number | null = null;
  /** The version that the strip offers now. */
  #shown: string | null = null;
  #restarts = false;

  constructor(around: UpdaterSurroundings) {
    this.#around = around;
  }

  get status(): UpdateStatus {
    return this.#status;
  }

  /** The user has ended the application to have it start again. */
  get restarts(): boolean {
    return this.#restarts;
  }

  readonly handlers: Pick<PageHandlers, typeof UPDATE_CHANNELS.action> = {
    [UPDATE_CHANNELS.action]: (sender, id) => void this.#actions.emit('action', { sender, id }),
  };

  /** Checks for updates now, and again whenever the policy allows. */
  async start(): Promise<void> {
    await this.#tellFailure();
    await this.#recheck();
    setInterval(() => void this.#recheck(), RECHECK_INTERVAL_MS).unref();
  }

  /** The user asks for it, and the menu tells what came of it. */
  async checkNow(): Promise<void> {
    if (this.#status.kind === 'downloading' || this.#status.kind === 'verifying') {
      console.log('[update] not checking: a download is under way');
      return;
    }
    let answered = false;
    const take = (outcome: UpdateCheckOutcome) => {
      answered = true;
      this.#setStatus(statusAfterCheck(outcome, this.#downloaded));
    };
    this.#setStatus({ kind: 'checking' });
    try {
      await this.#checkForUpdate(take);
    } catch (failure) {
      const why = failureMessage(failure);
      if (answered) console.error(`[updater] after the check: ${why}`);
      else take({ kind: 'unanswered', why });
    }
  }

  /** Ends the application, which then installs what was downloaded and starts again. */
  restart(): void {
    this.#restarts = true;
    this.#around.shell.application.quit();
  }

  /** Installs a downloaded update; called as the last thing before the application ends. */
  install(): void {
    const { application } = this.#around.shell;
    // The application may restart for another reason, and an update may have renamed the program.
    const restarts = this.#restarts || application.relaunches;
    const installed = this.#installed(restarts);
    // Some installers start the new version themselves.
    if (!restarts || installed?.program === null) return;
    if (installed) process.env[UPDATE_SUCCESSOR_ENV] = 'true';
    application.relaunchAfterEnd({
      ...relaunchOptions(application.packaged, application.arguments, process.env.APPIMAGE),
      ...(installed && { program: installed.program }),
    });
  }

  #installed(restarts: boolean): ReturnType<UpdateClient['install']> {
    try {
      return this.#ready?.install(restarts) ?? null;
    } catch (failure) {
      const [version, why] = [this.#downloaded ?? '', failureMessage(failure)];
      const isFull = membersOf(failure).code === 'ENOSPC' || tellsFullDisk(why);
      this.#around.lastFailure.note({
        version,
        why: isFull ? NO_ROOM : `It could not take the place of this one: ${why}.`,
      });
      return null;
    }
  }

  /** Nobody was there to hear it when the application ended. */
  async #tellFailure(): Promise<void> {
    const { lastFailure, shell, chartWindow } = this.#around;
    const last = await lastFailure.take();
    if (!last) return;
    const box = shell.dialogs.ask(chartWindow(), {
      type: 'warning',
      message: `DUDAriva ${last.version} was not installed`,
      detail: `${last.why} DUDAriva ${shell.application.version} goes on as it was.`,
      buttons: ['OK'],
    });
    // The log has it, too, where no box can be shown.
    await box.answer.catch(() => {});
  }

  async #recheck(): Promise<void> {
    const now = performance.now();
    if (!shouldRecheck(this.#lastCheck, now, this.#dismissed)) return;
    this.#lastCheck = now;
    await this.#checkForUpdate(() => {}).catch((failure: unknown) =>
      console.error(`[updater] check failed: ${failureMessage(failure)}`),
    );
  }

  /** Settles when the offer that came of it is over, too. */
  async #checkForUpdate(report: (outcome: UpdateCheckOutcome) => void): Promise<void> {
    const environment = await this.#around.environment();
    const gate = decideUpdateAction(environment);
    if (gate.kind === 'none') {
      console.log(`[updater] not checking: ${gate.why}`);
      report({ kind: 'refused', why: gate.why });
      return;
    }
    const client = await this.#updater();
    let release: Release | null;
    try {
      release = await client.check();
    } catch (failure) {
      const why = failureMessage(failure);
      console.error(`[updater] check failed: ${why}`);
      report({ kind: 'unanswered', why });
      return;
    }
    const found = release && { version: release.version, bytes: release.files[0]?.size ?? null };
    report({ kind: 'answered', found });
    const decision = decideOnFound(environment, found, this.#downloaded);
    if (decision.kind === 'none') console.log(`[updater] ${decision.why}`);
    else if (release && found) await this.#offer(client, release, found);
  }

  /** Makes the client once in the life of the process; a failure is final as well. */
  async #updater(): Promise<UpdateClient> {
    this.#client ??= this.#around.client();
    this.#ready = await this.#client;
    return this.#ready;
  }

  async #offer(client: UpdateClient, release: Release, found: FoundUpdate): Promise<void> {
    const window = this.#around.chartWindow();
    const folder = client.closedFolder();
    const { releasePage: page } = this.#around;
    const elsewhere = folder === null ? null : { why: closedFolderText(folder, page), page };
    if (!window || window.destroyed)
      return elsewhere
        ? this.#sendElsewhere(found, elsewhere)
        : this.#offerInBox(client, release, found);
    if (this.#shown !== null) {
      console.log(
        `[updater] the strip is already showing ${this.#shown}; not offering ${found.version} again`,
      );
      return;
    }
    this.#shown = found.version;
    const fileSizes = release.files.map(({ size }) => size);
    await runStripSession(
      { ...found, fileSizes, elsewhere },
      this.#stripDeps(window, client, release),
    ).finally(() => {
      this.#shown = null;
    });
  }

  #stripDeps(window: ShellWindow, client: UpdateClient, release: Release): StripSessionDeps {
    const { page } = window;
    return {
      target: {
        send: (view) => pushTo(page, UPDATE_CHANNELS.view, view),
        onReload: (listener) => page.on('load-finished', listener),
        onClosed: (listener) => window.on('closed', listener),
      },
      actions: (listener) =>
        this.#actions.on('action', ({ sender, id }) => {
          if (sender.page === page) listener(id);
        }),
      download: () => startDownload(client, release),
      onProgress: (listener) => client.on('progress', listener),
      restart: () => this.restart(),
      openPage: () => void this.#openReleasePage(),
      isOnline: () => this.#around.shell.power.isOnline(),
      onDismissed: () => {
        this.#dismissed = true;
      },
      onReady: (version) => this.#updateDownloaded(version),
      onDownload: (download) => this.#updateDownloading(download),
      log: (line) => console.log(line),
    };
  }

  /** Offers the update in a message box, for when no window can show the strip. */
  async #offerInBox(client: UpdateClient, release: Release, found: FoundUpdate): Promise<void> {
    const { shell, releasePage } = this.#around;
    const notes = release.notes === null ? null : tidyNotes(release.notes);
    const button = await shell.dialogs.ask(null, {
      type: 'info',
      message: offerText(found),
      defaultButton: NOT_NOW,
      cancelButton: NOT_NOW,
      detail: `${notes === null ? '' : `${notes}\n\n`}Nothing is downloaded until you choose to. The update is applied the next time you quit DUDAriva — it will not restart on its own.`,
      buttons: ['Download', 'Not now', ...(releasePage === null ? [] : ['Release notes'])],
    }).answer;
    if (button === DOWNLOAD) await this.#downloadAndOfferRestart(client, release);
    else if (button !== NOT_NOW) await this.#openReleasePage();
  }

  /** In a box as well, for an update that can't be installed from here. */
  async #sendElsewhere(
    found: FoundUpdate,
    { why, page }: { why: string; page: string | null },
  ): Promise<void> {
    const { dialogs } = this.#around.shell;
    const button = await dialogs.ask(null, {
      type: 'info',
      message: offerText(found),
      detail: why,
      buttons: page === null ? ['OK'] : [OPEN_PAGE, 'Not now'],
    }).answer;
    if (page !== null && button !== NOT_NOW) await this.#openReleasePage();
  }

  async #openReleasePage(): Promise<void> {
    const { shell, releasePage } = this.#around;
    if (releasePage === null) return;
    await shell.application
      .openOutside(releasePage)
      .catch((failure: unknown) =>
        console.error(`[updater] could not open ${releasePage}: ${failureMessage(failure)}`),
      );
  }

  async #downloadAndOfferRestart(client: UpdateClient, release: Release): Promise<void> {
    const { dialogs } = this.#around.shell;
    const { version } = release;
    const tracker = new DownloadTracker(
      version,
      release.files.map(({ size }) => size),
    );
    tracker.start(performance.now());
    const end = client.on('progress', (event) => {
      if (tracker.progress(event, performance.now()))
        this.#updateDownloading({ kind: 'downloading', percent: menuPercent(tracker.percent) });
    });
    this.#updateDownloading({ kind: 'downloading', percent: null });
    try {
      await startDownload(client, release).done;
    } catch (failure) {
      this.#updateDownloading({ kind: 'stopped', version });
      const message = 'The update could not be downloaded.';
      const box = {
        type: 'warning',
        message,
        detail: failureMessage(failure),
        buttons: ['OK'],
      } as const;
      await dialogs.ask(null, box).answer;
      return;
    } finally {
      end();
    }
    this.#updateDownloaded(version);
    const button = await dialogs.ask(null, {
      type: 'info',
      message: `DUDAriva ${version} is ready to install.`,
      detail:
        'It will be applied when you quit. You can also restart now if this is a good moment — it is not one if anybody is relying on the chart.',
      buttons: ['Install on quit', 'Restart now'],
      defaultButton: 0,
      cancelButton: 0,
    }).answer;
    if (button === RESTART) this.restart();
  }

  #updateDownloaded(version: string): void {
    this.#downloaded = version;
    this.#setStatus({ kind: 'ready', version });
  }

  #updateDownloading(report: DownloadReport): void {
    this.#setStatus(
      report.kind === 'stopped' ? { kind: 'available', version: report.version } : report,
    );
  }

  #setStatus(status: UpdateStatus): void {
    const isOther = JSON.stringify(status) !== JSON.stringify(this.#status);
    if (status.kind !== this.#status.kind)
      console.log(`[update] ${updateStatusLabel(status, this.#around.shell.application.version)}`);
    this.#status = status;
    if (isOther) this.#around.onStatus();
  }
}

function startDownload(client: UpdateClient, release: Release): DownloadHandle {
  const ending = new AbortController();
  return {
    done: client.download(release, ending.signal),
    cancel() {
      const { openRequests } = client;
      ending.abort();
      console.log(`[updater] Cancel: token cancelled, ${openRequests} updater request(s) ended`);
    },
    get cancelled() {
      return ending.signal.aborted;
    },
  };
}
