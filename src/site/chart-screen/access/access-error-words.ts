import type { TileAccessError } from '../../tiles/tile-access-error.ts';

export interface AccessErrorCopy {
  title: string;
  body: string;
  signIn: boolean;
  retry: string | null;
}

/** While the tile service is out of reach. */
export const CUT_OFF_WORDS = {
  banner: 'OFFLINE — THE CHART IS DRAWN FROM WHAT THIS DEVICE HAS STORED. TREAT GAPS AS UNCHARTED.',
  signedOut: 'SIGNED OUT — SIGN IN AGAIN WHILE THERE IS A CONNECTION. TREAT GAPS AS UNCHARTED.',
  dismiss: 'Put this notice away',
} as const;

export const RECONNECT_WORDS = {
  banner:
    'CONNECTION IS BACK — THE CHART IS STILL DRAWING FROM THE REGION DOWNLOADED ON THIS DEVICE.',
  load: 'LOAD THE CHART',
  loadSpoken: 'Load the chart from ZAVO now that the connection is back',
  dismiss: 'Keep drawing from the downloaded region',
} as const;

const RETRY = 'Try again';

/** Why there is no chart, and what can be done about it. */
export function tileAccessErrorCopy({
  code,
  message,
}: Pick<TileAccessError, 'code' | 'message'>): AccessErrorCopy {
  switch (code) {
    case 'missing_auth':
      return {
        title: 'Your session has expired',
        body: 'ZAVO could not confirm who you are, so it did not request chart data. Sign in again to reload the chart.',
        signIn: true,
        retry: null,
      };
    case 'region_not_available':
      return {
        title: 'No chart build is available for this region',
        body: "ZAVO holds no current chart build here, so nothing has been drawn. This is a gap in ZAVO's coverage, not a statement about the area — treat it as uncharted and use official charts.",
        signIn: false,
        retry: null,
      };
    case 'tile_quota_exceeded':
      return {
        title: "DUDAriva's chart quota is exhausted",
        body: 'The monthly chart allowance for DUDAriva has run out, so ZAVO stopped serving tiles. Nothing is wrong with the chart data itself, and nothing shown or not shown here says anything about the water.',
        signIn: false,
        retry: null,
      };
    case 'network_error':
      return {
        title: 'ZAVO could not be reached',
        body: 'The request for chart data did not complete. Any chart already drawn may be incomplete — blank areas mean ZAVO has not loaded them, not that they are clear.',
        signIn: false,
        retry: RETRY,
      };
    default:
      return {
        title: 'Charts are unavailable',
        body: `${message} This is a problem on ZAVO's side. No chart data has been drawn, so treat this area as uncharted.`,
        signIn: false,
        retry: RETRY,
      };
  }
}
