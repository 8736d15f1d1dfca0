import { readFileSync } from 'node:fs';
import path from 'node:path';
import { findBrowser } from '../../../src/node/find-browser.ts';
import type {
  Channels,
  Display,
  Engine,
  MenuEntry,
  Sender,
  Shell,
  ShellOptions,
  ShellPage,
  ShellWindow,
  WindowOptions,
} from '../shell.ts';
import { NodeApplication } from './application.ts';
import { BrowserAttendance } from './attendance.ts';
import { Browser } from './browser.ts';
import { endOrphan } from './browser-data.ts';
import { dataFolderIn, settleDataFolder, snapFolderOf } from './data-place.ts';
import { ChromiumDialogs, serveBox } from './dialogs.ts';
import { displayProblem } from './display.ts';
import { DocumentLanes, type LaneOwner } from './document-lanes.ts';
import { ChromiumGraphics } from './graphics.ts';
import { HiddenPage } from './hidden-page.ts';
import { haveProfileAlone } from './instance-lock.ts';
import { ChromiumNotifications } from './notifications.ts';
import { toCore } from './origin.ts';
import { PageServer } from './page-server.ts';
import { MachinePower } from './power.ts';
import { ChromiumSession } from './session.ts';
import { SocketGate } from './socket-gate.ts';
import { systemScheme } from './system-scheme.ts';
import { ChromiumWindow, type WindowSurroundings } from './window.ts';

type Handler = (sender: Sender, ...values: unknown[]) => unknown;

/** Requests and notices of all bridge scripts, by channel. */
class PageChannels implements Channels {
  readonly #handlers = new Map<string, Handler>();
  readonly #listeners = new Map<string, Set<Handler>>();

