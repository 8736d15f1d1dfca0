/*
 * Drives one browser window over the DevTools protocol. Opening starts in the constructor, and its
 * promise is shared: the page gets it, and commands wait on it in `#act`, which drops them once
 * the window is gone. The browser is the source of truth for size and state. `#bounds` is the last
 * answer seen, renewed by a timer, by focus changes and after state changes, and the window events
 * come from comparing the old answer with the new one. However the window ends, `closedByBrowser`
 * does the cleaning up.
 */
import type { Protocol } from 'devtools-protocol';
import { goneMeanwhile } from '../../../src/lib/dropped-failures.ts';
import { Emitter } from '../events.ts';
import type { MenuBar, MenuEntry, MenuRole, WindowEvents, WindowOptions } from '../shell.ts';
import type { Browser } from './browser.ts';
import { chosenEntry, menuModel } from './menu.ts';
import { MENU_BAR_HEIGHT } from './page/menu-bar-style.ts';
import type { PageHost, PageSurroundings } from './page-host.ts';
import { blankAddress } from './page-server.ts';
import type { Session } from './pipe.ts';
import { ChromiumPage } from './window-page.ts';

const LOOK_AT_WINDOW_MS = 1_000;

/** What a window needs of the shell around it. */
export interface WindowSurroundings extends PageSurroundings {
  browser: Browser;
  /**
   * When true, windows are opened but never fitted, watched or switched to another state.
   */
  hidden: boolean;
  tellBySystem(text: string): Promise<void>;
  chosen(window: ChromiumWindow, entry: MenuEntry): void;
  focused(window: ChromiumWindow): void;
}

type Bounds = Protocol.Browser.Bounds;

/** The browser zooms its windows by keys alone: their names and numbers. */
const ZOOM_KEYS: Partial<Record<MenuRole, [string, number]>> = {
  zoomIn: ['=', 187],
  zoomOut: ['-', 189],
  resetZoom: ['0', 48],
};

const noBrowser = (why: string): string =>
  `DUDAriva could not open its window. ${why} Start it again, or install another browser: Chrome, Edge or Chromium.`;

let made = 0;

