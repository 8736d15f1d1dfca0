import type { Line, Reports } from './lines.fixture.ts';
import { STEP_SECONDS } from './world.fixture.ts';

/** Where positions come from. */
export type Outlet = Pick<Line, 'receivers' | 'isPlugged'> & {
  source: { kind: string };
  hearsAis?: boolean;
};

/** Nobody waits longer for an instrument that works. */
const NOTICED_SECONDS = 14;
/** What is silent on the network, or gone from it, is asked for again less and less often. */
const LONGEST_WAIT_SECONDS = 30;
/** After so long without a word, nobody may believe to know where the boat is. */
const LOST_SECONDS = 10;

const WIRED: ReadonlySet<string> = new Set(['serial', 'can']);

type Test = (then: number) => boolean;

/** What can be known aboard, by all that the instruments have said. */
export class Knowledge {
  readonly #outlets: readonly Outlet[];
  readonly #reports: Reports;
  /** The computer has slept until then. */
  awakeSince = 0;

  constructor(outlets: readonly Outlet[], reports: Reports) {
    this.#outlets = outlets;
    this.#reports = reports;
  }

  /** Whether a receiver has had a fix for long enough, and whether one tells how the boat moves. */
  ofOwnBoat(second: number): { hasFix: boolean; hasMotion: boolean } {
    const able = this.#outlets.flatMap(({ source, receivers, isPlugged }) => {
      const isWired = WIRED.has(source.kind);
      const seconds = NOTICED_SECONDS + (isWired ? 0 : LONGEST_WAIT_SECONDS);
      return receivers
        .filter(({ health }) =>
          this.#hasBeen(second, seconds, (then) => isPlugged(then) && health(then) === 'fix'),
        )
        .map(({ tellsMotion }) => ({ isWired, tellsMotion }));
    });
    // What is plugged into the computer comes before what the network offers.
    const hasWired = able.some(({ isWired }) => isWired);
    const hasMotion = able.some((one) => one.tellsMotion && one.isWired === hasWired);
    return { hasFix: able.length > 0, hasMotion };
  }

  /** No receiver has had a fix for a while. */
  isLost(second: number): boolean {
    const knows: Test = (then) =>
      this.#outlets.some(
        ({ receivers, isPlugged }) =>
          isPlugged(then) && receivers.some(({ health }) => /fix|poor/.test(health(then))),
      );
    return stepsBefore(second, LOST_SECONDS).every((then) => !knows(then));
  }

  /**
   * A report of a vessel that must be known by now: the last but one, as one may be lost while the
   * aerials change over. Null when a line has had trouble since, or she may have been forgotten.
   */
  knownReport(second: number, mmsi: number): number | null {
    const reports = this.#reports.get(mmsi)?.filter((at) => at < second - 2) ?? [];
    const [last = 0, latest = 0] = reports.slice(-2);
    if (last < NOTICED_SECONDS || second - latest > LONGEST_WAIT_SECONDS) return null;
    const ears = this.#outlets.filter(({ hearsAis }) => hearsAis);
    // A line on the network that says nothing at all is closed for a while.
    const hears: Test = (then) =>
      ears.every(
        ({ isPlugged, receivers }) =>
          isPlugged(then) && receivers.some(({ health }) => health(then) !== 'mute'),
      );
    const seconds = second - last + NOTICED_SECONDS + LONGEST_WAIT_SECONDS;
    return this.#hasBeen(second, seconds, hears) ? last : null;
  }

  /** The report that is so old now; undefined when there was none. */
  reportOfAge(second: number, mmsi: number, seconds: number): number | undefined {
    const at = second - seconds;
    return this.#reports.get(mmsi)?.find((report) => Math.abs(report - at) <= 1.5);
  }

  isVessel = (mmsi: number): boolean => this.#reports.has(mmsi);

  /** Whether something has gone on for so long, and the application has run all the while. */
  #hasBeen(second: number, seconds: number, test: Test): boolean {
    return stepsBefore(second, seconds).every((then) => then >= this.awakeSince && test(then));
  }
}

/** The boat was the same before she set out. */
export function stepsBefore(second: number, seconds: number): number[] {
  const steps = Math.floor(seconds / STEP_SECONDS);
  return Array.from({ length: steps + 1 }, (_, step) => Math.max(0, second - step * STEP_SECONDS));
}
