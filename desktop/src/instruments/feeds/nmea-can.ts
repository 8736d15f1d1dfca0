/*
 * Connects a capture process to the retrying feed. Each try checks that the interface is there and
 * up, starts the capture, and sends its output through the framer; accepted frames are collected
 * and passed on in batches. A try can be aborted during any wait, so its signal is checked again
 * after each step that takes time. When the try ends, its alarms are cancelled and the process is
 * ended.
 */
import type { ChildProcess } from 'node:child_process';
import type { NmeaSource } from '../../../../src/instruments/feeds/feed-records.ts';
import { SILENT_AFTER_MS } from '../../../../src/instruments/silent-after.ts';
import { captureExitReason, captureStartReason, startCapture } from './can-capture.ts';
import { CanFramer } from './can-framer.ts';
import { type CanLink, canLinks } from './can-interfaces.ts';
import { QuietWatch } from './quiet-watch.ts';
import { atEndOf, type FeedEvents, RetryingFeed, type Try } from './retrying-feed.ts';
import { Alarm, systemTiming, type Timing } from './timing.ts';

const NMEA_CAN_TUNING = {
  backoffStartMs: 1000,
  backoffMaxMs: 30_000,
  absentRescanMs: 2000,
  quietAfterMs: SILENT_AFTER_MS,
  /** A bus sends over a thousand frames a second: they go on in batches. */
  batchMs: 100,
  killAfterMs: 2000,
};

export interface NmeaCanSurroundings extends Timing {
  tuning: typeof NMEA_CAN_TUNING;
  listInterfaces(): Promise<readonly CanLink[]>;
  startCapture(interfaceName: string): Promise<ChildProcess>;
}

/** Reads an NMEA 2000 bus on a CAN interface of Linux, through a capture in a process of its own. */
export class NmeaCanFeed extends RetryingFeed {
  readonly #source: Extract<NmeaSource, { kind: 'can' }>;
  readonly #around: NmeaCanSurroundings;
  readonly #framer: CanFramer;

  constructor(
    source: Extract<NmeaSource, { kind: 'can' }>,
    events: FeedEvents,
    around: Partial<NmeaCanSurroundings> = {},
  ) {
    // `around` comes last, so whatever a caller gives replaces the default.
    const surroundings = {
      ...systemTiming,
      tuning: NMEA_CAN_TUNING,
      listInterfaces: canLinks,
      startCapture,
      ...around,
    };
    super(events, surroundings, surroundings.tuning);
    this.#source = source;
    this.#around = surroundings;
    this.#framer = new CanFramer(surroundings.now);
  }

  get counters() {
    return this.#framer.counters;
  }

  protected open(one: Try): void {
    // Half a line left by the previous capture must not join the first line of the next. The
    // framer's counts of forwarded and refused frames go on across tries.
    this.#framer.reset();
    this.#capture(one).catch((error) => this.#failWith(one, captureStartReason(error)));
  }

  async #capture(one: Try): Promise<void> {
    const name = this.#source.interface;
    // An interface that can't be listed counts as missing, and is tried again.
    const links = await this.#around.listInterfaces().catch(() => []);
    const link = links.find((known) => known.name === name);
    if (!link?.up) {
      this.#failWith(one, link ? 'interfaceDown' : 'notPresent');
      return;
    }
    if (one.signal.aborted) return;
    const capture = await this.#around.startCapture(name);
    // The try may have ended while the process was starting. Its end handler isn't registered yet,
    // so the process has to be ended here or it would run on.
    if (one.signal.aborted) this.#end(capture);
    else this.#read(one, capture);
  }

  #read(one: Try, capture: ChildProcess): void {
    const { tuning } = this.#around;
    const quiet = new QuietWatch(this.#around, tuning.quietAfterMs, (state) => this.publish(state));
    const flush = new Alarm(this.#around);
    let pending: string[] = [];
    const passOn = () => {
      flush.cancel();
      this.passOn(pending.splice(0));
    };
    atEndOf(one, () => {
      quiet.end();
      flush.cancel();
      this.#end(capture);
    });
    capture.stdout?.setEncoding('latin1').on('data', (text) => {
      if (one.signal.aborted) return;
      const { isBound, frames } = this.#framer.push(String(text));
      // One chunk can hold both the bound line and frames, so the watch has to begin before it
      // hears of them.
      if (isBound) quiet.begin();
      // Refused frames don't count as heard: a bus that carries only standard frames still falls
      // quiet.
      if (frames.length === 0) return;
      quiet.heard();
      this.forgetFailures();
      pending = pending.concat(frames);
      // The alarm is set by the first frame of a batch and not moved by later ones, so a steady
      // stream can't put off the batch.
      if (!flush.isSet) flush.set(tuning.batchMs, passOn);
    });
    // "close" comes after the last of its output.
    capture.once('close', (code) => {
      if (one.signal.aborted) return;
      passOn();
      this.#failWith(one, captureExitReason(code));
    });
  }

  #end(capture: ChildProcess): void {
    // The capture is being ended, so its errors no longer matter.
    capture.on('error', () => {});
    capture.stdout?.destroy();
    // A process that has exited has one of the two set, and needs no signal.
    if (capture.exitCode !== null || capture.signalCode !== null) return;
    const impatience = new Alarm(this.#around);
    // The capture gets two seconds to follow the ordinary signal below before it is killed
    // outright.
    impatience.set(this.#around.tuning.killAfterMs, () => capture.kill('SIGKILL'));
    capture.once('exit', () => impatience.cancel());
    capture.kill();
  }

  /** An interface that comes back is found soon, however often it was away. */
  #failWith(one: Try, reason: string): void {
    const isAbsent = reason === 'notPresent' || reason === 'interfaceDown';
    // Without a wait of its own, a failure leaves the choice to the base class, which was given
    // the backoff tuning.
    this.fail(one, reason, isAbsent ? this.#around.tuning.absentRescanMs : undefined);
  }
}
