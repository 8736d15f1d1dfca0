import {
  type Drawing,
  MIN_REASK_MS,
  type ReconnectState,
  reconnectDelayMs,
} from './reconnect-policy.ts';
import { isTransientMintFailure, TileAccessError } from './tile-access-error.ts';
import { ScopedStore, scopeKey, type TileScope } from './tile-scope.ts';

type Timer = ReturnType<typeof setTimeout>;

interface Entry {
  scope: TileScope;
  drew: Drawing;
  phase: ReconnectState['phase'];
  /** Failed probes since the entry began to wait or was last woken. */
  attempt: number;
  timer?: Timer;
  probing: boolean;
  lastAskAt: number;
  starved: boolean;
  starveTimer?: Timer;
}

interface Surroundings {
  /** Asks the broker for a token that works now. */
  ask(scope: TileScope): Promise<unknown>;
  /** How long the token in hand still signs requests. */
  signsForMs(scope: TileScope): number;
  /** Calls back whenever the network may have become better. */
  onWake(listener: () => void): void;
  /** Calls back when the account server has answered. */
  onSession(listener: () => void): void;
}

/** Charts whose broker does not answer: it is asked until it does, and the screen is told. */
export class Reconnects {
  readonly states = new ScopedStore<ReconnectState>();
  readonly #around: Surroundings;
  readonly #entries = new Map<string, Entry>();
  /** Refusals that came after the chart had been drawn; the next mint reports them. */
  readonly #lateRefusals = new Map<string, unknown>();
  /** Whose next mints hear the broker out, because its last answer came too late to be seen. */
  readonly #mustHear = new Set<string>();
  #watchesNetwork = false;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  has(scope: TileScope): boolean {
    return this.#entries.has(scopeKey(scope));
  }

  /** Begins or goes on asking. An existing entry keeps its drawing unless `replace` is set. */
  wait(scope: TileScope, drew: Drawing, { replace = false } = {}): void {
    const key = scopeKey(scope);
    const entry = this.#entries.get(key) ?? newEntry(scope, drew);
    this.#entries.set(key, entry);
    entry.phase = 'waiting';
    if (replace) entry.drew = drew;
    this.#watchNetwork();
    if (!entry.probing && entry.timer === undefined) this.#scheduleProbe(entry);
    if (entry.drew === 'live') this.#scheduleStarveCheck(entry);
    this.#publish(entry);
  }

  refuse(scope: TileScope, drew: Drawing): void {
    this.#drop(scope);
    const entry: Entry = { ...newEntry(scope, drew), phase: 'refused', lastAskAt: Date.now() };
    this.#entries.set(scopeKey(scope), entry);
    this.#publish(entry);
  }

  end(scope: TileScope): void {
    this.#drop(scope);
    if (this.states.read(scope)) this.states.write(scope, null);
  }

  /** Ends what has been answered; an entry that waits goes on. */
  settle(scope: TileScope): void {
    if (this.#entries.get(scopeKey(scope))?.phase !== 'waiting') this.end(scope);
  }

  /** The pack that was drawn for want of a network is gone, and the chart with it. */
  losePack(scope: TileScope): void {
    const entry = this.#entries.get(scopeKey(scope));
    if (entry?.drew !== 'pack') return;
    entry.drew = 'world';
    this.#publish(entry);
  }

  /** There is a pack after all, for a chart that was made without one: it is made anew. */
  findPack(scope: TileScope): void {
    const entry = this.#entries.get(scopeKey(scope));
    if (entry?.phase !== 'waiting') return;
    if (entry.drew === 'stored') entry.drew = 'world';
    if (entry.drew !== 'world' && entry.drew !== 'nothing') return;
    entry.phase = 'back';
    this.#cancelProbe(entry);
    this.#publish(entry);
  }

  /** The chart is drawn, and the broker's first answer is still under way. */
  watch(scope: TileScope, minting: Promise<unknown>): void {
    const entry = this.#entries.get(scopeKey(scope));
    const awaited = () =>
      entry && this.#isCurrent(entry) && entry.drew === 'unheard' && entry.phase === 'waiting'
        ? entry
        : null;
    minting.then(
      () => {
        const waiting = awaited();
        if (waiting) void this.#probe(waiting);
      },
      (failure) => {
        const waiting = awaited();
        if (waiting && !isNetworkError(failure)) this.#refused(waiting, failure);
      },
    );
  }

  /** Hands over a refusal that nobody has seen yet. */
  takeLateRefusal(scope: TileScope): { failure: unknown } | null {
    const key = scopeKey(scope);
    if (!this.#lateRefusals.has(key)) return null;
    const failure = this.#lateRefusals.get(key);
    this.#lateRefusals.delete(key);
    this.#mustHear.add(key);
    this.end(scope);
    return { failure };
  }

  mustHear(scope: TileScope): boolean {
    return this.#mustHear.has(scopeKey(scope));
  }

  /** A mint has brought a token. */
  heard(scope: TileScope): void {
    this.#mustHear.delete(scopeKey(scope));
    this.end(scope);
  }

  clear(): void {
    for (const { scope } of [...this.#entries.values()]) this.#drop(scope);
    this.#lateRefusals.clear();
    this.#mustHear.clear();
    this.states.clear();
  }

  #isCurrent(entry: Entry): boolean {
    return this.#entries.get(scopeKey(entry.scope)) === entry;
  }

  #drop(scope: TileScope): void {
    const entry = this.#entries.get(scopeKey(scope));
    clearTimeout(entry?.timer);
    clearTimeout(entry?.starveTimer);
    this.#entries.delete(scopeKey(scope));
  }

  #scheduleProbe(entry: Entry): void {
    entry.timer = setTimeout(() => this.#probe(entry), reconnectDelayMs(entry.attempt));
  }

  #cancelProbe(entry: Entry): void {
    clearTimeout(entry.timer);
    entry.timer = undefined;
  }

  async #probe(entry: Entry): Promise<void> {
    this.#cancelProbe(entry);
    if (entry.phase !== 'waiting' || entry.probing) return;
    entry.probing = true;
    entry.lastAskAt = Date.now();
    const answer = await this.#around.ask(entry.scope).then(
      () => null,
      (failure: unknown) => ({ failure }),
    );
    if (!this.#isCurrent(entry)) return;
    entry.probing = false;
    if (!answer) {
      entry.phase = 'back';
      entry.starved = false;
      clearTimeout(entry.starveTimer);
      entry.starveTimer = undefined;
      this.#publish(entry);
    } else if (isWorthAskingAgain(entry.drew, answer.failure)) {
      entry.attempt += 1;
      this.#scheduleProbe(entry);
    } else {
      this.#refused(entry, answer.failure);
    }
  }

  #refused(entry: Entry, failure: unknown): void {
    if (entry.drew === 'unheard') this.#lateRefusals.set(scopeKey(entry.scope), failure);
    this.#cancelProbe(entry);
    entry.phase = 'refused';
    this.#publish(entry);
  }

  #scheduleStarveCheck(entry: Entry): void {
    if (entry.starveTimer !== undefined || entry.starved) return;
    entry.starveTimer = setTimeout(() => {
      entry.starveTimer = undefined;
      if (!this.#isCurrent(entry) || entry.phase !== 'waiting') return;
      entry.starved = true;
      this.#publish(entry);
    }, this.#around.signsForMs(entry.scope));
  }

  #watchNetwork(): void {
    if (this.#watchesNetwork) return;
    this.#watchesNetwork = true;
    this.#around.onWake(() => this.#wake(MIN_REASK_MS));
    this.#around.onSession(() => this.#wake(0));
  }

  #wake(leastMs: number): void {
    for (const entry of this.#entries.values()) {
      if (entry.phase !== 'waiting' || entry.probing) continue;
      const sinceMs = Date.now() - entry.lastAskAt;
      if (sinceMs < leastMs && reconnectDelayMs(entry.attempt) <= leastMs) continue;
      entry.attempt = 0;
      this.#cancelProbe(entry);
      if (sinceMs >= leastMs) void this.#probe(entry);
      else entry.timer = setTimeout(() => this.#probe(entry), leastMs - Math.max(0, sinceMs));
    }
  }

  #publish({ scope, drew, phase, starved }: Entry): void {
    const shown = this.states.read(scope);
    if (shown?.drew === drew && shown.phase === phase && Boolean(shown.starved) === starved) return;
    this.states.write(scope, { drew, phase, ...(starved && { starved }) });
  }
}

const newEntry = (scope: TileScope, drew: Drawing): Entry => ({
  scope,
  drew,
  phase: 'waiting',
  attempt: 0,
  probing: false,
  lastAskAt: 0,
  starved: false,
});

export const isNetworkError = (failure: unknown): boolean =>
  failure instanceof TileAccessError && failure.code === 'network_error';

/** A chart that is well drawn can wait for a broker in trouble; another one needs to know. */
function isWorthAskingAgain(drew: Drawing, failure: unknown): boolean {
  if (isNetworkError(failure)) return true;
  const isWellDrawn = ['live', 'chosen', 'pack', 'stored'].includes(drew);
  return isWellDrawn && isTransientMintFailure(failure);
}
