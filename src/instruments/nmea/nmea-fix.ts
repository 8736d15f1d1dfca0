import { forwardClock } from '../../lib/forward-clock.ts';
import { haversineMetres, KNOTS_PER_MPS } from '../../lib/geodesy.ts';
import { type CycleOutcome, type FixSample, PENDING } from '../position-fix/fix-sample.ts';
import { ReceiverGrades } from '../position-fix/quality-scale.ts';
import {
  lenderOfMotion,
  RECEIVER_TUNING,
  type ReceiverWord,
  SpeakingReceiver,
  wordOfFix,
} from '../position-fix/speaking-receiver.ts';
import { type FixRefusal, ggaRefusal, reportedRefusal, rmcRefusals } from './fix-refusals.ts';
import {
  canBeShown,
  evidenceOf,
  type FixSentences,
  placeOf,
  ReceiverWords,
} from './receiver-words.ts';
import {
  type GstReading,
  type NmeaSentence,
  readGga,
  readGst,
  readRmc,
  readSentence,
  readVtg,
} from './sentences.ts';
import { receiverOfTalker } from './talkers.ts';

/** What the last cycle was made of, and which sentence each value came from. */
export interface FixCycleRecord extends FixSentences {
  outcome: 'fix' | 'noFix';
  position: 'RMC' | 'GGA' | 'RMC+GGA' | null;
  speed: 'RMC' | 'VTG' | null;
  course: 'RMC' | 'VTG' | null;
  accuracy: 'GST' | null;
  refusedBy: 'RMC' | 'GGA' | null;
  refusal: FixRefusal | null;
  /** The sentences of another receiver that lent speed and course. */
  lent?: Pick<FixSentences, 'rmc' | 'vtg'>;
}

/** Receivers that are told apart: more than any line has. */
const MAX_RECEIVERS = 16;

/** A receiver whose clock stands still, or is set back, is heard again after this. */
const MOMENT_MS = 1000;

/**
 * Puts the sentences of one line together to fixes, each receiver's by themselves. An RMC ends each
 * fix; a receiver that sends none, or none any more, is taken by its GGA.
 */
export class NmeaFixAssembler {
  readonly #now: () => number;
  /** What was said is aged by this, fixes are stamped with the other. */
  readonly #clock: () => number;
  readonly #receivers = new Map<string, ReceiverWords>();
  readonly #grades = new ReceiverGrades<string>();
  readonly #speaking = new SpeakingReceiver<string>();
  #hasHeardGga = false;
  #bareSince: number | null = null;
  #told: ToldFix | null = null;
  #lastCycle: FixCycleRecord | null = null;

  constructor({ now = Date.now }: { now?: () => number } = {}) {
    this.#now = now;
    this.#clock = forwardClock(now);
  }

  get lastCycle(): FixCycleRecord | null {
    return this.#lastCycle;
  }

  accept(line: string): CycleOutcome {
    const result = readSentence(line);
    // What a maker calls RMC in its own sentences, as in $PGRMC, is something else.
    if (!result.ok || result.sentence.talker.startsWith('P')) return PENDING;
    const { sentence } = result;
    const now = this.#clock();
    if (this.#isBare(sentence, now)) {
      this.#lastCycle = null;
      return { kind: 'noFix', said: 'bare' };
    }
    return this.#hear(sentence, now)
      ? this.#close(receiverOfTalker(sentence.talker), now)
      : PENDING;
  }

  /** The connection was lost: what was heard before it belongs to no fix after it. */
  flush(): CycleOutcome {
    this.#receivers.clear();
    this.#grades.reset();
    this.#speaking.reset();
    this.#bareSince = null;
    this.#told = null;
    return PENDING;
  }

