import { connect, type Socket } from 'node:net';
import type { NmeaSource } from '../../../../src/instruments/feeds/feed-records.ts';
import { SILENT_AFTER_MS } from '../../../../src/instruments/silent-after.ts';
import { type FeedFramer, framerFor } from '../framing/feed-framer.ts';
import { type SentSoFar, sentWith } from '../framing/line-kinds.ts';
import type { Platform } from '../records/nmea-device.ts';
import { QuietWatch } from './quiet-watch.ts';
import { atEndOf, type FeedEvents, RetryingFeed, type Try } from './retrying-feed.ts';
import { codeOf } from './system-error.ts';
import { Alarm, systemTiming, type Timing } from './timing.ts';

const NMEA_FEED_TUNING = {
  backoffStartMs: 1000,
  backoffMaxMs: 30_000,
  connectTimeoutMs: 10_000,
  idleTimeoutMs: 20_000,
  /** A silent connection that stays open is tested this often. */
  keepAliveMs: 10_000,
  quietAfterMs: SILENT_AFTER_MS,
};

export interface NmeaFeedSurroundings extends Timing {
  platform: Platform;
  tuning: typeof NMEA_FEED_TUNING;
  connect(host: string, port: number): Socket;
}

/** Reads an instrument, multiplexer or gateway that serves its lines over TCP. */
export class NmeaFeed extends RetryingFeed {
  readonly #source: Extract<NmeaSource, { kind: 'tcp' }>;
  readonly #around: NmeaFeedSurroundings;
  readonly #framer: FeedFramer;
  /** What kind of lines the gateway has sent so far, over all connections. */
  #sent: SentSoFar = 'nothing';
  /** The last bytes before the connection was closed for its silence: the silence goes on. */
  #silentSince: number | undefined;

  constructor(
    source: Extract<NmeaSource, { kind: 'tcp' }>,
    events: FeedEvents,
    around: Partial<NmeaFeedSurroundings> = {},
  ) {
    const surroundings = {
      ...systemTiming,
      platform: 'other' as const,
      tuning: NMEA_FEED_TUNING,
      connect: (host: string, port: number) => connect({ host, port }),
      ...around,
    };
    super(events, surroundings, surroundings.tuning);
    this.#source = source;
    this.#around = surroundings;
    this.#framer = framerFor(source.format);
  }

  get counters() {
    return this.#framer.counters;
  }

  protected open(one: Try): void {
    const { tuning, platform } = this.#around;
    const { host, port } = this.#source;
    this.#framer.reset();
    let socket: Socket;
    try {
      socket = this.#around.connect(host.replace(/^\[(.+)\]$/, '$1'), port);
    } catch (error) {
      this.fail(one, closeReason(error, platform));
      return;
    }
    const connecting = new Alarm(this.#around);
    const idle = new Alarm(this.#around);
    const quiet = new QuietWatch(this.#around, tuning.quietAfterMs, (state) => this.publish(state));
    atEndOf(one, () => {
      connecting.cancel();
      idle.cancel();
      quiet.end();
      socket.destroy();
    });
    const awaitBytes = () =>
      idle.set(tuning.idleTimeoutMs, () => {
        if (this.#sent === 'ais') return;
        this.#silentSince = quiet.heardAt;
        this.fail(one, 'idle');
      });
    connecting.set(tuning.connectTimeoutMs, () => this.fail(one, 'timeout'));

    socket.setEncoding('latin1');
    socket.setNoDelay(true);
    socket.setKeepAlive(true, tuning.keepAliveMs);
    socket.on('connect', () => {
      if (one.signal.aborted) return;
      connecting.cancel();
      awaitBytes();
      quiet.begin(one.after === 'idle' ? this.#silentSince : undefined);
    });
    socket.on('data', (bytes) => {
      if (one.signal.aborted) return;
      awaitBytes();
      quiet.heard();
      const lines = this.#framer.push(String(bytes));
      if (lines.length > 0) this.forgetFailures();
      this.#sent = sentWith(this.#sent, lines);
      this.passOn(lines);
    });
    socket.on('error', (error) => this.fail(one, closeReason(error, platform)));
    socket.on('close', () => this.fail(one, 'closed'));
  }
}

const REASONS: Readonly<Record<string, string>> = {
  ECONNREFUSED: 'refused',
  ECONNRESET: 'reset',
  EHOSTUNREACH: 'unreachable',
  ENETUNREACH: 'unreachable',
  ETIMEDOUT: 'timeout',
  ENOTFOUND: 'unknownHost',
  EAI_AGAIN: 'unknownHost',
  EACCES: 'refusedByOs',
  EPERM: 'refusedByOs',
};

export function closeReason(error: unknown, platform: Platform): string {
  const code = codeOf(error);
  // macOS says so too when the user keeps the application off the local network.
  if (code === 'EHOSTUNREACH' && platform === 'darwin') return 'unreachableOrNotAllowed';
  return REASONS[code] ?? 'failed';
}
