import { elapsedMs } from '../../lib/elapsed.ts';
import { KNOTS_PER_MPS } from '../../lib/geodesy.ts';
import { type CycleOutcome, type FixSample, PENDING } from '../position-fix/fix-sample.ts';
import { NmeaQualityScale, statedSatellites } from '../position-fix/quality-scale.ts';
import {
  lenderOfMotion,
  RECEIVER_TUNING,
  SpeakingReceiver,
} from '../position-fix/speaking-receiver.ts';
import {
  type FixRefusal,
  ggaRefusal,
  isRefused,
  reportedRefusal,
  rmcRefusals,
} from './fix-refusals.ts';
import {
  type GgaReading,
  type GstReading,
  type NmeaSentence,
  type RmcReading,
  readGga,
  readGst,
  readRmc,
  readSentence,
  readVtg,
  type VtgReading,
} from './sentences.ts';

/** So many cycles may close on one GGA after the one it came for. */
export const MAX_GGA_AGE = 2;

/** Two receivers on one line drift past each other: one can refuse twice between two fixes of the other. */
const REFUSED_TWICE_MS = 1500;

export interface HeardReading<Reading> {
  talker: string;
  fields: Reading;
}

interface CycleSources {
  rmc: HeardReading<RmcReading> | null;
  gga: HeardReading<GgaReading> | null;
  gst: HeardReading<GstReading> | null;
  vtg: HeardReading<VtgReading> | null;
}

/** What the last cycle was made of, and which sentence each value came from. */
export interface FixCycleRecord extends CycleSources {
  outcome: 'fix' | 'noFix';
  position: 'RMC' | 'GGA' | 'RMC+GGA' | null;
  speed: 'RMC' | 'VTG' | null;
  course: 'RMC' | 'VTG' | null;
  accuracy: 'GST' | null;
  refusedBy: 'RMC' | 'GGA' | null;
  refusal: FixRefusal | null;
  /** The RMC of another talker that lent speed and course. */
  lender?: HeardReading<RmcReading>;
}

/** Talkers whose latest RMC is kept. */
const MAX_TALKERS = 16;

interface Options {
  scale?: NmeaQualityScale;
  now?: () => number;
}

/**
 * Puts the sentences of one source together to fixes. An RMC ends each cycle; a source that sends
 * none, or none any more, is taken by its GGA.
 */
export class NmeaFixAssembler {
  readonly #scale: NmeaQualityScale;
  readonly #now: () => number;
  #heard: CycleSources = { rmc: null, gga: null, gst: null, vtg: null };
  #ggaAge = 0;
  #hasHeardGga = false;
  readonly #anchor = new SpeakingReceiver<'RMC' | 'GGA'>();
  readonly #rmcs = new Map<string, { heard: HeardReading<RmcReading>; at: number }>();
  #lastCycle: FixCycleRecord | null = null;
  #fixedAt = Number.NEGATIVE_INFINITY;
  #hasFixSinceRefusal = false;

  constructor({ scale = new NmeaQualityScale(), now = Date.now }: Options = {}) {
    this.#scale = scale;
    this.#now = now;
  }

  get lastCycle(): FixCycleRecord | null {
    return this.#lastCycle;
  }

  accept(line: string): CycleOutcome {
    const result = readSentence(line);
    // What a maker calls RMC in its own sentences, as in $PGRMC, is something else.
    if (!result.ok || result.sentence.talker.startsWith('P')) return PENDING;
    return this.#hear(result.sentence) ? this.#close() : PENDING;
  }

  /** The connection was lost: what was heard before it belongs to no fix after it. */
  flush(): CycleOutcome {
    this.#heard = { rmc: null, gga: null, gst: null, vtg: null };
    this.#anchor.reset();
    this.#rmcs.clear();
    this.#fixedAt = Number.NEGATIVE_INFINITY;
    this.#hasFixSinceRefusal = false;
    return PENDING;
  }

