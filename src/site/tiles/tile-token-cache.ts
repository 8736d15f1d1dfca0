import { isTransientMintFailure, signInNeeded, TileAccessError } from './tile-access-error.ts';
import { scopeKey, type TileScope } from './tile-scope.ts';
import type { MintedTileToken } from './tile-token-broker.ts';

interface Entry {
  scope: TileScope;
  value: MintedTileToken;
  /** Both by this device's clock, in seconds since the epoch. */
  mintedAt: number;
  endsAt: number;
  timer?: ReturnType<typeof setTimeout>;
  refreshing: boolean;
  /** The broker refused a refresh of this token once. */
  refused: boolean;
}

interface Surroundings {
  mint(scope: TileScope, fresh: boolean): Promise<MintedTileToken>;
  onPageVisible(listener: () => void): void;
  /** What happens to a chart whose token could not be refreshed. */
  reconnects: {
    has(scope: TileScope): boolean;
    /** The broker is out of reach: ask again until it answers. */
    refreshFailed(scope: TileScope): void;
    /** The new token came after the old one had run out. */
    refreshedLate(scope: TileScope): void;
    /** The broker gives no more tokens. */
    refreshRefused(scope: TileScope): void;
  };
}

/** A token with less left is not handed to new callers, and is refreshed. */
const REFRESH_BEFORE_S = 60;
const LAST_CHANCE_BEFORE_S = 20;
/** A token with less left no longer signs requests. */
const SIGNS_UNTIL_S = 5;
/** What a token is taken to live when the device's clock is too wrong to tell. */
const LIFE_BY_WRONG_CLOCK_S = 300;
/** Tiles that were signed before a token came may still be refused so long after it. */
const UNDISPUTED_S = 60;
/** A clock that is set right meanwhile is noticed after so long. */
const LONGEST_TIMER_MS = 60_000;

const nowSeconds = (): number => Math.floor(Date.now() / 1000);

