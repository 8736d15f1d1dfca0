import { elapsedMs } from '../../lib/elapsed.ts';
import { normalizeDegrees, type Position, toDegrees } from '../../lib/geodesy.ts';
import { place, readerOf, record } from '../../lib/schema.ts';
import { finiteOrNull } from '../../lib/unknown-values.ts';
import { type CycleOutcome, PENDING } from '../position-fix/fix-sample.ts';
import { NmeaQualityScale, statedSatellites } from '../position-fix/quality-scale.ts';
import { lenderOfMotion, SpeakingReceiver } from '../position-fix/speaking-receiver.ts';
import type { SignalKFrame } from './frames.ts';
import { signalKMethodRefusal } from './method-refusal.ts';

/** What a page subscribes to, in this order. */
export const SIGNALK_PATHS = {
  position: 'navigation.position',
  sog: 'navigation.speedOverGround',
  cog: 'navigation.courseOverGroundTrue',
  hdop: 'navigation.gnss.horizontalDilution',
  satellites: 'navigation.gnss.satellites',
  method: 'navigation.gnss.methodQuality',
} as const;

export const SIGNALK_READER_TUNING = {
  /** What comes beside a position counts for positions of so much later. */
  freshForMs: 3000,
  maxSources: 16,
};

const COMPANIONS: ReadonlySet<string> = new Set(
  Object.values(SIGNALK_PATHS).filter((path) => path !== SIGNALK_PATHS.position),
);

type Companions = Map<string, { value: unknown; at: number }>;

interface Options {
  scale?: NmeaQualityScale;
  tuning?: typeof SIGNALK_READER_TUNING;
}

/**
 * Reads the boat's fixes from one connection to a server. A server begins with what it remembers,
 * so a source counts from its second position on.
 */
export class SignalKPositionReader {
  readonly #scale: NmeaQualityScale;
  readonly #tuning: typeof SIGNALK_READER_TUNING;
  #self: string | null = null;
  readonly #speaking = new SpeakingReceiver<string>();
  #ignoredContexts = 0;
  #malformedPositions = 0;
  readonly #timestamps = new Map<string, string | null>();
  readonly #companions = new Map<string, Companions>();

  constructor({ scale = new NmeaQualityScale(), tuning = SIGNALK_READER_TUNING }: Options = {}) {
    this.#scale = scale;
    this.#tuning = tuning;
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
  accept(frame: SignalKFrame, now: number): CycleOutcome[] {
    if (frame.kind === 'hello') this.#self = frame.self;
    if (frame.kind !== 'delta') return [];
    const { context, updates } = frame;
    if (context !== null && context !== 'vessels.self' && context !== this.#self) {
      this.#ignoredContexts += 1;
      return [];
    }
    return updates.flatMap(({ source, timestamp, values }) => {
      const name = source ?? '';
      const companions = values.filter(({ path }) => COMPANIONS.has(path));
      for (const { path, value } of companions) this.#keepCompanion(name, path, { value, at: now });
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
    this.#keepCompanion(source, SIGNALK_PATHS.position, { value, at: now });
    const position = readSignalKPosition(value);
    const refusal = signalKMethodRefusal(this.#companion(source, SIGNALK_PATHS.method, now));
    const isNoFix = refusal !== null || value === null;
    // What can't be read is no word of a receiver, unless that speaks already.
    if (!position && !isNoFix) {
      const isOther = this.pinnedSource !== null && this.pinnedSource !== source;
      return isOther ? PENDING : this.#skipMalformed();
    }
    if (!this.#speaking.hear(source, isNoFix ? 'noFix' : 'position', now)) return PENDING;
    if (position && !isNoFix) return this.#fix(source, position, now);
    if (this.#speaking.hasHeir(now)) return PENDING;
    return refusal?.said ? { kind: 'noFix', said: refusal.said } : { kind: 'noFix' };
  }

  #skipMalformed(): CycleOutcome {
    this.#malformedPositions += 1;
    return PENDING;
  }

  #fix(source: string, position: Position, now: number): CycleOutcome {
    const evidence = statedSatellites(
      this.#amount(source, SIGNALK_PATHS.hdop, now),
      this.#amount(source, SIGNALK_PATHS.satellites, now),
    );
    const own = { ...position, ...this.#motion(source, now) };
    const { speedMps, courseDegreesTrue } =
      lenderOfMotion(own, () => this.#others(source, now)) ?? own;
    return {
      kind: 'fix',
      sample: {
        ...position,
        accuracyM: null,
        unstated: this.#scale.read(evidence),
        speedMps,
        courseDegreesTrue,
        at: now,
      },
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

  /** The places and motions that other sources lately told. */
  *#others(source: string, now: number) {
    for (const other of this.#companions.keys()) {
      const position = readSignalKPosition(this.#companion(other, SIGNALK_PATHS.position, now));
      if (position && other !== source) yield { ...position, ...this.#motion(other, now) };
    }
  }

  /** Whether a source has said something new since its first position. */
  #hasAdvanced(source: string, timestamp: string | null): boolean {
    const previous = this.#timestamps.get(source);
    this.#keep(this.#timestamps, source, timestamp);
    return previous !== undefined && (timestamp === null || timestamp !== previous);
  }

  #keepCompanion(source: string, path: string, companion: { value: unknown; at: number }): void {
    const companions: Companions = this.#companions.get(source) ?? new Map();
    companions.set(path, companion);
    this.#keep(this.#companions, source, companions);
  }

  #keep<Value>(bySource: Map<string, Value>, source: string, value: Value): void {
    if (bySource.has(source) || bySource.size < this.#tuning.maxSources)
      bySource.set(source, value);
  }

  /** What a source lately said on a path. */
  #companion(source: string, path: string, now: number): unknown {
    const companion = this.#companions.get(source)?.get(path);
    const isFresh = companion && elapsedMs(companion.at, now) <= this.#tuning.freshForMs;
    return isFresh ? companion.value : null;
  }
}

export const readSignalKPosition: (value: unknown) => Position | null = readerOf(record(place));
