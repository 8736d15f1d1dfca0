import type { Source } from './events.ts';

/**
 * What the core process asks of the program that shows its windows. The core knows this file alone;
 * `openShell(options)` in `open.ts` gives the implementation for this machine.
 *
 * Addresses of the application's own pages are always written `app://dudariva/…` here, whatever
 * the implementation uses underneath.
 */
export interface Shell {
  readonly application: Application;
  readonly session: PageSession;
  readonly channels: Channels;
  readonly dialogs: Dialogs;
  readonly power: Power;
  readonly attendance: Attendance;
  readonly graphics: Graphics;
  readonly displays: Displays;
  readonly notifications: Notifications;
  readonly crashReports: CrashReports;
  readonly engine: Engine;
  /** Every window that is open, in the order in which they were made. */
  readonly windows: readonly ShellWindow[];
  /** Makes a window without a page; the caller loads one. Everything can be hooked before that. */
  createWindow(options: WindowOptions): ShellWindow;
  /** Installs the application menu, replacing the whole earlier one. */
  setMenu(entries: readonly MenuEntry[]): void;

  // These come with the features that need them; an implementation without one leaves it out.
  readonly protectedStorage?: ProtectedStorage;
}

/** What draws the pages, for the log. */
export interface Engine {
  readonly name: string;
  /** Null until it has run once. */
  readonly version: string | null;
  /** The engine's own name for what `ShellPage.crash` does. */
  readonly crashCall: string;
}

/** What the core says about itself when it opens the shell. */
export interface ShellOptions {
  version: string;
  packaged: boolean;
  /** The application's own folder. */
  resources: string;
  /** A self-check run: no window is ever seen, and no display is needed. */
  hidden?: boolean;
  /** Where the machine is, in place of what the system says about it (tests). In degrees and metres. */
  position?: { latitude: number; longitude: number; accuracy: number };
  /** What the machine says of its supply and its network, in place of the system (tests). */
  machine?: MachineState;
  /** Answers message boxes in place of a person (tests): a button's index, or null to show the box. */
  answerBox?: (box: MessageBox) => number | null;
}

/** May change while the application runs. */
export interface MachineState {
  onBattery: boolean;
  online: boolean;
}

export interface Application extends Source<ApplicationEvents> {
  /** Set before anything asks for the profile folder, which is named after it. */
  name: string;
  readonly version: string;
  /** False when the application runs from its source tree. */
  readonly packaged: boolean;
  /** This launch's arguments, without the program and the entry file. */
  readonly arguments: readonly string[];
  folder(which: 'home' | 'application-data' | 'desktop' | 'resources' | 'profile'): string;
  /** To be called before the lock is taken. The switch `--user-data-dir` sets the folder as well. */
  setProfileFolder(path: string): void;
  /** Adds a switch to the web engine's command line. Only before `whenReady`. */
  appendEngineSwitch(name: string, value?: string): void;

  /** One copy at a time has the profile folder. */
  takeSingleInstanceLock(): Promise<InstanceAnswer>;
  /**
   * Starts what shows windows. Fails with one sentence for the user when nothing can, for example
   * without a display.
   */
  whenReady(): Promise<void>;

  /** A quit has begun. */
  readonly quitting: boolean;
  /** Ends the ordinary way: "quit-begins", windows close, "before-end", "quit". */
  quit(): void;
  /** Runs when a quit begins. The end waits for it, for a few seconds at most. */
  whenQuitting(task: () => Promise<unknown>): void;
  /** Ends at once with this code; none of the quit events comes. */
  exit(code: number): never;
  /** Whether the application starts again once this copy has ended. */
  readonly relaunches: boolean;
  /** Starts the application again once this copy has ended. Does not quit by itself. */
  relaunchAfterEnd(options?: { program?: string; arguments?: readonly string[] }): void;
  /** Comes to the front even over another program. */
  comeToFront(): void;

  /** Opens an address in the user's own program for it (the browser, the settings). */
  openOutside(address: string): Promise<void>;
  /** Opens a folder in the file manager; answers the failure's text, or an empty text. */
  openFolder(path: string): Promise<string>;
  /**
   * Makes a command the system's handler of `{scheme}://` links. Absent where the shell has no such
   * means.
   */
  readonly claimScheme?: (
    scheme: string,
    command: { program: string; arguments: readonly string[] },
  ) => Promise<void>;
  /**
   * Has links follow a program that was moved; at once, since the application may be about to end. Absent
   * where the system finds it by itself.
   */
  readonly moveSchemeHandler?: (scheme: string, from: string, to: string) => void;
  showAbout(): void;
}

