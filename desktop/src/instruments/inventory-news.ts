import { Alarm, systemTiming, type Timing } from './feeds/timing.ts';

/** Every batch of lines changes when something was last heard: pages need no more than this. */
const LEAST_PAUSE_MS = 250;

/** Tells of changes at once, and of those that come thick and fast a few times a second. */
export class InventoryNews {
  readonly #tell: () => void;
  readonly #pause: Alarm;
  #isDue = false;

  constructor(tell: () => void, timing: Timing = systemTiming) {
    this.#tell = tell;
    this.#pause = new Alarm(timing);
  }

  changed(): void {
    this.#isDue = true;
    if (this.#pause.isSet) return;
    this.#isDue = false;
    this.#pause.set(LEAST_PAUSE_MS, () => {
      if (this.#isDue) this.changed();
    });
    this.#tell();
  }

  dispose(): void {
    this.#pause.cancel();
  }
}
