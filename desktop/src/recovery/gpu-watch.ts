import { isFiniteNumber, membersOf, parseJson } from '../../../src/lib/unknown-values.ts';

const GPU_RECENT_MS = 900_000;
const AUTO_RESTART_GAP_MS = 1_800_000;

/** In the log folder: when the application last restarted itself for its graphics. */
export const AUTO_RESTART_FILE = 'auto-restart.json';

export interface GpuDeathReport {
  /** Deaths within the last 15 minutes, and in this launch. */
  recent: number;
  total: number;
  webglLost: boolean;
  offerRestart: boolean;
  restartNow: boolean;
}

export const webglWorks = (status: unknown): boolean =>
  typeof status === 'string' && status.startsWith('enabled');

/**
 * When the graphics process dies often, the web engine gives WebGL up until it is restarted, and the
 * chart stays blank. The first death that leaves it so offers a restart, the next one restarts.
 */
export class GpuWatch {
  #everWorked = false;
  #deaths: number[] = [];
  #total = 0;
  #offered = false;
  #lostBefore = false;
  #restarting = false;

  observe(webgl: unknown): void {
    this.#everWorked ||= webglWorks(webgl);
  }

  /** The graphics process has died, and this is what WebGL does now. */
  record(now: number, webgl: unknown): GpuDeathReport {
    this.#deaths = [...this.#deaths.filter((at) => now - at < GPU_RECENT_MS), now];
    this.#total += 1;
    const webglLost = this.#everWorked && !webglWorks(webgl);
    const restartNow = webglLost && this.#lostBefore && !this.#restarting;
    const offerRestart = webglLost && !this.#offered && !restartNow;
    this.#offered ||= offerRestart;
    this.#restarting ||= restartNow;
    this.#lostBefore ||= webglLost;
    const recent = this.#deaths.length;
    return { recent, total: this.#total, webglLost, offerRestart, restartNow };
  }
}

export function readRestartMark(text: string | null): number | null {
  const { at } = membersOf(parseJson(text));
  return isFiniteNumber(at) ? at : null;
}

/** Allows one restart in half an hour; a clock that was set back doesn't forbid it for longer. */
export const autoRestartAllowed = (last: number | null, now: number): boolean =>
  last === null || now < last || now - last >= AUTO_RESTART_GAP_MS;

/** How the application is started again: with its switches, but without files and links. */
export function relaunchOptions(
  packaged: boolean,
  words: readonly string[],
  appImage: string | undefined,
): { program?: string; arguments?: readonly string[] } {
  // The profile's folder may stand behind its switch, as a word of its own.
  const switches = words.filter(
    (word, at) => word.startsWith('--') || words[at - 1] === '--user-data-dir',
  );
  // The file itself: what it is mounted as goes away when this copy ends.
  const program = packaged && appImage?.startsWith('/') ? appImage : null;
  return { arguments: switches, ...(program !== null && { program }) };
}