export type InstanceAnswer =
  | { kind: 'first' }
  /** Another copy has the folder, and this launch's arguments ("second-launch" there). */
  | { kind: 'handed-over' }
  | { kind: 'silent'; copy: SilentCopy };

/** A copy that has the profile folder and takes no arguments: it is stuck, busy or another user's. */
export interface SilentCopy {
  /** Null when it isn't known. */
  pid: number | null;
  /** Settles when the other copy has taken this launch's arguments after all, or has ended. */
  settles: Promise<'taken' | 'gone'>;
}

export interface ApplicationEvents {
  /** Another copy was started on this profile and has ended; these were its arguments. */
  'second-launch': { arguments: readonly string[]; folder: string };
  /** The system hands over a file or a link (macOS). */
  'open-file': Preventable & { path: string };
  'open-link': Preventable & { address: string };
  /** The user asks for the application again (macOS). */
  activate: undefined;
  /** The last window has closed. Without a listener the application quits. */
  'every-window-closed': undefined;
  'quit-begins': undefined;
  /** The last moment in which something can be written or stopped. */
  'before-end': undefined;
  quit: { code: number };
  'window-focused': { window: ShellWindow };
  /** The process of any window's page has ended. */
  'page-gone': { page: ShellPage } & ProcessEnd;
}

export interface Preventable {
  prevent(): void;
}

/** Why a process ended. "clean-exit" is an ordinary end; every other word is a failure. */
export interface ProcessEnd {
  reason: 'clean-exit' | 'integrity-failure' | (string & {});
  exitCode: number;
}

export interface WindowOptions {
  width: number;
  height: number;
  leastWidth: number;
  leastHeight: number;
  /** False in a self-check run: the page lives, nothing is ever seen. */
  shown: boolean;
  /** Colour until the page paints, `#rrggbb`. */
  background: string;
  title: string;
  /** Keep the title whatever the page's document says. */
  fixedTitle?: boolean;
  /** Draw the application menu in this window. */
  menu?: boolean;
  /** The bridge script: a module written against `bridge.ts`, which the build has compiled. */
  bridge?: string;
  /** Texts that the bridge script can read, for example "--zavo-nmea-can". */
  bridgeArguments?: readonly string[];
  /** Timers of the page keep their pace while the window is hidden or covered. */
  unthrottled?: boolean;
  /** The page may neither navigate nor open windows; only the core loads pages. */
  fixedPage?: boolean;
}

export interface ShellWindow extends Source<WindowEvents> {
  readonly page: ShellPage;
  readonly destroyed: boolean;
  readonly visible: boolean;
  readonly minimised: boolean;
  readonly focused: boolean;
  readonly maximised: boolean;
  readonly fullScreen: boolean;
  show(): void;
  focus(): void;
  /** Brings a minimised window back. */
  restore(): void;
  maximise(): void;
  setFullScreen(on: boolean): void;
  close(): void;
  /** The menu bar of this window, when it has one. */
  readonly menuBar: MenuBar | null;
}

export interface MenuBar {
  /** Whether it appears only when the pointer reaches the top edge or Alt is pressed. */
  hidesItself: boolean;
  visible: boolean;
}

export interface WindowEvents {
  /** The first page has painted. */
  'ready-to-show': undefined;
  show: undefined;
  hide: undefined;
  minimise: undefined;
  restore: undefined;
  focus: undefined;
  'enter-full-screen': undefined;
  'leave-full-screen': undefined;
  closed: undefined;
}

export interface ShellPage extends Source<PageEvents> {
  readonly window: ShellWindow;
  /** The address shown now; empty before the first load. */
  readonly address: string;
  readonly loading: boolean;
  readonly crashed: boolean;
  readonly destroyed: boolean;
  /** The developer tools are open on this page. The shell's own connection does not count. */
  readonly debugged: boolean;
  /** Settles when the page has loaded; fails when the load fails. */
  load(address: string): Promise<void>;
  /** Runs a script in the page and answers its (awaited) value as plain data. */
  run(script: string): Promise<unknown>;
  /** A PNG picture of what the page shows. */
  capture(): Promise<Uint8Array>;
  /** The operating system's id of the page's process, or null when it is not known. */
  processId(): Promise<number | null>;
  /** Ends the page's process from within, also when its script is stuck in a loop. */
  crash(): void;
  /**
   * One push to this page's bridge script. Pushes arrive in order; a dead page, or one without a
   * bridge, drops them.
   */
  push(channel: string, payload?: unknown): void;
}

