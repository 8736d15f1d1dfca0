import { readNmeaBridge } from '../../desktop-bridge/desktop-bridge.ts';
import { SWITCH_TOLD_MS } from '../../instruments/feeds/feed-records.ts';
import { FIX_QUALITY_TUNING } from '../../instruments/position-fix/fix-quality.ts';
import { onceABurst } from '../../lib/once-a-burst.ts';
import { createValueStore, type ReadStore } from '../../lib/value-store.ts';
import { isPageHidden, onPageVisibilityChange } from '../device/page-hidden.ts';
import { readPreference, writePreference } from '../preferences/preference-store.ts';
import type { BoatPosition, OwnSwitch } from './boat-position.ts';
import { followHostPhone, type ServedPhone, withHostPhoneFix } from './host-phone.ts';
import { publishPageFix } from './page-fix.ts';
import { PositionReader } from './position-reader.ts';
import { currentFix, type PositionReading } from './position-reading.ts';
import { PositionSwitch } from './position-switch.ts';
import { reportUse } from './report-use.ts';
import { type PositionSourceDescriptor, readPositionSource } from './sources/position-source.ts';
import type { SourceInForce } from './sources/source-in-force.ts';
import { computerMaySpeak, gaveWay, INSTRUMENT_SPOKE, INSTRUMENTS_FIRST_MS } from './stand-in.ts';

/** What is known of the boat's place, and how that came about. */
interface Located {
  reading: PositionReading;
  /** The chart's own source, whatever phone stands before it. */
  own: { kind: PositionSourceDescriptor['kind']; reading: PositionReading };
  ownSwitch: OwnSwitch;
  inForce: SourceInForce;
}

/** A source that is read, and its switch. */
class SwitchedSource {
  readonly kind: PositionSourceDescriptor['kind'];
  readonly tuning: PositionSourceDescriptor['tuning'];
  readonly reader: PositionReader;
  readonly power: PositionSwitch;

  constructor(source: PositionSourceDescriptor) {
    this.kind = source.kind;
    this.tuning = source.tuning;
    this.reader = new PositionReader(source);
    this.power = new PositionSwitch(this.reader, source.launch);
  }

  get ownSwitch(): OwnSwitch {
    if (!this.power.isSwitchable) return null;
    return this.reader.get().running ? 'on' : 'off';
  }
}

/**
 * Finds out where the boat is: from the chart's own source, from the computer while no instrument has
 * spoken, or from the phone that the captain picked, when all of them fail.
 */
export class BoatLocator implements BoatPosition {
  readonly comesFrom: BoatPosition['comesFrom'];
  readonly inForce: ReadStore<SourceInForce>;
  readonly #source: PositionSourceDescriptor;
  readonly #main: SwitchedSource;
  /** The computer's own position, where the main source may turn out to be no instrument at all. */
  readonly #computer: SwitchedSource | null;
  #located: Located;
  /** What subscribers have heard of: all fixes that come in one go are one change to them. */
  readonly #told;
  #isComputerAllowed = false;
  #isEarly = true;
  #hasGivenWay = false;
  #givenWayTimer: ReturnType<typeof setTimeout> | undefined;
  #phone: ServedPhone | null = null;
  #lastFixed: PositionReading | null = null;

