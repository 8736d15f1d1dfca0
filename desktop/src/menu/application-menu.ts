/*
 * Keeps the state behind the application menu and carries out what its entries ask for. The class
 * itself holds whether the chart is open, as the page reports it, and the last readings of the
 * login item and the launchers; presence and update status are read from the surroundings at each
 * draw. A click leads to `perform`, which draws again where it has changed something that the menu
 * shows. `start` has to run for the system's settings to be read and the first menu to appear.
 */
import { OPEN_PANEL_CHANNEL, SURFACE_CHANNEL } from '../../../src/desktop-bridge/channels.ts';
import type { MessageBox, Shell, ShellWindow } from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';
import type { PageHandlers } from '../channels/page-handlers.ts';
import { type Launchers, launcherNotice } from '../launchers/app-launchers.ts';
import type { LoginItem } from '../launchers/login-item.ts';
import { refusal } from '../launchers/open-at-login.ts';
import type { Presence } from '../sign-in/presence.ts';
import type { Updater } from '../updates/updater.ts';
import {
  buildMenuTemplate,
  type Launcher,
  type LauncherReading,
  type LauncherState,
  type LoginItemState,
  type MenuAction,
  toShellMenu,
} from './app-menu.ts';

/**
 * What the menu needs from the rest of the application, narrowed to the members it uses, so that
 * small objects will do in a test.
 */
export interface MenuSurroundings {
  shell: Pick<Shell, 'application' | 'dialogs' | 'setMenu'>;
  /** The chart window that was opened last. */
  chartWindow(): ShellWindow | null;
  /** Gives a file to the chart. */
  openFile(path: string): void;
  /** The window shows something else than the chart. */
  onChartLeft(): void;
  instruments: { open(): unknown };
  presence: Pick<Presence, 'allowed' | 'siteHost' | 'toggle'>;
  logDir: string;
  loginItem: Pick<LoginItem, 'read' | 'set'>;
  launchers: Pick<Launchers, 'read' | 'set'> | null;
  /** The user has changed the entry in the system's menu. */
  onLauncherSet(added: boolean, state: LauncherState): void;
  updates: Pick<Updater, 'status' | 'checkNow' | 'restart'>;
  /**
   * The platform of the running process when left out.
   */
  platform?: NodeJS.Platform;
}

/** The application menu. It is built anew, as a whole, whenever something that it shows has changed. */
export class ApplicationMenu {
  readonly #around: MenuSurroundings;
  #chartOpen = false;
  /**
   * This and the null below hold until the first refresh: the login item counts as off, and no
   * launchers are offered.
   */
  #openAtLogin: LoginItemState = { kind: 'off' };
  #launchers: LauncherReading | null = null;

  constructor(around: MenuSurroundings) {
    this.#around = around;
  }

