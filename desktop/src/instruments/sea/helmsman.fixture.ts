import {
  bearing,
  distance,
  type Point,
  toLat,
  toLon,
  toX,
  toY,
} from '../../../../sample-harbour/frame.ts';
import type { Motion } from '../../../../services/instruments/tracks.ts';
import type { AisEncounter } from '../../../../src/instruments/ais/encounter.ts';
import { liveBearingAndRange } from '../../../../src/instruments/position-fix/live-bearing.ts';
import { KNOTS_PER_MPS } from '../../../../src/lib/geodesy.ts';
import type { AisLookout } from '../../../../src/site/ais/ais-lookout.ts';
import type { AlarmTone } from '../../../../src/site/ais/alarms/alerts.ts';
import type { BoatPosition } from '../../../../src/site/position/boat-position.ts';
import { currentFix, measuringPoint } from '../../../../src/site/position/position-reading.ts';
import type { Line, Reports } from './lines.fixture.ts';
import { goneOn, meet, STEP_SECONDS, type World } from './world.fixture.ts';

/** Within these, a vessel raises the alarm. */
export const LIMITS = { cpaMetres: 926, tcpaSeconds: 600 };

/** A source that has fallen silent may stand for so long, and is noticed within a second. */
const SILENT_SOURCE_SECONDS = 7.5;
/** What was said beside a position may be so much older. */
const SAID_BESIDE_SECONDS = 3.5;
/** Nobody waits longer for an instrument that works. */
const NOTICED_SECONDS = 14;
/** After so long, nobody may believe to know where the boat is. */
const LOST_SECONDS = 10;
const LONGEST_WAIT_SECONDS = 30;
/** While one receiver takes the place of another, there may be no position. */
const GAP_SECONDS = 5;
/** Receivers are a few metres off, and so is this harbour's plane. */
const PLACE_METRES = 8;

const NO_FIX: ReadonlySet<string> = new Set(['none', 'mute']);
const WIRED = new Set(['serial', 'can']);

const degreesBetween = (one: number, other: number) => Math.abs(((one - other + 540) % 360) - 180);

/** Where positions come from. */
type Outlet = Pick<Line, 'receivers' | 'isPlugged'> & {
  source: { kind: string };
  hearsAis?: boolean;
};

/** What can be read aboard. */
interface Readings {
  position: Pick<BoatPosition, 'get'>;
  /** The watch for collisions, where there is one. */
  lookout?: Pick<AisLookout, 'get'>;
  tone?(): AlarmTone | null;
}

/** Reads what the chart shows each second, and compares it with what is true. */
export class Helmsman {
  readonly #world: World;
  readonly #outlets: readonly Outlet[];
  readonly #reports: Reports;
  readonly #aboard: Readings;
  readonly #since = new Map<string, number>();
  #awakeSince = 0;

  constructor(world: World, outlets: readonly Outlet[], reports: Reports, aboard: Readings) {
    this.#world = world;
    this.#outlets = outlets;
    this.#reports = reports;
    this.#aboard = aboard;
  }

  /** The computer has slept until now. */
  wake(second: number): void {
    this.#awakeSince = second;
    this.#since.clear();
  }

