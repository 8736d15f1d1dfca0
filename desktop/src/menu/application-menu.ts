import type { MessageBox, Shell, ShellWindow } from '../../shell/shell.ts';
import { deliverFile } from '../arrivals/opened-file.ts';
import { wordsOf } from '../channels/bridge-result.ts';
import { pushTo } from '../channels/broadcast.ts';
import { OPEN_PANEL_CHANNEL, SURFACE_CHANNEL } from '../channels/channels.ts';
import type { PageHandlers } from '../channels/page-handlers.ts';
import type { Presence } from '../sign-in/presence.ts';
import {
  buildMenuTemplate,
  type Launcher,
  type LauncherReading,
  type LoginItemState,
  type MenuAction,
  toShellMenu,
} from './app-menu.ts';
import {
  statusAfterCheck,
  type UpdateCheckOutcome,
  type UpdateStatus,
  updateStatusLabel,
} from './update-status.ts';

/** Whether the application opens when its user logs in. */
export interface LoginItem {
  read(): Promise<LoginItemState>;
  /** Answers what became of it, and what the user has to know. */
  set(on: boolean): Promise<{ state: LoginItemState; notice: MessageBox | null }>;
}

/** The application's places in a Linux desktop. */
export interface Launchers {
  read(): Promise<LauncherReading>;
  /** Answers what the user has to know. */
  set(which: Launcher, add: boolean): Promise<MessageBox | null>;
}

export interface Updates {
  /** Asks the feed once, and reports what it said before it offers anything. */
  check(report: (outcome: UpdateCheckOutcome) => void): Promise<void>;
  /** Quits, and installs what was downloaded. */
  install(): void;
}

export interface MenuSurroundings {
  shell: Pick<Shell, 'application' | 'dialogs' | 'setMenu'>;
  /** The last one that was opened. */
  chartWindow(): ShellWindow | null;
  /** The window shows something else than the chart. */
  onChartLeft(): void;
  instruments: { open(): unknown };
  presence: Pick<Presence, 'allowed' | 'siteHost' | 'toggle'>;
  logDir: string;
  loginItem: LoginItem;
  launchers: Launchers | null;
  updates: Updates;
  platform?: NodeJS.Platform;
}

/** The application menu. It is built anew, as a whole, whenever something that it shows has changed. */
export class ApplicationMenu {
  readonly #around: MenuSurroundings;
  #status: UpdateStatus = { kind: 'idle' };
  #chartOpen = false;
  #openAtLogin: LoginItemState = { kind: 'off' };
  #launchers: LauncherReading | null = null;

  constructor(around: MenuSurroundings) {
    this.#around = around;
  }

  /** The page says what it shows. */
  readonly handlers: Pick<PageHandlers, typeof SURFACE_CHANNEL> = {
    [SURFACE_CHANNEL]: (_, surface) => {
      const open = surface === 'chart';
      if (!open) this.#around.onChartLeft();
      if (open === this.#chartOpen) return;
      this.#chartOpen = open;
      this.#draw();
    },
  };

  async start(): Promise<void> {
    await this.refresh();
    this.#draw();
  }

  /** The user may have changed these in the system's own settings. */
  async refresh(): Promise<void> {
    const { loginItem, launchers } = this.#around;
    const before = JSON.stringify([this.#openAtLogin, this.#launchers]);
    [this.#openAtLogin, this.#launchers] = await Promise.all([
      loginItem.read(),
      launchers?.read() ?? null,
    ]);
    if (JSON.stringify([this.#openAtLogin, this.#launchers]) !== before) this.#draw();
  }

  async perform(action: MenuAction): Promise<void> {
    const { shell, instruments, logDir, presence } = this.#around;
    const { application } = shell;
    const window = this.#chartWindow;
    switch (action.kind) {
      case 'panel':
        if (window) pushTo(window.page, OPEN_PANEL_CHANNEL, action.panel);
        return;
      case 'about':
        return application.showAbout();
      case 'open-file':
        if (window) await this.#openFile(window);
        return;
      case 'check-updates':
        return this.#checkForUpdate();
      case 'install-update':
        console.log('[update] Relaunch to Install Update pressed');
        return this.#around.updates.install();
      case 'instruments':
        instruments.open();
        return;
      case 'show-logs': {
        const failure = await application.openFolder(logDir);
        if (failure !== '') console.error(`[log] could not open the log folder: ${failure}`);
        return;
      }
      case 'toggle-presence':
        await presence.toggle();
        return this.#draw();
      case 'toggle-open-at-login':
        return this.#toggleOpenAtLogin();
      case 'toggle-launcher':
        return this.#toggleLauncher(action.launcher);
    }
  }

  get #chartWindow(): ShellWindow | null {
    const window = this.#around.chartWindow();
    return window?.destroyed ? null : window;
  }

  #draw(): void {
    const { shell, presence, platform = process.platform } = this.#around;
    const { name: appName, version } = shell.application;
    const template = buildMenuTemplate({
      ...{ appName, version, platform, siteHost: presence.siteHost },
      status: this.#status,
      chartOpen: this.#chartOpen,
      presenceEnabled: presence.allowed,
      openAtLogin: this.#openAtLogin,
      launchers: this.#launchers,
    });
    const perform = (action: MenuAction) => {
      this.perform(action).catch((failure: unknown) =>
        console.error(`[menu] "${action.kind}" failed:`, failure),
      );
    };
    shell.setMenu(toShellMenu(template, perform));
  }

  async #openFile(window: ShellWindow): Promise<void> {
    const { dialogs } = this.#around.shell;
    const filters = [{ name: 'GPX', extensions: ['gpx'] }];
    const path = await dialogs.chooseFile(window, { filters });
    if (path) await deliverFile(window, dialogs, path);
  }

  async #checkForUpdate(): Promise<void> {
    if (this.#status.kind === 'downloading' || this.#status.kind === 'verifying') {
      console.log('[update] not checking: a download is under way');
      return;
    }
    const downloaded = this.#status.kind === 'ready' ? this.#status.version : null;
    let answered = false;
    const take = (outcome: UpdateCheckOutcome) => {
      answered = true;
      this.#setStatus(statusAfterCheck(outcome, downloaded));
    };
    this.#setStatus({ kind: 'checking' });
    try {
      await this.#around.updates.check(take);
    } catch (failure) {
      const why = wordsOf(failure);
      if (answered) console.error(`[updater] after the check: ${why}`);
      else take({ kind: 'unanswered', why });
    }
  }

  #setStatus(status: UpdateStatus): void {
    const { version } = this.#around.shell.application;
    if (status.kind !== this.#status.kind)
      console.log(`[update] ${updateStatusLabel(status, version)}`);
    this.#status = status;
    this.#draw();
  }

  async #toggleOpenAtLogin(): Promise<void> {
    const { state, notice } = await this.#around.loginItem.set(this.#openAtLogin.kind !== 'on');
    this.#openAtLogin = state;
    this.#draw();
    await this.#tell(notice);
  }

  async #toggleLauncher(which: Launcher): Promise<void> {
    const { launchers } = this.#around;
    if (!launchers || !this.#launchers) return;
    const notice = await launchers.set(which, this.#launchers[which].kind !== 'added');
    await this.refresh();
    await this.#tell(notice);
  }

  async #tell(notice: MessageBox | null): Promise<void> {
    if (notice) await this.#around.shell.dialogs.ask(this.#chartWindow, notice).answer;
  }
}
