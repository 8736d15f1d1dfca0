import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { join } from 'node:path';
import { goneMeanwhile, heardElsewhere } from '../../../../src/lib/dropped-failures.ts';
import { Listeners } from '../../../../src/lib/listeners.ts';
import {
  type Fields,
  isFiniteNumber,
  isRecord,
  parseJson,
} from '../../../../src/lib/unknown-values.ts';
import type { FirewallStatus } from '../../instruments/feeds/udp-firewall.ts';
import {
  type HubHelperHello,
  type HubHelperInterface,
  type RemovalOutcome,
  type RuleOutcome,
  readAdvertised,
  readFirewallStatus,
  readHello,
  readNetworkIdentity,
  readOutcome,
  readRemoval,
} from './helper-answers.ts';

/**
 * On Windows a companion program announces the boat's server, tells of the networks and asks for the
 * firewall's rules. It is spoken to in lines of JSON, one request or answer each.
 */

const WIN_HUB_HELPER_FILE = 'dudariva-hub-helper.exe';
const WIN_HUB_HELPER_PROTOCOL = 1;
/** The operations that wait for the user's answer to the system have no limit. */
const WIN_HUB_HELPER_TIMEOUTS_MS = {
  ready: 15_000,
  close: 10_000,
  advertise: 60_000,
  withdraw: 30_000,
  'firewall-status': 30_000,
  'network-identity': 15_000,
  'watch-network': 15_000,
} as const;
const WIN_HUB_HELPER_SPAWN_OPTIONS: SpawnOptions = {
  stdio: ['pipe', 'pipe', 'ignore'],
  shell: false,
  detached: false,
  windowsHide: true,
};

export const packagedWinHubHelperPath = (resources: string): string =>
  join(resources, WIN_HUB_HELPER_FILE);

export interface HubHelperExit {
  code: number | null;
  signal: string | null;
  /** Whether the program had been asked to end. */
  expected: boolean;
}

export class WinHubHelperError extends Error {
  readonly code: string;
  readonly status: number | null;

  constructor(code: string, status: number | null = null) {
    super(`hub helper: ${code}${status === null ? '' : ` (${status})`}`);
    this.code = code;
    this.status = status;
  }
}

type GoneReason = 'exited' | 'spawn-failed' | 'protocol' | 'timeout';

export class WinHubHelperGone extends Error {
  readonly reason: GoneReason;
  readonly exit: HubHelperExit | null;

  constructor(reason: GoneReason, exit: HubHelperExit | null) {
    super(`hub helper gone: ${reason}`);
    this.reason = reason;
    this.exit = exit;
  }
}

/** Which program may be reached on which port; the system's questions appear over the window. */
export interface FirewallTarget {
  program: string;
  port: number;
  parentWindow?: Uint8Array | null;
}

interface Waiting {
  answer(fields: Fields): void;
  fail(failure: Error): void;
  timer: NodeJS.Timeout | undefined;
}

type StartProcess = (path: string) => ChildProcess;

const startProcess: StartProcess = (path) => spawn(path, [], WIN_HUB_HELPER_SPAWN_OPTIONS);

/** One run of the companion program. */
export class WinHubHelper {
  readonly ready: Promise<HubHelperHello>;
  readonly #child: ChildProcess | null;
  readonly #waiting = new Map<number, Waiting>();
  readonly #networkListeners = new Listeners();
  readonly #exitListeners = new Set<(exit: HubHelperExit) => void>();
  readonly #readyTimer: NodeJS.Timeout;
  #greet!: { resolve(hello: HubHelperHello): void; reject(failure: Error): void };
  #lastId = 0;
  #unfinished = '';
  #reason: GoneReason | null = null;
  #isClosing = false;
  #exit: HubHelperExit | null = null;

  constructor(path: string, start: StartProcess = startProcess) {
    this.ready = new Promise((resolve, reject) => {
      this.#greet = { resolve, reject };
    });
    this.ready.catch(heardElsewhere);
    this.#readyTimer = setTimeout(() => this.#kill('timeout'), WIN_HUB_HELPER_TIMEOUTS_MS.ready);
    this.#child = this.#started(path, start);
  }

  advertise(request: {
    port: number;
    txt: Readonly<Record<string, string>>;
    addresses: readonly string[];
  }): Promise<{ interfaces: number }> {
    const { port, txt, addresses } = request;
    return this.#request('advertise', { port, txt, addresses }, readAdvertised);
  }

  async withdraw(): Promise<void> {
    await this.#request('withdraw', {}, (answer) => answer);
  }

  firewallStatus(program: string): Promise<FirewallStatus> {
    return this.#request('firewall-status', { program }, readFirewallStatus);
  }

  networkIdentity(): Promise<HubHelperInterface[]> {
    return this.#request('network-identity', {}, readNetworkIdentity);
  }

  async watchNetwork(): Promise<void> {
    await this.#request('watch-network', {}, (answer) => answer);
  }

  readonly onNetworkChanged = this.#networkListeners.add;

  addFirewallRule(target: FirewallTarget): Promise<RuleOutcome> {
    return this.#request('add-firewall-rule', targetFields(target), readOutcome);
  }

  removeBlockRules(target: FirewallTarget): Promise<RemovalOutcome> {
    return this.#request('remove-block-rules', targetFields(target), readRemoval);
  }

