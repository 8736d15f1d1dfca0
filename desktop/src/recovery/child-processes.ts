/*
 * Follows the state of WebGL and the deaths of helper processes, and turns them into log lines, a
 * question to the reader or a restart. Each graphics event first fetches the current feature
 * status and feeds it to one GpuWatch, which remembers whether WebGL ever worked and what was
 * already offered. A first loss leads to the offer, a further death to an automatic restart, which
 * is noted in a file beforehand.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import type { GraphicsEvents, Shell, ShellWindow } from '../../shell/shell.ts';
import { AUTO_RESTART_FILE, autoRestartAllowed, GpuWatch, readRestartMark } from './gpu-watch.ts';
import { startAgain } from './start-again.ts';

const GPU_RESTART_OFFER = {
  type: 'warning',
  message: 'The chart can no longer draw',
  detail:
    'The graphics process stopped several times, so the graphics the chart draws with are switched off until DUDAriva restarts. Restarting turns them back on; until then the chart may stay blank.',
  buttons: ['Not Now', 'Restart DUDAriva'],
  defaultButton: 0,
  cancelButton: 0,
} as const;
/**
 * An index into the buttons of GPU_RESTART_OFFER; it has to change with their order.
 */
const RESTART_BUTTON = 1;

type Status = Readonly<Record<string, string>>;

type Around = Pick<Shell, 'application' | 'dialogs' | 'engine' | 'graphics'>;

/**
 * Watches the web engine's helper processes, and restarts the application before its chart stays
 * blank. `chartWindow`: null when there is none, and in a self-check run, where nothing is asked.
 */
export function watchChildProcesses(
  shell: Around,
  logDir: string,
  chartWindow: () => ShellWindow | null,
): void {
  const watch = new ChildProcessWatch(shell, logDir, chartWindow);
  shell.graphics.on('changed', () => void watch.sayStatus());
  shell.graphics.on('process-gone', (gone) => void watch.gone(gone));
}

class ChildProcessWatch {
  readonly #shell: Around;
  readonly #logDir: string;
  readonly #chartWindow: () => ShellWindow | null;
  readonly #watch = new GpuWatch();
  /**
   * The status last logged. Both events set it, so a 'changed' that brings nothing new stays
   * quiet.
   */
  #said = '';

  constructor(shell: Around, logDir: string, chartWindow: () => ShellWindow | null) {
    this.#shell = shell;
    this.#logDir = logDir;
    this.#chartWindow = chartWindow;
  }

  async sayStatus(): Promise<void> {
    const status = await this.#status();
    // A status seen working is what later lets a loss count; a failed query can't undo it.
    this.#watch.observe(status.webgl);
    const words = describeStatus(status);
    if (words !== this.#said) console.log(`[gpu] ${words}`);
    this.#said = words;
  }

  async gone(gone: GraphicsEvents['process-gone']): Promise<void> {
    const { type, serviceName, name, reason, exitCode } = gone;
    // Empty parts are left out: a type 'Utility' with only the name 'Audio' gives 'Utility /
    // Audio'.
    const who = [type, serviceName, name].filter(Boolean).join(' / ');
    if (type !== 'GPU') {
      if (reason !== 'clean-exit')
        console.log(`[recovery] child process gone: ${who}, ${reason}, exit code ${exitCode}`);
      return;
    }
    // Asked after the death, so the report judges what WebGL does without the lost process.
    const status = await this.#status();
    const report = this.#watch.record(performance.now(), status.webgl);
    this.#said = describeStatus(status);
    console.log(
      `[gpu] the GPU process is gone: ${reason}, exit code ${exitCode} (${who}) — ${report.recent} in 15 min, ${report.total} this launch; now ${this.#said}`,
    );
    // Looked up after the wait, since the window may have closed meanwhile. The death is counted
    // and logged either way.
    const window = this.#chartWindow();
    if (!window || window.destroyed) return;
    // Wall-clock time, because the mark is compared in another launch, where performance.now() has
    // started afresh.
    if (report.restartNow) this.#restartOnce(Date.now());
    else if (report.offerRestart) await this.#offerRestart(window);
  }

  /** An engine that doesn't answer any more has nothing that works. */
  #status(): Promise<Status> {
    // The empty record leaves webgl undefined, which GpuWatch takes as not working.
    return this.#shell.graphics.featureStatus().catch(() => ({}));
  }

  async #offerRestart(window: ShellWindow): Promise<void> {
    console.log('[gpu] WebGL is off for the rest of this session — offering a restart');
    try {
      const button = await this.#shell.dialogs.ask(window, GPU_RESTART_OFFER).answer;
      // The application may have begun to quit while the question was open; an answer then changes
      // nothing.
      if (this.#shell.application.quitting) return;
      if (button === RESTART_BUTTON) this.#relaunch("restarting at the reader's request");
      else console.log('[gpu] the reader chose not to restart');
    } catch (failure) {
      console.log(`[gpu] the offer failed: ${failureMessage(failure)}`);
    }
  }

  /** A restart that can't be noted down doesn't happen, or it might go on for ever. */
  #restartOnce(now: number): void {
    const again = 'the GPU process died again after the fallback';
    const file = join(this.#logDir, AUTO_RESTART_FILE);
    // A mark 29 minutes old refuses the restart, one of 30 minutes allows it, and so does a
    // missing or unreadable mark.
    if (!autoRestartAllowed(readRestartMark(textOf(file)), now)) {
      console.log(
        `[gpu] ${again}, but DUDAriva restarted itself for this under 30 minutes ago — not again`,
      );
      return;
    }
    try {
      // Written and flushed before the relaunch, so that the next launch finds the mark.
      writeFileSync(file, JSON.stringify({ at: now }), { flush: true });
    } catch (failure) {
      console.log(
        `[gpu] ${again}; cannot record a restart, so not restarting: ${failureMessage(failure)}`,
      );
      return;
    }
    this.#relaunch(
      `${again}, and ${this.#shell.engine.name} ends the app soon after — restarting DUDAriva by itself`,
    );
  }

  #relaunch(why: string): void {
    startAgain(this.#shell.application, `[gpu] ${why}`);
  }
}

const describeStatus = ({ webgl, gpu_compositing }: Status): string =>
  `webgl ${webgl}, gpu_compositing ${gpu_compositing}`;

function textOf(file: string): string | null {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    // A missing file is the normal case before the first automatic restart.
    return null;
  }
}
