import { Alarm, systemTiming, type Timing } from '../feeds/timing.ts';
import type { InstrumentRecord } from '../instrument-registry.ts';

const FIRST_WAIT_MS = 10_000;
const LONGEST_WAIT_MS = 300_000;

/**
 * An instrument that was switched off, or read by another program, when it was looked at is looked at
 * again. Ever more rarely: each look holds the port and changes its speed.
 */
export class SecondLooks {
  readonly #look: (id: string) => Promise<void>;
  readonly #timing: Timing;
  readonly #waits = new Map<string, Alarm>();

  constructor(look: (id: string) => Promise<void>, timing: Timing = systemTiming) {
    this.#look = look;
    this.#timing = timing;
  }

  /** `sources`: all that are known now. */
  follow(sources: readonly Pick<InstrumentRecord, 'id' | 'transport' | 'state'>[]): void {
    const unread = sources.filter(
      ({ transport, state }) => transport === 'serial' && state !== 'identified',
    );
    for (const id of this.#waits.keys())
      if (!unread.some((source) => source.id === id)) this.#forget(id);
    for (const { id } of unread) {
      if (this.#waits.has(id)) continue;
      const wait = new Alarm(this.#timing);
      this.#waits.set(id, wait);
      this.#lookAfter(FIRST_WAIT_MS, id, wait);
    }
  }

  stop(): void {
    for (const id of this.#waits.keys()) this.#forget(id);
  }

  #lookAfter(ms: number, id: string, wait: Alarm): void {
    wait.set(ms, async () => {
      await this.#look(id);
      if (this.#waits.get(id) === wait)
        this.#lookAfter(Math.min(ms * 2, LONGEST_WAIT_MS), id, wait);
    });
  }

  #forget(id: string): void {
    this.#waits.get(id)?.cancel();
    this.#waits.delete(id);
  }
}
