import { forwardClock } from '../../lib/forward-clock.ts';
import { normalizeDegrees, type Position, toDegrees } from '../../lib/geodesy.ts';
import { place, readerOf, record } from '../../lib/schema.ts';
import { finiteOrNull } from '../../lib/unknown-values.ts';
import { type CycleOutcome, type FixSample, PENDING } from '../position-fix/fix-sample.ts';
import { ReceiverGrades, statedSatellites } from '../position-fix/quality-scale.ts';
import { saidLately } from '../position-fix/said-lately.ts';
import { lenderOfMotion, SpeakingReceiver, wordOfFix } from '../position-fix/speaking-receiver.ts';
import type { SignalKFrame } from './frames.ts';
import { type MethodRefusal, signalKMethodRefusal } from './method-refusal.ts';

/** What a page subscribes to, in this order. */
export const SIGNALK_PATHS = {
  position: 'navigation.position',
  sog: 'navigation.speedOverGround',
  cog: 'navigation.courseOverGroundTrue',
  hdop: 'navigation.gnss.horizontalDilution',
  satellites: 'navigation.gnss.satellites',
  method: 'navigation.gnss.methodQuality',
} as const;

const MAX_SOURCES = 16;

const COMPANIONS: ReadonlySet<string> = new Set(
  Object.values(SIGNALK_PATHS).filter((path) => path !== SIGNALK_PATHS.position),
);

/** A server begins with the last word of every source on every path, however long ago that was. */
const REMEMBERS_FOR_MS = 500;

/** What a source said last, by its path. */
type Companions = Map<string, { value: unknown; at: number; isRemembered: boolean }>;

/**
 * Reads the boat's fixes from one connection to a server. What that remembers is passed over, so a
 * source counts from its second position on.
 */
export class SignalKPositionReader {
  readonly #now: () => number;
  /** What was said is aged by this, fixes are stamped with the other. */
  readonly #clock: () => number;
  readonly #grades = new ReceiverGrades<string>();
  #self: string | null = null;
  #beganAt: number | null = null;
  readonly #speaking = new SpeakingReceiver<string>();
  #ignoredContexts = 0;
  #malformedPositions = 0;
  readonly #timestamps = new Map<string, string | null>();
  readonly #companions = new Map<string, Companions>();

  constructor(now: () => number = Date.now) {
    this.#now = now;
    this.#clock = forwardClock(now);
  }

  get self(): string | null {
    return this.#self;
  }

  get pinnedSource(): string | null {
    return this.#speaking.id;
  }

  get otherSources(): string[] {
    return this.#speaking.others;
  }

  get ignoredContexts(): number {
    return this.#ignoredContexts;
  }

  get malformedPositions(): number {
    return this.#malformedPositions;
  }

