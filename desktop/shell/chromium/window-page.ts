/*
 * Drives one page over its protocol session and turns the browser's events into those that the
 * shell listens for. The constructor starts `#prepare`, and methods that send commands wait for
 * `#ready`, so scripts and settings are in place before the first load. `#listen` keeps the
 * address, the loading state and the bridge's context current, on which `load`, `mayNavigate` and
 * `tellWindowScript` rely. Notes from the window script reach `#receive`, which sets the lane that
 * `push` writes to. Meanwhile `#ask` questions the page regularly until `end`.
 */
import type { Protocol } from 'devtools-protocol';
import { goneMeanwhile, heardElsewhere } from '../../../src/lib/dropped-failures.ts';
import { Emitter } from '../events.ts';
import type { PageEvents, ProcessEnd, ShellPage } from '../shell.ts';
import { waiting } from '../waiting.ts';
import type { DocumentLane } from './document-lanes.ts';
import { isAppAddress, PAGE_ORIGIN, toBrowser, toCore, WINDOW_PATH } from './origin.ts';
import { BRIDGE_WORLD, FROM_WINDOW, TO_WINDOW, type WindowNote } from './page/names.ts';
import type { PageHost, PageSurroundings } from './page-host.ts';
import { LOOK_SCRIPT } from './page-look.ts';
import { processOf } from './page-process.ts';
import type { Session } from './pipe.ts';
import { windowScripts } from './scripts.ts';

/**
 * The pause between an answer and the next question in `#ask`; the constant after it is how long
 * an answer may take.
 */
const ASK_PAGE_MS = 5_000;
const UNRESPONSIVE_MS = 15_000;

/**
 * Serves both console calls and log entries, which name their levels differently. What is missing
 * here, such as "log", becomes "info" in `#say`.
 */
const CONSOLE_LEVELS: Partial<Record<string, 'debug' | 'warning' | 'error'>> = {
  debug: 'debug',
  verbose: 'debug',
  warning: 'warning',
  error: 'error',
  assert: 'error',
};

/** The page that a window shows, over all documents that it loads. */
export class ChromiumPage extends Emitter<PageEvents> implements ShellPage {
  readonly window: PageHost;
  readonly #around: PageSurroundings;
  readonly #ready: Promise<Session>;
  /**
   * Also compared with frame ids: the main frame has the id of its target, which tells its events
   * from those of inner frames.
   */
  #target = '';
  /**
   * In the core's form. It stays empty until the first real document commits, and several methods
   * read the empty string as "nothing shown yet".
   */
  #address = '';
  #loading = false;
  #crashed = false;
  #destroyed = false;
  /**
   * The loader id of the last main document whose load event was seen; `load` compares it with the
   * navigation's answer.
   */
  #loaded = '';
  /**
   * The bridge world's context in the main frame. Notes from any other context are ignored.
   */
  #context: number | null = null;
  #lane: DocumentLane | null = null;
  /** Where the core is sending the page just now. */
  #ownLoad: string | null = null;
  #debugged = false;
  #look = '';
  /**
   * Kept as a promise, so that callers share one lookup. A committed navigation clears it, since
   * the new document may run in another process.
   */
  #process: Promise<number | null> | null = null;
  #painted = false;
  #asking: NodeJS.Timeout | undefined;

