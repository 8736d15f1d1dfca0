import { isFilledText, membersOf } from '../../lib/unknown-values.ts';
import { RESOLVED_TILE_BASE_URL } from './tile-base-url.ts';

export type TokenGetter = () => Promise<string | null>;

/** What a tile set says of itself. */
export interface TileJsonNotice {
  /** The issuing office's credit. */
  attribution?: string;
  disclaimer?: string;
  buildTag?: string;
}

export const TILE_JSON_TIMEOUT_MS = 8_000;

export function readTileJsonNotice(value: unknown): TileJsonNotice {
  const { attribution, disclaimer, build_tag: buildTag } = membersOf(value);
  return {
    ...(isFilledText(attribution) && { attribution }),
    ...(isFilledText(disclaimer) && { disclaimer }),
    ...(typeof buildTag === 'string' && { buildTag }),
  };
}

export function fetchTileJson(
  tileSet: string,
  token: string | null,
  signal?: AbortSignal,
): Promise<Response> {
  const base = RESOLVED_TILE_BASE_URL.replace(/\/+$/, '');
  const headers = token === null ? undefined : { Authorization: `Bearer ${token}` };
  return fetch(`${base}/v1/tiles/${tileSet}/tiles.json`, { headers, signal });
}