  /** What is wrong now, in words; empty when everything is right. */
  look(second: number): string[] {
    // The chart is drawn anew within a second or two.
    if (second - this.#awakeSince < 2) return [];
    return [...this.#ownBoat(second), ...this.#vessels(second)];
  }

  /** How the boat has been moving lately: any of it may still be shown. */
  #lately(second: number, forSeconds: number): Motion[] {
    const moments: Motion[] = [];
    for (let ago = 0; ago <= forSeconds; ago += STEP_SECONDS)
      moments.push(this.#world.own(Math.max(0, second - ago)));
    return moments;
  }

  #ownBoat(second: number): string[] {
    const { position } = this.#aboard;
    const reading = position.get();
    const fix = currentFix(reading);
    const wrong: string[] = [...this.#missing(second, fix)];
    if (!fix) return wrong;
    const at: Point = [toX(fix.longitude), toY(fix.latitude)];
    const places = this.#lately(second, SILENT_SOURCE_SECONDS);
    const off = Math.min(...places.map((own) => distance(own.at, at)));
    if (off > PLACE_METRES) wrong.push(`place is ${off.toFixed(0)} m off`);

    const ways = this.#lately(second, SILENT_SOURCE_SECONDS + SAID_BESIDE_SECONDS);
    if (fix.speedMps !== null) {
      const told = fix.speedMps * KNOTS_PER_MPS;
      const error = Math.min(...ways.map(({ knots }) => Math.abs(knots - told)));
      if (error > 0.6) wrong.push(`speed ${told.toFixed(1)} kn, true ${ways[0]!.knots.toFixed(1)}`);
    }
    if (fix.courseDegreesTrue !== null && ways.every(({ knots }) => knots > 1)) {
      const told = fix.courseDegreesTrue;
      const error = Math.min(...ways.map(({ courseTrue }) => degreesBetween(courseTrue, told)));
      if (error > 3)
        wrong.push(`course ${told.toFixed(0)}°, true ${ways[0]!.courseTrue.toFixed(0)}°`);
    }

    const { mark } = this.#world;
    const target = { latitude: toLat(mark[1]), longitude: toLon(mark[0]) };
    const { fix: from, ...standing } = measuringPoint(reading);
    const way = liveBearingAndRange(target, from, Date.now(), standing);
    if (way.distanceMeters !== null && way.bearingDegreesTrue !== null) {
      const metres = way.distanceMeters;
      const ranges = places.map((own) => Math.abs(distance(own.at, mark) - metres));
      if (Math.min(...ranges) > PLACE_METRES + metres * 0.003)
        wrong.push(`distance to the mark ${metres.toFixed(0)} m`);
      const told = way.bearingDegreesTrue;
      const turns = places.map((own) => degreesBetween(bearing(own.at, mark), told));
      const fuzz = (Math.atan2(PLACE_METRES, metres) * 180) / Math.PI + 0.5;
      if (Math.min(...turns) > fuzz) wrong.push(`bearing of the mark ${told.toFixed(0)}°`);
    }
    return wrong;
  }

  /** A receiver with a fix is never silenced by one without. */
  *#missing(second: number, fix: ReturnType<typeof currentFix>): Iterable<string> {
    const able = this.#outlets.flatMap(({ source, receivers, isPlugged }) => {
      const isWired = WIRED.has(source.kind);
      // What is silent on the network, or gone from it, is asked for again less and less often.
      const seconds = NOTICED_SECONDS + (isWired ? 0 : LONGEST_WAIT_SECONDS);
      return receivers
        .filter(({ health }) =>
          this.#isSo(
            second,
            seconds,
            (then) => then >= this.#awakeSince && isPlugged(then) && health(then) === 'fix',
          ),
        )
        .map(({ tellsMotion }) => ({ isWired, tellsMotion }));
    });
    const isLost = this.#outlets.every(({ receivers, isPlugged }) =>
      receivers.every(({ health }) =>
        this.#isSo(second, LOST_SECONDS, (then) => !isPlugged(then) || NO_FIX.has(health(then))),
      ),
    );
    if (isLost && fix) yield 'a position, though no receiver has one';
    if (this.#lasts('position', second, able.length > 0 && !fix) >= GAP_SECONDS)
      yield 'no position, though a receiver has one';
    // What is plugged into the computer comes before what the network offers.
    const hasWired = able.some(({ isWired }) => isWired);
    const tellsMotion = able.some((one) => one.tellsMotion && one.isWired === hasWired);
    if (this.#lasts('speed', second, tellsMotion && fix?.speedMps === null) >= 15)
      yield 'no speed, though a receiver tells it';
    const watch = this.#aboard.lookout?.get().watch;
    const isWatching = !watch || watch.state === 'watching' || watch.state === 'aisSilent';
    if (
      this.#lasts('watch', second, tellsMotion && !isWatching && watch.state !== 'feedLost') >= 15
    )
      yield `no watch for collisions: ${watch?.state}`;
  }

  /** Whether something has been true for so long. */
  #isSo(second: number, forSeconds: number, test: (then: number) => boolean): boolean {
    for (let ago = 0; ago <= forSeconds; ago += STEP_SECONDS)
      if (!test(Math.max(0, second - ago))) return false;
    return true;
  }

  /** For how many seconds something has gone on. */
  #lasts(what: string, second: number, isSo: boolean): number {
    if (!isSo) this.#since.delete(what);
    else if (!this.#since.has(what)) this.#since.set(what, second);
    return second - (this.#since.get(what) ?? second);
  }

  /** When a vessel was last heard by every aerial, and nobody aboard had trouble with a plug. */
  #lastHeard(second: number, mmsi: number): number | null {
    const last = this.#reports.get(mmsi)!.findLast((at) => at < second - 2) ?? 0;
    if (last < NOTICED_SECONDS || second - last > LONGEST_WAIT_SECONDS) return null;
    const ears = this.#outlets.filter(({ hearsAis }) => hearsAis);
    // A line on the network that says nothing at all is closed for a while.
    const isHearing = (then: number) =>
      then >= this.#awakeSince &&
      ears.every(
        ({ isPlugged, receivers }) =>
          isPlugged(then) && receivers.some(({ health }) => health(then) !== 'mute'),
      );
    const since = second - last + NOTICED_SECONDS + LONGEST_WAIT_SECONDS;
    return this.#isSo(second, since, isHearing) ? last : null;
  }

  *#vessels(second: number): Iterable<string> {
    const { lookout, tone } = this.#aboard;
    const watch = lookout?.get().watch;
    if (!watch) return;
    // The boat's own fix may be some seconds old, and is carried on as the reports of others are.
    const owns = this.#lately(second, SILENT_SOURCE_SECONDS + SAID_BESIDE_SECONDS).map(
      (own, index) => goneOn(own, index * STEP_SECONDS),
    );
    for (const { target } of watch.rows)
      if (!this.#reports.has(target.mmsi)) yield `nobody has the MMSI ${target.mmsi}`;
    let isNear = false;
    let mayBeNear = false;
    for (const { station, track } of this.#world.vessels) {
      const { encounter, target } =
        watch.rows.find((row) => row.target.mmsi === station.mmsi) ?? {};
      const last = this.#lastHeard(second, station.mmsi);
      if (last !== null && (target?.ageMs ?? Number.POSITIVE_INFINITY) / 1000 > second - last + 2)
        yield `${station.name}: what she reported ${(second - last).toFixed(0)} s ago isn't shown`;
      if (!target || !encounter || encounter.motion === 'unknown') continue;
      if (target.staleness === 'stale') continue;
      const toldAt = second - target.ageMs / 1000;
      const report = this.#reports.get(station.mmsi)!.find((at) => Math.abs(at - toldAt) <= 1.5);
      if (report === undefined) {
        yield `${station.name}: nothing was reported ${(target.ageMs / 1000).toFixed(0)} s ago`;
        continue;
      }
      const reported = track(report);
      const other = reported.knots > 0.8 ? goneOn(reported, second - report) : reported;
      const truths = owns.map((own) => meet(own, other));
      const wrong = truths.every((truth) => !fits(truth, encounter)) && truths[0]!;
      if (wrong)
        yield `${station.name}: ${inWords(encounter.rangeMetres, encounter)}, true ${inWords(wrong.range, { cpaMetres: wrong.cpa, tcpaSeconds: wrong.tcpa })}`;
      isNear ||= truths.every((truth) => isWithin(truth, -1));
      mayBeNear ||= truths.some((truth) => isWithin(truth, 1));
    }
    const told = tone?.();
    if (
      this.#lasts('near', second, isNear && watch.state === 'watching') >= 2 &&
      told !== 'approach'
    )
      yield `a vessel comes near, and the alarm says ${told}`;
    if (this.#lasts('clear', second, !mayBeNear) >= 3 && told === 'approach')
      yield 'the alarm sounds, and no vessel comes near';
  }
}

