import type { Protocol } from 'devtools-protocol';
import { Emitter } from '../events.ts';
import type {
  MenuBar,
  MenuEntry,
  MenuRole,
  PageEvents,
  ProcessEnd,
  ShellPage,
  ShellWindow,
  WindowEvents,
  WindowOptions,
} from '../shell.ts';
import { waiting } from '../waiting.ts';
import type { Browser } from './browser.ts';
import type { DocumentLane, DocumentLanes, LaneOwner } from './document-lanes.ts';
import { chosenEntry, menuModel } from './menu.ts';
import { isAppAddress, PAGE_ORIGIN, toBrowser, toCore, WINDOW_PATH } from './origin.ts';
import { MENU_BAR_HEIGHT } from './page/menu-bar-style.ts';
import { BRIDGE_WORLD, FROM_WINDOW, TO_WINDOW, type WindowNote } from './page/names.ts';
import { blankAddress } from './page-server.ts';
import type { Session } from './pipe.ts';
import { windowScripts } from './scripts.ts';

const LOOK_AT_WINDOW_MS = 1_000;
const ASK_PAGE_MS = 5_000;
const UNRESPONSIVE_MS = 15_000;

/** What a window needs of the shell around it. */
export interface WindowSurroundings {
  browser: Browser;
  lanes: DocumentLanes;
  hidden: boolean;
  owner(page: ChromiumPage): LaneOwner;
  chosen(window: ChromiumWindow, entry: MenuEntry): void;
  focused(window: ChromiumWindow): void;
  gone(page: ChromiumPage, end: ProcessEnd): void;
}

type Bounds = Protocol.Browser.Bounds;

/** The browser zooms its windows by keys alone: their names and numbers. */
const ZOOM_KEYS: Partial<Record<MenuRole, [string, number]>> = {
  zoomIn: ['=', 187],
  zoomOut: ['-', 189],
  resetZoom: ['0', 48],
};

let made = 0;

export class ChromiumWindow extends Emitter<WindowEvents> implements ShellWindow {
  readonly page: ChromiumPage;
  readonly menuBar: MenuBar | null;
  readonly options: WindowOptions;
  readonly #around: WindowSurroundings;
  readonly #opened: Promise<{ target: string; session: Session }>;
  #menu: readonly MenuEntry[] = [];
  #detach = () => {};
  #look: NodeJS.Timeout | undefined;
  #target: string | null = null;
  #windowId = 0;
  #bounds: Bounds = { windowState: 'normal' };
  #least = { width: 0, height: 0 };
  #widened = false;
  #focused = false;
  #destroyed = false;
  #shown: boolean;

  constructor(options: WindowOptions, around: WindowSurroundings) {
    super();
    this.options = options;
    this.#around = around;
    this.#shown = options.shown && !around.hidden;
    this.menuBar = options.menu ? this.#makeMenuBar() : null;
    this.#opened = this.#open();
    this.page = new ChromiumPage(this, this.#opened, around);
    this.#opened.catch((error: Error) => {
      if (this.#destroyed) return;
      console.error(`[window] "${options.title}" could not be opened: ${error.message}`);
      process.exitCode = 1;
      this.closedByBrowser();
    });
  }

  get target(): string | null {
    return this.#target;
  }
  get destroyed(): boolean {
    return this.#destroyed;
  }
  get visible(): boolean {
    return this.#shown && !this.#destroyed;
  }
  get minimised(): boolean {
    return this.#bounds.windowState === 'minimized';
  }
  get maximised(): boolean {
    return this.#bounds.windowState === 'maximized';
  }
  get fullScreen(): boolean {
    return this.#bounds.windowState === 'fullscreen';
  }
  get focused(): boolean {
    return this.#focused && !this.#destroyed;
  }
  get bounds(): Bounds {
    return this.#bounds;
  }

