/*
 * Compares what the application shows with what the boat and the other vessels truly do, and puts
 * each contradiction into words. For each second, look reads position and watch and runs the
 * checks one after another; no words mean that all agrees. Knowledge says what the instruments
 * have made knowable by then, the world gives the true motion, and the meetings give the
 * tolerances. The checks are generators that also keep the clocks of lasting faults, so look must
 * be run through to its end, with seconds that only rise.
 */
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
import type { FixSample } from '../../../../src/instruments/position-fix/fix-sample.ts';
import { liveBearingAndRange } from '../../../../src/instruments/position-fix/live-bearing.ts';
import { KNOTS_PER_MPS, toDegrees } from '../../../../src/lib/geodesy.ts';
import type { AisLookout, AisSight } from '../../../../src/site/ais/ais-lookout.ts';
import type { AlarmTone } from '../../../../src/site/ais/alarms/alerts.ts';
import type { AisRow, AisWatch } from '../../../../src/site/ais/alarms/watch.ts';
import type { BoatPosition } from '../../../../src/site/position/boat-position.ts';
import { currentFix, measuringPoint } from '../../../../src/site/position/position-reading.ts';
import { Knowledge, type Outlet, stepsBefore } from './knowledge.fixture.ts';
import type { Reports } from './lines.fixture.ts';
import { fits, goneOn, isNear, meet, PLACE_METRES } from './meetings.fixture.ts';
import { isBeacon, type Vessel, type World } from './world.fixture.ts';

/** A source that has fallen silent may stand for so long, and is noticed within a second. */
const SILENT_SOURCE_SECONDS = 7.5;
/** What was said beside a position may be so much older. */
const SAID_BESIDE_SECONDS = 3.5;

/** What can be read aboard. */
interface Readings {
  /**
   * The position is all that is required. Without a lookout the checks of vessels and alarms are
   * skipped, and without a disagreement there is none to complain of.
   */
  position: Pick<BoatPosition, 'get'>;
  /** The watch for collisions, where there is one. */
  lookout?: Pick<AisLookout, 'get'>;
  tone?(): AlarmTone | null;
  /** By how many metres two instruments are said to disagree. */
  disagreement?(): number | null;
}

/** Reads what the chart shows each second, and says what of it is wrong. */
export class Helmsman {
  readonly #world: World;
  readonly #known: Knowledge;
  readonly #aboard: Readings;
  /** Since when something has gone on, by what it is. */
  readonly #since = new Map<string, number>();
  /**
   * Stays true once the watch has begun, also over a sleep: before that there is nothing whose
   * loss could be told.
   */
  #hasWatched = false;

  constructor(world: World, outlets: readonly Outlet[], reports: Reports, aboard: Readings) {
    this.#world = world;
    this.#known = new Knowledge(outlets, reports);
    this.#aboard = aboard;
  }

  /** The computer has slept until now. */
  wake(second: number): void {
    // Knowledge counts nothing before this second as heard, so receivers and reports must prove
    // themselves anew before anything is expected of them.
    this.#known.awakeSince = second;
    // Otherwise the hours asleep would count as part of how long a fault has lasted.
    this.#since.clear();
  }