/** The page's tile tokens, each refreshed before it expires. They are never written to storage. */
export class TileTokenCache {
  readonly #around: Surroundings;
  readonly #entries = new Map<string, Entry>();
  readonly #inFlight = new Map<string, Promise<MintedTileToken>>();
  #watchesPage = false;
  /** Tokens end before their time by this device's clock. */
  #clockIsSlow = false;
  /** Grows at every sign-out; what was begun under an earlier number belongs to nobody. */
  #generation = 0;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  get generation(): number {
    return this.#generation;
  }

  async get(scope: TileScope, { fresh = false } = {}): Promise<MintedTileToken> {
    return this.#held(scope, REFRESH_BEFORE_S) ?? this.#mint(scope, fresh);
  }

  /** The token that can sign a request now; never asks the broker. */
  peek(scope: TileScope): MintedTileToken | null {
    return this.#held(scope, SIGNS_UNTIL_S);
  }

  /** How long requests can still be signed. */
  signsForMs(scope: TileScope): number {
    const { endsAt } = this.#entries.get(scopeKey(scope)) ?? { endsAt: 0 };
    return Math.max(0, endsAt - SIGNS_UNTIL_S - nowSeconds()) * 1000;
  }

  /** The tile service takes the token in hand for one that has run out. */
  refused(scope: TileScope): void {
    const entry = this.#entries.get(scopeKey(scope));
    const now = nowSeconds();
    // A clock that has been set back since is no sign of a new token.
    if (!entry || entry.endsAt <= now || Math.abs(now - entry.mintedAt) < UNDISPUTED_S) return;
    this.#clockIsSlow = true;
    entry.endsAt = now;
    void this.#refresh(entry);
  }

  /** The next one is asked for anew. */
  drop(scope: TileScope): void {
    clearTimeout(this.#entries.get(scopeKey(scope))?.timer);
    this.#entries.delete(scopeKey(scope));
  }

  clear(): void {
    this.#generation += 1;
    for (const { timer } of this.#entries.values()) clearTimeout(timer);
    this.#entries.clear();
    this.#inFlight.clear();
  }

  #held(scope: TileScope, atLeastSeconds: number): MintedTileToken | null {
    const entry = this.#entries.get(scopeKey(scope));
    return entry && entry.endsAt - nowSeconds() > atLeastSeconds ? entry.value : null;
  }

  /** Callers that ask while the broker is being asked share its answer. */
  #mint(scope: TileScope, fresh: boolean): Promise<MintedTileToken> {
    const key = scopeKey(scope);
    const running = this.#inFlight.get(key);
    if (running) return running;
    const generation = this.#generation;
    const minting = this.#around
      .mint(scope, fresh)
      .finally(() => {
        if (this.#generation !== generation) throw signInNeeded(401);
        this.#inFlight.delete(key);
      })
      .then((value) => {
        this.#store(scope, value);
        return value;
      });
    this.#inFlight.set(key, minting);
    return minting;
  }

  #store(scope: TileScope, value: MintedTileToken): void {
    clearTimeout(this.#entries.get(scopeKey(scope))?.timer);
    const mintedAt = nowSeconds();
    const endsAt = this.#endByOwnClock(value.expiresAt, mintedAt);
    const entry: Entry = { scope, value, mintedAt, endsAt, refreshing: false, refused: false };
    this.#entries.set(scopeKey(scope), entry);
    this.#refreshAt(entry, endsAt - REFRESH_BEFORE_S);
    if (this.#watchesPage) return;
    this.#watchesPage = true;
    // Timers of a page in the background, or of a sleeping machine, come late.
    this.#around.onPageVisible(() => {
      for (const held of this.#entries.values()) {
        if (held.endsAt - nowSeconds() < REFRESH_BEFORE_S) void this.#refresh(held);
      }
    });
  }

  #endByOwnClock(expiresAt: number, now: number): number {
    // A new token that has run out already shows that the clock is ahead.
    const clockIsAhead = expiresAt - now <= SIGNS_UNTIL_S;
    const isWrong = clockIsAhead || this.#clockIsSlow;
    return isWrong ? now + LIFE_BY_WRONG_CLOCK_S : expiresAt;
  }

  /** False when that moment has passed. */
  #refreshAt(entry: Entry, atSeconds: number): boolean {
    const ms = (atSeconds - nowSeconds()) * 1000;
    if (ms <= 0) return false;
    const act = () => this.#refreshAt(entry, atSeconds) || void this.#refresh(entry);
    entry.timer = setTimeout(act, Math.min(ms, LONGEST_TIMER_MS));
    return true;
  }

  async #refresh(entry: Entry): Promise<void> {
    if (entry.refreshing) return;
    entry.refreshing = true;
    clearTimeout(entry.timer);
    const { scope } = entry;
    const hasRunOut = this.peek(scope) === null;
    try {
      await this.#mint(scope, false);
      // Tiles that were asked for meanwhile went unsigned and failed.
      if (hasRunOut) this.#around.reconnects.refreshedLate(scope);
    } catch (failure) {
      entry.refreshing = false;
      // After a sign-out, or when a newer token has come, nobody needs to know.
      if (this.#entries.get(scopeKey(scope)) !== entry) return;
      if (isTransientMintFailure(failure)) this.#retryLater(entry, failure);
      else this.#giveUp(entry, failure);
    }
  }

  #retryLater({ scope }: Entry, failure: unknown): void {
    const { reconnects } = this.#around;
    if (!reconnects.has(scope)) {
      console.warn(
        `[chart-token] could not refresh the chart token (${labelOf(failure)}) — asking again`,
      );
    }
    reconnects.refreshFailed(scope);
  }

  /** The first refusal may be a passing fault of the broker; the second is believed. */
  #giveUp(entry: Entry, failure: unknown): void {
    const again = entry.refused ? ' again' : '';
    console.warn(`[chart-token] the broker refused a token refresh (${labelOf(failure)})${again}`);
    if (!entry.refused && this.#refreshAt(entry, entry.endsAt - LAST_CHANCE_BEFORE_S)) {
      entry.refused = true;
      return;
    }
    this.#entries.delete(scopeKey(entry.scope));
    this.#around.reconnects.refreshRefused(entry.scope);
  }
}

function labelOf(failure: unknown): string {
  if (!(failure instanceof TileAccessError)) return 'unexpected';
  return failure.status ? `${failure.code} ${failure.status}` : failure.code;
}