export class ChromiumWindow extends Emitter<WindowEvents> implements PageHost {
  readonly page: ChromiumPage;
  readonly menuBar: MenuBar | null;
  readonly options: WindowOptions;
  readonly #around: WindowSurroundings;
  readonly #opened: Promise<{ target: string; session: Session }>;
  #menu: readonly MenuEntry[] = [];
  #detach = () => {};
  #look: NodeJS.Timeout | undefined;
  /**
   * Set before the session is attached, so it can be known while `#opened` is still pending.
   */
  #target: string | null = null;
  /**
   * Stays 0 until `#fit` has run, and for good in a hidden shell; `#lookAtWindow` asks nothing
   * while it is 0.
   */
  #windowId = 0;
  #bounds: Bounds = { windowState: 'normal' };
  /**
   * Zero until `#fit` has measured the screen, so that no size counts as too small before then.
   */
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
    // Runs as far as its first await right here, so `options` and `#around` must be set above.
    this.#opened = this.#open();
    this.page = new ChromiumPage(this, this.#opened, around);
    this.#opened.catch(async (error: Error) => {
      // A window closed while still opening can fail too, and that is nothing to report.
      if (this.#destroyed) return;
      console.error(`[window] "${options.title}" could not be opened: ${error.message}`);
      // Only sets the status for a later exit; the process goes on running.
      process.exitCode = 1;
      // Without a browser nothing else can be seen.
      if (!around.browser.running) await around.tellBySystem(noBrowser(error.message));
      // Comes after the message, so listeners to 'closed' run only once the user has been told.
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
    // Only asks the browser. `destroyed` stays false until `closedByBrowser` is called.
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

  /**
   * Sends the page the whole menu each time, so it may be called after any change. An empty menu
   * counts as an invisible bar. Only a bar that stands permanently reserves room: one that hides
   * itself gets an inset of 0.
   */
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

  choose(path: readonly number[]): void {
    const entry = chosenEntry(this.#menu, path);
    if (entry) this.#around.chosen(this, entry);
  }

  /** What the standard entries of the menu do. */
  perform(role: MenuRole): void {
    // 'zoom' switches the window between maximised and normal, while the three roles in ZOOM_KEYS
    // change the scale of the page by key presses. A role that fits no branch does nothing.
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
    // Compared before the field is overwritten, so a repeated report of focus emits no second
    // event. Losing focus emits none, but either way the window is looked at.
    const gained = focused && !this.#focused;
    this.#focused = focused;
    if (gained) {
      this.emit('focus', undefined);
      this.#around.focused(this);
    }
    void this.#lookAtWindow();
  }

  painted(): void {
    this.emit('ready-to-show', undefined);
  }

  closedByBrowser(): void {
    if (this.#destroyed) return;
    // Set before anything else, so that listeners to 'closed' already see the window as destroyed
    // and a second call returns at once.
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
    // The counter keeps addresses apart where names are equal. A title "My Charts (2)" gives the
    // name "my-charts-2-", and an empty one gives "window".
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

  /** Gives the window its full size, or what the screen has room for. */
  async #fit(target: string, session: Session): Promise<void> {
    const { browser } = this.#around;
    const { windowId, bounds } = await browser.session.send('Browser.getWindowForTarget', {
      targetId: target,
    });
    // Joined into one string, so the answer is a plain value: "1280,720" becomes 1280 and 720.
    const { result } = await session.send('Runtime.evaluate', {
      expression: '[screen.availWidth, screen.availHeight].join()',
    });
    const [roomWide = 0, roomHigh = 0] = String(result.value).split(',').map(Number);
    const { options } = this;
    const [width, height] = [Math.min(options.width, roomWide), Math.min(options.height, roomHigh)];
    // Held to the screen as well, or `#keepLeastSize` would ask for a size the screen has no room
    // for.
    this.#least = {
      width: Math.min(options.leastWidth, roomWide),
      height: Math.min(options.leastHeight, roomHigh),
    };
    this.#windowId = windowId;
    this.#bounds = bounds;
    // A window that opened maximised or in another special state keeps it; only an ordinary one of
    // the wrong size is changed. Options of 1400 by 900 with room for 1280 by 720 give 1280 by
    // 720.
    if (bounds.windowState === 'normal' && (bounds.width !== width || bounds.height !== height)) {
      await browser.session.send('Browser.setWindowBounds', {
        windowId,
        bounds: { width, height },
      });
      this.#bounds = { ...bounds, width, height };
    }
    this.#look = setInterval(() => void this.#lookAtWindow(), LOOK_AT_WINDOW_MS);
    // The timer alone must not keep the process alive.
    this.#look.unref();
  }

  /** The browser reports no changes of a window, so it is asked after everything that hints at one. */
  async #lookAtWindow(): Promise<void> {
    if (this.#destroyed || this.#windowId === 0 || !this.#around.browser.running) return;
    // The object itself serves as a version mark. If two looks overlap, the first answer replaces
    // `#bounds` and the second is dropped, so a change is not announced twice.
    const before = this.#bounds;
    const answer = await this.#around.browser.session
      .send('Browser.getWindowBounds', { windowId: this.#windowId })
      // A window that has closed has no place.
      .catch(() => null);
    if (!answer || this.#destroyed || before !== this.#bounds) return;
    this.#bounds = answer.bounds;
    // Leaving and entering are told separately: from minimised to full screen emits 'restore',
    // then 'enter-full-screen'. Going from normal to maximised emits nothing.
    const [was, is] = [before.windowState, answer.bounds.windowState];
    if (was !== is) {
      if (is === 'minimized') this.emit('minimise', undefined);
      if (was === 'minimized') this.emit('restore', undefined);
      if (is === 'fullscreen') this.emit('enter-full-screen', undefined);
      if (was === 'fullscreen') this.emit('leave-full-screen', undefined);
    }
    this.#keepLeastSize();
  }

  /**
   * Grows a window that is below its least size, each side by itself: with a least size of 800 by
   * 600, 700 by 900 becomes 800 by 900. The one attempt is allowed anew once the window has been
   * large enough or has left the normal state.
   */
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
      // The browser leaves these states only by way of the ordinary one.
      const first = this.minimised || this.fullScreen;
      // From minimised to maximised this sends 'normal', then 'maximized'. If 'normal' is the
      // goal, the call below is enough.
      if (first && windowState !== 'normal') await set('normal');
      await set(windowState);
      // Lets the events follow at once instead of at the next tick of the timer.
      await this.#lookAtWindow();
    });
  }

  /** Does something once the window is there; a window that is gone ignores it. */
  #act(action: (opened: { target: string; session: Session }) => Promise<unknown>): void {
    // Whether the window is gone is checked when opening has finished, not when the command was
    // given. A failed opening also ends in this catch; the constructor is what reports it.
    this.#opened
      .then((opened) => (this.#destroyed ? undefined : action(opened)))
      .catch(goneMeanwhile);
  }

  #makeMenuBar(): MenuBar {
    const state = { hidesItself: false, visible: true };
    // An arrow function, because `this` inside the accessors below is the bar and not the window.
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

/**
 * A scale factor of 0 leaves the browser's own in force.
 */
function unseenScreen({ width, height }: WindowOptions) {
  return { width, height, deviceScaleFactor: 0, mobile: false };
}
