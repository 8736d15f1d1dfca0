import type { TilePlace } from '../../lib/map/tile-place.ts';
import { PACK_PROTOCOL, servePackTile } from './packs/pack-protocol.ts';
import type { TileTokenProvider } from './tile-access.ts';

/**
 * One tile of the charts, whatever the map shows now; empty where nothing is charted. `template` is the
 * address of its set's tiles with the renderer's placeholders. Fails when the tile can't be had.
 */
export async function fetchChartTile(
  provider: Pick<TileTokenProvider, 'transformRequest'>,
  template: string,
  { z, x, y }: TilePlace,
): Promise<ArrayBuffer> {
  const address = template
    .replace('{z}', String(z))
    .replace('{x}', String(x))
    .replace('{y}', String(y));
  const { url, headers } = provider.transformRequest(address) ?? { url: address };
  if (url.startsWith(`${PACK_PROTOCOL}:`)) return (await servePackTile(url)).data;
  const answer = await fetch(url, { headers });
  if (answer.ok) return answer.arrayBuffer();
  throw new Error(`The tile service answered ${answer.status}.`);
}
