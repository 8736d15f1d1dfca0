export type TileAccessCode =
  | 'missing_auth'
  | 'region_not_available'
  | 'tile_quota_exceeded'
  | 'network_error'
  | 'unexpected_response';

/** Why no chart could be authorised; the message is a sentence for the user. */
export class TileAccessError extends Error {
  override name = 'TileAccessError';

  constructor(
    readonly code: TileAccessCode,
    message: string,
    /** The answer's HTTP status, when there was an answer. */
    readonly status?: number,
  ) {
    super(message);
  }
}

export class MintDeviceOfflineError extends TileAccessError {
  constructor() {
    super('network_error', 'This device has no network connection.');
  }
}

export class MintSessionUnreachableError extends TileAccessError {
  constructor() {
    super('network_error', 'The DUDAriva session could not be refreshed without a network.');
  }
}

export const signInNeeded = (status: number): TileAccessError =>
  new TileAccessError('missing_auth', 'Sign in to DUDAriva to view charts.', status);

const CREDENTIAL_REFUSED =
  "DUDAriva's chart credential was refused. This is a server-side problem.";
const TOO_MANY = 'Too many chart sessions started in a short time. Wait a minute and reload.';

/** The broker's refusals as the user meets them. */
const REFUSALS = new Map<unknown, readonly [TileAccessCode, string]>([
  ['mint_rate_limited', ['unexpected_response', TOO_MANY]],
  [
    'upstream_quota_exceeded',
    ['tile_quota_exceeded', "DUDAriva's monthly chart quota is exhausted."],
  ],
  ['region_not_available', ['region_not_available', 'No chart build is available.']],
  ['broker_credential_rejected', ['unexpected_response', CREDENTIAL_REFUSED]],
  ['rate_limiter_unavailable', ['unexpected_response', 'Charts are not configured.']],
  ['not_configured', ['unexpected_response', 'Charts are not configured.']],
]);

const SESSION_REFUSALS: readonly unknown[] = [
  'missing_session',
  'invalid_session',
  'anonymous_session',
];

export function brokerErrorFor(brokerCode: unknown, status: number): TileAccessError {
  if (SESSION_REFUSALS.includes(brokerCode)) return signInNeeded(status);
  const known = REFUSALS.get(brokerCode);
  if (known) return new TileAccessError(...known, status);
  if (status === 401) return new TileAccessError('missing_auth', 'Not signed in.', status);
  const code = status >= 500 ? 'network_error' : 'unexpected_response';
  return new TileAccessError(code, `Broker HTTP ${status}`, status);
}

/** True when the same request may well succeed a little later. */
export function isTransientMintFailure(failure: unknown): boolean {
  if (!(failure instanceof TileAccessError)) return false;
  const { code, status = 0 } = failure;
  return (
    code === 'network_error' || status >= 500 || (status === 429 && code !== 'tile_quota_exceeded')
  );
}