  *look(second: number): Iterable<string> {
    // The chart is drawn anew within a second or two.
    if (second - this.#known.awakeSince < 2) return;
    const reading = this.#aboard.position.get();
    const fix = currentFix(reading);
    const sight = this.#aboard.lookout?.get() ?? null;
    yield* this.#whetherItIsThere(second, fix, sight?.watch ?? null);
    if (fix) yield* this.#whereTheBoatIs(second, fix);
    yield* this.#whereTheMarkIs(second);
    if (!sight?.watch) return;
    yield* this.#whoIsThere(second, sight.watch);
    yield* this.#whatIsAlarming(second, sight, sight.watch);
  }

  /** A receiver with a fix is never silenced by one without, and nobody believes one that has none. */
  *#whetherItIsThere(
    second: number,
    fix: FixSample | null,
    watch: AisWatch | null,
  ): Iterable<string> {
    // Knowledge has its own patience, and the seconds here come on top. A wired receiver with a
    // fix from second 100 on counts from about 114, so a missing position is reported from about
    // 119; on the network it is about 144 and 149.
    const { hasFix, hasMotion } = this.#known.ofOwnBoat(second);
    if (fix && this.#known.isLost(second)) yield 'a position, though no receiver has one';
    if (this.#lasts(second, 'no position', hasFix && !fix) >= 5)
      yield 'no position, though a receiver has one';
    // Without a fix the comparison is with undefined, not null, so a missing position isn't
    // reported as a missing speed as well, and this clock starts over.
    if (this.#lasts(second, 'no speed', hasMotion && fix?.speedMps === null) >= 15)
      yield 'no speed, though a receiver tells it';
    const apart = this.#aboard.disagreement?.() ?? null;
    if (apart !== null) yield `two receivers side by side disagree by ${apart} m`;
    const isOwnFault = watch !== null && /^own/.test(watch.state);
    if (this.#lasts(second, 'no watch', hasMotion && isOwnFault) >= 15)
      yield `no watch for collisions: ${watch?.state}`;
  }

  *#whereTheBoatIs(second: number, fix: FixSample): Iterable<string> {
    const at: Point = [toX(fix.longitude), toY(fix.latitude)];
    // The place need only match one of the latest steps. At 10 knots the boat makes about 5 m a
    // second, so a place 7 s old lies some 36 m behind and would fail against the present one
    // alone.
    const off = least(this.#lately(second), (own) => distance(own.at, at));
    if (off > PLACE_METRES) yield `place is ${off.toFixed(0)} m off`;

    const ways = this.#lately(second, SAID_BESIDE_SECONDS);
    // The latest motion serves only for the message. There is at least one, as stepsBefore
    // includes the present second.
    const [{ knots, courseTrue }] = ways as [Motion];
    const toldKnots = fix.speedMps === null ? null : fix.speedMps * KNOTS_PER_MPS;
    if (toldKnots !== null && least(ways, (own) => Math.abs(own.knots - toldKnots)) > 0.6)
      yield `speed ${toldKnots.toFixed(1)} kn, true ${knots.toFixed(1)}`;
    // A course means little when the boat hardly moves, so it is judged only if she made more than
    // 1 knot throughout these steps.
    const toldCourse = ways.every((own) => own.knots > 1) ? fix.courseDegreesTrue : null;
    if (toldCourse !== null && least(ways, (own) => turn(own.courseTrue, toldCourse)) > 3)
      yield `course ${toldCourse.toFixed(0)}°, true ${courseTrue.toFixed(0)}°`;
  }

  *#whereTheMarkIs(second: number): Iterable<string> {
    const { mark } = this.#world;
    const target = { latitude: toLat(mark[1]), longitude: toLon(mark[0]) };
    const { fix, ...standing } = measuringPoint(this.#aboard.position.get());
    const way = liveBearingAndRange(target, fix, Date.now(), standing);
    const { distanceMeters: metres, bearingDegreesTrue: degrees } = way;
    // Nothing to measure from, or no direction: whether a position is missing has been judged
    // elsewhere.
    if (metres === null || degrees === null) return;
    const places = this.#lately(second);
    if (
      least(places, (own) => Math.abs(distance(own.at, mark) - metres)) >
      PLACE_METRES + metres * 0.003
    )
      yield `distance to the mark ${metres.toFixed(0)} m`;
    // The angle under which 8 m appear from the mark, and half a degree more: about 5.1° at 100 m,
    // but only 1° at 1000 m. Close by, a small error in place turns the bearing far.
    const doubt = toDegrees(Math.atan2(PLACE_METRES, metres)) + 0.5;
    if (least(places, (own) => turn(bearing(own.at, mark), degrees)) > doubt)
      yield `bearing of the mark ${degrees.toFixed(0)}°`;
  }

  *#whoIsThere(second: number, { rows }: AisWatch): Iterable<string> {
    // Reports are kept under the MMSIs of the world's vessels, so the boat herself, when her
    // transponder echoes her, counts as a stranger here.
    const stranger = rows.find(({ target }) => !this.#known.isVessel(target.mmsi));
    if (stranger) yield `nobody has the MMSI ${stranger.target.mmsi}`;
    for (const vessel of this.#world.vessels) {
      const { name, mmsi } = vessel.station;
      const row = rows.find(({ target }) => target.mmsi === mmsi);
      // With reports at 100 and 110, the one at 100 must be known at second 115, and the row may
      // be at most 17 s old. Null means that nothing can be demanded.
      const last = this.#known.knownReport(second, mmsi);
      if (last !== null && !(row && row.target.ageMs / 1000 <= second - last + 2))
        yield `${name}: what she reported ${(second - last).toFixed(0)} s ago isn't shown`;
      if (!row || row.target.staleness === 'stale') continue;
      const { encounter, target } = row;
      if (!encounter || encounter.motion === 'unknown') continue;
      // One meeting for each of the boat's latest steps. It is enough that the shown figures fit
      // one of them; the first, from the present second, is quoted as the truth.
      const truths = this.#meetings(second, vessel, row);
      if (!truths) yield `${name}: nothing was reported ${(target.ageMs / 1000).toFixed(0)} s ago`;
      else if (!truths.some((truth) => fits(truth, encounter))) {
        const { range, cpa, tcpa } = truths[0]!;
        const { rangeMetres, cpaMetres, tcpaSeconds } = encounter;
        yield `${name}: ${inWords(rangeMetres, cpaMetres, tcpaSeconds)}, true ${inWords(range, cpa, tcpa)}`;
      }
    }
  }

  *#whatIsAlarming(second: number, sight: AisSight, watch: AisWatch): Iterable<string> {
    const { alerts } = sight.alerts;
    const isWatching = watch.state === 'watching';
    // Latched before it is used, so a loss is expected to be told only after the watch has once
    // been on.
    this.#hasWatched ||= isWatching;
    const saysLost = alerts.some(({ kind }) => kind === 'watchLost');
    const isUntold = this.#hasWatched && watch.lost !== null && !saysLost;
    if (this.#lasts(second, 'untold', isUntold) >= 2)
      yield `nobody watches (${watch.state}), and nobody is told`;
    if (saysLost && isWatching) yield 'the watch is said to be lost, and goes on';

    const near = this.#world.vessels.flatMap((vessel) => {
      const row = watch.rows.find(({ target }) => target.mmsi === vessel.station.mmsi);
      const isMeasured = row?.encounter && row.target.staleness === 'current';
      // A beacon is left out, as it is judged by the distress tone further down.
      return isMeasured && !isBeacon(vessel) ? [this.#meetings(second, vessel, row) ?? []] : [];
    });
    // The alarm is demanded only if every possible meeting is within the limits less their doubt,
    // and allowed if any is within the limits plus it. At 1000 m, closing at 5 m/s with 100 s to
    // go, the doubt of the CPA is about 35 m: below 891 m it must sound, up to 961 m it may, and
    // between the two either is right.
    const mustSound = near.some((truths) => truths.every((truth) => isNear(truth, 'must')));
    // Who has come closest since her last report may have turned: an alarm waits for the next one.
    const isAwaited = watch.rows.some(
      ({ encounter, target }) =>
        encounter?.motion === 'opening' && -encounter.tcpaSeconds * 1000 < target.ageMs,
    );
    // For example, a closest point passed 4 s ago with a report 10 s old is still awaited, as 4000
    // is less than 10000.
    const maySound =
      isAwaited || near.some((truths) => truths.some((truth) => isNear(truth, 'may')));
    const calls = watch.rows.some(({ distress }) => distress === 'active');
    const tone = this.#aboard.tone?.();
    if (calls !== (tone === 'distress')) yield `a beacon ${calls ? 'calls' : 'is silent'}: ${tone}`;
    // Distress goes before an approach, so the tone isn't judged by the vessels now, and the two
    // clocks below are left as they stand.
    if (calls) return;
    // The clock is asked before the tone: the other way round it would not be kept while the tone
    // is right.
    if (this.#lasts(second, 'near', mustSound && isWatching) >= 2 && tone !== 'approach')
      yield `a vessel comes near, and the alarm says ${tone}`;
    if (this.#lasts(second, 'clear', !maySound) >= 3 && tone === 'approach')
      yield 'the alarm sounds, and no vessel comes near';
  }

  /** How the boat has been moving lately, the latest first: any of it may still be shown. */
  #lately(second: number, longerBy = 0): Motion[] {
    // The function is handed over bare, so it must work without its world as "this" and ignore the
    // index that map adds.
    return stepsBefore(second, SILENT_SOURCE_SECONDS + longerBy).map(this.#world.own);
  }

  /** How the boat meets a vessel, by any of what is known of both; null when nothing was reported then. */
  #meetings(second: number, vessel: Vessel, { target }: AisRow) {
    const report = this.#known.reportOfAge(second, target.mmsi, target.ageMs / 1000);
    if (report === undefined) return null;
    // Her motion at the time of the report and not now: she may have turned since, and nobody
    // aboard could know.
    const reported = vessel.track(report);
    const isCarriedOn = reported.knots > 0.8 && !isBeacon(vessel);
    // A vessel of 10 knots reported 20 s ago is taken about 103 m further on; one at 0.8 knots or
    // less, or a beacon, stays where it was reported.
    const other = isCarriedOn ? goneOn(reported, second - report) : reported;
    const times = stepsBefore(second, SILENT_SOURCE_SECONDS + SAID_BESIDE_SECONDS);
    // The boat, too, is carried on from each earlier step to the present second, so both are
    // compared at the same moment.
    return times.map((then) => meet(goneOn(this.#world.own(then), second - then), other));
  }

  /** For how many seconds something has gone on. */
  #lasts(second: number, what: string, isSo: boolean): number {
    // Must be asked in each look, or a break goes unnoticed. True at 10, 11 and 12 gives 0, 1 and
    // 2; once false, it gives 0 and the count begins again.
    if (!isSo) this.#since.delete(what);
    else if (!this.#since.has(what)) this.#since.set(what, second);
    return second - (this.#since.get(what) ?? second);
  }
}

/**
 * Of an empty list this is Infinity, which any limit would call too far off.
 */
const least = <Item>(items: readonly Item[], measure: (item: Item) => number): number =>
  Math.min(...items.map(measure));

/**
 * The shorter way round between two directions, from 0 to 180: for 350 and 10 it is 880 % 360 =
 * 160, less 180, so 20. Adding 540 keeps the remainder from going negative for directions within
 * one circle.
 */
const turn = (one: number, other: number): number => Math.abs(((one - other + 540) % 360) - 180);

const inWords = (range: number, cpa: number, tcpa: number | null): string =>
  `${range.toFixed(0)} m off, CPA ${cpa.toFixed(0)} m in ${tcpa?.toFixed(0) ?? '?'} s`;