  /** Whether places come for a while in sentences that don't tell of the fix, and in no others. */
  #isBare({ formatter }: NmeaSentence, now: number): boolean {
    if (formatter === 'RMC' || formatter === 'GGA') this.#bareSince = null;
    if (formatter !== 'GLL' && formatter !== 'GNS') return false;
    this.#bareSince ??= now;
    return now - this.#bareSince >= RECEIVER_TUNING.givesWayAfterMs;
  }

  /** Keeps a reading; true when it ends a fix of its receiver. */
  #hear(sentence: NmeaSentence, at: number): boolean {
    const { talker } = sentence;
    const rmc = readRmc(sentence);
    if (rmc) return this.#receiver(talker)?.hearRmc({ talker, fields: rmc, at }) ?? false;
    const gga = readGga(sentence);
    if (gga) {
      const receiver = this.#receiver(talker);
      const isKept = receiver?.hearGga({ talker, fields: gga, at }) ?? false;
      // The very first GGA waits, as an RMC may follow it.
      const isFirst = this.#speaking.id === null && !this.#hasHeardGga;
      this.#hasHeardGga = true;
      return isKept && !isFirst && !receiver?.sendsRmc(at);
    }
    const gst = readGst(sentence);
    if (gst) this.#receiver(talker)?.hearGst({ talker, fields: gst, at });
    const vtg = readVtg(sentence);
    if (vtg) this.#receiver(talker)?.hearVtg({ talker, fields: vtg, at });
    return false;
  }

  #receiver(talker: string): ReceiverWords | null {
    const id = receiverOfTalker(talker);
    const known = this.#receivers.get(id);
    if (known || this.#receivers.size >= MAX_RECEIVERS) return known ?? null;
    const receiver = new ReceiverWords();
    this.#receivers.set(id, receiver);
    return receiver;
  }

  #close(id: string, now: number): CycleOutcome {
    const receiver = this.#receivers.get(id);
    if (!receiver) return PENDING;
    const heard = receiver.heard(now);
    const judge = receiver.sendsGga(now) ? null : this.#judgeBeside(id, now);
    const sources = {
      ...heard,
      gga: heard.gga ?? judge?.gga ?? null,
      gst: heard.gst ?? judge?.gst ?? null,
    };
    receiver.endFix();
    const told = reportedRefusal(refusalsOf(sources));
    const cycle = told ? refusedCycle(told, sources) : this.#fix(id, sources, now);
    if (!cycle) return PENDING;
    const place = cycle.outcome.kind === 'fix' ? cycle.outcome.sample : null;
    if (!this.#speaking.hear(id, wordOf(cycle), now, place)) return PENDING;
    if (this.#speaking.hasHeir(now)) return PENDING;
    if (cycle.outcome.kind === 'fix') {
      const { timeOfDay } = (sources.rmc ?? sources.gga)!.fields;
      const fix = { sample: cycle.outcome.sample, timeOfDay, at: now };
      if (this.#isTold(fix)) return PENDING;
      this.#told = fix;
    }
    this.#lastCycle = cycle.record;
    return cycle.outcome;
  }

  /**
   * Whether a second receiver under the same talker, as that of an AIS unit, says again where the boat is:
   * she would go to and fro between their aerials.
   */
  #isTold({ sample, timeOfDay, at }: ToldFix): boolean {
    const told = this.#told;
    if (!told || told.timeOfDay === null || timeOfDay === null) return false;
    const metres = haversineMetres(told.sample, sample);
    return (
      timeOfDay <= told.timeOfDay &&
      at - told.at < MOMENT_MS &&
      metres > 0 &&
      metres <= RECEIVER_TUNING.aboardWithinM &&
      wordOfFix(told.sample) !== 'tooPoorToShow'
    );
  }

  /** What another receiver says of the sky, for one that says nothing of it. */
  #judgeBeside(id: string, now: number): FixSentences | undefined {
    const others = [...this.#receivers].filter(([other]) => other !== id);
    return others
      .map(([, receiver]) => receiver.heard(now))
      .find(({ gga }) => gga !== null && canBeShown(gga));
  }

  #fix(id: string, sources: FixSentences, now: number): Cycle | null {
    const { rmc, gga, gst } = sources;
    const latitude = pick(rmc?.fields.latitude, 'RMC', gga?.fields.latitude, 'GGA');
    const longitude = pick(rmc?.fields.longitude, 'RMC', gga?.fields.longitude, 'GGA');
    if (latitude.value === null || longitude.value === null) return null;

    const place = { latitude: latitude.value, longitude: longitude.value };
    const own = motionOf(sources);
    const lender = lenderOfMotion({ ...place, ...own }, () => this.#lenders(id, now));
    const { speedMps, courseDegreesTrue, speed, course, told } = lender ?? own;
    const accuracyM = accuracyFromGst(gst?.fields ?? null);
    // Also beside stated metres, so that the scale has followed every fix when they stop.
    const unstated = this.#grades.grade(id, gga && evidenceOf(gga), now);
    const sample: FixSample = { ...place, accuracyM, speedMps, courseDegreesTrue, at: this.#now() };
    if (accuracyM === null) sample.unstated = unstated;
    return {
      outcome: { kind: 'fix', sample },
      record: {
        ...sources,
        outcome: 'fix',
        position: latitude.from === longitude.from ? latitude.from : 'RMC+GGA',
        speed,
        course,
        accuracy: accuracyM === null ? null : 'GST',
        refusedBy: null,
        refusal: null,
        ...(lender && { lent: told }),
      },
    };
  }

  /** The others that tell how the boat moves, but for those that have lost their fix. */
  *#lenders(id: string, now: number) {
    for (const [other, receiver] of this.#receivers) {
      const heard = receiver.heard(now);
      if (other === id || refusalsOf(heard).length > 0) continue;
      const place = placeOf(heard.rmc?.fields) ?? placeOf(heard.gga?.fields);
      if (place || !receiver.hasSentPlaces) yield { place, ...motionOf(heard) };
    }
  }
}

