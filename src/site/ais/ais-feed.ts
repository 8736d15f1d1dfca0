import type { NmeaBridge, NmeaEvent } from '../../desktop-bridge/desktop-bridge.ts';
import { readVdm } from '../../instruments/ais/ais-armour.ts';
import type { AisAid, AisTarget } from '../../instruments/ais/ais-target.ts';
import { createVdmReader } from '../../instruments/ais/vdm-reader.ts';
import { aisSpeakerOf } from '../../instruments/feeds/ais-speaker.ts';
import type { NmeaInventory } from '../../instruments/feeds/feed-records.ts';
import { asNmeaInventory } from '../../instruments/feeds/inventory-checks.ts';
import type { AisReader } from '../../instruments/feeds/n2k-readers.ts';
import { isN2kLine } from '../../instruments/n2k/frame.ts';
import { readSentence } from '../../instruments/nmea/sentences.ts';
import { membersOf } from '../../lib/unknown-values.ts';
import { AisTargetStore } from './target-store.ts';

/** What the instruments tell of the vessels around the boat. */
export interface AisPicture {
  /** While it is off, only distress beacons are heard. */
  isLayerShown: boolean;
  isFeedOpen: boolean;
  targets: readonly AisTarget[];
  aids: readonly AisAid[];
  /** The boat's own MMSI, while reports with it arrive. */
  hiddenOwnMmsi: number | null;
}

export const NO_AIS: AisPicture = {
  isLayerShown: false,
  isFeedOpen: false,
  targets: [],
  aids: [],
  hiddenOwnMmsi: null,
};

export type AisBridge = Pick<
  NmeaBridge,
  | 'status'
  | 'subscribe'
  | 'inventory'
  | 'subscribeInventory'
  | 'holdForTargets'
  | 'releaseForTargets'
>;

export interface AisFeedDeps {
  bridge: AisBridge;
  now(): number;
  /** The reader of NMEA 2000 traffic is large, and most boats do without. */
  loadN2k?: () => Promise<{ createAisReader(options: { now: () => number }): AisReader }>;
  /** The feed was opened or lost. */
  onChange(): void;
}

const LOAD_AGAIN_AFTER_MS = 5000;
const MOST_UNREAD = 2000;
/** A feed that is back by then was never gone: ships report every ten seconds at most. */
const SHORT_BREAK_MS = 10_000;
/** A transponder sends every three minutes at anchor. */
const OWN_IS_HEARD_MS = 600_000;

/** Reads AIS from the lines of the instrument feed, until it is closed. */
export class AisFeed {
  readonly #deps: AisFeedDeps;
  readonly #store: AisTargetStore;
  readonly #vdm: ReturnType<typeof createVdmReader>;
  readonly #endings: (() => void)[] = [];
  #n2k: AisReader | null = null;
  #isLoadingN2k = false;
  /** What has come since the reader is being fetched: the next report may be minutes away. */
  #unread: string[] = [];
  #loadN2kFrom = Number.NEGATIVE_INFINITY;
  #isLayerShown = false;
  #status: unknown = null;
  #inventory: NmeaInventory | null = null;
  #isOpen = false;
  #openedAt: number | null = null;
  #closedAt = Number.NEGATIVE_INFINITY;
  #heardAt: number | null = null;
  #ownHeardAt = Number.NEGATIVE_INFINITY;
  #isClosed = false;