  handle(channel: string, handler: Handler): () => void {
    if (this.#handlers.has(channel)) throw new Error(`${channel} has a handler already`);
    this.#handlers.set(channel, handler);
    return () => this.#handlers.delete(channel);
  }

  listen(channel: string, listener: Handler): () => void {
    const entry: Handler = (sender, ...values) => listener(sender, ...values);
    const listeners = this.#listeners.get(channel) ?? new Set();
    listeners.add(entry);
    this.#listeners.set(channel, listeners);
    return () => listeners.delete(entry);
  }

  owner(page: ShellPage): LaneOwner {
    const sender = { page, window: page.window };
    return {
      request: async (channel, values) => {
        const handler = this.#handlers.get(channel);
        if (!handler) throw new Error(`nothing answers ${channel}`);
        return handler(sender, ...values);
      },
      notice: (channel, values) => {
        for (const listener of [...(this.#listeners.get(channel) ?? [])]) {
          try {
            listener(sender, ...values);
          } catch (error) {
            console.error(`[bridge] ${channel}:`, error);
          }
        }
      },
    };
  }
}

/** The core runs in Node; every window is an application window of the system's own browser. */
export class ChromiumShell implements Shell {
  readonly application: NodeApplication;
  readonly session: ChromiumSession;
  readonly channels = new PageChannels();
  readonly dialogs: ChromiumDialogs;
  readonly power: MachinePower;
  readonly displays = { list: () => this.#displays() };
  readonly #hidden: boolean;
  readonly #browser = new Browser();
  readonly graphics = new ChromiumGraphics(this.#browser);
  readonly #hiddenPage = new HiddenPage(this.#browser, ['notifications', 'idle-detection']);
  readonly notifications = new ChromiumNotifications(this.#hiddenPage);
  readonly attendance = new BrowserAttendance(this.#hiddenPage);
  readonly #server = new PageServer();
  readonly #gate = new SocketGate();
  readonly #lanes = new DocumentLanes(this.#server);
  readonly #around: WindowSurroundings;
  #windows: ChromiumWindow[] = [];
  #menu: readonly MenuEntry[] = [];
  #crashFolder: string | null = null;
  readonly crashReports = {
    start: (folder: string) => {
      this.#crashFolder = folder;
    },
  };

  constructor(options: ShellOptions) {
    this.#hidden = options.hidden === true;
    this.power = new MachinePower(options.machine);
    this.application = new NodeApplication(options, {
      start: () => this.#start(),
      closeWindows: () => this.close(),
      kill: () => this.#browser.kill(),
      comeToFront: () => this.#windows[0]?.show(),
      showAbout: () => this.#showAbout(),
    });
    this.session = new ChromiumSession({
      browser: this.#browser,
      server: this.#server,
      gate: this.#gate,
      dataFolder: () => this.#dataFolder(),
      mayNavigate: (frame, address) => this.#windowOf(frame)?.page.mayNavigate(address) ?? true,
    });
    this.dialogs = new ChromiumDialogs({
      browser: this.#browser,
      hidden: this.#hidden,
      applicationName: () => this.application.name,
      answerBox: options.answerBox,
    });
    this.#around = {
      scheme: systemScheme(),
      browser: this.#browser,
      lanes: this.#lanes,
      hidden: this.#hidden,
      tellBySystem: (text) => this.dialogs.tellBySystem(text),
      position: options.position,
      owner: (page) => this.channels.owner(page),
      chosen: (window, entry) => this.#perform(window, entry),
      focused: (window) => this.application.emit('window-focused', { window }),
      gone: (page, end) => this.application.emit('page-gone', { page, ...end }),
    };
    this.#server.serveBox = serveBox;
    this.#watchBrowser();
  }

  get windows(): readonly ShellWindow[] {
    return this.#windows;
  }

  createWindow(options: WindowOptions): ShellWindow {
    const window = new ChromiumWindow(options, this.#around);
    this.#windows.push(window);
    window.setMenu(this.#menu);
    window.on('closed', () => {
      this.#windows = this.#windows.filter((other) => other !== window);
      if (this.#windows.length === 0) this.application.everyWindowClosed();
    });
    return window;
  }

  setMenu(entries: readonly MenuEntry[]): void {
    this.#menu = entries;
    for (const window of this.#windows) window.setMenu(entries);
  }

  /** Ends the windows and all that served them; the process goes on. */
  async close(): Promise<void> {
    await this.#browser.close();
    await this.#browser.databaseCopies?.end();
    this.power.stop();
    this.#lanes.close();
    this.#server.close();
    this.#gate.close();
  }

  #dataFolder(): string {
    return dataFolderIn(this.application.folder('profile'));
  }

  /** The browser's version as of its last run: asking the program would delay the launch. */
  get engine(): Engine {
    let version: string | null = null;
    try {
      version = readFileSync(path.join(this.#dataFolder(), 'Last Version'), 'utf8').trim();
    } catch {
      // The browser has never run on this profile, so there is nothing to read.
    }
    return { name: 'Chromium', version, crashCall: 'Page.crash' };
  }

  async #displays(): Promise<Display[]> {
    const [window] = this.#windows;
    if (!window) throw new Error('no window is open');
    const screens = await window.page.screens();
    return screens.map((screen) => ({
      id: screen.id,
      label: screen.label,
      size: { width: screen.width, height: screen.height },
      scaleFactor: screen.devicePixelRatio,
      displayFrequency: 0,
      colorDepth: screen.colorDepth,
      depthPerComponent: Math.floor(screen.colorDepth / 3),
      // A display that knows but one value for each point.
      monochrome: screen.colorDepth < 3,
    }));
  }

  async #start(): Promise<void> {
    const problem = this.#hidden ? null : displayProblem();
    if (problem !== null) throw new Error(problem);
    const program = findBrowser();
    const profile = this.application.folder('profile');
    if (!(await haveProfileAlone(profile).catch(() => false)))
      console.error('[launch] going on beside a copy that may not have ended yet');
    await endOrphan(this.#dataFolder());
    const dataFolder = settleDataFolder(profile, snapFolderOf(program));
    const [pagePort, gatePort] = await Promise.all([this.#server.open(), this.#gate.open()]);
    this.power.start();
    this.#browser.prepare(program, {
      dataFolder,
      crashFolder: this.#crashFolder,
      pagePort,
      gatePort,
      hidden: this.#hidden,
      root: process.getuid?.() === 0,
      engineSwitches: this.application.engineSwitches,
    });
  }

  #watchBrowser(): void {
    const browser = this.#browser;
    browser.on('ended', ({ failure }) => {
      // Without its screen it ends as if the user had closed its windows.
      const why = failure ?? (this.#hidden ? null : displayProblem());
      if (why === null) return;
      console.error(`[window] the browser that shows the windows has ended by itself (${why})`);
      process.exitCode = 1;
    });
    browser.on('page-closed', ({ target }) => this.#windowOf(target)?.closedByBrowser());
    browser.on('page-crashed', ({ target, reason, exitCode }) =>
      this.#windowOf(target)?.page.ended({ reason, exitCode }),
    );
    browser.on('developer-tools', ({ open }) => {
      for (const window of this.#windows) window.page.debugged = open;
    });
    browser.on('stray', ({ opener, address }) => {
      const window = opener === undefined ? undefined : this.#windowOf(opener);
      window?.page.emit('window-wanted', { address: toCore(address) });
    });
  }

  #windowOf(target: string): ChromiumWindow | undefined {
    return this.#windows.find((window) => window.target === target);
  }

  #perform(window: ChromiumWindow, entry: MenuEntry): void {
    if (entry.click) entry.click();
    else if (entry.role === 'quit') this.application.quit();
    else if (entry.role) window.perform(entry.role);
  }

  #showAbout(): void {
    const { name, version } = this.application;
    this.dialogs
      .ask(this.#windows[0] ?? null, { type: 'info', message: name, detail: `Version ${version}` })
      .answer.catch((error: unknown) => console.error('[window] no About box:', error));
  }
}
