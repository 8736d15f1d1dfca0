import { elapsedMs } from '../../lib/elapsed.ts';
import type { Position } from '../../lib/geodesy.ts';
import { accuracyFromGst } from '../nmea/nmea-fix.ts';
import {
  type CycleOutcome,
  type FixSample,
  type NotMeasured,
  PENDING,
  type UnstatedQuality,
} from '../position-fix/fix-sample.ts';
import { NmeaQualityScale, statedSatellites } from '../position-fix/quality-scale.ts';
import {
  lenderOfMotion,
  RECEIVER_TUNING,
  type ReceiverWord,
  SpeakingReceiver,
} from '../position-fix/speaking-receiver.ts';
import type { N2kMessage } from './frame.ts';
import { type N2kFixCycleRecord, newCycle } from './n2k-fix-cycle.ts';
import {
  CycleReadings,
  courseOf,
  type GnssReading,
  type Motion,
  type Noise,
  readGnss,
  readMotion,
  readNoise,
  readRapidPosition,
} from './own-ship-readings.ts';
import { isOwnShipPgn } from './pgn-policy.ts';

export const N2K_FIX_TUNING = {
  /** A source that sends the full position is given so long before its rapid one makes fixes. */
  rapidOnlyAfterMs: 2000,
  rapidMinIntervalMs: 1000,
  /** So long after its last full position, a source's rapid one or another source takes its place. */
  repinAfterMs: RECEIVER_TUNING.givesWayAfterMs,
};

const RAPID_POSITION = 129025;
const MOTION = 129026;
const NOISE = 129542;
const GNSS_POSITION = 129029;

/** Sources whose latest messages are kept. */
const MAX_SOURCES = 16;

/** Methods that are no fix, and what the device then says. */
const METHOD_REFUSALS: ReadonlyMap<number | null, NotMeasured | null> = new Map([
  [0, null],
  [6, 'estimated'],
  [7, 'manual'],
  [8, 'simulated'],
]);

interface Options {
  scale?: NmeaQualityScale;
  now?: () => number;
  tuning?: typeof N2K_FIX_TUNING;
}

/**
 * Puts the messages of one device on the bus together to fixes. Others may send positions, too: one of
 * them takes over when the device in use has no fix, and lends speed and course when that sends none.
 */
export class N2kFixAssembler {
  readonly #scale: NmeaQualityScale;
  readonly #now: () => number;
  readonly #tuning: typeof N2K_FIX_TUNING;

  readonly #speaking: SpeakingReceiver<number>;
  /** What each source said last, by PGN. */
  readonly #heard = new Map<number, Map<number, { message: N2kMessage; at: number }>>();

  /** The PGN that closes the cycles of the pinned source, once that is settled. */
  #anchor: '129029' | '129025' | null = null;
  #fullAt = 0;
  #firstRapidAt = Number.POSITIVE_INFINITY;
  #lastRapidFixAt = Number.NEGATIVE_INFINITY;
  readonly #motions = new CycleReadings<Motion>();
  readonly #noises = new CycleReadings<Noise>();
  #lastCycle: N2kFixCycleRecord | null = null;

  constructor({
    scale = new NmeaQualityScale(),
    now = Date.now,
    tuning = N2K_FIX_TUNING,
  }: Options = {}) {
    this.#scale = scale;
    this.#now = now;
    this.#tuning = tuning;
    this.#speaking = new SpeakingReceiver(tuning.repinAfterMs);
  }

  /** The last complete cycle; it is kept when the connection is lost. */
  get lastCycle(): N2kFixCycleRecord | null {
    return this.#lastCycle;
  }

  /** The address whose positions make fixes. */
  get pinned(): number | null {
    return this.#speaking.id;
  }

  get otherPositionSources(): number[] {
    return this.#speaking.others.sort((a, b) => a - b);
  }

  /** Whether another device has a fix and takes over soon. */
  get hasHeir(): boolean {
    return this.#speaking.hasHeir(this.#now());
  }