export interface PageEvents {
  /** A frame begins to go somewhere. `sameDocument`: only the fragment or the history entry. */
  'navigation-starts': { address: string; mainFrame: boolean; sameDocument: boolean };
  /** The main frame shows a new document. */
  'navigation-commits': { address: string };
  'navigation-in-page': { address: string };
  'load-finished': undefined;
  /** The page itself, not the core, wants its main frame to go to another origin. */
  'navigation-wanted': Preventable & { address: string };
  /** Always refused; the listener may open the address outside. */
  'window-wanted': { address: string };
  gone: ProcessEnd;
  /** The page has not answered for about 15 seconds, or answers again. */
  unresponsive: undefined;
  responsive: undefined;
  console: { level: 'debug' | 'info' | 'warning' | 'error'; text: string };
  /** A key, the mouse or a touch reached the page. */
  input: undefined;
  'bridge-failed': { path: string; message: string };
  destroyed: undefined;
}

/** Who sent a request or notice. Only a window's own top page can, through its bridge script. */
export interface Sender {
  readonly page: ShellPage;
  readonly window: ShellWindow;
}

/**
 * Arguments, payloads and answers are copied plain data: text, numbers, booleans, null, undefined,
 * arrays, records, and byte arrays (a view sends its own bytes only; bytes arrive as `Uint8Array`).
 */
export interface Channels {
  /** The one handler of a request. A handler that throws fails the page's request. */
  handle(
    channel: string,
    handler: (sender: Sender, ...values: unknown[]) => unknown | Promise<unknown>,
  ): () => void;
  /** Hears a notice; any number of listeners. */
  listen(channel: string, listener: (sender: Sender, ...values: unknown[]) => void): () => void;
}

export interface PageSession {
  /** Answers every request to `app://dudariva/…`. A handler that throws fails the request. */
  serve(handler: (request: PageRequest) => PageAnswer | Promise<PageAnswer>): void;
  /** Which permissions pages get. Asked when the rule is set; another call replaces the rule. */
  setPermissionRule(rule: (permission: string, requestingOrigin: string) => boolean): void;
  /**
   * Names of other hosts, "*.example.org" among them, that pages may reach; what shows them then
   * reaches no others on its own account either. Before the first window.
   */
  reachOnly(hosts: readonly string[]): void;
  /** Requests to other origins carry no "Referer". */
  dropReferrerTowardsOthers(): void;
  /**
   * Sees the answer headers of requests that match a pattern ("https://*.example.org/*"), preflights
   * included, and may replace them. Another call replaces the hook.
   */
  onAnswerHeaders(
    patterns: readonly string[],
    hook: (answer: AnswerHead) => Partial<AnswerHead> | null,
  ): void;
  /** Asked for every plain `ws://` connection of any page; all are refused until it is set. */
  setSocketRule(allowed: (address: string) => boolean): void;
  /** The file in a profile folder that is locked while a copy uses the pages' storage there. */
  storageLockIn(profile: string): string;
  /** Where the web engine keeps answers of the network for later, or null when not on disk. */
  readonly cacheFolder: string | null;
  /** The size of the browser's cache in bytes. */
  cacheSize(): Promise<number>;
  /** Forgets all of them, while a window is open; pages ask the network again. */
  clearCache(): Promise<void>;
  /** Null until the application is ready. */
  readonly databaseCopy: DatabaseCopy | null;
}

/** What the pages keep in their database, as it was before this start. */
export interface DatabaseCopy {
  /** The database has opened whole, and the copy with it: it takes the place of the last one. */
  keep(): Promise<void>;
  /** Has the last good copy take the database's place at the next start. False when there is none. */
  takeBack(): Promise<boolean>;
  /** When the copy was made that has taken the database's place at this start. */
  readonly takenBackFrom: number | null;
  forget(): Promise<void>;
}

export interface PageRequest {
  readonly address: string;
  readonly method: string;
  readonly headers: Readonly<Record<string, string>>;
}

