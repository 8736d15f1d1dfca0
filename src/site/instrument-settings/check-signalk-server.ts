/*
 * Opens a separate Signal K client for one trial and turns what happens into a single verdict. The
 * opening and the server's hello are noted as they come, and position states either end the trial
 * or let it go on. A deadline covers a client that reports nothing final.
 */
import type { PositionState } from '../../instruments/position-fix/position-state.ts';
import type { SignalKServer } from '../../instruments/signalk/address.ts';
import { SIGNALK_CLIENT_TUNING } from '../../instruments/signalk/client.ts';
import { createPageSignalKClient } from '../position/sources/page-signalk.ts';

export type SignalKVerdict =
  'position' | 'noPosition' | 'notSignalK' | 'noAnswer' | 'insecure' | 'denied' | 'unsupported';

export interface SignalKCheckResult {
  verdict: SignalKVerdict;
  /** The name and version that the server gives itself. */
  server: { name: string | null; version: string | null } | null;
}

/** How long a connected server has to send a position. */
const CHECK_WINDOW_MS = 8000;
/**
 * Added to the window for connecting: by default the deadline falls after 8000 + 2000 = 10000 ms.
 */
const CONNECT_MARGIN_MS = 2000;
/**
 * One hour, far beyond the default deadline, so the client does not retry within the trial.
 */
const NO_RETRY_MS = [3_600_000];

/** Tries a server once, beside whatever the chart reads. Every outcome is a verdict. */
export function checkSignalKServer(
  server: SignalKServer,
  inDesktop: boolean,
  windowMs = CHECK_WINDOW_MS,
): Promise<SignalKCheckResult> {
  return new Promise((resolve) => {
    let hasOpened = false;
    let introduced: SignalKCheckResult['server'] = null;
    const client = createPageSignalKClient(server, inDesktop, {
      tuning: {
        ...SIGNALK_CLIENT_TUNING,
        retryMs: NO_RETRY_MS,
        firstFixTimeoutMs: windowMs,
      },
      onOpen: () => {
        hasOpened = true;
      },
      onHello: ({ name, version }) => {
        introduced = { name, version };
      },
    });
    // Ends the timer and the client before answering. Should it be reached twice, the promise
    // keeps its first verdict.
    const finish = (verdict: SignalKVerdict) => {
      clearTimeout(deadline);
      client.stop();
      resolve({ verdict, server: introduced });
    };
    // Tells how far the trial got: never opened is noAnswer, opened without a hello is notSignalK,
    // and a hello without a position is noPosition.
    const withoutPosition = (): SignalKVerdict => {
      if (!hasOpened) return 'noAnswer';
      return introduced ? 'noPosition' : 'notSignalK';
    };
    // Set before the client starts, because finish reads deadline and a state could arrive during
    // start itself.
    const deadline = setTimeout(() => finish(withoutPosition()), windowMs + CONNECT_MARGIN_MS);
    client.start(({ kind }) => {
      const verdict = verdictOf(kind);
      if (verdict) finish(verdict === 'none' ? withoutPosition() : verdict);
    });
  });
}

/** Null while there is more to come. */
function verdictOf(
  kind: PositionState['kind'],
): 'position' | 'none' | 'insecure' | 'denied' | 'unsupported' | null {
  switch (kind) {
    case 'fixed':
      return 'position';
    case 'unavailable':
    case 'waiting':
    case 'timeout':
      return 'none';
    case 'idle':
    case 'acquiring':
      return null;
    // The kinds left over are themselves verdicts and pass through under their own names.
    default:
      return kind;
  }
}
