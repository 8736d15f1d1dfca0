import { readPreference, writePreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import type { PositionLaunch } from './sources/position-source.ts';

interface Startable {
  start(): void;
  stop(): void;
}

/** Whether the position runs: as the user last left it, unless it comes from a feed, which always runs. */
export class PositionSwitch {
  readonly #position: Startable;
  readonly #launch: PositionLaunch;
  #isSettled = false;
  #loan: object | null = null;

  constructor(position: Startable, launch: PositionLaunch) {
    this.#position = position;
    this.#launch = launch;
  }

  get isSwitchable(): boolean {
    return this.#launch.kind !== 'feed';
  }

  /** Turns the position on when the chart opens, if it was on the last time. */
  async launch(): Promise<void> {
    this.#isSettled = false;
    if (!(await this.#startsByItself()) || this.#isSettled) return;
    this.#position.start();
  }

  /** Begins anew, because a source that was refused asks only once. */
  turnOn(): void {
    this.close();
    this.#position.start();
    if (this.isSwitchable) writePreference(PREFERENCES.ownPosition, true);
  }

  /**
   * Runs the position for a purpose that needs it, whatever the user chose, which stays as it is. Answers
   * the function that gives it back; once the user has switched it, that changes nothing. Where it was only
   * the page that had been loaded anew, the position goes on.
   */
  borrow(): () => void {
    const isWanted = readPreference(PREFERENCES.ownPosition) === true || this.#startsByItself();
    this.close();
    this.#position.start();
    const loan = {};
    this.#loan = loan;
    return async () => {
      if (!(await isWanted) && this.#loan === loan) this.close();
    };
  }

  turnOff(): void {
    if (!this.isSwitchable) return;
    this.close();
    writePreference(PREFERENCES.ownPosition, false);
  }

  /** Ends the position when the chart is closed. */
  close(): void {
    this.#isSettled = true;
    this.#loan = null;
    this.#position.stop();
  }

  async #startsByItself(): Promise<boolean> {
    const launch = this.#launch;
    switch (launch.kind) {
      case 'feed':
        return true;
      case 'remembered':
        return readPreference(PREFERENCES.ownPosition) === true;
      case 'permission':
        if (readPreference(PREFERENCES.ownPosition) === false) return false;
        return (await launch.query().catch(() => null)) === 'granted';
      case 'press':
        return false;
    }
  }
}
