import { DEFAULT_REGION } from '../../portrayal/catalogue/tile-sets.ts';
import { tileUrl } from '../../portrayal/catalogue/tile-sources.ts';
import { isStillHere } from '../auth/acknowledgement.ts';
import { readSessionReach } from '../auth/session-reach.ts';
import { SESSION_EVENT } from '../auth/signed-in-identity.ts';
import { mirlAnonKey, mirlClient, mirlFunctionsUrl } from '../backend/backend.ts';
import { onPageVisible } from '../device/page-hidden.ts';
import type { ChartSourceChoice } from './packs/chart-source.ts';
import { subscribePacksChanged } from './packs/pack-changes.ts';
import {
  clearPackReaders,
  type OtherTiles,
  packTileUrl,
  setOtherTiles,
  unmountPackReader,
} from './packs/pack-protocol.ts';
import { onNetworkChange } from './page-signals.ts';
import type { ReconnectState } from './reconnect-policy.ts';
import { ChartAccess, type TileTokenProvider } from './tile-access.ts';
import { RESOLVED_TILE_BASE_URL } from './tile-base-url.ts';
import type { TileScope } from './tile-scope.ts';
import { type MintedTileToken, TileTokenBroker } from './tile-token-broker.ts';
import { readStoredBuilds } from './tile-worker.ts';
import { openWorldBasemap, type WorldBasemap } from './world-basemap.ts';

export type { BuildTags } from './build-tags.ts';
export type { ReconnectState } from './reconnect-policy.ts';
export type { TileAccess, TileTokenProvider } from './tile-access.ts';
export { TileAccessError } from './tile-access-error.ts';
export type { MintedTileToken } from './tile-token-broker.ts';
export { DEFAULT_REGION };

const broker = new TileTokenBroker({
  functionsUrl: mirlClient && mirlFunctionsUrl,
  anonKey: mirlAnonKey,
  isOffline: () => navigator.onLine === false,
  readSessionReach,
  isStillHere,
  fetch: (...request) => fetch(...request),
});

/** This page's access to charts. */
const access = new ChartAccess({
  mint: (scope, fresh) => broker.mintTileTokenWithRetry(scope, fresh),
  chooseSource: resolveSourceChoice,
  openWorldBasemap,
  readStoredBuilds,
  packTileUrl,
  unmountPacks: unmountPackReader,
  onPageVisible,
  onPacksChange: subscribePacksChanged,
  onNetworkChange,
  onSession: (listener) => window.addEventListener(SESSION_EVENT, listener),
});

export const createMirlTokenProvider = (
  userId: string,
  region: string = DEFAULT_REGION,
  options?: { preferPack?: boolean },
): TileTokenProvider => access.provider({ userId, region }, options);

/** A token for requests of one's own; it stays valid for at least a minute. */
export const getMirlTileToken = (
  userId: string,
  region: string,
  options?: { fresh?: boolean },
): Promise<MintedTileToken> => access.tokens.get({ userId, region }, options);

export const readChartSource = (userId: string, region: string): ChartSourceChoice | null =>
  access.sources.read({ userId, region });
export const subscribeChartSource = access.sources.subscribe;

export const readBaseBundle = (userId: string, region: string): WorldBasemap | null =>
  access.baseBundles.read({ userId, region });
export const subscribeBaseBundle = access.baseBundles.subscribe;

export const readReconnect = (userId: string, region: string): ReconnectState | null =>
  access.reconnects.states.read({ userId, region });
export const subscribeReconnect = access.reconnects.states.subscribe;

/** Ends the story of a broken connection that has been dealt with; one that still waits goes on. */
export const settleReconnect = (userId: string, region: string): void =>
  access.reconnects.settle({ userId, region });

/** Drops all tokens; to be called at sign-out. */
export function clearMirlTileTokens(): void {
  access.clear();
  clearPackReaders();
}

async function resolveSourceChoice(
  { userId, region }: TileScope,
  liveBuildTag: string | null,
  preferPack: boolean,
): Promise<ChartSourceChoice | null> {
  try {
    const [{ resolveChartSource }, { hostPlatform: platform }] = await Promise.all([
      import('./packs/chart-source.ts'),
      import('../storage/host-platform.ts'),
    ]);
    const choice = await resolveChartSource({
      platform,
      userId,
      region,
      liveBuildTag,
      preferPack,
    });
    // Whoever wants the charts of the device gets no others, but no hole where the disk has a fault.
    const onlyUnreadable = choice.reason === 'chosen';
    setOtherTiles(region, liveTiles({ userId, region }), { onlyUnreadable });
    return choice;
  } catch (failure) {
    console.warn('[offline] could not resolve a chart pack; using the network', failure);
    return null;
  }
}

/** What the tile service has, for a chart whose packs hold only a part of its tile set. */
const liveTiles =
  (scope: TileScope): OtherTiles =>
  async ({ z, x, y }) => {
    const { region } = scope;
    const held = access.tokens.peek(scope);
    // Without a token the tiles that are kept from earlier can still answer.
    const builds = held?.buildTags ?? (await readStoredBuilds(region));
    const template = tileUrl(
      ...([RESOLVED_TILE_BASE_URL.replace(/\/+$/, ''), region, 'mvt', builds?.[region]] as const),
    );
    const url = template
      .replace('{z}', String(z))
      .replace('{x}', String(x))
      .replace('{y}', String(y));
    const answer = await fetch(url, {
      headers: held ? { Authorization: `Bearer ${held.token}` } : {},
    });
    if (answer.ok) return answer.arrayBuffer();
    const { status } = answer;
    throw Object.assign(new Error(`the tile service answered ${status}`), { status });
  };
