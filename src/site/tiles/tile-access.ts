import { withinMs } from '../../lib/within-ms.ts';
import type { BuildTags } from './build-tags.ts';
import type { ChartSourceChoice } from './packs/chart-source.ts';
import type { Drawing } from './reconnect-policy.ts';
import { isNetworkError, Reconnects } from './reconnects.ts';
import { signInNeeded, TileAccessError } from './tile-access-error.ts';
import { ScopedStore, scopeKey, type TileScope } from './tile-scope.ts';
import type { MintedTileToken } from './tile-token-broker.ts';
import { TileTokenCache } from './tile-token-cache.ts';
import type { WorldBasemap } from './world-basemap.ts';

/** What a map needs to draw one region for one user. Providers with equal keys are interchangeable. */
export interface TileTokenProvider {
  key: string;
  /** Settles what the chart is drawn from; fails when there is nothing to draw it from. */
  mint(): Promise<TileAccess>;
  /** Signs a tile request or turns it to the device's own charts; nothing for any other address. */
  transformRequest(url: string): { url: string; headers?: Record<string, string> } | undefined;
  canSign(): boolean;
  /** The tile service has refused a request that this provider signed. */
  noteRefusal(): void;
  /** The tile service is out of reach: the charts on the device take its place, if there are any. */
  noteCutOff(): void;
  /** The builds that the tile service has now; null without a token. */
  currentBuildTags(): BuildTags | null;
}

/** Without a token the chart is drawn from the device, and nothing is known of the live builds. */
export interface TileAccess {
  buildTag: string;
  buildTags: BuildTags;
  /** The world basemap that ships with the application, when the chart lies on it. */
  baseBundle?: { tiles: string };
}

export interface AccessSurroundings {
  mint(scope: TileScope, fresh: boolean): Promise<MintedTileToken>;
  /** Null when the device's packs can't be looked at. */
  chooseSource(
    scope: TileScope,
    liveBuildTag: string | null,
    preferPack: boolean,
  ): Promise<ChartSourceChoice | null>;
  openWorldBasemap(): Promise<WorldBasemap | null>;
  /** The builds of which tiles are kept on this device; null when there are none of that region. */
  readStoredBuilds(region: string): Promise<BuildTags | null>;
  /** The address of the same tile in the stored packs of its set. */
  packTileUrl(url: string, source: string): string | null;
  unmountPacks(region: string): void;
  onPacksChange(listener: () => void): void;
  onPageVisible(listener: () => void): void;
  onNetworkChange(listener: () => void): void;
  onSession(listener: () => void): void;
}

/** How long a chart that can be drawn from the device waits for a word of the broker. */
export const OFFLINE_CHOSEN_BROKER_GRACE_MS = 3_000;

/** A tile of the tile service, whatever its host; a group may stand between set and zoom. */
const SIGNED_TILE = /\/v1\/tiles\/\w+(?:\/[a-z][a-z\d-]*)?\/\d+\/\d+\/\d+\.(?:mvt|png)(?:\?.*)?$/i;

/** The wait between two looks at packs that can't be listed. */
const LOOK_AGAIN_MS = 5_000;

type Answer = { token: MintedTileToken } | { failure: unknown };

/** All access of one page to charts: tokens, what is drawn, and the way back to the tile service. */
export class ChartAccess {
  readonly tokens: TileTokenCache;
  readonly reconnects: Reconnects;
  readonly sources = new ScopedStore<ChartSourceChoice>();
  readonly baseBundles = new ScopedStore<WorldBasemap>();
  readonly #around: AccessSurroundings;
  /** Charts whose source has been chosen, by scope; the choice is made anew when its ground changes. */
  readonly #chosen = new Map<string, { scope: TileScope; preferPack: boolean; run: number }>();

