/*
 * Asks a server function for the conditions at a point and turns the result into an observation or
 * one named failure. An offline device is told so before any request. Otherwise `askFunction` sees
 * to the sign-in and the time limit, a successful body goes to `readObservation`, and a refusal is
 * named by `conditionsFailureFor`. Callers thus handle outcomes, and only their own cancellation
 * is thrown.
 */
import { finiteOrNull, membersOf, textOrNull } from '../../../lib/unknown-values.ts';
import { askFunction, type FunctionAccess, isSuccess } from '../function-exchange.ts';
import { type ConditionsObservation, readObservation } from './observation.ts';

export const CONDITIONS_TIMEOUT_MS = 12_000;

export type ConditionsFailure =
  | 'offline'
  | 'network'
  | 'unauthenticated'
  | 'unreadable'
  | 'noStationInRange'
  | 'outOfCoverage'
  | 'stationUnavailable'
  | 'brokerCredentialRejected'
  | 'rateLimited'
  | 'serviceUnavailable'
  | 'upstream';

export interface ConditionsQuestion {
  lat: number;
  lon: number;
  /**
   * Sent as 'imperial' when left out.
   */
  units?: string;
  /** A station of the user's choice in place of the nearest. */
  station?: string;
  signal?: AbortSignal;
}

export type ConditionsOutcome =
  | { kind: 'observed'; observation: ConditionsObservation }
  | {
      kind: 'unavailable';
      failure: ConditionsFailure;
      /**
       * Whole seconds above 0, given only with 'rateLimited'.
       */
      retryAfterSeconds?: number;
      /**
       * The station that was asked for, given only with 'stationUnavailable'.
       */
      stationId?: string;
    };

/** Fails only with the caller's own cancellation. */
export interface ConditionsTransport {
  conditions(question: ConditionsQuestion): Promise<ConditionsOutcome>;
}

export const createConditionsTransport = (
  settings: FunctionAccess,
  isOffline: () => boolean = () => navigator.onLine === false,
): ConditionsTransport => ({
  async conditions({ lat, lon, units = 'imperial', station, signal }) {
    if (isOffline()) return unavailable('offline');
    const exchange = await askFunction(settings, {
      name: 'conditions-mirl',
      parameters: [
        ['lat', lat],
        ['lon', lon],
        ['units', units],
        ['station', station],
      ],
      headers: { accept: 'application/json' },
      timeoutMs: CONDITIONS_TIMEOUT_MS,
      signal,
    });
    if (exchange.kind === 'signed-out') return unavailable('unauthenticated');
    // Looks at the connection again, as it may have gone since the first check.
    if (exchange.kind === 'unreachable') return unavailable(isOffline() ? 'offline' : 'network');
    const { status, headers, body } = exchange;
    if (isSuccess(status)) {
      const observation = readObservation(body);
      return observation ? { kind: 'observed', observation } : unavailable('unreadable');
    }
    const { error, code, retry_after: retryAfter } = membersOf(body);
    const failure = conditionsFailureFor(status, textOrNull(error), textOrNull(code));
    if (failure === 'rateLimited') {
      // The wait in the body counts before the header. A header that holds a date becomes NaN,
      // which fails the test below like 0 does, and no wait is given. A wait of 1.2 becomes 2, so
      // nobody asks too early.
      const seconds = finiteOrNull(retryAfter) ?? Number(headers.get('retry-after') ?? Number.NaN);
      return seconds > 0
        ? { ...unavailable(failure), retryAfterSeconds: Math.ceil(seconds) }
        : unavailable(failure);
    }
    return failure === 'stationUnavailable' && station
      ? { ...unavailable(failure), stationId: station }
      : unavailable(failure);
  },
});

/**
 * The keys allow null so that a missing word can be looked up as it is; it finds nothing and the
 * next table is asked.
 */
const FAILURE_BY_CODE = new Map<string | null, ConditionsFailure>([
  ['no_station_in_range', 'noStationInRange'],
  ['out_of_coverage', 'outOfCoverage'],
  ['station_out_of_range', 'stationUnavailable'],
]);

const FAILURE_BY_ERROR = new Map<string | null, ConditionsFailure>([
  ['broker_credential_rejected', 'brokerCredentialRejected'],
  ['missing_session', 'unauthenticated'],
  ['invalid_session', 'unauthenticated'],
  ['anonymous_session', 'unauthenticated'],
  ['conditions_rate_limited', 'rateLimited'],
  ['upstream_rate_limited', 'rateLimited'],
  ['not_configured', 'serviceUnavailable'],
  ['rate_limiter_unavailable', 'serviceUnavailable'],
  ['upstream_unavailable', 'serviceUnavailable'],
  ['no_observation', 'noStationInRange'],
]);

/**
 * Used when neither word is known. A 429 with the error 'upstream_unavailable' is
 * 'serviceUnavailable', because the error is found first; a bare 429 is 'rateLimited', and a bare
 * 500 ends as 'upstream'.
 */
const FAILURE_BY_STATUS = new Map<number, ConditionsFailure>([
  [401, 'unauthenticated'],
  [403, 'unauthenticated'],
  [429, 'rateLimited'],
  [503, 'serviceUnavailable'],
]);

/** The closer the word is to the cause, the more it counts. */
export const conditionsFailureFor = (
  status: number,
  error: string | null,
  code: string | null,
): ConditionsFailure =>
  FAILURE_BY_CODE.get(code) ??
  FAILURE_BY_ERROR.get(error) ??
  FAILURE_BY_STATUS.get(status) ??
  'upstream';

/**
 * The literal `kind` lets callers add fields by spreading and still match `ConditionsOutcome`.
 */
const unavailable = (failure: ConditionsFailure) => ({ kind: 'unavailable' as const, failure });
