import { forwardClock } from '../../lib/forward-clock.ts';
import type { Position } from '../../lib/geodesy.ts';
import { accuracyFromGst } from '../nmea/nmea-fix.ts';
import {
  type CycleOutcome,
  type FixSample,
  type NotMeasured,
  PENDING,
  type UnstatedQuality,
} from '../position-fix/fix-sample.ts';
import { ReceiverGrades, statedSatellites } from '../position-fix/quality-scale.ts';
import { SAID_COUNTS_FOR_MS } from '../position-fix/said-lately.ts';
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
  now?: () => number;
  tuning?: typeof N2K_FIX_TUNING;
}

/**
 * Puts the messages of one device on the bus together to fixes. Others may send positions, too: one of
 * them takes over when the device in use has no fix, and lends speed and course when that sends none.
 */
export class N2kFixAssembler {
  readonly #now: () => number;
  /** What was said is aged by this, fixes are stamped with the other. */
  readonly #clock: () => number;
  readonly #tuning: typeof N2K_FIX_TUNING;

  readonly #speaking: SpeakingReceiver<number>;
  /** What each other source said last, by PGN. */
  readonly #heard = new Map<number, Map<number, { message: N2kMessage; at: number }>>();
  readonly #grades = new ReceiverGrades<number>();
  /** Since when each source has sent rapid positions alone, all of them empty. */
  readonly #emptySince = new Map<number, number>();

  /** The PGN that closes the cycles of the pinned source, once that is settled. */
  #anchor: '129029' | '129025' | null = null;
  #fullAt = 0;
  /** When the pinned source last said anything. */
  #saidAt = 0;
  #firstRapidAt = Number.POSITIVE_INFINITY;
  /** When a rapid position last made a fix, or told that there is none. */
  #lastRapidAt = Number.NEGATIVE_INFINITY;
  readonly #motions = new CycleReadings<Motion>();
  readonly #noises = new CycleReadings<Noise>();
  #lastCycle: N2kFixCycleRecord | null = null;

  constructor({ now = Date.now, tuning = N2K_FIX_TUNING }: Options = {}) {
    this.#now = now;
    this.#clock = forwardClock(now);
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

  /** Whether the device in use has lost its fix, and another takes over soon. */
  get hasHeir(): boolean {
    return this.#speaking.hasHeir(this.#clock());
  }

  accept(message: N2kMessage): CycleOutcome {
    const { pgn, source } = message;
    if (!isOwnShipPgn(pgn)) return PENDING;
    const now = this.#clock();
    const { pinned } = this;
    if (source === pinned) this.#noticePause(now);
    if (pgn === RAPID_POSITION && source === pinned && this.#hasFullOnes(now)) return PENDING;
    const gnss = pgn === GNSS_POSITION ? readGnss(message.data) : null;
    const isEmpty = this.#staysEmpty(message, now);
    const said = gnss ? this.#fullWord(gnss, source, now) : this.#rapidWord(message, now);
    const word = isEmpty ? 'noFix' : said;
    const place = gnss ? gnss.position : readRapidPosition(message.data);
    if (word && this.#speaking.hear(source, word, now, place) && source !== pinned)
      this.#beginWith(source, now);
    if (source === this.pinned)
      return isEmpty ? this.#closeEmpty(source, now) : this.#hear(message, gnss, now);
    this.#keep(message, now);
    return PENDING;
  }

  /** A device that was off may begin with the place where it was: its full positions tell of that. */
  #noticePause(now: number): void {
    if (now - this.#saidAt > this.#tuning.repinAfterMs) this.#startOver();
    this.#saidAt = now;
  }

  /** The connection was lost: the next position pins its source anew. */
  reset(): void {
    this.#speaking.reset();
    this.#heard.clear();
    this.#grades.reset();
    this.#emptySince.clear();
    this.#lastRapidAt = Number.NEGATIVE_INFINITY;
    this.#startOver();
  }

  /** What a device says of the boat's place by a full position; null when it says nothing. */
  #fullWord(gnss: GnssReading, source: number, now: number): ReceiverWord | null {
    if (METHOD_REFUSALS.has(gnss.method)) return 'noFix';
    if (!gnss.position) return null;
    const { tier } = this.#grades.grade(source, evidenceOf(gnss), now);
    return tier === 'unusable' ? 'tooPoorToShow' : 'fullFix';
  }

  /** The same by a rapid position. A device that has lost its fix may repeat the last place. */
  #rapidWord({ pgn, source, data }: N2kMessage, now: number): ReceiverWord | null {
    if (pgn !== RAPID_POSITION || !readRapidPosition(data)) return null;
    const full = this.#lately(source, GNSS_POSITION, now, this.#tuning.repinAfterMs);
    if (full && METHOD_REFUSALS.has(readGnss(full).method)) return 'noFix';
    const { tier } = this.#grades.grade(source, null, now);
    return tier === 'unusable' ? 'tooPoorToShow' : 'position';
  }

  /** A device sends a single empty position now and then; one that sends no others has no fix. */
  #staysEmpty({ pgn, source, data }: N2kMessage, now: number): boolean {
    if (pgn !== RAPID_POSITION && pgn !== GNSS_POSITION) return false;
    if (pgn === GNSS_POSITION || readRapidPosition(data)) {
      this.#emptySince.delete(source);
      return false;
    }
    const since = this.#emptySince.get(source) ?? now;
    this.#emptySince.set(source, since);
    return now - since >= this.#tuning.repinAfterMs;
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
    withinMs = SAID_COUNTS_FOR_MS,
  ): Uint8Array | null {
    const heard = this.#heard.get(source)?.get(pgn);
    return heard && now - heard.at <= withinMs ? heard.message.data : null;
  }

