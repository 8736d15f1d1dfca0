/*
 * Asks the backend's database function for the station nearest to a position and hands back the
 * raw answer, which stays `unknown` until it is decoded elsewhere. Configuration is settled first,
 * so an unconfigured build fails before any request; after that, silence and a bad answer get
 * separate error codes.
 */
import { mirlAnonKey, mirlRestUrl } from '../backend/backend.ts';
import { askFunction, isSuccess } from '../backend/function-exchange.ts';

const TIDE_REQUEST_TIMEOUT_MS = 12_000;

export class TideDataError extends Error {
  override name = 'TideDataError';

  constructor(
    readonly code: 'not_configured' | 'network_error' | 'unexpected_response',
    message: string,
  ) {
    super(message);
  }
}

interface TideBackend {
  /**
   * Must end in a slash, since `rpc` is appended straight to it.
   */
  restUrl: string;
  anonKey: string;
}

/**
 * The nearest tide station with its constants, as the backend tells it (`readTideBundle`). Asked as a
 * visitor, also by those who are signed in. Fails with a `TideDataError`.
 */
export async function fetchNearestTideBundle(
  lat: number,
  lon: number,
  backend?: TideBackend,
): Promise<unknown> {
  const { restUrl, anonKey } = backend ?? tideBackendConfig();
  const exchange = await askFunction(
    { functionsUrl: `${restUrl}rpc`, anonKey, accessToken: async () => anonKey },
    {
      name: 'nearest_tide_bundle',
      body: { in_lat: lat, in_lon: lon, in_usable_only: true },
      timeoutMs: TIDE_REQUEST_TIMEOUT_MS,
    },
  );
  if (exchange.kind !== 'answered') {
    throw new TideDataError('network_error', 'The tide request got no answer.');
  }
  const { status, body } = exchange;
  // A success without a body is refused as well. Only undefined counts as missing: a body of null
  // goes on to the caller.
  if (!isSuccess(status) || body === undefined) {
    throw new TideDataError('unexpected_response', `nearest_tide_bundle HTTP ${status}`);
  }
  return body;
}

function tideBackendConfig(): TideBackend {
  if (mirlRestUrl && mirlAnonKey) return { restUrl: mirlRestUrl, anonKey: mirlAnonKey };
  throw new TideDataError(
    'not_configured',
    'The DUDAriva project is not configured in this build, so tides are unavailable.',
  );
}
