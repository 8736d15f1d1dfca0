import { decodeN2kAis, type N2kAisOutcome } from '../ais/ais-n2k.ts';
import { type DeviceClaim, DeviceClaims } from '../n2k/device-claims.ts';
import type { FastPacketCounters } from '../n2k/fast-packet.ts';
import { pgnOfLine, sourceOfLine } from '../n2k/frame.ts';
import { N2kFixAssembler } from '../n2k/n2k-fix.ts';
import type { N2kFixCycleRecord } from '../n2k/n2k-fix-cycle.ts';
import { isAisPgn, isFast, isIdentityPgn, isOwnShipPgn, nameOfPgn } from '../n2k/pgn-policy.ts';
import { N2kReceiver } from '../n2k/receiver.ts';
import { NMEA_FIX_QUALITY_TUNING } from '../nmea/nmea-tuning.ts';
import type { FixSample } from '../position-fix/fix-sample.ts';
import { RateWindow } from '../position-fix/rate-window.ts';
import { BUS_DEFAULT_MAX_ROWS, BusLog, type BusLogKind, type BusLogRow } from './bus-log.ts';
import { type BusSource, BusSources } from './bus-sources.ts';

export interface BusSnapshot {
  /** When counting began. */
  since: number;
  frames: number;
  framesPerSecond: number;
  lastFrameAt: number | null;
  sources: (BusSource & DeviceClaim)[];
  sourcesNotListed: number;
  addressesPresent: number;
  /** Lines of PGNs that are not counted by their name. */
  other: { frames: number; perSecond: number };
  cycle: BusCycle | null;
  otherPositionSources: number[];
  ais: AisCounts & { fastPacket: FastPacketCounters };
  rows: BusLogRow[];
  rowsDropped: number;
}

export interface BusCycle {
  record: N2kFixCycleRecord;
  sample: FixSample | null;
  at: number;
}

interface AisCounts {
  targets: number;
  ownShip: number;
  refused: number;
  notVessel: number;
  unusable: number;
}

const PRESENT_WITHIN_MS = NMEA_FIX_QUALITY_TUNING.staleAfterMs;

const AIS_OUTCOMES: Readonly<
  Record<Exclude<N2kAisOutcome['kind'], 'notAis'>, { count: keyof AisCounts; row: BusLogKind }>
> = {
  report: { count: 'targets', row: 'aisTarget' },
  ownShip: { count: 'ownShip', row: 'aisOwnShip' },
  refused: { count: 'refused', row: 'aisRefused' },
  notVessel: { count: 'notVessel', row: 'aisNotVessel' },
  noPosition: { count: 'unusable', row: 'aisUnusable' },
  malformed: { count: 'unusable', row: 'aisUnusable' },
};

/** All that a reset starts anew. */
const newBus = (now: () => number, maxRows: number) => ({
  since: now(),
  frames: 0,
  frameRate: new RateWindow(),
  lastFrameAt: null as number | null,
  otherFrames: 0,
  otherRate: new RateWindow(),
  sources: new BusSources(),
  ownShip: new N2kReceiver({ wants: isOwnShipPgn, isFast, now }),
  fixes: new N2kFixAssembler({ now }),
  cycle: null as BusCycle | null,
  ais: new N2kReceiver({ wants: isAisPgn, isFast, now }),
  aisCounts: { targets: 0, ownShip: 0, refused: 0, notVessel: 0, unusable: 0 },
  claims: new DeviceClaims(now),
  log: new BusLog(maxRows),
});

interface Options {
  now?: () => number;
  maxRows?: number;
}

/** Keeps what there is to tell of an NMEA 2000 network: who talks, about what, what is made of it. */
export class CanBusMonitor {
  readonly #now: () => number;
  readonly #maxRows: number;
  #bus: ReturnType<typeof newBus>;