  show(): void {
    if (this.minimised) this.restore();
    this.#act(({ session }) => session.send('Page.bringToFront'));
  }
  focus(): void {
    this.#act(({ session }) => session.send('Page.bringToFront'));
  }
  restore(): void {
    if (this.minimised) this.#setState('normal');
  }
  maximise(): void {
    this.#setState('maximized');
  }
  setFullScreen(on: boolean): void {
    this.#setState(on ? 'fullscreen' : 'normal');
  }
  minimise(): void {
    this.#setState('minimized');
  }
  close(): void {
    this.#act(({ target }) =>
      this.#around.browser.session.send('Target.closeTarget', { targetId: target }),
    );
  }

  moveTo(bounds: Bounds): void {
    this.#act(() =>
      this.#around.browser.session.send('Browser.setWindowBounds', {
        windowId: this.#windowId,
        bounds,
      }),
    );
  }

  setMenu(menu: readonly MenuEntry[]): void {
    this.#menu = menu;
    this.drawMenu();
  }

  drawMenu(): void {
    const bar = this.menuBar;
    if (!bar) return;
    const visible = bar.visible && this.#menu.length > 0;
    this.page.tellWindowScript({
      menus: menuModel(this.#menu),
      visible,
      hidesItself: bar.hidesItself,
      mac: process.platform === 'darwin',
    });
    const top = visible && !bar.hidesItself ? MENU_BAR_HEIGHT : 0;
    // The page keeps clear of the bar as it does of a phone's notch.
    this.#act(({ session }) =>
      session.send('Emulation.setSafeAreaInsetsOverride', { insets: { top } }),
    );
  }

  /** The user chose an entry; the path comes from the window's own script. */
  choose(path: readonly number[]): void {
    const entry = chosenEntry(this.#menu, path);
    if (entry) this.#around.chosen(this, entry);
  }

  /** What the standard entries of the menu do. */
  perform(role: MenuRole): void {
    const edits: readonly MenuRole[] = ['undo', 'redo', 'cut', 'copy', 'paste', 'selectAll'];
    const zoom = ZOOM_KEYS[role];
    if (role === 'close') this.close();
    else if (role === 'minimize') this.minimise();
    else if (role === 'zoom') this.#setState(this.maximised ? 'normal' : 'maximized');
    else if (role === 'front') this.focus();
    else if (role === 'togglefullscreen') this.setFullScreen(!this.fullScreen);
    else if (edits.includes(role)) this.page.edit(role);
    else if (zoom) this.page.press(...zoom);
  }

  changed(focused: boolean): void {
    const gained = focused && !this.#focused;
    this.#focused = focused;
    if (gained) {
      this.emit('focus', undefined);
      this.#around.focused(this);
    }
    this.#lookAtWindow();
  }

  closedByBrowser(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    clearInterval(this.#look);
    this.#detach();
    this.page.end();
    this.emit('closed', undefined);
  }

  async #open(): Promise<{ target: string; session: Session }> {
    const { options } = this;
    const { browser } = this.#around;
    made += 1;
    // The name stays the same for windows of one kind: the browser tells windows apart by it.
    const name = options.title.toLowerCase().replace(/\W+/g, '-') || 'window';
    const address = `${blankAddress(name, options)}&${made}`;
    const target = await browser.openWindow(address, options);
    this.#target = target;
    const { session, detach } = await browser.attach(target);
    this.#detach = detach;
    if (!this.#around.hidden) await this.#fit(target, session);
    // A window nobody sees still has the browser's controls, which take room from the page.
    else await session.send('Emulation.setDeviceMetricsOverride', unseenScreen(options));
    return { target, session };
  }

  /** Its full size, or what the screen has room for. */
  async #fit(target: string, session: Session): Promise<void> {
    const { browser } = this.#around;
    const { windowId, bounds } = await browser.session.send('Browser.getWindowForTarget', {
      targetId: target,
    });
    const { result } = await session.send('Runtime.evaluate', {
      expression: '[screen.availWidth, screen.availHeight].join()',
    });
    const [roomWide = 0, roomHigh = 0] = String(result.value).split(',').map(Number);
    const { options } = this;
    const [width, height] = [Math.min(options.width, roomWide), Math.min(options.height, roomHigh)];
    this.#least = {
      width: Math.min(options.leastWidth, roomWide),
      height: Math.min(options.leastHeight, roomHigh),
    };
    this.#windowId = windowId;
    this.#bounds = bounds;
    if (bounds.windowState === 'normal' && (bounds.width !== width || bounds.height !== height)) {
      await browser.session.send('Browser.setWindowBounds', {
        windowId,
        bounds: { width, height },
      });
      this.#bounds = { ...bounds, width, height };
    }
    this.#look = setInterval(() => this.#lookAtWindow(), LOOK_AT_WINDOW_MS);
    this.#look.unref();
  }

  /** The browser reports no changes of a window, so it is asked after everything that hints at one. */
  async #lookAtWindow(): Promise<void> {
    if (this.#destroyed || this.#windowId === 0 || !this.#around.browser.running) return;
    const before = this.#bounds;
    const answer = await this.#around.browser.session
      .send('Browser.getWindowBounds', { windowId: this.#windowId })
      .catch(() => null);
    if (!answer || this.#destroyed || before !== this.#bounds) return;
    this.#bounds = answer.bounds;
    const [was, is] = [before.windowState, answer.bounds.windowState];
    if (was !== is) {
      if (is === 'minimized') this.emit('minimise', undefined);
      if (was === 'minimized') this.emit('restore', undefined);
      if (is === 'fullscreen') this.emit('enter-full-screen', undefined);
      if (was === 'fullscreen') this.emit('leave-full-screen', undefined);
    }
    this.#keepLeastSize();
  }

  #keepLeastSize(): void {
    const { width = 0, height = 0, windowState } = this.#bounds;
    const least = this.#least;
    if (windowState !== 'normal' || (width >= least.width && height >= least.height)) {
      this.#widened = false;
      return;
    }
    // Once: a window manager that lays windows out itself would take it back again and again.
    if (this.#widened) return;
    this.#widened = true;
    this.moveTo({ width: Math.max(width, least.width), height: Math.max(height, least.height) });
  }

  #setState(windowState: Protocol.Browser.WindowState): void {
    this.#act(async () => {
      if (this.#around.hidden) return;
      const { session } = this.#around.browser;
      const set = (state: Protocol.Browser.WindowState) =>
        session.send('Browser.setWindowBounds', {
          windowId: this.#windowId,
          bounds: { windowState: state },
        });
      // From these the browser goes on only by way of the ordinary state.
      const first = this.minimised || this.fullScreen;
      if (first && windowState !== 'normal') await set('normal');
      await set(windowState);
      await this.#lookAtWindow();
    });
  }

  /** Does something once the window is there; a window that is gone ignores it. */
  #act(action: (opened: { target: string; session: Session }) => Promise<unknown>): void {
    this.#opened.then((opened) => (this.#destroyed ? undefined : action(opened))).catch(() => {});
  }

  #makeMenuBar(): MenuBar {
    const state = { hidesItself: false, visible: true };
    const redraw = () => this.drawMenu();
    return {
      get hidesItself() {
        return state.hidesItself;
      },
      set hidesItself(on) {
        state.hidesItself = on;
        redraw();
      },
      get visible() {
        return state.visible;
      },
      set visible(on) {
        state.visible = on;
        redraw();
      },
    };
  }
}