  /** The page says what it shows. */
  readonly handlers: Pick<PageHandlers, typeof SURFACE_CHANNEL> = {
    [SURFACE_CHANNEL]: (_, surface) => {
      const open = surface === 'chart';
      // This runs on each report of another surface, even if the chart was already closed; only
      // the redraw below is limited to a change.
      if (!open) this.#around.onChartLeft();
      if (open === this.#chartOpen) return;
      this.#chartOpen = open;
      this.draw();
    },
  };

  /**
   * `refresh` draws only when a reading differs from the one before. The draw after it makes sure
   * that a menu appears even if the system matches the initial values.
   */
  async start(): Promise<void> {
    await this.refresh();
    this.draw();
  }

  /** The user may have changed these in the system's own settings. */
  async refresh(): Promise<void> {
    const { loginItem, launchers } = this.#around;
    // A reading may be a new object with the same content, so the two are compared as text, not by
    // identity. A refresh that finds nothing new leaves the menu alone.
    const before = JSON.stringify([this.#openAtLogin, this.#launchers]);
    // Both fields are assigned once both reads are done, so if either fails, the old pair stays.
    [this.#openAtLogin, this.#launchers] = await Promise.all([
      loginItem.read(),
      launchers?.read() ?? null,
    ]);
    if (JSON.stringify([this.#openAtLogin, this.#launchers]) !== before) this.draw();
  }

  async perform(action: MenuAction): Promise<void> {
    const { shell, instruments, logDir, presence } = this.#around;
    const { application } = shell;
    // Null when there is no usable chart window; opening a panel or a file then does nothing.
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
        return this.#around.updates.checkNow();
      case 'install-update':
        console.log('[update] Relaunch to Install Update pressed');
        return this.#around.updates.restart();
      case 'instruments':
        instruments.open();
        return;
      case 'show-logs': {
        const failure = await application.openFolder(logDir);
        // A failure arrives as text, not as a rejection, so it has to be logged here; the user
        // gets no message.
        if (failure !== '') console.error(`[log] could not open the log folder: ${failure}`);
        return;
      }
      case 'toggle-presence':
        await presence.toggle();
        // Drawn after the toggle has finished, since the draw reads `presence.allowed` anew.
        return this.draw();
      case 'toggle-open-at-login':
        return this.#toggleOpenAtLogin();
      case 'toggle-launcher':
        return this.#toggleLauncher(action.launcher);
    }
  }

  get #chartWindow(): ShellWindow | null {
    const window = this.#around.chartWindow();
    // A destroyed window counts as none, so nothing is pushed to its page or attached to it.
    return window?.destroyed ? null : window;
  }

  /** Draws the menu; to be called when the status of the updates has changed, too. */
  draw(): void {
    const { shell, presence, updates, platform = process.platform } = this.#around;
    const { name: appName, version } = shell.application;
    const template = buildMenuTemplate({
      appName,
      version,
      platform,
      siteHost: presence.siteHost,
      status: updates.status,
      chartOpen: this.#chartOpen,
      presenceEnabled: presence.allowed,
      openAtLogin: this.#openAtLogin,
      launchers: this.#launchers,
    });
    // Nobody awaits a click, so a failure is logged here with the kind of its action instead of
    // becoming an unhandled rejection.
    const perform = (action: MenuAction) => {
      this.perform(action).catch((failure: unknown) =>
        console.error(`[menu] "${action.kind}" failed:`, failure),
      );
    };
    shell.setMenu(toShellMenu(template, perform));
  }

  async #openFile(window: ShellWindow): Promise<void> {
    const { shell, openFile } = this.#around;
    const filters = [{ name: 'GPX', extensions: ['gpx'] }];
    const path = await shell.dialogs.chooseFile(window, { filters });
    if (path) openFile(path);
  }

  async #toggleOpenAtLogin(): Promise<void> {
    // Any state but 'on' asks for on, so choosing the entry while it awaits approval asks again.
    const wanted = this.#openAtLogin.kind !== 'on';
    const result = await this.#around.loginItem.set(wanted);
    // The state that came back counts, not the wanted one: asking for on can end in
    // 'awaiting-approval'. The menu is drawn before the notice, so it is already right while the
    // dialog waits.
    this.#openAtLogin = result.state;
    this.draw();
    await this.#tell(refusal(wanted, result));
  }

  async #toggleLauncher(which: Launcher): Promise<void> {
    const { launchers, onLauncherSet } = this.#around;
    // Without a reading there is no state to toggle from.
    if (!launchers || !this.#launchers) return;
    const wanted = this.#launchers[which].kind !== 'added';
    const result = await launchers.set(which, wanted);
    // Reads both launchers again instead of storing the one result, and draws if anything differs.
    // The callback and the notice come after it, so they meet an up-to-date menu.
    await this.refresh();
    if (which === 'applications') onLauncherSet(wanted, result.state);
    await this.#tell(launcherNotice(which, wanted, result));
  }

  async #tell(notice: MessageBox | null): Promise<void> {
    // Waits until the notice is answered, so the action ends only then. The answer itself isn't
    // used.
    if (notice) await this.#around.shell.dialogs.ask(this.#chartWindow, notice).answer;
  }
}