  constructor(source = readPositionSource()) {
    this.#source = source;
    this.comesFrom = source.kind;
    this.#main = new SwitchedSource(source);
    this.#computer = source.standIn ? new SwitchedSource(source.standIn) : null;
    this.#located = this.#locate();
    this.#told = createValueStore(this.#located);
    this.inForce = { get: () => this.#located.inForce, subscribe: this.subscribe };
  }

  readonly get = (): PositionReading => this.#located.reading;
  readonly subscribe = (listener: () => void): (() => void) => this.#told.subscribe(listener);

  get ownSwitch(): OwnSwitch {
    return this.#located.ownSwitch;
  }

  get tuning(): BoatPosition['tuning'] {
    // The Host waits for a phone longer than anybody does for an instrument.
    return this.#phone ? FIX_QUALITY_TUNING : this.#speaker(this.#source.inForce.get()).tuning;
  }

  /** Reads the position until the returned function is called. */
  start(scope?: object): () => void {
    const { follow, server, inForce } = this.#source;
    const parts = this.#computer ? [this.#main, this.#computer] : [this.#main];
    const noteHidden = () => {
      for (const { reader } of parts) reader.noteHidden(isPageHidden());
    };
    noteHidden();
    this.#isEarly = true;
    const early = setTimeout(this.#waitNoLonger, INSTRUMENTS_FIRST_MS);
    const own = { get: () => this.#located.own, subscribe: this.subscribe };
    const ends = [
      follow?.(),
      this.#main.reader.followSource(),
      inForce.subscribe(this.#update),
      ...parts.map(({ reader }) => reader.subscribe(this.#update)),
      onPageVisibilityChange(noteHidden),
      // What comes from the Host doesn't go back there.
      publishPageFix(this.#main.reader, server ?? null, scope),
      reportUse(own, readNmeaBridge(scope)),
      followHostPhone((phone) => {
        this.#phone = phone;
        this.#update();
      }, scope),
    ];
    void this.#main.power.launch();
    this.#update();
    return () => {
      clearTimeout(early);
      clearTimeout(this.#givenWayTimer);
      for (const { power } of parts) power.close();
      for (const end of ends) end?.();
      this.#isComputerAllowed = false;
      this.#phone = null;
    };
  }

  readonly turnOn = (): void => {
    this.#switched.power.turnOn();
    this.#waitNoLonger();
  };
  readonly turnOff = (): void => this.#switched.power.turnOff();
  readonly borrow = (): (() => void) => this.#switched.power.borrow();

  get #switched(): SwitchedSource {
    return (this.#isComputerAllowed && this.#computer) || this.#main;
  }

  readonly #waitNoLonger = (): void => {
    this.#isEarly = false;
    this.#update();
  };

  readonly #update = (): void => {
    if (this.#computer) this.#allowComputer(this.#computer);
    this.#located = this.#locate();
    this.#tell();
  };

  readonly #tell = onceABurst(() => this.#told.set(this.#located));

  #allowComputer({ power }: SwitchedSource): void {
    if (currentFix(this.#main.reader.get())) this.#noteInstrument();
    const isAllowed = computerMaySpeak(
      this.#source.inForce.get(),
      readPreference(INSTRUMENT_SPOKE),
    );
    if (isAllowed === this.#isComputerAllowed) return;
    this.#isComputerAllowed = isAllowed;
    if (isAllowed) void power.launch();
    else power.close();
  }

  #noteInstrument(): void {
    if (readPreference(INSTRUMENT_SPOKE)) return;
    writePreference(INSTRUMENT_SPOKE, true);
    const { kind, reading } = this.#located.own;
    if (kind !== 'browser' || !currentFix(reading)) return;
    this.#hasGivenWay = true;
    this.#givenWayTimer = setTimeout(() => {
      this.#hasGivenWay = false;
      this.#update();
    }, SWITCH_TOLD_MS);
  }

  #locate(): Located {
    const inForce = this.#source.inForce.get();
    const { reader, kind } = this.#speaker(inForce);
    const own = { kind, reading: reader.get() };
    const reading = this.#phone ? withHostPhoneFix(own.reading, this.#phone) : own.reading;
    return {
      own,
      reading: this.#withLastKnown(reading),
      ownSwitch: this.#switched.ownSwitch,
      inForce: this.#hasGivenWay ? gaveWay(inForce) : inForce,
    };
  }

  #speaker({ isOff }: SourceInForce): SwitchedSource {
    const isWaiting = this.#isEarly && !isOff;
    const computer = this.#isComputerAllowed && !isWaiting ? this.#computer : null;
    return computer?.reader.get().running ? computer : this.#main;
  }

  /** Without a fix, the last one known counts, whichever source it came from. */
  #withLastKnown(reading: PositionReading): PositionReading {
    if (reading.state.kind === 'fixed') this.#lastFixed = reading;
    const { sample, quality } = this.#lastFixed ?? reading;
    return reading.sample === sample ? reading : { ...reading, sample, quality };
  }
}
