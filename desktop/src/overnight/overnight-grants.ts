import { OVERNIGHT_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import {
  NO_APP,
  type OvernightGrantAnswer,
  readGrantAnswer,
} from '../../../src/desktop-bridge/overnight-grants.ts';
import type { Sender, ShellPage } from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';
import { hostMatches, hostPattern } from '../chart-store/r2-cors.ts';
import type { OvernightJob } from './overnight-gate.ts';

const ANSWER_MS = 60_000;
const LONGEST_ID = 200;

interface GrantWaiter {
  page: ShellPage;
  settle(answer: OvernightGrantAnswer): void;
}

/** The chart page that lends its account to the downloads; the last one to offer it counts. */
export class GrantAgent {
  readonly #onAttached: (isAttached: boolean) => void;
  readonly #waiters = new Map<number, GrantWaiter>();
  #agent: { page: ShellPage; userId: string; endWatch(): void } | null = null;
  #lastId = 0;

  constructor(onAttached: (isAttached: boolean) => void) {
    this.#onAttached = onAttached;
  }

  attach({ page }: Sender, userId: string): void {
    if (userId === '') return;
    this.#agent?.endWatch();
    const endWatch = page.once('destroyed', () => this.detach(page));
    this.#agent = { page, userId: userId.slice(0, LONGEST_ID), endWatch };
    this.#onAttached(true);
  }

  /** Does nothing for a page whose place another one has taken. */
  detach(page: ShellPage): void {
    if (this.#agent?.page !== page) return;
    this.#agent.endWatch();
    this.#agent = null;
    for (const { settle } of [...this.#waiters.values()]) settle(NO_APP);
    this.#onAttached(false);
  }

  askForGrant({ id, userId, bundle, format }: OvernightJob): Promise<OvernightGrantAnswer> {
    const agent = this.#agent;
    if (!agent || agent.page.destroyed || agent.userId !== userId) return Promise.resolve(NO_APP);
    this.#lastId += 1;
    const requestId = this.#lastId;
    return new Promise((resolve) => {
      const timer = setTimeout(() => settle(NO_APP), ANSWER_MS);
      const settle = (answer: OvernightGrantAnswer) => {
        clearTimeout(timer);
        this.#waiters.delete(requestId);
        resolve(answer);
      };
      this.#waiters.set(requestId, { page: agent.page, settle });
      const job = { id, userId, bundle, format };
      pushTo(agent.page, OVERNIGHT_CHANNELS.grantRequest, { requestId, job });
    });
  }

  /** Only the page that was asked can answer; what comes late or twice is ignored. */
  reply({ page }: Sender, { requestId, answer }: { requestId: unknown; answer: unknown }): void {
    const waiter = typeof requestId === 'number' ? this.#waiters.get(requestId) : undefined;
    if (waiter?.page === page) waiter.settle(readGrantAnswer(answer));
  }
}

/** The stores of the maker's packs; in a run from the sources also the place that a test names. */
export const overnightAcceptsUrl =
  (packStores: string, { packaged }: { packaged: boolean }) =>
  (url: string): boolean => {
    const isStore =
      packStores !== '' &&
      url.startsWith('https://') &&
      hostMatches(url, [hostPattern(packStores)]);
    if (isStore || packaged) return isStore;
    const { ZAVO_OVERNIGHT_TEST_ORIGIN: trial } = process.env;
    return Boolean(trial) && url.startsWith(`${trial}/`);
  };
