import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { Readable, Writable } from 'node:stream';
import { goneMeanwhile, heardElsewhere } from '../../../src/lib/dropped-failures.ts';
import { Emitter } from '../events.ts';
import { waiting } from '../waiting.ts';
import { type BrowserSetup, browserArguments, moreWindowArguments } from './arguments.ts';
import { endOrphan, makeRoom, renewProof, settleSettings } from './browser-data.ts';
import { DatabaseCopies } from './database-copies.ts';
import { ProtocolPipe, type Session } from './pipe.ts';

const WINDOW_WAIT_MS = 30_000;
const END_WAIT_MS = 1_500;
const KEPT_COMPLAINTS = 4_000;

export interface BrowserEvents {
  /** A page that no window of ours asked for; it is closed already. */
  stray: { opener: string | undefined; address: string };
  'page-closed': { target: string };
  'page-crashed': { target: string; reason: string; exitCode: number };
  'developer-tools': { open: boolean };
  /** A line that the browser wrote about a failure of its own. */
  complaint: { line: string };
  started: undefined;
  /** `failure`: how it ended when nobody had asked it to, for example "SIGSEGV". */
  ended: { failure: string | null };
}

/** The one browser process that hosts every window. It starts with the first and ends with the last. */
export class Browser extends Emitter<BrowserEvents> {
  #program = '';
  #setup: Omit<BrowserSetup, 'reachable'> | null = null;
  /** Hosts that may be looked up from the next start on; null for any. */
  reachable: readonly string[] | null = null;
  /** Null until the application is ready. */
  databaseCopies: DatabaseCopies | null = null;
  readonly #expected = new Map<string, (target: string) => void>();
  readonly #owned = new Set<string>();
  readonly #developerTools = new Set<string>();
  #process: ChildProcess | null = null;
  #pipe: ProtocolPipe | null = null;
  #starting: Promise<unknown> = Promise.resolve();
  #closing = false;

  /** To be called once, before the first window opens. */
  prepare(program: string, setup: Omit<BrowserSetup, 'reachable'>): void {
    this.#program = program;
    this.#setup = setup;
    this.databaseCopies = new DatabaseCopies(setup.dataFolder);
  }

  get running(): boolean {
    return this.#process !== null;
  }

