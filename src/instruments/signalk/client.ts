/*
 * Keeps a stream open to one Signal K server and reports position states to one listener. Each
 * attempt asks the browser where it has a say, opens a socket, subscribes, and passes the frames
 * through a reader whose outcomes become states. A lost connection leads to a new attempt after a
 * growing wait, whereas a failure that trying again can't mend ends the tries. The current attempt
 * also serves as a token: whatever resumes after an await compares itself with it and drops out if
 * it has been replaced.
 */
import { elapsedMs } from '../../lib/elapsed.ts';
import type { CycleOutcome } from '../position-fix/fix-sample.ts';
import type {
  PositionListener,
  PositionSource,
  PositionState,
} from '../position-fix/position-state.ts';
import type { SignalKServer } from './address.ts';
import { readSignalKFrame, type SignalKHello } from './frames.ts';
import { SignalKPositionReader } from './position-reader.ts';
import { type HostClass, hostClass, type PermissionAnswer } from './reach.ts';
import { type OpenSocket, SIGNALK_SUBSCRIPTION, type Socket, signalKStreamUrl } from './stream.ts';

export const SIGNALK_CLIENT_TUNING = {
  /** The waits before each try after the first; the last one repeats. */
  retryMs: [1000, 2000, 5000, 10_000, 30_000],
  connectTimeoutMs: 10_000,
  idleTimeoutMs: 20_000,
  firstFixTimeoutMs: 15_000,
  maxFramesPerSecond: 200,
};

export interface SignalKClientDeps {
  server: SignalKServer;
  /** The application decides which connections its pages open, and the browser does not. */
  hostGates: boolean;
  /** The page came over an encrypted connection. */
  secure: boolean;
  openSocket: OpenSocket;
  permission(reached: Exclude<HostClass, 'other'>): Promise<PermissionAnswer>;
  now?: () => number;
  /** Returns the function that ends the timer. */
  startTimer?: (ms: number, run: () => void) => () => void;
  tuning?: typeof SIGNALK_CLIENT_TUNING;
  onOpen?(): void;
  onHello?(hello: Pick<SignalKHello, 'name' | 'version'>): void;
}

/** Failures to open a socket that trying again won't mend. */
const NO_SOCKET = new Map<string, 'insecure' | 'unsupported'>([
  ['SecurityError', 'insecure'],
  ['NoWebSocket', 'unsupported'],
]);

type TimerName = 'retry' | 'connect' | 'firstFix' | 'idle';

/** One try at the server, from its first question to the next try. */
interface Attempt {
  /**
   * Made anew for each try, so no source or value from an earlier connection counts in this one.
   */
  readonly reader: SignalKPositionReader;
  socket: Socket | null;
  hasOpened: boolean;
  /**
   * Decides whether silence means a lost connection; see `#onIdle`.
   */
  hasSeenFix: boolean;
}

/** The boat's position from a Signal K server. */
export class SignalKClient implements PositionSource {
  readonly #deps: SignalKClientDeps;
  readonly #tuning: typeof SIGNALK_CLIENT_TUNING;
  readonly #now: () => number;
  #listener: PositionListener | null = null;
  #attempt: Attempt | null = null;
  /**
   * Index of the next wait in `retryMs`; it goes back to 0 on a start and whenever a socket opens.
   */
  #retries = 0;
  readonly #timers = new Map<TimerName, () => void>();
  /**
   * Kept across attempts, so reconnecting does not bring a fresh allowance of frames.
   */
  #frameWindow = { from: Number.NEGATIVE_INFINITY, frames: 0 };
  readonly #counters = { framesRead: 0, framesRefused: 0, framesDropped: 0, reconnects: 0 };

  constructor(deps: SignalKClientDeps) {
    this.#deps = deps;
    this.#tuning = deps.tuning ?? SIGNALK_CLIENT_TUNING;
    this.#now = deps.now ?? Date.now;
  }

  get server(): SignalKServer {
    return this.#deps.server;
  }

  get counters() {
    return { ...this.#counters };
  }

  get pinnedSource(): string | null {
    return this.#attempt?.reader.pinnedSource ?? null;
  }

  start(listener: PositionListener): void {
    // A second start is ignored while a listener is set, which is still so after the client has
    // given up; `stop` has to come first.
    if (this.#listener) return;
    this.#listener = listener;
    this.#retries = 0;
    listener({ kind: 'acquiring' });
    void this.#connect();
  }

  stop(): void {
    // The listener goes first so that nothing more is reported, and the attempt goes last because
    // hanging up needs it to find the socket.
    this.#listener = null;
    this.#hangUp();
    this.#attempt = null;
  }

  async #connect(): Promise<void> {
    const attempt: Attempt = {
      reader: new SignalKPositionReader(this.#now),
      socket: null,
      hasOpened: false,
      hasSeenFix: false,
    };
    // Set before the await, so that a stop or a new start in the meantime can be noticed
    // afterwards.
    this.#attempt = attempt;
    let answer: PermissionAnswer = 'granted';
    if (this.#browserDecides) {
      answer = await this.#askBrowser();
      if (this.#attempt !== attempt) return;
      if (answer === 'unsupported' || answer === 'denied') {
        this.#giveUp(answer === 'denied' ? 'denied' : 'insecure');
        return;
      }
    }
    this.#open(attempt, answer === 'prompt');
  }

  #open(attempt: Attempt, asksUser: boolean): void {
    try {
      attempt.socket = this.#deps.openSocket(signalKStreamUrl(this.server), {
        onOpen: () => this.#onOpen(attempt),
        onMessage: (data) => this.#onFrame(attempt, data),
        onClose: () => this.#onClose(attempt),
      });
    } catch (failure) {
      // Failures are told apart by name, and an unlisted one counts as passing and is tried again.
      const kind = failure instanceof Error ? NO_SOCKET.get(failure.name) : undefined;
      if (kind) this.#giveUp(kind);
      else this.#tryLater();
      return;
    }
    // The browser's question to the user takes as long as the user does.
    if (asksUser) return;
    // A timeout takes the same way as a close, so the browser is asked there too whether it stood
    // in the way.
    this.#startTimer('connect', this.#tuning.connectTimeoutMs, () => this.#onClose(attempt));
  }

