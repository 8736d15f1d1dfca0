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
import type { N2kMessage } from './frame.ts';
import { type N2kFixCycleRecord, newCycle } from './n2k-fix-cycle.ts';
import {
  CycleReadings,
  courseOf,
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
  /** Silence of its full position after which its rapid one or another source takes its place. */
  repinAfterMs: 4000,
};

const RAPID_POSITION = 129025;
const MOTION = 129026;
const GNSS_POSITION = 129029;

/** Sources remembered beside the one in use. */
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
 * Puts the messages of one device on the bus together to fixes. Others may send positions, too:
 * they are not mixed, and one of them takes over when the device in use falls silent.
 */
export class N2kFixAssembler {
  readonly #scale: NmeaQualityScale;
  readonly #now: () => number;
  readonly #tuning: typeof N2K_FIX_TUNING;

  #pinned: number | null = null;
  #heardAt = 0;
  readonly #others = new Set<number>();
  /** What was heard of each source before the first position, by PGN. */
  readonly #early = new Map<number, Map<number, N2kMessage>>();

  /** The PGN that closes the cycles of the pinned source, once that is settled. */
  #anchor: '129029' | '129025' | null = null;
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
  }

  /** The last complete cycle; it is kept when the connection is lost. */
  get lastCycle(): N2kFixCycleRecord | null {
    return this.#lastCycle;
  }

  /** The address whose positions make fixes. */
  get pinned(): number | null {
    return this.#pinned;
  }

  get otherPositionSources(): number[] {
    return [...this.#others].sort((a, b) => a - b);
  }

  accept(message: N2kMessage): CycleOutcome {
    const { pgn, source } = message;
    if (!isOwnShipPgn(pgn)) return PENDING;
    const now = this.#now();
    const isPosition = pgn === GNSS_POSITION || pgn === RAPID_POSITION;
    if (source !== this.#pinned) {
      if (this.#pinned === null && !isPosition) this.#keepEarly(message);
      if (!isPosition || !this.#mayTakeOver(message, now)) return PENDING;
      this.#pin(source, now);
    }
    return this.#hear(message, now);
  }

  /** The connection was lost: the next position pins its source anew. */
  reset(): void {
    this.#pinned = null;
    this.#early.clear();
    this.#others.clear();
    this.#lastRapidFixAt = Number.NEGATIVE_INFINITY;
    this.#startOver();
  }

  #keepEarly(message: N2kMessage): void {
    const heard = this.#early.get(message.source);
    if (heard) heard.set(message.pgn, message);
    else if (this.#early.size < MAX_SOURCES) {
      this.#early.set(message.source, new Map([[message.pgn, message]]));
    }
  }

  #mayTakeOver({ pgn, source }: N2kMessage, now: number): boolean {
    if (this.#pinned === null || this.#isSilent(now)) return true;
    if (pgn === GNSS_POSITION && this.#anchor !== '129029') return true;
    if (this.#others.size < MAX_SOURCES) this.#others.add(source);
    return false;
  }

  #isSilent(now: number): boolean {
    // After the clock was set back, the wait begins anew.
    this.#heardAt = Math.min(this.#heardAt, now);
    return now - this.#heardAt > this.#tuning.repinAfterMs;
  }

  #pin(source: number, now: number): void {
    this.#others.delete(source);
    if (this.#pinned !== null && this.#others.size < MAX_SOURCES) this.#others.add(this.#pinned);
    this.#pinned = source;
    this.#startOver();
    for (const message of this.#early.get(source)?.values() ?? []) this.#hear(message, now);
    this.#early.clear();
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
        this.#heardAt = now;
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
    if (this.#anchor === '129029') {
      if (!this.#isSilent(now)) return false;
      this.#anchor = '129025';
    }
    const { rapidOnlyAfterMs, rapidMinIntervalMs } = this.#tuning;
    this.#heardAt = now;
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
    const speedMps = motion?.sogMps ?? null;
    const { degrees: courseDegreesTrue, notRead } = courseOf(motion);
    if (speedMps !== null) cycle.speed = '129026';
    if (courseDegreesTrue !== null) cycle.course = '129026';
    cycle.courseNotRead = notRead;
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

/** For a fix or a reading that does not say which moment it is of. */
function latestOfAnyMoment(noises: CycleReadings<Noise>, sid: number | null): Noise | null {
  return sid === null || noises.latest?.sid === null ? noises.latest : null;
}