function unseenScreen({ width, height }: WindowOptions) {
  return { width, height, deviceScaleFactor: 0, mobile: false };
}

const CONSOLE_LEVELS: Partial<Record<string, 'debug' | 'warning' | 'error'>> = {
  debug: 'debug',
  verbose: 'debug',
  warning: 'warning',
  error: 'error',
  assert: 'error',
};

export class ChromiumPage extends Emitter<PageEvents> implements ShellPage {
  readonly window: ChromiumWindow;
  readonly #around: WindowSurroundings;
  readonly #ready: Promise<Session>;
  #target = '';
  #address = '';
  #loading = false;
  #crashed = false;
  #destroyed = false;
  #loaded = '';
  #context: number | null = null;
  #lane: DocumentLane | null = null;
  /** Where the core is sending the page just now. */
  #ownLoad: string | null = null;
  #debugged = false;
  #painted = false;
  #asking: NodeJS.Timeout | undefined;

  constructor(
    window: ChromiumWindow,
    opened: Promise<{ target: string; session: Session }>,
    around: WindowSurroundings,
  ) {
    super();
    this.window = window;
    this.#around = around;
    this.#ready = opened.then(async ({ target, session }) => {
      this.#target = target;
      await this.#prepare(session);
      return session;
    });
    this.#ready.catch(() => {});
  }

  get address(): string {
    return this.#address;
  }
  get loading(): boolean {
    return this.#loading;
  }
  get crashed(): boolean {
    return this.#crashed;
  }
  get destroyed(): boolean {
    return this.#destroyed;
  }
  get debugged(): boolean {
    return this.#debugged;
  }
  set debugged(on: boolean) {
    this.#debugged = on;
  }

  async load(address: string): Promise<void> {
    const session = await this.#ready;
    const first = this.#address === '';
    const finished = waiting<void>();
    finished.promise.catch(() => {});
    const ends = [
      this.on('load-finished', () => finished.resolve()),
      this.on('gone', ({ reason }) => finished.reject(new Error(`the page ended (${reason})`))),
      this.on('destroyed', () => finished.reject(new Error('the window was closed'))),
    ];
    const url = new URL(toBrowser(address));
    this.#ownLoad = withoutFragment(url.href);
    try {
      const { errorText, loaderId } = await session.send('Page.navigate', { url: url.href });
      this.#ownLoad = null;
      if (errorText) throw new Error(`${address} could not be loaded: ${errorText}`);
      if (loaderId && loaderId !== this.#loaded) await finished.promise;
    } finally {
      this.#ownLoad = null;
      for (const end of ends) end();
    }
    // Nothing lies before the first page; "back" must not lead to the empty window.
    if (first) await session.send('Page.resetNavigationHistory').catch(() => {});
  }

  async run(script: string): Promise<unknown> {
    const session = await this.#ready;
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression: script,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    if (exceptionDetails)
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  async capture(): Promise<Uint8Array> {
    const session = await this.#ready;
    const { data } = await session.send('Page.captureScreenshot', { format: 'png' });
    return Buffer.from(data, 'base64');
  }

  /** The browser doesn't tell which of its processes draws a page. */
  async processId(): Promise<null> {
    return null;
  }

  crash(): void {
    // A page that ends doesn't answer any more.
    this.#ready.then((session) => session.send('Page.crash')).catch(() => {});
  }

  push(channel: string, payload?: unknown): void {
    if (!this.#crashed) this.#lane?.push(channel, payload);
  }

  /** Whether the main frame may go to an address; the core is asked when the page wants to leave. */
  mayNavigate(browserAddress: string): boolean {
    if (withoutFragment(browserAddress) === this.#ownLoad) return true;
    // Where a window begins, and never comes back to.
    if (browserAddress.startsWith(`${PAGE_ORIGIN}${WINDOW_PATH}`)) return this.#address === '';
    if (this.window.options.fixedPage) return false;
    if (isAppAddress(browserAddress)) return true;
    let allowed = true;
    this.emit('navigation-wanted', {
      address: toCore(browserAddress),
      prevent: () => {
        allowed = false;
      },
    });
    return allowed;
  }

  tellWindowScript(news: unknown): void {
    const contextId = this.#context;
    if (contextId === null) return;
    this.#ready
      .then((session) =>
        session.send('Runtime.evaluate', {
          contextId,
          expression: `${FROM_WINDOW}(${JSON.stringify(news)})`,
        }),
      )
      .catch(() => {});
  }

  /** An editing command, done where the cursor is, as its keys would do it. */
  edit(command: string): void {
    this.#type({ type: 'rawKeyDown', commands: [command] });
  }

  /** A key with Control or Command, which the page lets through to the browser. */
  press(key: string, number: number): void {
    this.#type({
      type: 'rawKeyDown',
      modifiers: process.platform === 'darwin' ? 4 : 2,
      key,
      windowsVirtualKeyCode: number,
      nativeVirtualKeyCode: number,
    });
  }

  /** Whether the page is drawn in red for the night; a page that doesn't answer counts as not. */
  async isRed(waitMs: number): Promise<boolean> {
    const late = new Promise<false>((resolve) => setTimeout(resolve, waitMs, false));
    const red = this.run("document.querySelector('.theme-rednight') !== null").then(
      (value) => value === true,
      () => false,
    );
    return Promise.race([red, late]);
  }

  /** The system's own window for choosing a file, over this page. */
  async chooseFile(accept: string): Promise<string | null> {
    const session = await this.#ready;
    if (this.#context === null) throw new Error('the page has not loaded');
    const { result } = await session.send('Runtime.evaluate', {
      contextId: this.#context,
      userGesture: true,
      awaitPromise: true,
      expression: `new Promise((done) => {
        const field = Object.assign(document.createElement('input'), {
          type: 'file', accept: ${JSON.stringify(accept)},
          onchange: () => done(field.files[0] ?? null), oncancel: () => done(null) });
        field.click();
      })`,
    });
    if (!result.objectId) return null;
    const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId });
    return path;
  }

  ended(end: ProcessEnd): void {
    this.#crashed = true;
    this.#loading = false;
    this.#dropLane();
    this.emit('gone', end);
    this.#around.gone(this, end);
  }

  end(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    clearTimeout(this.#asking);
    this.#dropLane();
    this.emit('destroyed', undefined);
  }

  #type(event: Protocol.Input.DispatchKeyEventRequest): void {
    this.#ready.then((session) => session.send('Input.dispatchKeyEvent', event)).catch(() => {});
  }

  async #prepare(session: Session): Promise<void> {
    const { options } = this.window;
    const scripts = await windowScripts(
      {
        system: process.platform,
        windowArguments: options.bridgeArguments ?? [],
        menu: options.menu === true,
        fixedTitle: options.fixedTitle ? options.title : null,
      },
      options.bridge,
    );
    if (scripts.problem !== null) this.#bridgeFailed(scripts.problem);
    this.#listen(session);
    const [red = 0, green = 0, blue = 0] = (options.background.match(/[\da-f]{2}/gi) ?? []).map(
      (part) => Number.parseInt(part, 16),
    );
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Log.enable'),
      session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      // Between two pages the window stays dark.
      session.send('Emulation.setDefaultBackgroundColorOverride', {
        color: { r: red, g: green, b: blue },
      }),
      session.send('Runtime.addBinding', { name: TO_WINDOW, executionContextName: BRIDGE_WORLD }),
      // The bridge's world must be ready when the page's own begins.
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: scripts.bridgeWorld,
        worldName: BRIDGE_WORLD,
      }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: scripts.pageWorld }),
    ]);
    this.#ask(session);
  }

  #listen(session: Session): void {
    session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      if (url.startsWith(`${PAGE_ORIGIN}${WINDOW_PATH}`)) return;
      const mainFrame = frameId === this.#target;
      const sameDocument = /sameDocument/i.test(navigationType);
      if (mainFrame && !sameDocument) this.#loading = true;
      this.emit('navigation-starts', { address: toCore(url), mainFrame, sameDocument });
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== this.#target || frame.url.startsWith(`${PAGE_ORIGIN}${WINDOW_PATH}`)) return;
      this.#crashed = false;
      this.#address = toCore(frame.url + (frame.urlFragment ?? ''));
      this.emit('navigation-commits', { address: this.#address });
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId !== this.#target) return;
      this.#address = toCore(url);
      this.emit('navigation-in-page', { address: this.#address });
    });
    session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
      if (frameId !== this.#target || this.#address === '') return;
      if (name === 'firstPaint' || name === 'load') this.#paintedOnce();
      if (name !== 'load') return;
      this.#loaded = loaderId;
      this.#loading = false;
      this.emit('load-finished', undefined);
    });
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId } = context.auxData as { frameId?: string };
      if (context.name === BRIDGE_WORLD && frameId === this.#target)
        this.#context = context.origin === PAGE_ORIGIN ? context.id : null;
    });
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      // Frames share the world's name but not the main frame's context.
      if (name === TO_WINDOW && executionContextId === this.#context)
        this.#receive(JSON.parse(payload) as WindowNote);
    });
    session.on('Runtime.consoleAPICalled', ({ type, args }) => {
      this.#say(type, args.map(wordsOf).join(' '));
    });
    session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
      this.#say('error', exceptionDetails.exception?.description ?? exceptionDetails.text);
    });
    session.on('Log.entryAdded', ({ entry }) => {
      this.#say(entry.level, entry.url ? `${entry.text} (${entry.url})` : entry.text);
    });
  }

  #receive(note: WindowNote): void {
    switch (note.kind) {
      case 'document':
        // The earlier document's last notices may still be under way; its connection ends with it.
        this.#lane?.retire();
        this.#lane = this.#around.lanes.expect(note.secret, this.#around.owner(this));
        this.window.drawMenu();
        return;
      case 'bridge-failed':
        this.#bridgeFailed(note.message);
        return;
      case 'input':
        this.emit('input', undefined);
        return;
      case 'changed':
        this.window.changed(note.focused);
        return;
      case 'window-wanted':
        this.emit('window-wanted', { address: toCore(note.address) });
        return;
      case 'menu':
        this.window.choose(note.path);
    }
  }

  #say(level: string, text: string): void {
    this.emit('console', { level: CONSOLE_LEVELS[level] ?? 'info', text: toCore(text) });
  }

  #bridgeFailed(message: string): void {
    this.emit('bridge-failed', { path: this.window.options.bridge ?? '', message });
  }

  #paintedOnce(): void {
    if (this.#painted) return;
    this.#painted = true;
    this.window.emit('ready-to-show', undefined);
  }

  #dropLane(): void {
    this.#lane?.end();
    this.#lane = null;
  }

  /** Asks the page for a sign of life, again and again, and notices when none comes. */
  #ask(session: Session): void {
    if (this.#destroyed) return;
    let late = false;
    const tooLate = setTimeout(() => {
      if (this.#crashed || this.#debugged) return;
      late = true;
      this.emit('unresponsive', undefined);
    }, UNRESPONSIVE_MS);
    tooLate.unref();
    session
      .send('Runtime.evaluate', { expression: '1' })
      .catch(() => {})
      .then(() => {
        clearTimeout(tooLate);
        if (late && !this.#crashed && !this.#destroyed) this.emit('responsive', undefined);
        if (this.#destroyed) return;
        this.#asking = setTimeout(() => this.#ask(session), ASK_PAGE_MS);
        this.#asking.unref();
      });
  }
}

function withoutFragment(address: string): string {
  return address.replace(/#.*$/s, '');
}

function wordsOf(value: Protocol.Runtime.RemoteObject): string {
  return value.type === 'string' ? String(value.value) : (value.description ?? String(value.value));
}