  constructor(around: AccessSurroundings) {
    this.#around = around;
    const drawing = (scope: TileScope): Drawing => (this.#drawsPack(scope) ? 'chosen' : 'live');
    this.tokens = new TileTokenCache({
      mint: async (scope, fresh) => {
        const token = await around.mint(scope, fresh);
        this.#noteLiveBuild(scope, token.buildTag);
        return token;
      },
      onPageVisible: around.onPageVisible,
      reconnects: {
        has: (scope) => this.reconnects.has(scope),
        refreshFailed: (scope) => this.reconnects.wait(scope, drawing(scope)),
        refreshedLate: (scope) => this.reconnects.wait(scope, drawing(scope)),
        refreshRefused: (scope) => this.reconnects.refuse(scope, drawing(scope)),
      },
    });
    this.reconnects = new Reconnects({
      ask: (scope) => this.tokens.get(scope, { fresh: true }),
      signsForMs: (scope) => this.tokens.signsForMs(scope),
      onWake: (listener) => {
        around.onNetworkChange(listener);
        around.onPageVisible(listener);
      },
      onSession: around.onSession,
    });
    around.onPacksChange(() => {
      for (const key of this.#chosen.keys()) void this.#chooseAgain(key);
    });
  }

  provider(scope: TileScope, { preferPack = false } = {}): TileTokenProvider {
    const { region } = scope;
    return {
      key: `mirl:${scope.userId}::${region}${preferPack ? '#pack' : ''}`,
      mint: () => this.#mint(scope, preferPack),
      transformRequest: (url) => {
        const packUrl = this.#drawsPack(scope) ? this.#around.packTileUrl(url, region) : null;
        if (packUrl) return { url: packUrl };
        if (!SIGNED_TILE.test(url)) return undefined;
        const held = this.tokens.peek(scope);
        return held ? { url, headers: { Authorization: `Bearer ${held.token}` } } : { url };
      },
      canSign: () => this.tokens.peek(scope) !== null,
      noteRefusal: () => this.tokens.refused(scope),
      noteCutOff: () => void this.#turnToPacks(scope),
      currentBuildTags: () => {
        const tags = this.tokens.peek(scope)?.buildTags;
        if (!tags) return null;
        if (!this.#drawsPack(scope)) return tags;
        return Object.fromEntries(Object.entries(tags).filter(([set]) => set !== region));
      },
    };
  }

  /** At sign-out: nothing of the account's access stays, and nothing under way brings it back. */
  clear(): void {
    this.tokens.clear();
    this.sources.clear();
    this.#chosen.clear();
    this.reconnects.clear();
    this.baseBundles.clear();
  }

  #drawsPack(scope: TileScope): boolean {
    return this.sources.read(scope)?.kind === 'pack';
  }

  /** A pack of what was the newest build steps aside for a newer one. */
  #noteLiveBuild(scope: TileScope, buildTag: string): void {
    const source = this.sources.read(scope);
    if (source?.reason !== 'same-build' || source.pack.buildTag === buildTag) return;
    void this.#chooseAgain(scopeKey(scope), buildTag);
  }

  async #chooseAgain(key: string, liveBuildTag?: string): Promise<void> {
    const chosen = this.#chosen.get(key);
    if (!chosen) return;
    chosen.run += 1;
    const { scope, preferPack, run } = chosen;
    const live = liveBuildTag ?? this.tokens.peek(scope)?.buildTag ?? null;
    const choice = await this.#around.chooseSource(scope, preferPack ? null : live, preferPack);
    const isLatest = this.#chosen.get(key) === chosen && chosen.run === run;
    if (!isLatest) return;
    if (!choice) return this.#lookAgain(key);
    this.sources.write(scope, choice);
    if (choice.reason === 'no-pack') this.reconnects.losePack(scope);
    else if (choice.kind === 'pack') this.reconnects.findPack(scope);
  }

  /** From then on the chart is as one that was opened without a network. */
  async #turnToPacks(scope: TileScope): Promise<void> {
    const chosen = this.#chosen.get(scopeKey(scope));
    const hasTurned = this.sources.read(scope)?.reason === 'no-network';
    if (!chosen || (hasTurned && !this.tokens.peek(scope))) return;
    const choice = await this.#around.chooseSource(scope, null, chosen.preferPack);
    if (choice?.kind !== 'pack' || this.#chosen.get(scopeKey(scope)) !== chosen) return;
    chosen.run += 1;
    // A token that still holds would say that the network is back.
    this.tokens.drop(scope);
    this.reconnects.end(scope);
    this.sources.write(scope, choice);
    this.reconnects.wait(scope, 'pack');
  }

