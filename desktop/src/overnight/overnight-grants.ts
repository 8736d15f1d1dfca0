import { OVERNIGHT_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import { isRecord } from '../../../src/lib/unknown-values.ts';
import type { Sender, ShellPage } from '../../shell/shell.ts';
import { pushTo } from '../channels/broadcast.ts';
import { hostMatches, hostPattern } from '../chart-store/r2-cors.ts';
import type { OvernightGrant, OvernightJob } from './overnight-gate.ts';

/** What the chart page got of the offline service for a download. */
export type OvernightGrantAnswer =
  | { kind: 'granted'; url: string; grant: OvernightGrant }
  | { kind: 'refused'; note: string }
  | { kind: 'unreachable' }
  /** Nobody is there who could ask. */
  | { kind: 'no-app' };

const ANSWER_MS = 60_000;
const LONGEST_NOTE = 400;
const LONGEST_ID = 200;
const NO_APP = { kind: 'no-app' } as const;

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

export function readGrantAnswer(value: unknown): OvernightGrantAnswer {
  if (!isRecord(value)) return NO_APP;
  const { kind, note, url, grant } = value;
  if (kind === 'refused' && typeof note === 'string') {
    return { kind, note: note.slice(0, LONGEST_NOTE) };
  }
  if (kind === 'unreachable') return { kind };
  if (kind !== 'granted' || typeof url !== 'string' || !isRecord(grant)) return NO_APP;
  const { buildId, path, bytes, sha256, resumeFrom } = grant;
  const isSound =
    typeof buildId === 'string' &&
    typeof path === 'string' &&
    Number.isSafeInteger(bytes) &&
    Number.isSafeInteger(resumeFrom) &&
    (resumeFrom as number) >= 0 &&
    (typeof sha256 === 'string' || sha256 === null);
  return isSound
    ? { kind, url, grant: { buildId, path, bytes, sha256, resumeFrom } as OvernightGrant }
    : NO_APP;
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