  constructor(deps: AisFeedDeps) {
    const { bridge, now } = deps;
    this.#deps = deps;
    this.#store = new AisTargetStore({ now });
    this.#store.setDistressOnly(true);
    this.#vdm = createVdmReader({ now });
    this.#endings.push(bridge.subscribe((event) => this.#onEvent(event)));
    const endInventory = bridge.subscribeInventory?.((inventory) => this.#onInventory(inventory));
    if (endInventory) this.#endings.push(endInventory);
    void this.#askOnce();
  }

  get store(): AisTargetStore {
    return this.#store;
  }

  /** When AIS was last heard, or was listened for anew; null when it was never heard. */
  get lastAisAt(): number | null {
    return this.#heardAt === null ? null : Math.max(this.#heardAt, this.#openedAt ?? 0);
  }

  /** What the boat's own transponder sends: it works, though it may be alone. */
  get hearsOwnTransponder(): boolean {
    return this.#deps.now() - this.#ownHeardAt <= OWN_IS_HEARD_MS;
  }

  /** The name of the instrument that AIS comes from. */
  get sourceLabel(): string | null {
    const { sources = [], chosen } = this.#inventory ?? {};
    return sources.find(({ id }) => id === chosen?.ais)?.label ?? null;
  }

  /** Nobody could be heard until now. */
  listenAnew(): void {
    this.#openedAt = this.#deps.now();
  }

  /** Shows the vessels, and keeps the instruments read for as long as they are shown. */
  showLayer(isShown: boolean): void {
    if (isShown === this.#isLayerShown) return;
    this.#isLayerShown = isShown;
    this.#store.setDistressOnly(!isShown);
    const { bridge } = this.#deps;
    if (!bridge.holdForTargets || !bridge.releaseForTargets) return;
    const asked = isShown ? bridge.holdForTargets() : bridge.releaseForTargets();
    asked.catch(() => undefined);
  }

  read(now: number): AisPicture {
    return {
      isLayerShown: this.#isLayerShown,
      isFeedOpen: this.#isOpen || now - this.#closedAt <= SHORT_BREAK_MS,
      targets: this.#store.targets(now),
      aids: this.#store.aids(now),
      hiddenOwnMmsi: this.#isLayerShown ? this.#store.hiddenOwn(now) : null,
    };
  }

  close(): void {
    this.#isClosed = true;
    this.showLayer(false);
    for (const end of this.#endings.splice(0)) end();
  }

  /** What is pushed meanwhile is newer than the answers. */
  async #askOnce(): Promise<void> {
    const { bridge } = this.#deps;
    const [status, inventory] = await Promise.all(
      [bridge.status(), bridge.inventory?.()].map((asked) => asked?.catch(() => null)),
    );
    if (this.#isClosed) return;
    if (inventory?.status === 'ok' && !this.#inventory) this.#onInventory(inventory.value);
    if (status?.status === 'ok' && !this.#status) this.#onStatus(status.value);
  }

  #onEvent(event: NmeaEvent): void {
    if (event.kind === 'status') this.#onStatus(event.status);
    else for (const line of event.lines) this.#onLine(line);
  }

  #onStatus(status: unknown): void {
    this.#status = status;
    this.#judge();
  }

  /** Parts of a message never come from two instruments. */
  #onInventory(value: unknown): void {
    const inventory = asNmeaInventory(value);
    if (!inventory) return;
    const hasChanged = this.#inventory && this.#inventory.chosen.ais !== inventory.chosen.ais;
    this.#inventory = inventory;
    if (hasChanged) {
      this.#vdm.reset();
      this.#n2k?.reset();
    }
    this.#judge();
  }

  /** AIS goes on without a position: the feed's own state tells of that alone. */
  #judge(): void {
    const { kind } = membersOf(this.#status);
    const hasAisSource = (this.#inventory?.chosen.ais ?? null) !== null;
    const wasOpen = this.#isOpen;
    this.#isOpen = kind === 'open' || hasAisSource;
    if (this.#isOpen === wasOpen) return;
    // Vessels that were heard before stay, and show how old their reports are.
    if (this.#isOpen) this.listenAnew();
    else {
      this.#closedAt = this.#deps.now();
      this.#n2k?.reset();
    }
    this.#deps.onChange();
  }

  #onLine(line: string): void {
    if (isN2kLine(line) && !this.#n2k) {
      void this.#loadN2k();
      if (this.#isLoadingN2k && this.#unread.length < MOST_UNREAD) this.#unread.push(line);
      return;
    }
    const outcome = (isN2kLine(line) ? this.#n2k : this.#vdm)?.accept(line) ?? null;
    if (outcome?.kind === 'ownShip' && outcome.mmsi !== null)
      this.#store.noteTransponder(outcome.mmsi);
    const report =
      outcome?.kind === 'report' ? outcome.report : outcome?.kind === 'noPosition' && outcome;
    const speaker = report
      ? this.#store.accept(report)
      : isHeardByAerial(line)
        ? 'others'
        : aisSpeakerOf(outcome);
    if (speaker === 'others') this.#heardAt = this.#deps.now();
    if (speaker === 'own') this.#ownHeardAt = this.#deps.now();
  }

  async #loadN2k(): Promise<void> {
    const { now, loadN2k = () => import('../../instruments/feeds/n2k-readers.ts') } = this.#deps;
    if (this.#isLoadingN2k || now() < this.#loadN2kFrom) return;
    this.#isLoadingN2k = true;
    try {
      this.#n2k = (await loadN2k()).createAisReader({ now });
    } catch (cause) {
      console.error('NMEA 2000 AIS reader failed to load', cause);
      this.#loadN2kFrom = now() + LOAD_AGAIN_AFTER_MS;
    }
    this.#isLoadingN2k = false;
    const unread = this.#unread.splice(0);
    if (this.#n2k) for (const line of unread) this.#onLine(line);
  }
}

/** A VDM sentence comes from another station, whatever it says. */
function isHeardByAerial(line: string): boolean {
  const sentence = readSentence(line);
  return sentence.ok && readVdm(sentence.sentence)?.formatter === 'VDM';
}