  #onOpen(attempt: Attempt): void {
    attempt.hasOpened = true;
    this.#retries = 0;
    this.#endTimer('connect');
    this.#deps.onOpen?.();
    attempt.socket?.send(SIGNALK_SUBSCRIPTION);
    this.#report({ kind: 'acquiring' });
    // Only reports: the socket stays open, and a later fix still counts.
    this.#startTimer('firstFix', this.#tuning.firstFixTimeoutMs, () =>
      this.#report({ kind: 'timeout' }),
    );
  }

  async #onClose(attempt: Attempt): Promise<void> {
    // Comes before the await, so that no timer of this attempt fires while the browser's answer is
    // pending.
    this.#hangUp();
    // A socket that had opened was evidently allowed, so its loss goes straight to the next try.
    if (!attempt.hasOpened && this.#browserDecides) {
      const answer = await this.#askBrowser();
      if (this.#attempt !== attempt) return;
      if (answer === 'denied' || answer === 'prompt') {
        // A question that the user has set aside would only be asked again.
        this.#giveUp(answer === 'denied' ? 'denied' : 'unavailable');
        return;
      }
    }
    this.#tryLater();
  }

  #onFrame(attempt: Attempt, data: unknown): void {
    const now = this.#now();
    // Restarted before the rate check, so dropped and refused frames also count as signs of life.
    this.#startTimer('idle', this.#tuning.idleTimeoutMs, () => this.#onIdle(attempt));
    if (this.#isOverRate(now)) {
      this.#counters.framesDropped += 1;
      return;
    }
    const frame = readSignalKFrame(data);
    if (frame.kind === 'refused') {
      this.#counters.framesRefused += 1;
      return;
    }
    this.#counters.framesRead += 1;
    if (frame.kind === 'hello') this.#deps.onHello?.({ name: frame.name, version: frame.version });
    for (const outcome of attempt.reader.accept(frame)) this.#onOutcome(attempt, outcome);
  }

  #onOutcome(attempt: Attempt, outcome: CycleOutcome): void {
    if (outcome.kind === 'noFix')
      this.#report({ kind: 'unavailable', said: outcome.said ?? 'none' });
    if (outcome.kind !== 'fix') return;
    attempt.hasSeenFix = true;
    this.#endTimer('firstFix');
    this.#report({ kind: 'fixed', sample: outcome.sample });
  }

  /** A server without a position may say nothing for long; one that had a position does not. */
  #onIdle(attempt: Attempt): void {
    if (!attempt.hasSeenFix) return;
    this.#hangUp();
    this.#tryLater();
  }

  #isOverRate(now: number): boolean {
    // The window begins with a frame and not on the full second; of 250 frames within one window,
    // the last 50 are over the rate.
    if (elapsedMs(this.#frameWindow.from, now) >= 1000)
      this.#frameWindow = { from: now, frames: 0 };
    this.#frameWindow.frames += 1;
    return this.#frameWindow.frames > this.#tuning.maxFramesPerSecond;
  }

  #tryLater(): void {
    this.#report({ kind: 'waiting' });
    const { retryMs } = this.#tuning;
    // With the default waits, `#retries` of 0 gives 1000 ms, and 4 or more gives 30 000 ms, as the
    // index stops at the last entry.
    const wait = retryMs[Math.min(this.#retries, retryMs.length - 1)]!;
    this.#retries += 1;
    this.#startTimer('retry', wait, () => {
      this.#counters.reconnects += 1;
      void this.#connect();
    });
  }

  /** Silent from now on, until it is stopped and started again. */
  #giveUp(kind: 'insecure' | 'denied' | 'unsupported' | 'unavailable'): void {
    this.#hangUp();
    this.#report({ kind });
  }

  #hangUp(): void {
    // A Map allows entries to be deleted while its keys are being walked, so no copy is needed.
    for (const name of this.#timers.keys()) this.#endTimer(name);
    // The attempt keeps its socket, so `close` can be called again on one that was closed before,
    // as when `stop` follows a failure.
    this.#attempt?.socket?.close();
  }

  /**
   * The browser has a say only when the page itself is encrypted and the application does not
   * decide.
   */
  get #browserDecides(): boolean {
    return this.#deps.secure && !this.#deps.hostGates;
  }

  async #askBrowser(): Promise<PermissionAnswer> {
    const reached = hostClass(this.server.host);
    return reached === 'other' ? 'unsupported' : this.#deps.permission(reached);
  }

  #startTimer(name: TimerName, ms: number, run: () => void): void {
    // Ends the timer of the same name first, so each name has at most one pending; the idle timer
    // relies on this to start over with every frame.
    this.#endTimer(name);
    this.#timers.set(name, (this.#deps.startTimer ?? startSystemTimer)(ms, run));
  }

  #endTimer(name: TimerName): void {
    // A timer that has fired stays in the map until it is ended or replaced; clearing it then has
    // no effect.
    this.#timers.get(name)?.();
    this.#timers.delete(name);
  }

  #report(state: PositionState): void {
    this.#listener?.(state);
  }
}

function startSystemTimer(ms: number, run: () => void): () => void {
  const timer = setTimeout(run, ms);
  return () => clearTimeout(timer);
}