  accept(message: N2kMessage): CycleOutcome {
    const { pgn, source } = message;
    if (!isOwnShipPgn(pgn)) return PENDING;
    const now = this.#now();
    const { pinned } = this;
    if (pgn === GNSS_POSITION || pgn === RAPID_POSITION) {
      const speaks = this.#speaking.hear(source, this.#wordOf(message, now), now);
      if (speaks && source !== pinned) this.#beginWith(source, now);
    }
    this.#keep(message, now);
    return source === this.pinned ? this.#hear(message, now) : PENDING;
  }

  /** The connection was lost: the next position pins its source anew. */
  reset(): void {
    this.#speaking.reset();
    this.#heard.clear();
    this.#lastRapidFixAt = Number.NEGATIVE_INFINITY;
    this.#startOver();
  }

  #wordOf({ pgn, source, data }: N2kMessage, now: number): ReceiverWord {
    if (pgn === GNSS_POSITION) return hasFix(readGnss(data)) ? 'fullFix' : 'noFix';
    // A device that has lost its fix may repeat the last place.
    const full = this.#lately(source, GNSS_POSITION, now, this.#tuning.repinAfterMs);
    return readRapidPosition(data) && (!full || hasFix(readGnss(full))) ? 'position' : 'noFix';
  }

  #keep(message: N2kMessage, at: number): void {
    const heard = this.#heard.get(message.source);
    if (heard) heard.set(message.pgn, { message, at });
    else if (this.#heard.size < MAX_SOURCES)
      this.#heard.set(message.source, new Map([[message.pgn, { message, at }]]));
  }

  /** The data of a source's latest message of a PGN, if it is no older. */
  #lately(
    source: number,
    pgn: number,
    now: number,
    withinMs = RECEIVER_TUNING.lendsForMs,
  ): Uint8Array | null {
    const heard = this.#heard.get(source)?.get(pgn);
    return heard && elapsedMs(heard.at, now) <= withinMs ? heard.message.data : null;
  }

  /** What a source sent right before its first position counts for that. */
  #beginWith(source: number, now: number): void {
    this.#startOver();
    const motion = this.#lately(source, MOTION, now);
    const noise = this.#lately(source, NOISE, now);
    if (motion) this.#motions.add(readMotion(motion));
    if (noise) this.#noises.add(readNoise(noise));
  }

  /** The other sources that lately told place and motion. */
  *#others(now: number) {
    for (const source of this.#heard.keys()) {
      const motion = source !== this.pinned && this.#lately(source, MOTION, now);
      if (!motion) continue;
      const rapid = this.#lately(source, RAPID_POSITION, now);
      const full = this.#lately(source, GNSS_POSITION, now);
      const position = (rapid && readRapidPosition(rapid)) ?? (full && readGnss(full).position);
      if (position) yield { source, ...position, ...motionOf(readMotion(motion)) };
    }
  }

  #startOver(): void {
    this.#anchor = null;
    this.#firstRapidAt = Number.POSITIVE_INFINITY;
    this.#clearReadings();
  }

  /** Takes a message of the pinned source. */
  #hear(message: N2kMessage, now: number): CycleOutcome {
    switch (message.pgn) {
      case GNSS_POSITION:
        this.#fullAt = now;
        this.#anchor = '129029';
        return this.#closeOnGnss(message, now);
      case RAPID_POSITION:
        return this.#isRapidDue(now) ? this.#closeOnRapid(message, now) : PENDING;
      case MOTION:
        this.#motions.add(readMotion(message.data));
        return PENDING;
      default:
        this.#noises.add(readNoise(message.data));
        return PENDING;
    }
  }

  #isRapidDue(now: number): boolean {
    const { repinAfterMs, rapidOnlyAfterMs, rapidMinIntervalMs } = this.#tuning;
    if (this.#anchor === '129029') {
      // After the clock was set back, the wait begins anew.
      this.#fullAt = Math.min(this.#fullAt, now);
      if (now - this.#fullAt <= repinAfterMs) return false;
      this.#anchor = '129025';
    }
    this.#firstRapidAt = Math.min(this.#firstRapidAt, now);
    if (!this.#anchor && now - this.#firstRapidAt < rapidOnlyAfterMs) return false;
    this.#anchor = '129025';
    return elapsedMs(this.#lastRapidFixAt, now) >= rapidMinIntervalMs;
  }

  #closeOnGnss({ data, source }: N2kMessage, now: number): CycleOutcome {
    const { sid, method, hdop, satellites, position } = readGnss(data);
    const motion = this.#motions.at(sid) ?? this.#motions.latest;
    const noise = this.#noises.at(sid) ?? latestOfAnyMoment(this.#noises, sid);
    this.#clearReadings();

    const evidence = statedSatellites(hdop, satellites);
    const cycle = newCycle(source);
    cycle.method = method;
    cycle.hdop = hdop;
    cycle.satellites = satellites;
    cycle.satellitesDisregarded = evidence.satellites !== satellites;

    const said = METHOD_REFUSALS.get(method);
    if (method !== null && said !== undefined) {
      cycle.outcome = 'noFix';
      cycle.refusal = { method, said };
      this.#lastCycle = cycle;
      return said ? { kind: 'noFix', said } : { kind: 'noFix' };
    }
    if (!position) return PENDING;
    cycle.position = '129029';
    const accuracyM = accuracyFromGst(noise);
    if (accuracyM !== null) cycle.accuracy = '129542';
    // Also beside stated metres, so that the scale has followed every fix when they stop.
    const unstated = this.#scale.read(evidence);
    return this.#fix(cycle, position, motion, accuracyM ?? unstated, now);
  }

  #closeOnRapid({ data, source }: N2kMessage, now: number): CycleOutcome {
    const motion = this.#motions.latest;
    this.#clearReadings();
    const position = readRapidPosition(data);
    if (!position) return PENDING;
    this.#lastRapidFixAt = now;
    const cycle = newCycle(source);
    cycle.position = '129025';
    return this.#fix(cycle, position, motion, this.#scale.read(null), now);
  }

  #fix(
    cycle: N2kFixCycleRecord,
    { latitude, longitude }: Position,
    motion: Motion | null,
    /** In metres, or what the source's own figures are worth. */
    accuracy: number | UnstatedQuality,
    at: number,
  ): CycleOutcome {
    const own = { latitude, longitude, ...motionOf(motion) };
    const lender = lenderOfMotion(own, this.#others(at));
    const { speedMps, courseDegreesTrue } = lender ?? own;
    if (speedMps !== null) cycle.speed = '129026';
    if (courseDegreesTrue !== null) cycle.course = '129026';
    cycle.courseNotRead = lender ? null : courseOf(motion).notRead;
    if (lender) cycle.motionSource = lender.source;
    this.#lastCycle = cycle;

    const accuracyM = typeof accuracy === 'number' ? accuracy : null;
    const sample: FixSample = { latitude, longitude, accuracyM, speedMps, courseDegreesTrue, at };
    if (typeof accuracy !== 'number') sample.unstated = accuracy;
    return { kind: 'fix', sample };
  }

  #clearReadings(): void {
    this.#motions.clear();
    this.#noises.clear();
  }
}

const hasFix = ({ method, position }: GnssReading): boolean =>
  position !== null && !METHOD_REFUSALS.has(method);

const motionOf = (motion: Motion | null) => ({
  speedMps: motion?.sogMps ?? null,
  courseDegreesTrue: courseOf(motion).degrees,
});

/** For a fix or a reading that does not say which moment it is of. */
function latestOfAnyMoment(noises: CycleReadings<Noise>, sid: number | null): Noise | null {
  return sid === null || noises.latest?.sid === null ? noises.latest : null;
}