/** A fix with the time of day that its receiver states, and when it was heard. */
interface ToldFix {
  sample: FixSample;
  timeOfDay: number | null;
  at: number;
}

interface Cycle {
  outcome: Exclude<CycleOutcome, { kind: 'pending' }>;
  record: FixCycleRecord;
}

const wordOf = ({ outcome, record }: Cycle): ReceiverWord =>
  outcome.kind === 'fix' ? wordOfFix(outcome.sample, record.rmc ? 'fullFix' : 'position') : 'noFix';

interface ToldRefusal {
  by: 'RMC' | 'GGA';
  refusal: FixRefusal;
}

function refusalsOf({ rmc, gga }: FixSentences): ToldRefusal[] {
  const byRmc = rmc ? rmcRefusals(rmc.fields) : [];
  const byGga = gga && ggaRefusal(gga.fields);
  return [
    ...byRmc.map((refusal) => ({ by: 'RMC' as const, refusal })),
    ...(byGga ? [{ by: 'GGA' as const, refusal: byGga }] : []),
  ];
}

const refusedCycle = ({ by, refusal }: ToldRefusal, sources: FixSentences): Cycle => ({
  outcome: refusal.said ? { kind: 'noFix', said: refusal.said } : { kind: 'noFix' },
  record: {
    ...sources,
    outcome: 'noFix',
    position: null,
    speed: null,
    course: null,
    accuracy: null,
    refusedBy: by,
    refusal,
  },
});

function motionOf({ rmc, vtg }: FixSentences) {
  const speed = pick(rmc?.fields.sogKnots, 'RMC', vtg?.fields.sogKnots, 'VTG');
  const course = pick(rmc?.fields.cogDegreesTrue, 'RMC', vtg?.fields.cogDegreesTrue, 'VTG');
  return {
    speedMps: speed.value === null ? null : speed.value / KNOTS_PER_MPS,
    courseDegreesTrue: course.value,
    speed: speed.from,
    course: course.from,
    told: { rmc, vtg },
  };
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
