import type { Map as RendererMap } from 'maplibre-gl';
import { BackOff } from './back-off.ts';
import { abortTile, reaskVectorTile } from './corrections/tile-requests.ts';
import { inViewTiles, type TilePlace, type TileState } from './renderer-questions.ts';

/** A tile whose request has been out for too long to be believed in. */
export interface StalledTile extends TilePlace {
  sourceId: string;
  key: string;
  openMs: number;
}

interface FoundTile extends StalledTile {
  isVector: boolean;
  url: string;
  identity: object;
}

export interface TileStallSettings {
  stalledAfterMs: number;
  probeTimeoutMs: number;
  now(): number;
  /** True for a tile that does not come from the network. */
  isLocal(url: string): boolean;
  /** Whether the service of a tile can be reached at all. */
  probe(url: string, signal: AbortSignal): Promise<boolean>;
  canSign(): boolean;
  onReask(tiles: readonly StalledTile[]): void;
}

const DEFAULTS = { stalledAfterMs: 45_000, probeTimeoutMs: 10_000, now: () => Date.now() };

const IN_FLIGHT: readonly TileState[] = ['loading', 'reloading', 'expired'];

/** Asks again for tiles that the network has swallowed, once the tile service answers. */
export function createTileStallWatchdog(
  map: Pick<RendererMap, 'refreshTiles'>,
  given: Partial<TileStallSettings> & Pick<TileStallSettings, 'isLocal' | 'probe'>,
) {
  const settings: TileStallSettings = {
    ...DEFAULTS,
    canSign: () => true,
    onReask: () => {},
    ...given,
  };
  const firstSeen = new WeakMap<object, number>();
  let reasked = 0;
  const backOff = new BackOff();
  let isProbing = false;

  const collect = (): FoundTile[] => {
    const sources = inViewTiles(map);
    if (sources === 'unrecognised') return [];
    const now = settings.now();
    const found: FoundTile[] = [];
    for (const source of sources) {
      if (source === 'unrecognised' || !/^https?:/i.test(source.template ?? '')) continue;
      for (const { identity, key, place, state } of source.tiles) {
        if (!IN_FLIGHT.includes(state)) {
          firstSeen.delete(identity);
          continue;
        }
        const since = firstSeen.get(identity);
        if (since === undefined) firstSeen.set(identity, now);
        if (since === undefined || now - since < settings.stalledAfterMs) continue;
        if (key === null || !place) continue;
        const url = tileUrl(source.template ?? '', place);
        if (settings.isLocal(url)) continue;
        const isVector = source.type === 'vector';
        const { sourceId } = source;
        found.push({ sourceId, key, ...place, openMs: now - since, isVector, url, identity });
      }
    }
    return found.sort((a, b) => b.openMs - a.openMs);
  };

  const ask = (tiles: readonly FoundTile[]) => {
    const others = new Map<string, TilePlace[]>();
    for (const { sourceId, key, x, y, z, isVector, identity } of tiles) {
      firstSeen.delete(identity);
      attempt(() => abortTile(map, sourceId, key));
      if (isVector && !attempt(() => reaskVectorTile(map, sourceId, key))) continue;
      if (!isVector) others.set(sourceId, [...(others.get(sourceId) ?? []), { x, y, z }]);
      reasked += 1;
    }
    // The renderer only counts an aborted tile as free once its request has ended.
    if (others.size > 0) {
      setTimeout(() => {
        for (const [sourceId, places] of others) {
          attempt(() => map.refreshTiles(sourceId, places));
        }
      });
    }
    settings.onReask(
      tiles.map(({ sourceId, key, x, y, z, openMs }) => ({ sourceId, key, x, y, z, openMs })),
    );
  };

  const check = async (): Promise<void> => {
    const [longest] = collect();
    if (!longest) {
      backOff.reset();
      return;
    }
    if (isProbing || !backOff.isDue(settings.now()) || !settings.canSign()) return;
    isProbing = true;
    const answers = await settings
      .probe(longest.url, AbortSignal.timeout(settings.probeTimeoutMs))
      .catch(() => false);
    isProbing = false;
    if (answers) {
      backOff.reset();
      ask(collect());
    } else {
      backOff.wait(settings.now());
    }
  };

  return { check, reasked: () => reasked };
}

export type RequestTransform = (
  url: string,
) => { url: string; headers?: Record<string, string> } | undefined;

/** Asks for a tile as the renderer would, and only looks whether anybody answers. */
export function createTileProbe(
  transform: RequestTransform,
  fetcher: typeof fetch = (...request) => fetch(...request),
): Pick<TileStallSettings, 'isLocal' | 'probe'> {
  const isLocal = (url: string) => !/^https?:/i.test(transform(url)?.url ?? url);
  return {
    isLocal,
    async probe(url, signal) {
      if (isLocal(url)) return false;
      const request = transform(url);
      try {
        const answer = await fetcher(request?.url ?? url, {
          headers: request?.headers,
          cache: 'no-store',
          signal,
        });
        await answer.body?.cancel();
        return true;
      } catch {
        return false;
      }
    },
  };
}

const tileUrl = (template: string, { x, y, z }: TilePlace): string =>
  template.replace('{z}', String(z)).replace('{x}', String(x)).replace('{y}', String(y));

function attempt(action: () => unknown): boolean {
  try {
    return action() !== false;
  } catch {
    return false;
  }
}
