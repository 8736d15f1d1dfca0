import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import type * as TileTokenModule from '../../tiles/mirl-tile-token.ts';
import type { ChartSourceChoice } from '../../tiles/packs/chart-source.ts';
import type { TileTokenProvider } from '../../tiles/tile-access.ts';
import { TileAccessError } from '../../tiles/tile-access-error.ts';
import type { TokenGetter } from '../../tiles/tile-notice.ts';

type Tokens = typeof TileTokenModule;

interface Access {
  tokens: Tokens;
  provider: TileTokenProvider;
}

/** The way to the chart's tiles; its code comes on demand, and may fail to. */
export function useChartAccess(userId: string, region: string, preferPack: boolean) {
  const [attempt, setAttempt] = useState(0);
  const [access, setAccess] = useState<Access | null>(null);
  const [loadError, setLoadError] = useState<TileAccessError | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt loads anew
  useEffect(() => {
    let isCurrent = true;
    import('../../tiles/mirl-tile-token.ts').then(
      (tokens) => {
        if (!isCurrent) return;
        setAccess({
          tokens,
          provider: tokens.createMirlTokenProvider(userId, region, { preferPack }),
        });
        setLoadError(null);
      },
      (failure: unknown) => isCurrent && setLoadError(loadFailure(failure)),
    );
    return () => {
      isCurrent = false;
    };
  }, [userId, region, preferPack, attempt]);

  const tokens = access?.tokens ?? null;
  const getToken = useMemo<TokenGetter | null>(
    () =>
      tokens &&
      (() =>
        tokens.getMirlTileToken(userId, region).then(
          ({ token }) => token,
          () => null,
        )),
    [tokens, userId, region],
  );
  const reconnect = useMemo(
    () =>
      tokens && {
        subscribe: tokens.subscribeReconnect,
        read: tokens.readReconnect,
        settle: tokens.settleReconnect,
      },
    [tokens],
  );
  const source = useSyncExternalStore(
    tokens?.subscribeChartSource ?? subscribeToNothing,
    () => tokens?.readChartSource(userId, region) ?? null,
  );
  const baseBundle = useSyncExternalStore(
    tokens?.subscribeBaseBundle ?? subscribeToNothing,
    () => tokens?.readBaseBundle(userId, region) ?? null,
  );
  return {
    provider: access?.provider ?? null,
    getToken,
    reconnect,
    source,
    drawsPack: source !== null && drawsPacksOnly(source),
    hasBaseBundle: baseBundle !== null,
    loadError,
    retry: useCallback(() => setAttempt((before) => before + 1), []),
  };
}

/** An area's pack of the newest build is one source beside the tile service. */
const drawsPacksOnly = (source: ChartSourceChoice): boolean =>
  source.kind === 'pack' &&
  (source.reason !== 'same-build' || source.packs.some((pack) => pack.region === pack.source));

const loadFailure = (failure: unknown): TileAccessError =>
  new TileAccessError(
    'network_error',
    (failure instanceof Error && failure.message) || 'The chart module failed to load.',
  );

const subscribeToNothing = () => () => {};
