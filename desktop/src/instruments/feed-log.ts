import type { NmeaFeedStatus } from '../../../src/instruments/feeds/feed-records.ts';
import { elapsedMs } from '../../../src/lib/elapsed.ts';
import { Alarm, systemTiming, type Timing } from './feeds/timing.ts';

/** A flaky link comes and goes every few seconds: its comings get a line this often. */
const HOLD_MS = 600_000;
const SILENT = 'silent, still open';

/** Turns the states of the instrument feed into few log lines. */
export class FeedLog {
  readonly #write: (line: string) => void;
  readonly #timing: Timing;
  readonly #flush: Alarm;
  #current: { transport: string; key: string } | null = null;
  /** The last state written. */
  #logged: string | null = null;
  /** What happened since then without a line. */
  #repeats = 0;
  #changes = 0;
  #silentLoggedAt = Number.NEGATIVE_INFINITY;
  #tcpOpenLoggedAt = Number.NEGATIVE_INFINITY;

  constructor(write: (line: string) => void, timing: Timing = systemTiming) {
    this.#write = write;
    this.#timing = timing;
    this.#flush = new Alarm(timing);
  }

  /** `transport`: where the state comes from, such as "tcp" or "automatic". */
  next(transport: string, status: NmeaFeedStatus): void {
    const key = feedKey(status);
    if (!key) return;
    const previous = this.#current?.key;
    this.#current = { transport, key };
    if (key === previous) {
      this.#repeats++;
      return;
    }
    const heldMs = this.#holdOf(transport, key, previous);
    if (heldMs > 0) {
      this.#changes++;
      if (!this.#flush.isSet) this.#flush.set(heldMs, () => this.#writeHeld());
    } else if (key === this.#logged) this.#changes++;
    else this.#writeLine(transport, key);
  }

  dispose(): void {
    this.#flush.cancel();
  }

  /** How long a line has to wait; 0 when it may be written. */
  #holdOf(transport: string, key: string, previous = ''): number {
    const reopened = transport === 'tcp' && key === 'open' && previous.startsWith('closed');
    if (key !== SILENT && !reopened) return 0;
    const loggedAt = key === SILENT ? this.#silentLoggedAt : this.#tcpOpenLoggedAt;
    return HOLD_MS - Math.min(elapsedMs(loggedAt, this.#timing.now()), HOLD_MS);
  }

  #writeHeld(): void {
    if (!this.#current) return;
    const { transport, key } = this.#current;
    if (this.#changes > 0 || key !== this.#logged) this.#writeLine(transport, key);
  }

  #writeLine(transport: string, key: string): void {
    const notLogged = describeNotLogged(this.#changes, this.#repeats);
    this.#logged = key;
    this.#changes = 0;
    this.#repeats = 0;
    if (key === SILENT) this.#silentLoggedAt = this.#timing.now();
    if (transport === 'tcp' && key === 'open') this.#tcpOpenLoggedAt = this.#timing.now();
    this.#write(`${transport}: ${key}${notLogged}`);
  }
}

/** The word for a state; null for those that get no line. */
function feedKey(status: NmeaFeedStatus): string | null {
  switch (status.kind) {
    case 'open':
      return status.quietSince === undefined ? 'open' : SILENT;
    case 'closed':
      return `closed (${/^[a-z-]{1,40}$/i.test(status.reason) ? status.reason : '?'})`;
    case 'off':
      return 'off';
    case 'connecting':
      return null;
  }
}

function describeNotLogged(changes: number, repeats: number): string {
  if (changes > 0) {
    const changed = `${changes} ${changes === 1 ? 'change' : 'changes'} of state`;
    const repeated = repeats > 0 ? ` and ${repeats} repeats` : '';
    return ` (${changed}${repeated} not logged since the previous line)`;
  }
  return repeats > 0 ? ` (the last state repeated ${repeats} more times)` : '';
}