type Meeting = ReturnType<typeof meet>;

/** What the figures may be off by: places by metres, courses and speeds by their last digit. */
function fuzzOf({ range, speed, tcpa }: Meeting) {
  // The chart looks around once a second.
  const place = 2 * PLACE_METRES + range * 0.003 + speed * 1.25;
  const way = 0.1;
  const cpa = place + way * Math.abs(tcpa);
  return {
    place,
    cpa,
    tcpa: 2 + (cpa + (way * range) / Math.max(speed, way)) / Math.max(speed, way),
  };
}

function fits(truth: Meeting, shown: Exclude<AisEncounter, { motion: 'unknown' }>): boolean {
  const fuzz = fuzzOf(truth);
  if (Math.abs(truth.range - shown.rangeMetres) > fuzz.place) return false;
  if (shown.motion === 'steady') return truth.speed < 0.3;
  if (Math.abs(truth.tcpa - shown.tcpaSeconds) > fuzz.tcpa) return false;
  return shown.motion === 'opening' || Math.abs(truth.cpa - shown.cpaMetres) <= fuzz.cpa;
}

/** Whether a vessel is within the alarm's limits; with 1 she may be, with -1 she must be. */
function isWithin(truth: Meeting, doubt: 1 | -1): boolean {
  const { cpa, tcpa } = fuzzOf(truth);
  return (
    truth.tcpa > -tcpa * doubt &&
    truth.tcpa < LIMITS.tcpaSeconds + tcpa * doubt &&
    truth.cpa < LIMITS.cpaMetres + cpa * doubt
  );
}

const inWords = (
  range: number,
  { cpaMetres, tcpaSeconds }: { cpaMetres: number; tcpaSeconds: number | null },
): string =>
  `${range.toFixed(0)} m off, CPA ${cpaMetres.toFixed(0)} m in ${tcpaSeconds?.toFixed(0) ?? '?'} s`;