  constructor({ now = Date.now, maxRows = BUS_DEFAULT_MAX_ROWS }: Options = {}) {
    this.#now = now;
    this.#maxRows = maxRows;
    this.#bus = newBus(now, maxRows);
  }

  accept(lines: readonly string[]): void {
    for (const line of lines) this.#acceptOne(line);
  }

  /** What was half received belongs to nothing that comes over the next connection. */
  connectionLost(): void {
    const { ownShip, ais, claims, fixes } = this.#bus;
    for (const reader of [ownShip, ais, fixes]) reader.reset();
    claims.connectionLost();
  }

  reset(): void {
    this.#bus = newBus(this.#now, this.#maxRows);
  }

  snapshot(): BusSnapshot {
    const now = this.#readClock();
    const { since, sources, claims, log, ...bus } = this.#bus;
    return {
      since,
      frames: bus.frames,
      framesPerSecond: bus.frameRate.perSecond(now, since),
      lastFrameAt: bus.lastFrameAt,
      sources: sources.list(now, since).map((source) => ({
        ...source,
        ...claims.of(source.address),
      })),
      sourcesNotListed: sources.notListed,
      addressesPresent: sources.heardWithin(PRESENT_WITHIN_MS, now),
      other: { frames: bus.otherFrames, perSecond: bus.otherRate.perSecond(now, since) },
      cycle: bus.cycle,
      otherPositionSources: bus.fixes.otherPositionSources,
      ais: { ...bus.aisCounts, fastPacket: bus.ais.counters.fastPacket },
      rows: log.rows,
      rowsDropped: log.rowsDropped,
    };
  }

  #acceptOne(line: string): void {
    const pgn = pgnOfLine(line);
    const address = sourceOfLine(line);
    if (pgn === null || address === null) return;
    const now = this.#readClock();
    this.#count(line, pgn, address, now);
    if (isOwnShipPgn(pgn)) this.#readOwnShip(line, now);
    else if (isAisPgn(pgn)) this.#readAis(line, now);
    else if (isIdentityPgn(pgn)) this.#bus.claims.accept(line);
  }

  #count(line: string, pgn: number, address: number, now: number): void {
    const bus = this.#bus;
    bus.frames++;
    bus.frameRate.add(now);
    bus.lastFrameAt = now;
    if (nameOfPgn(pgn) === null) {
      bus.otherFrames++;
      bus.otherRate.add(now);
    }
    bus.sources.count(line, pgn, address, now);
  }

  #readOwnShip(line: string, now: number): void {
    const { ownShip, fixes, log } = this.#bus;
    const message = ownShip.accept(line);
    const outcome = message && fixes.accept(message);
    const record = fixes.lastCycle;
    if (!outcome || outcome.kind === 'pending' || !record) return;
    const sample = outcome.kind === 'fix' ? outcome.sample : null;
    this.#bus.cycle = { record, sample, at: now };
    log.add(message, outcome.kind, sample && `${sample.latitude},${sample.longitude}`, now);
  }

  #readAis(line: string, now: number): void {
    const { ais, aisCounts, log } = this.#bus;
    const message = ais.accept(line);
    const outcome = message && decodeN2kAis(message);
    if (!outcome || outcome.kind === 'notAis') return;
    const { count, row } = AIS_OUTCOMES[outcome.kind];
    aisCounts[count]++;
    log.add(message, row, outcome.kind === 'report' ? String(outcome.report.mmsi) : null, now);
  }

  /** After the clock was set back, nothing counts as heard in the future. */
  #readClock(): number {
    const now = this.#now();
    const bus = this.#bus;
    if (now < (bus.lastFrameAt ?? bus.since)) {
      bus.since = Math.min(bus.since, now);
      if (bus.lastFrameAt !== null) bus.lastFrameAt = now;
      if (bus.cycle) bus.cycle = { ...bus.cycle, at: Math.min(bus.cycle.at, now) };
      bus.sources.clockSetBack(now);
    }
    return now;
  }
}