  /** Reads a frame and answers one outcome for each position in it. */
  accept(frame: SignalKFrame): CycleOutcome[] {
    const now = this.#clock();
    if (frame.kind === 'hello') this.#self = frame.self;
    if (frame.kind !== 'delta') return [];
    this.#beganAt ??= now;
    const { context, updates } = frame;
    if (context !== null && context !== 'vessels.self' && context !== this.#self) {
      this.#ignoredContexts += 1;
      return [];
    }
    return updates.flatMap(({ source, timestamp, values }) => {
      const name = source ?? '';
      const companions = values.filter(({ path }) => COMPANIONS.has(path));
      for (const { path, value } of companions) this.#keepCompanion(name, path, value, now);
      const positions = values.filter(({ path }) => path === SIGNALK_PATHS.position);
      return positions.map(({ value }) => this.#readPosition(name, timestamp, value, now));
    });
  }

  #readPosition(
    source: string,
    timestamp: string | null,
    value: unknown,
    now: number,
  ): CycleOutcome {
    if (!this.#hasAdvanced(source, timestamp)) return PENDING;
    this.#keepCompanion(source, SIGNALK_PATHS.position, value, now);
    const position = readSignalKPosition(value);
    const refusal = this.#refusal(source, now);
    const isNoFix = refusal !== null || value === null;
    // What can't be read is no word of a receiver, unless that speaks already.
    if (!position && !isNoFix) {
      const isOther = this.pinnedSource !== null && this.pinnedSource !== source;
      return isOther ? PENDING : this.#skipMalformed();
    }
    const sample = position && !isNoFix ? this.#fix(source, position, now) : null;
    const speaks = this.#speaking.hear(source, sample ? wordOfFix(sample) : 'noFix', now, sample);
    if (!speaks || this.#speaking.hasHeir(now)) return PENDING;
    if (sample) return { kind: 'fix', sample };
    return refusal?.said ? { kind: 'noFix', said: refusal.said } : { kind: 'noFix' };
  }

  #refusal(source: string, now: number): MethodRefusal | null {
    return signalKMethodRefusal(this.#companion(source, SIGNALK_PATHS.method, now));
  }

  #skipMalformed(): CycleOutcome {
    this.#malformedPositions += 1;
    return PENDING;
  }

  #fix(source: string, position: Position, now: number): FixSample {
    const evidence = statedSatellites(
      this.#amount(source, SIGNALK_PATHS.hdop, now),
      this.#amount(source, SIGNALK_PATHS.satellites, now),
    );
    const own = { ...position, ...this.#motion(source, now) };
    const { speedMps, courseDegreesTrue } =
      lenderOfMotion(own, () => this.#others(source, now)) ?? own;
    return {
      ...position,
      accuracyM: null,
      unstated: this.#grades.grade(source, evidence, now),
      speedMps,
      courseDegreesTrue,
      at: this.#now(),
    };
  }

  #motion(source: string, now: number) {
    const radians = finiteOrNull(this.#companion(source, SIGNALK_PATHS.cog, now));
    return {
      speedMps: this.#amount(source, SIGNALK_PATHS.sog, now),
      // The largest numbers are no angle any more once they are degrees.
      courseDegreesTrue:
        radians === null ? null : finiteOrNull(normalizeDegrees(toDegrees(radians))),
    };
  }

  #amount(source: string, path: string, now: number): number | null {
    const value = finiteOrNull(this.#companion(source, path, now));
    return value !== null && value >= 0 ? value : null;
  }

  /** The other sources that tell how the boat moves, but for those that have lost their fix. */
  *#others(source: string, now: number) {
    for (const [other, companions] of this.#companions) {
      const sendsPlaces = companions.has(SIGNALK_PATHS.position);
      const place = readSignalKPosition(this.#companion(other, SIGNALK_PATHS.position, now));
      const lends = !sendsPlaces || (place && !this.#refusal(other, now));
      if (other !== source && lends) yield { place, ...this.#motion(other, now) };
    }
  }

  /** Whether a source has said something new since its first position. */
  #hasAdvanced(source: string, timestamp: string | null): boolean {
    const previous = this.#timestamps.get(source);
    this.#keep(this.#timestamps, source, timestamp);
    return previous !== undefined && (timestamp === null || timestamp !== previous);
  }

  #keepCompanion(source: string, path: string, value: unknown, at: number): void {
    const companions: Companions = this.#companions.get(source) ?? new Map();
    const isEarly = at - (this.#beganAt ?? at) <= REMEMBERS_FOR_MS;
    companions.set(path, { value, at, isRemembered: isEarly && !companions.has(path) });
    this.#keep(this.#companions, source, companions);
  }

  #keep<Value>(bySource: Map<string, Value>, source: string, value: Value): void {
    if (bySource.has(source) || bySource.size < MAX_SOURCES) bySource.set(source, value);
  }

  /** What a source lately said on a path. */
  #companion(source: string, path: string, now: number): unknown {
    const said = saidLately(this.#companions.get(source)?.get(path), now);
    return said && !said.isRemembered ? said.value : null;
  }
}

export const readSignalKPosition: (value: unknown) => Position | null = readerOf(record(place));
