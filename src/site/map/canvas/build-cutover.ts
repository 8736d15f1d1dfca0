import type { Map as RendererMap } from 'maplibre-gl';
import { BUILD_TAG_QUERY_KEY } from '../../../portrayal/catalogue/tile-sets.ts';
import type { BuildTags } from '../../tiles/mirl-tile-token.ts';

const SETTLE_MS = 120_000;

/** The builds that the tile service offers in place of those the chart is drawn from. */
export function changedBuildTags(pinned: BuildTags, offered: BuildTags | null): BuildTags {
  const changes = Object.keys(pinned).flatMap((set) => {
    const tag = offered?.[set];
    return typeof tag === 'string' && tag.trim() !== '' && tag !== pinned[set] ? [[set, tag]] : [];
  });
  return Object.fromEntries(changes);
}

/** Lets a new build pass once it has stood for a while: a publication may be taken back. */
export function createBuildTagSettle(settleMs: number = SETTLE_MS) {
  const waiting = new Map<string, { build: string; since: number }>();
  return {
    ready(changes: BuildTags, now: number): BuildTags {
      for (const set of waiting.keys()) if (!(set in changes)) waiting.delete(set);
      const settled = Object.entries(changes).filter(([set, build]) => {
        const known = waiting.get(set);
        const since = known?.build === build ? known.since : now;
        waiting.set(set, { build, since });
        return now - since >= settleMs && waiting.delete(set);
      });
      return Object.fromEntries(settled);
    },
  };
}

/** Points the map's sources at new builds; answers the sources that draw from one of them. */
export function repointBuildTags(map: RendererMap, changes: BuildTags): string[] {
  return Object.keys(map.getStyle().sources).filter((id) => {
    const source = map.getSource(id);
    if (!source || !('tiles' in source) || !('setTiles' in source)) return false;
    const { tiles } = source;
    if (!Array.isArray(tiles) || typeof source.setTiles !== 'function') return false;
    const urls = tiles.filter((url: unknown) => typeof url === 'string');
    const repointed = Object.entries(changes).reduce(repointTileUrls, urls);
    if (repointed.join() === urls.join()) return false;
    source.setTiles(repointed);
    return true;
  });
}

/** The addresses with the new build of a tile set; addresses that name no build stay. */
function repointTileUrls(urls: string[], [set, tag]: readonly [string, string]): string[] {
  const pinned = new RegExp(`([?&]${BUILD_TAG_QUERY_KEY}=)[^&#]*`);
  return urls.map((url) => {
    const [path = '', query] = url.split(/(?=\?)/);
    if (!query || !path.includes(`/v1/tiles/${set}/`)) return url;
    return path + query.replace(pinned, (_, key: string) => key + encodeURIComponent(tag));
  });
}
