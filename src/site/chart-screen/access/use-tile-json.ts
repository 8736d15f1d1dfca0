import { useEffect, useState } from 'react';
import {
  fetchTileJson,
  readTileJsonNotice,
  TILE_JSON_TIMEOUT_MS,
  type TileJsonNotice,
  type TokenGetter,
} from '../../tiles/tile-notice.ts';

/** A chart that was opened out of reach of the service learns its issuer once the line is back. */
const RETRY_MS = 60_000;

/** The tile set's notice: from the tile service, or until that answers as a stored region keeps it. */
export function useTileJson(
  tileSet: string,
  getToken: TokenGetter | null,
  userId: string | null,
): TileJsonNotice | null {
  const [notice, setNotice] = useState<TileJsonNotice | null>(null);
  useEffect(() => {
    if (!getToken) return;
    return askUntilTold(async (signal, isWanted) => {
      const told = await askService(tileSet, getToken, signal);
      const found = told ?? (await askStore(tileSet, userId));
      if (isWanted() && found) setNotice(readTileJsonNotice(found));
      return told !== null;
    });
  }, [tileSet, getToken, userId]);
  return notice;
}

export type TilesetAvailability = 'available' | 'unavailable' | 'unknown';

const AVAILABILITY: Readonly<Record<number, TilesetAvailability>> = {
  200: 'available',
  403: 'unavailable',
  503: 'unavailable',
};

/** Whether an optional tile set is to be had at all. */
export function useTilesetAvailability(
  getToken: TokenGetter | null,
  tileSet = 'ZAVO_LAND',
): TilesetAvailability {
  const [availability, setAvailability] = useState<TilesetAvailability>('unknown');
  useEffect(() => {
    if (!getToken) return;
    return askUntilTold(async (signal, isWanted) => {
      const token = await getToken().catch(() => null);
      if (token === null || !isWanted()) return false;
      const answer = await fetchTileJson(tileSet, token, signal).catch(() => null);
      if (answer && isWanted()) setAvailability(AVAILABILITY[answer.status] ?? 'unknown');
      // A service that is down for a moment says the same as one that lacks the set.
      return answer !== null && answer.status !== 503;
    });
  }, [getToken, tileSet]);
  return availability;
}

/** Asks until the work answers true; each request ends after its time, and all of it by what is returned. */
function askUntilTold(work: (signal: AbortSignal, isWanted: () => boolean) => Promise<boolean>) {
  let request: AbortController;
  let isWanted = true;
  let timer: ReturnType<typeof setTimeout>;
  const ask = async () => {
    request = new AbortController();
    timer = setTimeout(() => request.abort(), TILE_JSON_TIMEOUT_MS);
    const isTold = await work(request.signal, () => isWanted);
    clearTimeout(timer);
    if (!isTold && isWanted) timer = setTimeout(ask, RETRY_MS);
  };
  void ask();
  return () => {
    isWanted = false;
    clearTimeout(timer);
    request.abort();
  };
}

async function askService(tileSet: string, getToken: TokenGetter, signal: AbortSignal) {
  try {
    const answer = await fetchTileJson(tileSet, await getToken(), signal);
    return answer.ok ? ((await answer.json()) as unknown) : null;
  } catch {
    return null;
  }
}

async function askStore(tileSet: string, userId: string | null): Promise<unknown> {
  if (userId === null) return null;
  try {
    const [{ readStoredNotice }, { hostPlatform }] = await Promise.all([
      import('../../tiles/packs/stored-notice.ts'),
      import('../../storage/host-platform.ts'),
    ]);
    return await readStoredNotice(hostPlatform, userId, tileSet);
  } catch {
    return null;
  }
}
