import type { NmeaFeedStatus } from '../../../../src/instruments/feeds/feed-records.ts';
import { elapsedMs } from '../../../../src/lib/elapsed.ts';
import { Alarm, type Timing } from './timing.ts';

type OpenStatus = Extract<NmeaFeedStatus, { kind: 'open' }>;

/** Publishes an open feed's state: open, quiet once nothing was heard for a while, open again. */
export class QuietWatch {
  readonly #timing: Timing;
  readonly #quietAfterMs: number;
  readonly #publish: (status: OpenStatus) => void;
  readonly #alarm: Alarm;
  #since = 0;
  #heardAt = 0;
  #isQuiet = false;

  constructor(timing: Timing, quietAfterMs: number, publish: (status: OpenStatus) => void) {
    this.#timing = timing;
    this.#quietAfterMs = quietAfterMs;
    this.#publish = publish;
    this.#alarm = new Alarm(timing);
  }

  /** The feed is open. `heardAt`: its last sign of life, when that came before. */
  begin(heardAt?: number): void {
    this.#since = this.#timing.now();
    this.#heardAt = heardAt ?? this.#since;
    const waited = elapsedMs(this.#heardAt, this.#since);
    if (waited < this.#quietAfterMs) {
      this.#alarm.set(this.#quietAfterMs - waited, () => this.#fallQuiet());
      this.#publish({ kind: 'open', since: this.#since });
    } else this.#fallQuiet();
  }

  get heardAt(): number {
    return this.#heardAt;
  }

  get isQuiet(): boolean {
    return this.#isQuiet;
  }

  heard(): void {
    this.#heardAt = this.#timing.now();
    this.#alarm.set(this.#quietAfterMs, () => this.#fallQuiet());
    if (!this.#isQuiet) return;
    this.#isQuiet = false;
    this.#publish({ kind: 'open', since: this.#since });
  }

  end(): void {
    this.#alarm.cancel();
  }

  #fallQuiet(): void {
    this.#isQuiet = true;
    this.#publish({ kind: 'open', since: this.#since, quietSince: this.#heardAt });
  }
}
