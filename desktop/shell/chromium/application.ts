import { type ChildProcess, spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { Emitter } from '../events.ts';
import type { Application, ApplicationEvents, InstanceAnswer, ShellOptions } from '../shell.ts';
import { InstanceLock } from './instance-lock.ts';
import { claimLinks, followLinks } from './link-scheme.ts';

/** Whoever closes the application doesn't wait longer for what it has to end. */
const LONGEST_END_MS = 4000;
const PROFILE_SWITCH = '--user-data-dir';

/** What the application asks of the windows' side of the shell. */
export interface ApplicationBody {
  start(): Promise<void>;
  closeWindows(): Promise<void>;
  /** Ends the browser at once, without waiting for its pages. */
  kill(): void;
  comeToFront(): void;
  showAbout(): void;
}

export class NodeApplication extends Emitter<ApplicationEvents> implements Application {
  name = 'DUDAriva';
  readonly version: string;
  readonly packaged: boolean;
  readonly arguments: readonly string[] = process.argv.slice(2);
  readonly engineSwitches: string[] = [];
  readonly #resources: string;
  readonly #body: ApplicationBody;
  readonly #lastTasks: (() => Promise<unknown>)[] = [];
  #profile = profileIn(process.argv);
  #lock: InstanceLock | null = null;
  #relaunch: { program: string; arguments: readonly string[] } | null = null;
  #quitting = false;

  constructor(options: ShellOptions, body: ApplicationBody) {
    super();
    this.version = options.version;
    this.packaged = options.packaged;
    this.#resources = options.resources;
    this.#body = body;
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
      process.on(signal, () => this.quit());
    process.on('exit', () => {
      this.#body.kill();
      this.#unlock();
      if (this.#relaunch) startApart(this.#relaunch.program, this.#relaunch.arguments);
    });
  }

  folder(which: 'home' | 'application-data' | 'desktop' | 'resources' | 'profile'): string {
    switch (which) {
      case 'home':
        return homedir();
      case 'application-data':
        return applicationData();
      case 'desktop':
        return desktopFolder();
      case 'resources':
        return this.#resources;
      case 'profile':
        return this.#profile ?? path.join(applicationData(), this.name);
    }
  }

  setProfileFolder(folder: string): void {
    this.#profile = path.resolve(folder);
  }

  appendEngineSwitch(name: string, value?: string): void {
    this.engineSwitches.push(value === undefined ? `--${name}` : `--${name}=${value}`);
  }

  async takeSingleInstanceLock(): Promise<InstanceAnswer> {
    const launch = { arguments: this.arguments, folder: process.cwd() };
    const answer = await InstanceLock.take(this.folder('profile'), launch, (other) =>
      this.emit('second-launch', other),
    );
    if (answer.kind !== 'taken') return answer;
    this.#lock = answer.lock;
    return { kind: 'first' };
  }

  whenReady(): Promise<void> {
    return this.#body.start();
  }

  get quitting(): boolean {
    return this.#quitting;
  }

  quit(): void {
    if (this.#quitting) return;
    this.#quitting = true;
    // After whatever is running now, so that a quit asked for while starting finds its listeners.
    setImmediate(async () => {
      const tasks = Promise.allSettled(this.#lastTasks.map((task) => task()));
      this.emit('quit-begins', undefined);
      // A launch from now on is no longer this copy's: on Linux the new one waits until it has ended.
      if (process.platform === 'linux') this.#unlock();
      await this.#body.closeWindows();
      await Promise.race([tasks, sleep(LONGEST_END_MS)]);
      this.emit('before-end', undefined);
      const code = Number(process.exitCode ?? 0);
      this.emit('quit', { code });
      process.exit(code);
    });
  }

  whenQuitting(task: () => Promise<unknown>): void {
    this.#lastTasks.push(task);
  }

  exit(code: number): never {
    process.exit(code);
  }

  /** The last window has closed, by the user's hand or in the course of a quit. */
  everyWindowClosed(): void {
    if (!this.emit('every-window-closed', undefined)) this.quit();
  }

  get relaunches(): boolean {
    return this.#relaunch !== null;
  }

  relaunchAfterEnd(options: { program?: string; arguments?: readonly string[] } = {}): void {
    const own = [...process.execArgv, ...process.argv.slice(1, 2)];
    this.#relaunch = {
      program: options.program ?? process.execPath,
      arguments: [...(options.program ? [] : own), ...(options.arguments ?? this.arguments)],
    };
  }

  comeToFront(): void {
    this.#body.comeToFront();
  }

  /** Once only: by then the folder may be another copy's. */
  #unlock(): void {
    this.#lock?.release();
    this.#lock = null;
  }

  async openOutside(address: string): Promise<void> {
    const [program, ...before] = OPENERS[process.platform] ?? ['xdg-open'];
    await ended(startApart(program!, [...before, address]));
  }

  async openFolder(folder: string): Promise<string> {
    return this.openOutside(folder).then(
      () => '',
      (error: Error) => error.message,
    );
  }

  readonly claimScheme: Application['claimScheme'] =
    process.platform === 'linux'
      ? (scheme, command) => claimLinks(this.name, scheme, command)
      : undefined;

  readonly moveSchemeHandler: Application['moveSchemeHandler'] =
    process.platform === 'linux'
      ? (scheme, from, to) => void followLinks(this.name, scheme, from, to)
      : undefined;

  showAbout(): void {
    this.#body.showAbout();
  }
}

const OPENERS: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['open'],
  // "start" would read an address with "&" as two commands.
  win32: ['rundll32.exe', 'url.dll,FileProtocolHandler'],
};

function startApart(program: string, words: readonly string[]): ChildProcess {
  const started = spawn(program, words, { detached: true, stdio: 'ignore' });
  started.unref();
  return started;
}

/** A program that opens something either fails soon or stays as long as it likes. */
function ended(started: ChildProcess): Promise<void> {
  return new Promise((resolve, reject) => {
    started.once('error', reject);
    started.once('exit', (code) =>
      code === 0 ? resolve() : reject(new Error(`${started.spawnfile} ended with code ${code}`)),
    );
    setTimeout(resolve, 2_000).unref();
  });
}

function applicationData(): string {
  if (process.platform === 'darwin') return path.join(homedir(), 'Library', 'Application Support');
  if (process.platform === 'win32')
    return process.env.APPDATA ?? path.join(homedir(), 'AppData', 'Roaming');
  return process.env.XDG_CONFIG_HOME || path.join(homedir(), '.config');
}

/** Named in the user's own language on Linux. */
function desktopFolder(): string {
  const usual = path.join(homedir(), 'Desktop');
  if (process.platform !== 'linux') return usual;
  try {
    const names = readFileSync(path.join(applicationData(), 'user-dirs.dirs'), 'utf8');
    const named = /^XDG_DESKTOP_DIR="(.*)"$/m.exec(names)?.[1];
    return named ? named.replace(/^\$HOME/, homedir()) : usual;
  } catch {
    return usual;
  }
}

function profileIn(words: readonly string[]): string | null {
  for (const [index, word] of words.entries()) {
    const value = word.startsWith(`${PROFILE_SWITCH}=`)
      ? word.slice(PROFILE_SWITCH.length + 1)
      : word === PROFILE_SWITCH
        ? words[index + 1]
        : undefined;
    if (value) return path.resolve(value);
  }
  return null;
}