  /** Lets the program end, as it does once nobody can ask it any more. */
  close(): Promise<HubHelperExit> {
    return new Promise((resolve) => {
      if (this.#exit) return resolve(this.#exit);
      this.#isClosing = true;
      const slow = setTimeout(() => this.#kill('timeout'), WIN_HUB_HELPER_TIMEOUTS_MS.close);
      this.onExit((exit) => {
        clearTimeout(slow);
        resolve(exit);
      });
      this.#child?.stdin?.end();
    });
  }

  onExit(listener: (exit: HubHelperExit) => void): () => void {
    if (this.#exit) listener(this.#exit);
    else this.#exitListeners.add(listener);
    return () => void this.#exitListeners.delete(listener);
  }

  #started(path: string, start: StartProcess): ChildProcess | null {
    try {
      const child = start(path);
      child.stdin?.on('error', goneMeanwhile);
      child.stdout?.setEncoding('utf8').on('data', (text: string) => this.#hear(text));
      child.on('error', () => {
        this.#reason ??= 'spawn-failed';
        this.#ended(null, null);
      });
      child.on('exit', (code, signal) => this.#ended(code, signal));
      return child;
    } catch {
      this.#reason = 'spawn-failed';
      this.#ended(null, null);
      return null;
    }
  }

  #request<Result>(
    op: string,
    fields: Fields,
    read: (answer: Fields) => Result | null,
  ): Promise<Result> {
    return new Promise((resolve, reject) => {
      if (this.#exit) throw new WinHubHelperGone(this.#reason ?? 'exited', this.#exit);
      const input = this.#child?.stdin;
      if (!input) throw new WinHubHelperGone('protocol', null);
      this.#lastId += 1;
      const id = this.#lastId;
      const limits: Readonly<Record<string, number>> = WIN_HUB_HELPER_TIMEOUTS_MS;
      const limit = limits[op];
      const expire = () => {
        this.#waiting.delete(id);
        reject(new WinHubHelperGone('timeout', null));
        this.#kill('timeout');
      };
      this.#waiting.set(id, {
        fail: reject,
        timer: limit === undefined ? undefined : setTimeout(expire, limit),
        answer(answer) {
          const { ok, error, status } = answer;
          if (ok !== true) {
            const code = typeof error === 'string' ? error : 'unknown';
            return reject(new WinHubHelperError(code, isFiniteNumber(status) ? status : null));
          }
          const result = read(answer);
          if (result === null) reject(new WinHubHelperError('bad-answer'));
          else resolve(result);
        },
      });
      input.write(`${JSON.stringify({ id, op, ...fields })}\n`);
    });
  }

  #hear(text: string): void {
    const lines = (this.#unfinished + text).split('\n');
    this.#unfinished = lines.pop() ?? '';
    for (const line of lines.map((part) => part.trim())) {
      if (line === '') continue;
      const message = parseJson(line);
      if (isRecord(message)) this.#take(message);
      else this.#kill('protocol');
    }
  }

  #take(message: Fields): void {
    if (message.event === 'ready') {
      const hello = readHello(message);
      clearTimeout(this.#readyTimer);
      if (hello?.protocol === WIN_HUB_HELPER_PROTOCOL) {
        this.#greet.resolve(hello);
      } else {
        this.#greet.reject(new WinHubHelperError('protocol-mismatch'));
        this.#kill('protocol');
      }
    } else if (message.event === 'network-changed') {
      this.#networkListeners.tell();
    } else if (isFiniteNumber(message.id)) {
      const waiting = this.#waiting.get(message.id);
      this.#waiting.delete(message.id);
      clearTimeout(waiting?.timer);
      waiting?.answer(message);
    }
  }

  #kill(reason: GoneReason): void {
    if (this.#exit) return;
    this.#reason ??= reason;
    this.#child?.kill();
  }

  #ended(code: number | null, signal: string | null): void {
    if (this.#exit) return;
    const exit = { code, signal, expected: this.#isClosing };
    this.#exit = exit;
    const gone = new WinHubHelperGone(this.#reason ?? 'exited', exit);
    clearTimeout(this.#readyTimer);
    this.#greet.reject(gone);
    for (const { timer, fail } of this.#waiting.values()) {
      clearTimeout(timer);
      fail(gone);
    }
    this.#waiting.clear();
    for (const listener of this.#exitListeners) listener(exit);
    this.#exitListeners.clear();
  }
}

export const startWinHubHelper = ({ path }: { path: string }): WinHubHelper =>
  new WinHubHelper(path);

function targetFields({ program, port, parentWindow }: FirewallTarget): Fields {
  const window = parentWindow ? windowHandleString(parentWindow) : null;
  return { program, port, ...(window !== null && { parentWindow: window }) };
}

/** The system's number of a window, as text; null for none. */
export function windowHandleString(handle: Uint8Array): string | null {
  const bytes = Buffer.from(handle);
  if (bytes.length !== 8 && bytes.length !== 4) return null;
  const number = bytes.length === 8 ? bytes.readBigUInt64LE() : BigInt(bytes.readUInt32LE());
  return number === 0n ? null : String(number);
}

/** Keeps one companion program for all who need it. */
export class WinHelperHolder {
  readonly #start: () => WinHubHelper;
  readonly #listeners = new Listeners();
  #held: WinHubHelper | null = null;

  constructor(start: () => WinHubHelper) {
    this.#start = start;
  }

  /** Starts it when none runs. */
  get(): WinHubHelper {
    if (this.#held) return this.#held;
    const helper = this.#start();
    this.#held = helper;
    helper.onExit(({ expected }) => {
      if (this.#held !== helper) return;
      this.#held = null;
      if (!expected) this.#listeners.tell();
    });
    return helper;
  }

  running(): WinHubHelper | null {
    return this.#held;
  }

  readonly onUnexpectedExit = this.#listeners.add;

  async close(): Promise<void> {
    const held = this.#held;
    this.#held = null;
    await held?.close();
  }
}