  /** Keeps a reading; true when it ends the cycle. */
  #hear(sentence: NmeaSentence): boolean {
    const { talker } = sentence;
    const rmc = readRmc(sentence);
    if (rmc) {
      const at = this.#now();
      const heard = { talker, fields: rmc };
      if (this.#rmcs.has(talker) || this.#rmcs.size < MAX_TALKERS)
        this.#rmcs.set(talker, { heard, at });
      const endsCycle = this.#anchor.hear('RMC', isRefused(rmc) ? 'noFix' : 'fullFix', at);
      // What it refuses is no fix of its own GGA either, but may be one of another receiver's.
      if (endsCycle || talker === this.#heard.gga?.talker) this.#heard.rmc = heard;
      return endsCycle;
    }
    const gga = readGga(sentence);
    if (gga) {
      this.#heard.gga = { talker, fields: gga };
      this.#ggaAge = 0;
      // The very first GGA waits, as an RMC may follow it.
      const isFirst = this.#anchor.id === null && !this.#hasHeardGga;
      this.#hasHeardGga = true;
      if (isFirst) return false;
      const at = this.#now();
      const isNoFix = ggaRefusal(gga) !== null || this.#isDenied(talker, at);
      return this.#anchor.hear('GGA', isNoFix ? 'noFix' : 'position', at);
    }
    const gst = readGst(sentence);
    if (gst) this.#heard.gst = { talker, fields: gst };
    const vtg = readVtg(sentence);
    if (vtg) this.#heard.vtg = { talker, fields: vtg };
    return false;
  }

  /** Whether a talker's own RMC lately said that it has no fix. */
  #isDenied(talker: string, now: number): boolean {
    const rmc = this.#rmcs.get(talker);
    const isLate = !rmc || elapsedMs(rmc.at, now) > RECEIVER_TUNING.givesWayAfterMs;
    return !isLate && isRefused(rmc.heard.fields);
  }

  #close(): CycleOutcome {
    const { gga } = this.#heard;
    const sources = { ...this.#heard, gga: this.#ggaAge <= MAX_GGA_AGE ? gga : null };
    const refusals = refusalsOf(sources);
    if (refusals.length > 0 && !this.#endsFix()) {
      // All else that was heard stays for the fix that it came with.
      this.#heard.rmc = null;
      if (refusals.some(({ by }) => by === 'GGA')) this.#heard.gga = null;
      return PENDING;
    }
    this.#heard = { rmc: null, gga, gst: null, vtg: null };
    this.#ggaAge += 1;
    const told = reportedRefusal(refusals);
    return told ? this.#refuse(told, sources) : this.#fix(sources);
  }

