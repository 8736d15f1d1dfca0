import { type ChildProcess, fork, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import type { MachineState } from '../../desktop/shell/shell.ts';
import { PROJECT_ROOT } from '../../src/node/project-root.ts';
import type { Fulfilment, InstalledBuild, Wish } from './desktop-app.ts';
import { inTime } from './in-time.ts';

/** A screen that nobody sees. Ends with the function that it answers. */
export async function startDisplay(): Promise<{ display: string; end(): void }> {
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1000x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const [number] = await once(server.stdio[3]!, 'data');
  return { display: `:${String(number).trim()}`, end: () => server.kill() };
}

/** One copy of the desktop application. */
export class DesktopApp {
  readonly process: ChildProcess;
  readonly ended: Promise<unknown>;
  output = '';
  #ready: Promise<unknown>;
  #count = 0;

  constructor(options: {
    profile: string;
    /** Beside the one that names the profile. */
    arguments?: string[];
    env: Record<string, string>;
    /** The Node that runs it: that of another computer. */
    node?: string;
    surroundings: { siteFolder: string } & Record<string, string>;
    /** Runs it as an installed copy. */
    installed?: InstalledBuild;
  }) {
    this.process = fork(
      join(PROJECT_ROOT, 'e2e', 'support', 'desktop-app.ts'),
      [`--user-data-dir=${options.profile}`, ...(options.arguments ?? [])],
      {
        cwd: PROJECT_ROOT,
        execArgv: ['--import', 'tsx'],
        execPath: options.node ?? process.execPath,
        env: {
          ...process.env,
          ...options.env,
          SURROUNDINGS: JSON.stringify(options.surroundings),
          INSTALLED: JSON.stringify(options.installed ?? null),
        },
        stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
      },
    );
    for (const stream of [this.process.stdout, this.process.stderr])
      stream?.on('data', (bytes) => {
        this.output += bytes;
      });
    this.ended = once(this.process, 'exit');
    this.#ready = this.#message((message) => message === 'ready');
    this.#ready.catch(() => {});
  }

  /** Runs a script in the page of the chart window, or of a later one, and answers its value. */
  async run(script: string, window = 0): Promise<unknown> {
    return this.#ask({ run: script, window });
  }

  /** Clicks in the chart window, as a person does, where the element of this script is. */
  async click(element: string): Promise<void> {
    await this.#ask({ click: element });
  }

  /** Chooses an entry of the application menu. */
  async choose(label: string): Promise<void> {
    await this.#ask({ choose: label });
  }

  /** Plugs the machine in or out, or takes its network. */
  async setMachine(machine: Partial<MachineState>): Promise<void> {
    await this.#ask({ machine });
  }

  /** A picture of the chart window, or of a later one. */
  async capture(window = 0): Promise<Buffer> {
    return Buffer.from(String(await this.#ask({ capture: window })), 'base64');
  }

  /** Ends the process of the chart window's page, also while it is stuck. */
  async killPage(): Promise<void> {
    await this.#ask('kill page');
  }

  /** The application ends with its last window. */
  async close(): Promise<void> {
    await this.closeChart();
    await this.ended;
  }

  async closeChart(): Promise<void> {
    await this.#ask('close');
  }

  async #ask(what: Wish['what']): Promise<unknown> {
    await inTime(this.#ready, () => `no application\n${this.output}`, 150_000);
    this.#count += 1;
    const id = this.#count;
    const answer = this.#message((message) => (message as Fulfilment).id === id);
    this.process.send({ id, what } satisfies Wish);
    // A page that is asked in the moment of its end may never answer.
    const missing = () => `no answer to ${JSON.stringify(what)}\n${this.output}`;
    const fulfilment = (await inTime(answer, missing)) as Fulfilment;
    if ('failure' in fulfilment) throw new Error(fulfilment.failure);
    return fulfilment.value;
  }

  #message(wanted: (message: unknown) => boolean): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const hear = (message: unknown) => {
        if (!wanted(message)) return;
        this.process.off('message', hear);
        resolve(message);
      };
      this.process.on('message', hear);
      void this.ended.then(() => reject(new Error(`the application has ended\n${this.output}`)));
    });
  }
}