export interface PageAnswer {
  status: number;
  headers?: Readonly<Record<string, string>>;
  body?: string | Uint8Array | AsyncIterable<Uint8Array>;
}

export interface AnswerHead {
  readonly address: string;
  readonly method: string;
  readonly statusLine: string;
  readonly headers: Readonly<Record<string, readonly string[]>>;
}

export type MenuRole =
  | 'quit'
  | 'close'
  | 'minimize'
  | 'zoom'
  | 'front'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide';

export interface MenuEntry {
  label?: string;
  /** A standard entry with its own words and behaviour; a label given beside it wins. */
  role?: MenuRole;
  type?: 'separator' | 'checkbox';
  /** "CmdOrCtrl+F", "CmdOrCtrl+," … */
  accelerator?: string;
  enabled?: boolean;
  checked?: boolean;
  submenu?: readonly MenuEntry[];
  click?: () => void;
}

export interface MessageBox {
  type: 'info' | 'warning' | 'question';
  title?: string;
  message: string;
  detail?: string;
  /** One "OK" when none are given. */
  buttons?: readonly string[];
  /** Index of the button that Enter presses; 0 when not given. */
  defaultButton?: number;
  /** Index answered when the box is dismissed; the last button when not given. */
  cancelButton?: number;
}

export interface OpenBox<Answer> {
  readonly answer: Promise<Answer>;
  /** Takes the box away; it then answers as if it had been dismissed. */
  close(): void;
}

/** Boxes are windows of their own, so they work while a page is stuck or blank. */
export interface Dialogs {
  /** Answers the index of the button pressed. `window` is the one it belongs to, or null. */
  ask(window: ShellWindow | null, box: MessageBox): OpenBox<number>;
  /**
   * Asks where no profile can be used, before the application is ready: what shows the box keeps
   * nothing. Fails without a screen.
   */
  askApart(box: MessageBox): OpenBox<number>;
  /**
   * Tells something where no window can be shown at all, by whatever the system has for that. Settles
   * once it was read, or when there is no way.
   */
  tellBySystem(text: string): Promise<void>;
  /** One existing file, or null when the user gives none. */
  chooseFile(
    window: ShellWindow | null,
    options: { filters: readonly { name: string; extensions: readonly string[] }[] },
  ): Promise<string | null>;
}

export interface Power extends Source<PowerEvents> {
  /** Whether the machine runs on its battery now; one without a battery never does. */
  onBattery(): Promise<boolean>;
  /** Whether the machine is on any network; that says nothing of what lies behind it. */
  isOnline(): boolean;
  /** Keeps the machine from falling asleep by itself until the returned function is called. */
  keepAwake(reason: string): () => void;
}

export interface Attendance {
  /** Whether somebody has used the machine within the last minute; null when it can't be told. */
  inUse(): Promise<boolean | null>;
}

export interface PowerEvents {
  suspend: undefined;
  resume: undefined;
  /** The machine was plugged in or unplugged. */
  'supply-changed': undefined;
}

export interface Notifications {
  /** Answers what takes the notice away; null when the system can't show one. */
  show(notice: {
    title: string;
    body: string;
    onClick: () => void;
  }): Promise<{ close(): void } | null>;
}

export interface Graphics extends Source<GraphicsEvents> {
  /** Words of the web engine by feature: `webgl` ("enabled…" works), `gpu_compositing`, … */
  featureStatus(): Promise<Readonly<Record<string, string>>>;
}

export interface GraphicsEvents {
  changed: undefined;
  /** A helper process of the web engine has ended. The graphics process has the type "GPU". */
  'process-gone': { type: string; serviceName?: string; name?: string } & ProcessEnd;
}

export interface Displays {
  /** Lists the displays; works once a window is open. */
  list(): Promise<Display[]>;
}

export interface Display {
  id: string;
  label: string;
  size: { width: number; height: number };
  scaleFactor: number;
  /** In hertz; 0 when the system doesn't tell. */
  displayFrequency: number;
  colorDepth: number;
  depthPerComponent: number;
  monochrome: boolean;
}

export interface ProtectedStorage {
  readonly available: boolean;
  /** Which keeper of secrets the system offers (Linux). */
  readonly backend: string;
  seal(text: string): Uint8Array;
  unseal(sealed: Uint8Array): string;
}

export interface CrashReports {
  /** Keeps reports of crashed processes in this folder and sends them nowhere. Before `whenReady`. */
  start(folder: string): void;
}
