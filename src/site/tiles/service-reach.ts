import { createValueStore } from '../../lib/value-store.ts';
import { DEFAULT_REGION } from '../../portrayal/catalogue/tile-sets.ts';
import { RESOLVED_TILE_BASE_URL } from './tile-base-url.ts';

const ASK_AGAIN_MS = 10_000;
const PATIENCE_MS = 8_000;

/**
 * Whether an open chart is cut off from the tile service. A tile that fails for want of a network
 * raises the question; the answer then stands until the service itself is heard again, whatever
 * stored tiles the chart finds meanwhile.
 */
export class ServiceReach {
  readonly isCutOff = createValueStore(false);
  readonly #answers: () => Promise<boolean>;
  #asking: Promise<void> | null = null;
  #isStopped = false;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(answers = tileServiceAnswers) {
    this.#answers = answers;
  }

  /** Settles with the answer; who asks meanwhile shares it. */
  ask(): Promise<void> {
    this.#asking ??= this.#ask().finally(() => {
      this.#asking = null;
    });
    return this.#asking;
  }

  async #ask(): Promise<void> {
    if (this.#isStopped) return;
    clearTimeout(this.#timer);
    const isThere = await this.#answers();
    if (this.#isStopped) return;
    this.isCutOff.set(!isThere);
    if (!isThere) this.#timer = setTimeout(() => this.ask(), ASK_AGAIN_MS);
  }

  stop(): void {
    this.#isStopped = true;
    clearTimeout(this.#timer);
  }
}

/**
 * Any answer will do. The worker that keeps tiles leaves this kind of request to the network, and a
 * login page on the way may not be read from here.
 */
export async function tileServiceAnswers(): Promise<boolean> {
  const address = `${RESOLVED_TILE_BASE_URL.replace(/\/+$/, '')}/v1/tiles/${DEFAULT_REGION}/tiles.json`;
  const signal = AbortSignal.timeout(PATIENCE_MS);
  return fetch(address, { method: 'HEAD', cache: 'no-store', signal }).then(
    () => true,
    () => false,
  );
}
