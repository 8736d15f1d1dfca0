import type { Dice } from '../../lib/dice.fixture.ts';
import { type NetClient, webNet } from '../device/net-client.ts';

/** A line that is cut before a request, or before its answer; a request may also arrive much later. */
export class BadLine implements NetClient {
  isBad = false;
  readonly #dice: Dice;
  readonly #late: (() => Promise<unknown>)[] = [];

  constructor(dice: Dice) {
    this.#dice = dice;
  }

  async request(request: Parameters<NetClient['request']>[0]) {
    const luck = this.isBad ? this.#dice.next() : 1;
    if (luck < 0.2) throw new Error('cut before');
    if (luck < 0.4) {
      await webNet.request(request);
      throw new Error('the answer is lost');
    }
    if (luck < 0.6) {
      this.#late.push(() => webNet.request(request));
      throw new Error('given up, and on its way');
    }
    return webNet.request(request);
  }

  async deliverLate(): Promise<void> {
    for (const arrive of this.#late.splice(0)) await arrive();
  }
}