  #refuse(told: ToldRefusal, { rmc, gga, gst, vtg }: CycleSources): CycleOutcome {
    this.#lastCycle = {
      outcome: 'noFix',
      rmc,
      gga,
      gst,
      vtg,
      position: null,
      speed: null,
      course: null,
      accuracy: null,
      refusedBy: told.by,
      refusal: told.refusal,
    };
    const { said } = told.refusal;
    return said ? { kind: 'noFix', said } : { kind: 'noFix' };
  }

  /**
   * Notes a refusal. An AIS unit without an aerial says for good that it has no fix, on the line of a
   * GPS that has one, and often under the same talker: only refusals without a fix between them end it.
   */
  #endsFix(): boolean {
    const isAnswered = this.#hasFixSinceRefusal;
    this.#hasFixSinceRefusal = false;
    return !isAnswered && elapsedMs(this.#fixedAt, this.#now()) >= REFUSED_TWICE_MS;
  }

  #fix({ rmc, gga, gst, vtg }: CycleSources): CycleOutcome {
    const latitude = pick(rmc?.fields.latitude, 'RMC', gga?.fields.latitude, 'GGA');
    const longitude = pick(rmc?.fields.longitude, 'RMC', gga?.fields.longitude, 'GGA');
    if (latitude.value === null || longitude.value === null) return PENDING;

    const speed = pick(rmc?.fields.sogKnots, 'RMC', vtg?.fields.sogKnots, 'VTG');
    const course = pick(rmc?.fields.cogDegreesTrue, 'RMC', vtg?.fields.cogDegreesTrue, 'VTG');
    const accuracyM = accuracyFromGst(gst?.fields ?? null);
    // Also beside stated metres, so that the scale has followed every fix when they stop.
    const unstated = this.#scale.read(
      gga && statedSatellites(gga.fields.hdop, gga.fields.satellites),
    );
    const sample: FixSample = {
      latitude: latitude.value,
      longitude: longitude.value,
      accuracyM,
      speedMps: inMps(speed.value),
      courseDegreesTrue: course.value,
      at: this.#now(),
    };
    if (accuracyM === null) sample.unstated = unstated;
    const lender = lenderOfMotion(sample, () => this.#others(rmc ?? gga, sample.at));
    if (lender) {
      sample.speedMps = lender.speedMps;
      sample.courseDegreesTrue = lender.courseDegreesTrue;
    }
    this.#fixedAt = sample.at;
    this.#hasFixSinceRefusal = true;
    this.#lastCycle = {
      outcome: 'fix',
      rmc,
      gga,
      gst,
      vtg,
      position: latitude.from === longitude.from ? latitude.from : 'RMC+GGA',
      speed: lender ? 'RMC' : speed.from,
      course: lender ? 'RMC' : course.from,
      accuracy: accuracyM === null ? null : 'GST',
      refusedBy: null,
      refusal: null,
    };
    if (lender) this.#lastCycle.lender = lender.heard;
    return { kind: 'fix', sample };
  }

  /** The places and motions that other talkers lately told. */
  *#others(reading: HeardReading<unknown> | null, now: number) {
    for (const { heard, at } of this.#rmcs.values()) {
      const { latitude, longitude, sogKnots, cogDegreesTrue: courseDegreesTrue } = heard.fields;
      if (heard.talker === reading?.talker || isRefused(heard.fields)) continue;
      if (latitude === null || longitude === null) continue;
      if (elapsedMs(at, now) > RECEIVER_TUNING.lendsForMs) continue;
      yield { heard, latitude, longitude, speedMps: inMps(sogKnots), courseDegreesTrue };
    }
  }
}

const inMps = (knots: number | null): number | null =>
  knots === null ? null : knots / KNOTS_PER_MPS;

interface ToldRefusal {
  by: 'RMC' | 'GGA';
  refusal: FixRefusal;
}

function refusalsOf({ rmc, gga }: CycleSources): ToldRefusal[] {
  const byRmc = rmc ? rmcRefusals(rmc.fields) : [];
  const byGga = gga && ggaRefusal(gga.fields);
  return [
    ...byRmc.map((refusal) => ({ by: 'RMC' as const, refusal })),
    ...(byGga ? [{ by: 'GGA' as const, refusal: byGga }] : []),
  ];
}

/** The radius that holds the position 95 times in 100. */
export function accuracyFromGst(
  sigmas: Pick<GstReading, 'latitudeSigmaM' | 'longitudeSigmaM'> | null,
): number | null {
  if (!sigmas || sigmas.latitudeSigmaM === null || sigmas.longitudeSigmaM === null) return null;
  const radius = 2 * Math.hypot(sigmas.latitudeSigmaM, sigmas.longitudeSigmaM);
  return Number.isFinite(radius) && radius > 0 ? radius : null;
}

type Picked<Value, From> = { value: Value; from: From } | { value: null; from: null };

/** The first value that is there, and which sentence it came from. */
function pick<Value, From extends string>(
  first: Value | null | undefined,
  firstFrom: From,
  second: Value | null | undefined,
  secondFrom: From,
): Picked<Value, From> {
  if (first !== null && first !== undefined) return { value: first, from: firstFrom };
  if (second !== null && second !== undefined) return { value: second, from: secondFrom };
  return { value: null, from: null };
}