  get session(): Session {
    if (!this.#pipe) throw new Error('the browser is not running');
    return this.#pipe;
  }

  /** Opens a window without browser controls on an address nobody else uses; answers its page. */
  async openWindow(address: string, size: { width: number; height: number }): Promise<string> {
    // One after another: the first window starts the browser, the others need it running.
    const opening = this.#starting.then(() => this.#open(address, size));
    this.#starting = opening.catch(heardElsewhere);
    return opening;
  }

  /** A page that no window shows. */
  async openHidden(address: string): Promise<{ session: Session; detach: () => void }> {
    this.#expected.set(address, () => {});
    const opened = await this.session
      .send('Target.createTarget', { url: address, hidden: true })
      .finally(() => this.#expected.delete(address));
    return this.attach(opened.targetId);
  }

  async attach(target: string): Promise<{ session: Session; detach: () => void }> {
    const pipe = this.#pipe;
    if (!pipe) throw new Error('the browser is not running');
    const { sessionId } = await pipe.send('Target.attachToTarget', {
      targetId: target,
      flatten: true,
    });
    return { session: pipe.session(sessionId), detach: () => pipe.end(sessionId) };
  }

  /** Ends with every window; by force when it takes too long. */
  async close(): Promise<void> {
    const running = this.#process;
    if (!running) return;
    this.#closing = true;
    const ended = new Promise<void>((resolve) => running.once('exit', () => resolve()));
    this.#pipe?.send('Browser.close').catch(goneMeanwhile);
    const late = setTimeout(() => this.kill(), END_WAIT_MS);
    await ended;
    clearTimeout(late);
  }

  kill(): void {
    const pid = this.#process?.pid;
    if (pid === undefined) return;
    try {
      // The browser's helper processes are in its process group, so they end with it.
      process.kill(process.platform === 'win32' ? pid : -pid, 'SIGKILL');
    } catch {
      // The browser has already ended.
    }
  }

  async #open(address: string, size: { width: number; height: number }): Promise<string> {
    const setup = this.#setup;
    if (!setup) throw new Error('a window before the application is ready');
    const { promise: appeared, resolve, reject } = waiting<string>();
    appeared.catch(heardElsewhere);
    this.#expected.set(address, resolve);
    let late: NodeJS.Timeout | undefined;
    const hearEnd = this.once('ended', () =>
      reject(new Error('The browser ended before it was there.')),
    );
    try {
      const started = this.#process === null;
      if (started) await this.#start({ ...setup, reachable: this.reachable }, address, size);
      // Only now: from a slow card, right after the computer's own start, a browser may need a minute.
      late = setTimeout(() => reject(new Error('The browser did not answer.')), WINDOW_WAIT_MS);
      if (setup.hidden) {
        await this.session.send('Target.createTarget', {
          url: address,
          width: size.width,
          height: size.height,
          newWindow: true,
        });
      } else if (!started) {
        // The running browser takes the command line of a second one and opens the window itself.
        renewProof(setup.dataFolder);
        execFile(this.#program, moreWindowArguments(setup, address), () => {});
      }
      const target = await appeared;
      this.#owned.add(target);
      return target;
    } finally {
      clearTimeout(late);
      hearEnd();
      this.#expected.delete(address);
    }
  }

  async #start(
    setup: BrowserSetup,
    address: string,
    size: { width: number; height: number },
  ): Promise<void> {
    const { dataFolder, hidden } = setup;
    await endOrphan(dataFolder);
    settleSettings(dataFolder);
    await this.databaseCopies?.prepare();
    makeRoom(dataFolder);
    const first = hidden
      ? ['--no-startup-window']
      : [`--window-size=${size.width},${size.height}`, `--app=${address}`];
    const started = spawn(this.#program, [...browserArguments(setup), ...first], {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // A group of its own: Ctrl-C in the terminal is for the core, which then ends the browser.
      detached: true,
      env: {
        ...process.env,
        // The window's ground until its page paints; one's own theme may be a bright one.
        GTK_THEME: 'Adwaita:dark',
        ...(setup.crashFolder !== null && { BREAKPAD_DUMP_LOCATION: setup.crashFolder }),
      },
    });
    this.#process = started;
    let complaints = '';
    if (started.stderr) {
      createInterface({ input: started.stderr }).on('line', (line) => {
        complaints = `${complaints}${line}\n`.slice(-KEPT_COMPLAINTS);
        this.emit('complaint', { line });
      });
    }
    let serves = false;
    const failed = new Promise<never>((_, reject) => {
      started.once('error', (error) => {
        this.#over(started, null);
        reject(error);
      });
      started.once('exit', (code, signal) => {
        const wanted = !serves || this.#closing || code === 0;
        this.#over(started, wanted ? null : (signal ?? `code ${code}`));
        reject(new Error(`${this.#program} could not start. ${lastLine(complaints)}`.trim()));
      });
    });
    failed.catch(heardElsewhere);
    const pipe = new ProtocolPipe(started.stdio[3] as Writable, started.stdio[4] as Readable);
    this.#pipe = pipe;
    this.#watch(pipe);
    // A browser that ends takes the pipe with it, and says itself why.
    const answered = pipe.send('Target.setDiscoverTargets', { discover: true }).catch(() => failed);
    await Promise.race([answered, failed]);
    serves = true;
    this.#closing = false;
    this.emit('started', undefined);
  }

  #over(which: ChildProcess, failure: string | null): void {
    if (this.#process !== which) return;
    this.#process = null;
    this.#pipe?.end();
    this.#pipe = null;
    this.#developerTools.clear();
    for (const target of [...this.#owned]) this.#closed(target);
    this.emit('ended', { failure });
  }

  #watch(pipe: ProtocolPipe): void {
    pipe.on('Target.targetCreated', ({ targetInfo }) => {
      const { targetId, type, url, openerId } = targetInfo;
      if (url.startsWith('devtools://')) {
        this.#developerTools.add(targetId);
        this.emit('developer-tools', { open: true });
        return;
      }
      if (type !== 'page') return;
      const expected = this.#expected.get(url);
      if (expected) {
        expected(targetId);
        return;
      }
      pipe.send('Target.closeTarget', { targetId }).catch(goneMeanwhile);
      this.emit('stray', { opener: openerId, address: url });
    });
    pipe.on('Target.targetDestroyed', ({ targetId }) => {
      if (this.#developerTools.delete(targetId) && this.#developerTools.size === 0)
        this.emit('developer-tools', { open: false });
      this.#closed(targetId);
    });
    pipe.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      if (this.#owned.has(targetId))
        this.emit('page-crashed', { target: targetId, reason: status, exitCode: errorCode });
    });
  }

  #closed(target: string): void {
    if (this.#owned.delete(target)) this.emit('page-closed', { target });
  }
}

function lastLine(complaints: string): string {
  const lines = complaints.split('\n').filter((line) => /error|cannot|missing|unable/i.test(line));
  return lines.at(-1)?.replace(/^\[[^\]]*\]\s*/, '') ?? '';
}