  /** What a source sent right before its first position counts for that. */
  #beginWith(source: number, now: number): void {
    this.#startOver();
    this.#saidAt = now;
    const motion = this.#lately(source, MOTION, now);
    const noise = this.#lately(source, NOISE, now);
    if (motion) this.#motions.add(readMotion(motion), now);
    if (noise) this.#noises.add(readNoise(noise), now);
  }

  /** The other sources that lately told how the boat moves, but for those that have lost their fix. */
  *#others(now: number) {
    for (const [source, heard] of this.#heard) {
      const motion = source !== this.pinned && this.#lately(source, MOTION, now);
      if (!motion) continue;
      const sendsPlaces = heard.has(RAPID_POSITION) || heard.has(GNSS_POSITION);
      const place = this.#placeOf(source, now);
      if (sendsPlaces && !place) continue;
      const read = readMotion(motion);
      yield { source, place, speedMps: read.sogMps, courseDegreesTrue: courseOf(read).degrees };
    }
  }

  /** Where another source has the boat. */
  #placeOf(source: number, now: number): Position | null {
    const rapid = this.#lately(source, RAPID_POSITION, now);
    const full = this.#lately(source, GNSS_POSITION, now);
    const gnss = full && readGnss(full);
    if (gnss && METHOD_REFUSALS.has(gnss.method)) return null;
    return (rapid && readRapidPosition(rapid)) ?? gnss?.position ?? null;
  }

  #startOver(): void {
    this.#anchor = null;
    this.#firstRapidAt = Number.POSITIVE_INFINITY;
    this.#motions.clear();
    this.#noises.clear();
  }

  /** Takes a message of the pinned source; `gnss` is what a full position says. */
  #hear(message: N2kMessage, gnss: GnssReading | null, now: number): CycleOutcome {
    if (gnss) {
      this.#fullAt = now;
      this.#anchor = '129029';
      return this.#closeOnGnss(gnss, message.source, now);
    }
    switch (message.pgn) {
      case RAPID_POSITION:
        return this.#isRapidDue(now) ? this.#closeOnRapid(message, now) : PENDING;
      case MOTION:
        this.#motions.add(readMotion(message.data), now);
        return PENDING;
      case NOISE:
        this.#noises.add(readNoise(message.data), now);
        return PENDING;
      default:
        return PENDING;
    }
  }

  /** Whether the pinned source sends full positions, beside which its rapid ones make no fixes. */
  #hasFullOnes(now: number): boolean {
    if (this.#anchor !== '129029') return false;
    return now - this.#fullAt <= this.#tuning.repinAfterMs;
  }

  #isRapidDue(now: number): boolean {
    const { rapidOnlyAfterMs, rapidMinIntervalMs } = this.#tuning;
    this.#firstRapidAt = Math.min(this.#firstRapidAt, now);
    if (!this.#anchor && now - this.#firstRapidAt < rapidOnlyAfterMs) return false;
    this.#anchor = '129025';
    return now - this.#lastRapidAt >= rapidMinIntervalMs;
  }

  #closeOnGnss(gnss: GnssReading, source: number, now: number): CycleOutcome {
    const { sid, method, hdop, satellites, position } = gnss;
    const motion = this.#motions.ofMoment(sid, now) ?? this.#motions.latest(now);
    const noise =
      this.#noises.ofMoment(sid, now) ?? noiseOfAnyMoment(this.#noises.latest(now), sid);
    this.#noises.clear();

    const evidence = evidenceOf(gnss);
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
    const unstated = this.#grades.grade(source, evidence, now);
    return this.#fix(cycle, position, motion, accuracyM ?? unstated, now);
  }

  #closeOnRapid({ data, source }: N2kMessage, now: number): CycleOutcome {
    const motion = this.#motions.latest(now);
    this.#noises.clear();
    const position = readRapidPosition(data);
    if (!position) return PENDING;
    this.#lastRapidAt = now;
    const cycle = newCycle(source);
    cycle.position = '129025';
    return this.#fix(cycle, position, motion, this.#grades.grade(source, null, now), now);
  }

  #closeEmpty(source: number, now: number): CycleOutcome {
    if (now - this.#lastRapidAt < this.#tuning.rapidMinIntervalMs) return PENDING;
    this.#lastRapidAt = now;
    this.#lastCycle = { ...newCycle(source), outcome: 'noFix' };
    return { kind: 'noFix' };
  }

  #fix(
    cycle: N2kFixCycleRecord,
    { latitude, longitude }: Position,
    motion: Motion | null,
    /** In metres, or what the source's own figures are worth. */
    accuracy: number | UnstatedQuality,
    now: number,
  ): CycleOutcome {
    const accuracyM = typeof accuracy === 'number' ? accuracy : null;
    const { degrees: courseDegreesTrue, notRead } = courseOf(motion);
    const speedMps = motion?.sogMps ?? null;
    const at = this.#now();
    const sample: FixSample = { latitude, longitude, accuracyM, speedMps, courseDegreesTrue, at };
    if (typeof accuracy !== 'number') sample.unstated = accuracy;
    cycle.courseNotRead = notRead;
    const lender = lenderOfMotion(sample, () => this.#others(now));
    if (lender) {
      sample.speedMps = lender.speedMps;
      sample.courseDegreesTrue = lender.courseDegreesTrue;
      cycle.courseNotRead = null;
      cycle.motionSource = lender.source;
    }
    if (sample.speedMps !== null) cycle.speed = '129026';
    if (sample.courseDegreesTrue !== null) cycle.course = '129026';
    this.#lastCycle = cycle;
    return { kind: 'fix', sample };
  }
}

const evidenceOf = ({ hdop, satellites }: GnssReading) => statedSatellites(hdop, satellites);

/** For a fix or a reading that does not say which moment it is of. */
const noiseOfAnyMoment = (noise: Noise | null, sid: number | null): Noise | null =>
  sid === null || noise?.sid === null ? noise : null;
