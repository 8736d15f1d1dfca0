import type { NetworkLookResult } from '../../../../src/instruments/feeds/feed-records.ts';
import { Alarm, systemTiming, type Timing } from '../feeds/timing.ts';
import { NETWORK_LOOK_DEADLINE_MS } from '../network-look-words.ts';

/** What a look over the network has come to. */
export interface NetworkFinds {
  /** The sources that can be read, those among them that are being read now. */
  found: number;
  /** False when the time ran out before every address was asked. */
  isWhole: boolean;
}

/** Looks over the network when the user asks for it, once at a time, and answers within a limit. */
export class NetworkLook {
  readonly #run: () => Promise<NetworkFinds>;
  readonly #timing: Timing;
  #underWay: Promise<NetworkLookResult> | null = null;

  constructor(run: () => Promise<NetworkFinds>, timing: Timing = systemTiming) {
    this.#run = run;
    this.#timing = timing;
  }

  /** Who asks while a look is under way shares it. Fails when the look does. */
  look(): Promise<NetworkLookResult> {
    this.#underWay ??= this.#look().finally(() => {
      this.#underWay = null;
    });
    return this.#underWay;
  }

  async #look(): Promise<NetworkLookResult> {
    const startedAt = this.#timing.now();
    const deadline = new Alarm(this.#timing);
    const late = new Promise<null>((resolve) => {
      deadline.set(NETWORK_LOOK_DEADLINE_MS, () => resolve(null));
    });
    try {
      // A look that takes longer goes on: what it finds still joins the inventory.
      const finds = await Promise.race([this.#run(), late]);
      return {
        found: finds?.found ?? 0,
        ms: Math.max(this.#timing.now() - startedAt, 0),
        ended: finds?.isWhole ? 'complete' : 'timeLimit',
      };
    } finally {
      deadline.cancel();
    }
  }
}
