import { elapsedMs } from '../../lib/elapsed.ts';
import { normalizeDegrees, type Position, toDegrees } from '../../lib/geodesy.ts';
import { finiteOrNull, isFiniteNumber, membersOf } from '../../lib/unknown-values.ts';
import { type CycleOutcome, PENDING } from '../position-fix/fix-sample.ts';
import { isValidPosition } from '../position-fix/live-bearing.ts';
import { NmeaQualityScale, statedSatellites } from '../position-fix/quality-scale.ts';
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
 * so a source counts from its second position on; the first that does is kept.
 */
export class SignalKPositionReader {
  readonly #scale: NmeaQualityScale;
  readonly #tuning: typeof SIGNALK_READER_TUNING;
  #self: string | null = null;
  #pinnedSource: string | null = null;
  #ignoredContexts = 0;
  #malformedPositions = 0;
  readonly #timestamps = new Map<string, string | null>();
  readonly #companions = new Map<string, Companions>();
  readonly #otherSources = new Set<string>();

  constructor({ scale = new NmeaQualityScale(), tuning = SIGNALK_READER_TUNING }: Options = {}) {
    this.#scale = scale;
    this.#tuning = tuning;
  }

  get self(): string | null {
    return this.#self;
  }

  get pinnedSource(): string | null {
    return this.#pinnedSource;
  }

  get otherSources(): string[] {
    return [...this.#otherSources];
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
    const hasAdvanced = this.#hasAdvanced(source, timestamp);
    if (this.#pinnedSource !== null && this.#pinnedSource !== source) {
      if (this.#otherSources.size < this.#tuning.maxSources) this.#otherSources.add(source);
      return PENDING;
    }
    if (!hasAdvanced) return PENDING;

    const position = readSignalKPosition(value);
    if (value !== null && !position && this.#pinnedSource === null) return this.#skipMalformed();
    this.#pinnedSource = source;
    const refusal = signalKMethodRefusal(this.#companion(SIGNALK_PATHS.method, now));
    if (refusal?.said) return { kind: 'noFix', said: refusal.said };
    if (refusal || value === null) return { kind: 'noFix' };
    return position ? this.#fix(position, now) : this.#skipMalformed();
  }

  #skipMalformed(): CycleOutcome {
    this.#malformedPositions += 1;
    return PENDING;
  }

  #fix({ latitude, longitude }: Position, now: number): CycleOutcome {
    const read = (path: string) => finiteOrNull(this.#companion(path, now));
    const readCount = (path: string) => {
      const value = read(path);
      return value !== null && value >= 0 ? value : null;
    };
    const radians = read(SIGNALK_PATHS.cog);
    const degrees = radians === null ? null : normalizeDegrees(toDegrees(radians));
    const evidence = statedSatellites(
      readCount(SIGNALK_PATHS.hdop),
      readCount(SIGNALK_PATHS.satellites),
    );
    return {
      kind: 'fix',
      sample: {
        latitude,
        longitude,
        accuracyM: null,
        unstated: this.#scale.read(evidence),
        speedMps: readCount(SIGNALK_PATHS.sog),
        // The largest numbers are no angle any more once they are degrees.
        courseDegreesTrue: finiteOrNull(degrees),
        at: now,
      },
    };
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

  /** What the pinned source lately said on a path. */
  #companion(path: string, now: number): unknown {
    const companion = this.#companions.get(this.#pinnedSource ?? '')?.get(path);
    const isFresh = companion && elapsedMs(companion.at, now) <= this.#tuning.freshForMs;
    return isFresh ? companion.value : null;
  }
}

export function readSignalKPosition(value: unknown): Position | null {
  const { latitude, longitude } = membersOf(value);
  if (!isFiniteNumber(latitude) || !isFiniteNumber(longitude)) return null;
  return isValidPosition({ latitude, longitude }) ? { latitude, longitude } : null;
}