  /** What can't be looked at now, on a slow or a full disk, may be there all the same. */
  #lookAgain(key: string): void {
    const chosen = this.#chosen.get(key);
    const run = chosen?.run;
    setTimeout(() => {
      if (chosen && this.#chosen.get(key) === chosen && chosen.run === run) {
        void this.#chooseAgain(key);
      }
    }, LOOK_AGAIN_MS);
  }

  async #mint(scope: TileScope, preferPack: boolean): Promise<TileAccess> {
    const { reconnects, tokens } = this;
    const late = reconnects.takeLateRefusal(scope);
    if (late) throw late.failure;

    const { generation } = tokens;
    const startedAt = Date.now();
    const minting = tokens.get(scope);
    const answering: Promise<Answer> = minting.then(
      (token) => ({ token }),
      (failure: unknown) => ({ failure }),
    );
    const stored = await this.#around.readStoredBuilds(scope.region);
    const aboard = preferPack ? await this.#lookAboard(scope) : null;
    const isAboard = stored !== null || aboard?.choice?.kind === 'pack';
    const mayDrawFirst = isAboard && !reconnects.mustHear(scope);
    /** Null when the broker let the chart wait too long. */
    const answer = mayDrawFirst ? await withinGrace(answering, startedAt) : await answering;
    const failure = answer && 'failure' in answer ? answer.failure : null;
    const token = answer && 'token' in answer ? answer.token : null;
    if (answer && !token && !isNetworkError(failure)) {
      if (generation === tokens.generation) reconnects.end(scope);
      throw failure;
    }

    const choice =
      aboard?.choice ??
      (await this.#around.chooseSource(scope, token?.buildTag ?? null, preferPack));
    const world = aboard ? aboard.world : token ? null : await this.#around.openWorldBasemap();
    if (generation !== tokens.generation) {
      this.#around.unmountPacks(scope.region);
      throw signInNeeded(401);
    }
    if (token) reconnects.heard(scope);
    if (choice) this.sources.write(scope, choice);
    this.#chosen.set(scopeKey(scope), { scope, preferPack, run: 0 });
    if (!choice) this.#lookAgain(scopeKey(scope));
    this.baseBundles.write(scope, world);
    const baseBundle = world ? { baseBundle: { tiles: world.tiles } } : {};
    if (token) return { buildTag: token.buildTag, buildTags: token.buildTags, ...baseBundle };

    const drew = drawingWithoutToken({ choice, stored, world, heard: answer !== null });
    reconnects.wait(scope, drew, { replace: true });
    if (!answer) reconnects.watch(scope, minting);
    if (drew === 'nothing') throw failure ?? new TileAccessError('network_error', 'mint failed');
    const buildTags = (drew === 'stored' && stored) || {};
    return { buildTag: '', buildTags, ...baseBundle };
  }

  async #lookAboard(scope: TileScope) {
    const [choice, world] = await Promise.all([
      this.#around.chooseSource(scope, null, true),
      this.#around.openWorldBasemap(),
    ]);
    return { choice, world };
  }
}

function withinGrace(answering: Promise<Answer>, startedAt: number): Promise<Answer | null> {
  const left = Math.max(0, startedAt + OFFLINE_CHOSEN_BROKER_GRACE_MS - Date.now());
  return withinMs(left, answering, () => null);
}

function drawingWithoutToken({
  choice,
  stored,
  world,
  heard,
}: {
  choice: ChartSourceChoice | null;
  stored: BuildTags | null;
  world: WorldBasemap | null;
  heard: boolean;
}): Drawing {
  if (choice?.kind === 'pack') {
    if (choice.reason !== 'chosen') return 'pack';
    return heard ? 'chosen' : 'unheard';
  }
  if (stored) return 'stored';
  return world ? 'world' : 'nothing';
}
