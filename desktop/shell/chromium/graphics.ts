import { Emitter } from '../events.ts';
import type { Graphics, GraphicsEvents, ProcessEnd } from '../shell.ts';
import type { Browser } from './browser.ts';

/** The browser decides what still works a moment after its graphics process has gone. */
const SETTLE_MS = 2_000;

/** The browser's helper processes and what its graphics can do. */
export class ChromiumGraphics extends Emitter<GraphicsEvents> implements Graphics {
  readonly #browser: Browser;

  constructor(browser: Browser) {
    super();
    this.#browser = browser;
    browser.on('started', () => this.emit('changed', undefined));
    browser.on('complaint', ({ line }) => {
      const gone = processGone(line);
      if (!gone) return;
      this.emit('process-gone', gone);
      setTimeout(() => this.emit('changed', undefined), SETTLE_MS).unref();
    });
  }

  async featureStatus(): Promise<Record<string, string>> {
    const { gpu } = await this.#browser.session.send('SystemInfo.getInfo');
    const status: Record<string, string> = { ...gpu.featureStatus };
    // It counts graphics drawn by the processor as none; the chart is drawn by it all the same.
    if (status.webgl === 'unavailable_software') status.webgl = 'enabled_software';
    return status;
  }
}

/** What a line of the browser's own log tells about a helper process. */
export function processGone(line: string): GraphicsEvents['process-gone'] | null {
  const [, code] = /GPU process exited unexpectedly: exit_code=(-?\d+)/.exec(line) ?? [];
  if (code !== undefined) return { type: 'GPU', ...endOf(Number(code)) };
  return /Network service crashed/.test(line)
    ? { type: 'Utility', name: 'Network Service', reason: 'crashed', exitCode: -1 }
    : null;
}

/** Off Windows the code of a process that didn't end by itself is the signal that ended it. */
function endOf(exitCode: number): ProcessEnd {
  const reason = exitCode === 9 || exitCode === 15 ? 'killed' : 'crashed';
  return { reason, exitCode };
}
