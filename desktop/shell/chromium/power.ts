import { type ChildProcess, spawn } from 'node:child_process';
import { Emitter } from '../events.ts';
import type { Power, PowerEvents } from '../shell.ts';

// The monitor ends when this process does, however it ends: the shell around it waits for its input
// to close.
const WATCH = `dbus-monitor --system "type='signal',interface='org.freedesktop.login1.Manager',member='PrepareForSleep'" &
read -r _; kill $!`;

/** The machine going to sleep and waking, as the system's login service announces it. */
export class MachinePower extends Emitter<PowerEvents> implements Power {
  #watch: ChildProcess | null = null;

  start(): void {
    if (process.platform !== 'linux' || this.#watch) return;
    // Without the program or the service the machine's sleep simply isn't announced.
    const watch = spawn('sh', ['-c', WATCH], { stdio: ['pipe', 'pipe', 'ignore'] });
    watch.on('error', () => {});
    watch.stdout.setEncoding('utf8').on('data', (text: string) => {
      for (const [, asleep] of text.matchAll(/boolean (true|false)/g))
        this.emit(asleep === 'true' ? 'suspend' : 'resume', undefined);
    });
    this.#watch = watch;
  }

  stop(): void {
    this.#watch?.stdin?.end();
    this.#watch = null;
  }
}
