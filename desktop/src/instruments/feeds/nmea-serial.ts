import type {
  NmeaSource,
  SerialDeviceInfo,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { type FeedFramer, framerFor } from '../framing/feed-framer.ts';
import type { Platform } from '../records/nmea-device.ts';
import { PortsInUse, ReadHere } from './ports-in-use.ts';
import { atEndOf, type FeedEvents, RetryingFeed, type Try } from './retrying-feed.ts';
import { runCommand } from './run-command.ts';
import { enumerate, isPresent } from './serial-devices.ts';
import {
  type LineSurroundings,
  openLine,
  openSerialPort,
  serialCloseReason,
} from './serial-line.ts';
import { Alarm, systemTiming } from './timing.ts';

const NMEA_SERIAL_TUNING = {
  backoffStartMs: 1000,
  backoffMaxMs: 30_000,
  /** A line that is open for so long without one sentence is read at a wrong speed, or no source. */
  silenceTimeoutMs: 10_000,
  openTimeoutMs: 5000,
  unpluggedRescanMs: 2000,
  /** More than any receiver says between two sentences: another program has changed the speed. */
  maxUnreadChars: 32_768,
};

export interface NmeaSerialSurroundings extends LineSurroundings {
  tuning: typeof NMEA_SERIAL_TUNING;
  listDevices(): Promise<readonly SerialDeviceInfo[]>;
}

/** Reads an instrument or gateway on a USB serial adapter. */
export class NmeaSerialFeed extends RetryingFeed {
  readonly #source: Extract<NmeaSource, { kind: 'serial' }>;
  readonly #around: NmeaSerialSurroundings;
  readonly #framer: FeedFramer;

  constructor(
    source: Extract<NmeaSource, { kind: 'serial' }>,
    events: FeedEvents,
    around: { platform: Platform } & Partial<NmeaSerialSurroundings>,
  ) {
    const surroundings = {
      ...systemTiming,
      tuning: NMEA_SERIAL_TUNING,
      run: runCommand,
      openPort: openSerialPort,
      ports: new PortsInUse(),
      listDevices: () => enumerate(around.platform),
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
    this.#framer.reset();
    this.#read(one).catch((error) => this.#failWithError(one, error));
  }

  async #read(one: Try): Promise<void> {
    const { tuning, now, listDevices } = this.#around;
    // Without a list, opening the device tells whether it is there.
    const devices = await listDevices().catch(() => null);
    if (devices && !(await isPresent(this.#source.path, devices))) {
      this.#failWith(one, 'unplugged');
      return;
    }
    if (one.signal.aborted) return;
    const port = await openLine(this.#around, this.#source, tuning.openTimeoutMs, one.signal);
    port.on('error', (error) => this.#failWithError(one, error));
    if (one.signal.aborted) {
      port.destroy();
      return;
    }
    const silence = new Alarm(this.#around);
    atEndOf(one, () => {
      silence.cancel();
      port.destroy();
    });
    port.on('end', () => this.#failWith(one, 'unplugged'));
    let hasArrived = false;
    let unread = 0;
    port.on('data', (text) => {
      if (one.signal.aborted) return;
      hasArrived = true;
      const lines = this.#framer.push(String(text));
      // A gateway tells of itself while its bus is silent.
      const isRead = lines.length > 0 || this.#source.format !== undefined;
      unread = isRead ? 0 : unread + String(text).length;
      if (unread > tuning.maxUnreadChars) this.#failWith(one, 'noSentences');
      if (lines.length === 0) return;
      silence.cancel();
      this.forgetFailures();
      this.passOn(lines);
    });
    silence.set(tuning.silenceTimeoutMs, () => {
      // An instrument that was understood before and says nothing now may only be switched off.
      const hasSpoken = this.#framer.counters.forwarded > 0;
      if (hasArrived || !hasSpoken) this.#failWith(one, 'noSentences');
    });
    this.publish({ kind: 'open', since: now() });
  }

  #failWithError(one: Try, error: unknown): void {
    // Detection may be looking at a device that was just plugged in, and is soon done.
    if (error instanceof ReadHere) this.fail(one, 'busy', this.#around.tuning.unpluggedRescanMs);
    else this.#failWith(one, serialCloseReason(error, this.#around.platform));
  }

  /** A device that comes back is found soon, however often it was away. */
  #failWith(one: Try, reason: string): void {
    const { unpluggedRescanMs } = this.#around.tuning;
    this.fail(one, reason, reason === 'unplugged' ? unpluggedRescanMs : undefined);
  }
}