  constructor(
    window: PageHost,
    opened: Promise<{ target: string; session: Session }>,
    around: PageSurroundings,
  ) {
    super();
    this.window = window;
    this.#around = around;
    this.#ready = opened.then(async ({ target, session }) => {
      this.#target = target;
      await this.#prepare(session);
      return session;
    });
    // Keeps a failed preparation from counting as an unhandled rejection when nobody waits for it.
    // Whoever awaits `#ready` still gets the error.
    this.#ready.catch(heardElsewhere);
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
    // The listeners are set before the navigation is sent, because the load event can come before
    // the answer to `Page.navigate`.
    const finished = waiting<void>();
    // `load` may leave without awaiting this promise, for instance after an `errorText`, and a
    // later rejection would then be unhandled.
    finished.promise.catch(heardElsewhere);
    const ends = [
      this.on('load-finished', () => finished.resolve()),
      this.on('gone', ({ reason }) => finished.reject(new Error(`the page ended (${reason})`))),
      this.on('destroyed', () => finished.reject(new Error('the window was closed'))),
    ];
    const url = new URL(toBrowser(address));
    // While this is set, `mayNavigate` lets the address pass without asking the core. Both sides
    // are compared without fragment.
    this.#ownLoad = withoutFragment(url.href);
    try {
      const { errorText, loaderId } = await session.send('Page.navigate', { url: url.href });
      this.#ownLoad = null;
      if (errorText) throw new Error(`${address} could not be loaded: ${errorText}`);
      // Without a `loaderId` the page only moved within its document, and no load event follows.
      // If the id equals `#loaded`, the load event came before this answer and there is nothing
      // left to wait for.
      if (loaderId && loaderId !== this.#loaded) await finished.promise;
    } finally {
      this.#ownLoad = null;
      for (const end of ends) end();
    }
    // Nothing lies before the first page; "back" must not lead to the empty window.
    if (first) await session.send('Page.resetNavigationHistory').catch(goneMeanwhile);
  }

  async run(script: string): Promise<unknown> {
    const session = await this.#ready;
    // The script may return a promise, which is awaited. Its result comes as a plain copy, so it
    // must be serializable. What the script throws becomes an error with the page's own
    // description.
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

  async processId(): Promise<number | null> {
    if (this.#crashed) return null;
    const session = await this.#ready;
    // A page that has ended has no process.
    this.#process ??= processOf(session, this.#target).catch(() => null);
    return this.#process;
  }

  /** The displays that this page's window could be on. */
  async screens(): Promise<Protocol.Emulation.ScreenInfo[]> {
    const session = await this.#ready;
    return (await session.send('Emulation.getScreenInfos')).screenInfos;
  }

  crash(): void {
    // A page that ends doesn't answer any more.
    this.#ready.then((session) => session.send('Page.crash')).catch(goneMeanwhile);
  }

  /**
   * Without a lane, or after a crash, the message is dropped and not kept for later.
   */
  push(channel: string, payload?: unknown): void {
    if (!this.#crashed) this.#lane?.push(channel, payload);
  }

  /** Whether the main frame may go to an address; the core is asked when the page wants to leave. */
  mayNavigate(browserAddress: string): boolean {
    // Comes first, so that the core's own loads also work for a window with a `fixedPage`, which
    // refuses other navigations below.
    if (withoutFragment(browserAddress) === this.#ownLoad) return true;
    // Where a window begins, and never comes back to.
    if (browserAddress.startsWith(`${PAGE_ORIGIN}${WINDOW_PATH}`)) return this.#address === '';
    if (this.window.options.fixedPage) return false;
    if (isAppAddress(browserAddress)) return true;
    // A listener must call `prevent` before `emit` returns; a later call no longer changes the
    // answer.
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
    // News is dropped while the main frame has no bridge context.
    const contextId = this.#context;
    if (contextId === null) return;
    this.#ready
      .then((session) =>
        session.send('Runtime.evaluate', {
          contextId,
          expression: `${FROM_WINDOW}(${JSON.stringify(news)})`,
        }),
      )
      .catch(goneMeanwhile);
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

  /** The theme that the page wears; of a page that doesn't answer, the last one it was seen in. */
  async look(waitMs: number): Promise<string> {
    const late = new Promise((resolve) => setTimeout(resolve, waitMs));
    // An answer that comes after `waitMs` is too late for this call but still updates `#look` for
    // the next one.
    await Promise.race([this.run(LOOK_SCRIPT).then((look) => this.#seen(look)), late]).catch(
      () => {},
    );
    return this.#look;
  }

  /** The system's own window for choosing a file, over this page. */
  async chooseFile(accept: string): Promise<string | null> {
    const session = await this.#ready;
    if (this.#context === null) throw new Error('the page has not loaded');
    // The result is not asked for by value: the chosen file must stay an object with an id, from
    // which the browser can tell its path. A cancelled choice gives null, which has no id. The
    // click counts as the user's, without which the browser would not open the window.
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
    // The state is set before the event goes out, so listeners already see a crashed page that has
    // no lane.
    this.#crashed = true;
    this.#loading = false;
    this.#dropLane();
    this.emit('gone', end);
    this.#around.gone(this, end);
  }

  end(): void {
    // A second call does nothing, so `destroyed` is emitted once.
    if (this.#destroyed) return;
    this.#destroyed = true;
    clearTimeout(this.#asking);
    this.#dropLane();
    this.emit('destroyed', undefined);
  }

  #seen(look: unknown): void {
    // Anything but a non-empty string leaves the last known theme in place.
    if (typeof look === 'string' && look !== '') this.#look = look;
  }

  #type(event: Protocol.Input.DispatchKeyEventRequest): void {
    this.#ready
      .then((session) => session.send('Input.dispatchKeyEvent', event))
      .catch(goneMeanwhile);
  }

  async #prepare(session: Session): Promise<void> {
    const { options } = this.window;
    const scripts = await windowScripts(
      {
        system: process.platform,
        windowArguments: options.bridgeArguments ?? [],
        menu: options.menu === true,
        fixedPage: options.fixedPage === true,
        fixedTitle: options.fixedTitle ? options.title : null,
      },
      options.bridge,
    );
    // A bridge that can't be read is reported, and the page is still prepared without it.
    if (scripts.problem !== null) this.#bridgeFailed(scripts.problem);
    // Must come before `Runtime.enable`, which reports the contexts that already exist as soon as
    // it is sent.
    this.#listen(session);
    // "#1a2b3c" gives 26, 43 and 60. Missing pairs count as 0, and a fourth pair is ignored.
    const [red = 0, green = 0, blue = 0] = (options.background.match(/[\da-f]{2}/gi) ?? []).map(
      (part) => Number.parseInt(part, 16),
    );
    const scheme = await this.#around.scheme;
    // If the browser refuses one of these, `#ready` fails and with it each method that waits for
    // it.
    await Promise.all([
      session.send('Page.enable'),
      session.send('Emulation.setEmulatedMedia', {
        features: [{ name: 'prefers-color-scheme', value: scheme }],
      }),
      this.#around.position &&
        session.send('Emulation.setGeolocationOverride', this.#around.position),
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
      // All others are opened outside, and the page stays.
      const stays = !isAppAddress(url) && withoutFragment(url) !== this.#ownLoad;
      if (mainFrame && stays) return;
      const sameDocument = /sameDocument/i.test(navigationType);
      // A move within the document brings no load event, so nothing would set the flag back to
      // false.
      if (mainFrame && !sameDocument) this.#loading = true;
      this.emit('navigation-starts', { address: toCore(url), mainFrame, sameDocument });
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== this.#target || frame.url.startsWith(`${PAGE_ORIGIN}${WINDOW_PATH}`)) return;
      // A committed document means that the page lives again after a crash.
      this.#crashed = false;
      this.#process = null;
      // The browser gives the fragment apart from the address, with its "#".
      this.#address = toCore(frame.url + (frame.urlFragment ?? ''));
      this.emit('navigation-commits', { address: this.#address });
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId !== this.#target) return;
      this.#address = toCore(url);
      this.emit('navigation-in-page', { address: this.#address });
    });
    session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
      // An empty address means that the event belongs to the window's starting document, which
      // doesn't count as a load.
      if (frameId !== this.#target || this.#address === '') return;
      // Whichever comes first shows the window, so a page that paints nothing before its load
      // event does so too.
      if (name === 'firstPaint' || name === 'load') this.#paintedOnce();
      if (name !== 'load') return;
      this.#loaded = loaderId;
      this.#loading = false;
      this.emit('load-finished', undefined);
    });
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId } = context.auxData as { frameId?: string };
      // A document of another origin in the main frame sets the context to null, so neither news
      // nor notes pass between it and the shell.
      if (context.name === BRIDGE_WORLD && frameId === this.#target)
        this.#context = context.origin === PAGE_ORIGIN ? context.id : null;
    });
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      // Frames share the world's name but not the main frame's context.
      if (name === TO_WINDOW && executionContextId === this.#context)
        this.#receive(JSON.parse(payload) as WindowNote);
    });
    session.on('Runtime.consoleAPICalled', ({ type, args }) => {
      this.#say(type, args.map(loggedText).join(' '));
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
        // A document that announces itself again keeps its lane and gets a new secret for it. If
        // the lane is gone, it is treated like a new document.
        if (note.again && this.#lane) {
          this.#around.lanes.expectAgain(note.secret, this.#lane);
          return;
        }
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
    this.window.painted();
  }

  #dropLane(): void {
    this.#lane?.end();
    this.#lane = null;
  }

  /** Asks the page for a sign of life, again and again, and notices when none comes. */
  #ask(session: Session): void {
    if (this.#destroyed) return;
    let late = false;
    // A crashed page is reported elsewhere, and one under a debugger may be halted for as long as
    // its user likes. With an answer after 20 seconds, `unresponsive` comes at 15, `responsive` at
    // 20 and the next question at 25.
    const tooLate = setTimeout(() => {
      if (this.#crashed || this.#debugged) return;
      late = true;
      this.emit('unresponsive', undefined);
    }, UNRESPONSIVE_MS);
    // Neither this timer nor the one for the next question keeps the process running.
    tooLate.unref();
    void session
      .send('Runtime.evaluate', { expression: LOOK_SCRIPT })
      .then(({ result }) => this.#seen(result.value))
      .catch(goneMeanwhile)
      .then(() => {
        // Reached after an answer and after a failure alike. The next question is set up only
        // here, so a stuck page has one open question from this loop.
        clearTimeout(tooLate);
        if (late && !this.#crashed && !this.#destroyed) this.emit('responsive', undefined);
        if (this.#destroyed) return;
        // Once a page is stuck, the browser can't tell its process any more.
        if (this.#address !== '') void this.processId();
        this.#asking = setTimeout(() => this.#ask(session), ASK_PAGE_MS);
        this.#asking.unref();
      });
  }
}

function withoutFragment(address: string): string {
  return address.replace(/#.*$/s, '');
}

function loggedText(value: Protocol.Runtime.RemoteObject): string {
  // Strings are logged without quotes. Objects come with a description in place of a value, and
  // `undefined` has neither, so it ends as the word "undefined".
  return value.type === 'string' ? String(value.value) : (value.description ?? String(value.value));
}
