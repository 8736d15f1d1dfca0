/*
 * Bundles the network calls that a pack download needs into one object, so that a caller can be
 * given another in its place. A bundle request first gets a token for its region, then asks the
 * offline service for the pack's particulars. The download itself goes to the address that it's
 * given and uses no token from here. The notice comes from the tile server with a tile token of
 * the user's own.
 */
import type { Bytes } from '../../storage/file-store.ts';
import { getMirlTileToken } from '../../tiles/mirl-tile-token.ts';
import type { PackFormat } from '../../tiles/packs/pack-record.ts';
import { fetchTileJson, TILE_JSON_TIMEOUT_MS } from '../../tiles/tile-notice.ts';
import type { OfflineEndpoints } from './endpoints.ts';
import { refusedAnswer } from './http-error.ts';
import { askOffline, pause, retryAfterMs } from './offline-client.ts';
import { mintOfflineToken } from './offline-token.ts';
import { type DownloadRequest, downloadWithStall } from './ranged-download.ts';

/** What a pack download runs through. */
export interface OfflineTransport {
  /** The service's answer as it came; ending the signal ends the request, and a wait for its turn. */
  bundle(region: string, format: PackFormat, signal?: AbortSignal): Promise<unknown>;
  download(url: string, request: DownloadRequest): Promise<void>;
  /** The tile set's notice, or null; never fails. */
  notice(source: string): Promise<Bytes | null>;
}

/**
 * Used when retry-after is there but isn't a positive number of seconds, such as a date.
 */
const BUNDLE_RETRY_MS = 10_000;

export function createOfflineTransport(
  endpoints: OfflineEndpoints,
  userId: string,
): OfflineTransport {
  return {
    async bundle(region, format, signal) {
      const token = await mintOfflineToken(endpoints, [region], signal);
      const path = `/v1/bundles/${encodeURIComponent(region)}?format=${format}`;
      let answer = await askOffline(endpoints, path, { token, signal });
      // Waits and asks again only once, with the same token. A second 429, or one without the
      // header, ends as a refusal below.
      if (answer.status === 429 && answer.headers.has('retry-after')) {
        await pause(retryAfterMs(answer, BUNDLE_RETRY_MS), signal);
        answer = await askOffline(endpoints, path, { token, signal });
      }
      if (!answer.ok) throw await refusedAnswer('bundle', answer);
      return answer.json();
    },
    download: downloadWithStall,
    // Turns every failure into null, so a missing notice can't stop a download.
    notice: (source) => fetchNotice(userId, source).catch(() => null),
  };
}

async function fetchNotice(userId: string, source: string): Promise<Bytes | null> {
  const { token } = await getMirlTileToken(userId, source);
  const answer = await fetchTileJson(source, token, AbortSignal.timeout(TILE_JSON_TIMEOUT_MS));
  return answer.ok ? new Uint8Array(await answer.arrayBuffer()) : null;
}
