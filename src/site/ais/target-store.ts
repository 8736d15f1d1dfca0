import { haversineMetres, type Position } from '../../lib/geodesy.ts';
import type { AisAton, AisPosition, AisReport, AisStatic } from '../veverer/ais/ais-report.ts';
import type { AisAid, AisTarget } from '../veverer/ais/ais-target.ts';
import { isDistressMmsi } from '../veverer/ais/distress-beacon.ts';
import { ATON_INTERVAL_MS, nominalIntervalOf, stalenessOf } from '../veverer/ais/report-age.ts';

const AIS_STORE_LIMITS = { maxTargets: 500, maxAtons: 200 } as const;
const OWN_HIDDEN_MEMORY_MS = 1_080_000;

const EMPTY_COUNTERS = {
  positionReports: 0,
  staticReports: 0,
  staticWithoutPosition: 0,
  /** Vessels that gave way to others. */
  evicted: 0,
  /** Vessels that fell silent. */
  dropped: 0,
  atonReports: 0,
  ownHidden: 0,
};

type Particulars = Pick<AisStatic, 'name' | 'callSign' | 'shipType'>;

interface Stored<Item> {
  item: Item;
  reportedAt: number;
  intervalMs: number;
}

type StoredTarget = Stored<Omit<AisTarget, 'ageMs' | 'staleness'>> & {
  /** From the boat, when the vessel reported; null while nobody knew where the boat was. */
  awayMetres: number | null;
  /** Gives its place to no other vessel. */
  stays: boolean;
};
type StoredAid = Stored<Omit<AisAid, 'ageMs' | 'staleness'>>;

/** The vessels, beacons and aids to navigation around the boat, as their transponders last told. */
export class AisTargetStore {
  readonly #limits: { maxTargets: number; maxAtons: number };
  readonly #now: () => number;
  readonly #targets = new Map<number, StoredTarget>();
  readonly #aids = new Map<number, StoredAid>();
  /** What vessels said of themselves before they said where they are. */
  readonly #waiting = new Map<number, Particulars>();
  #counters: Readonly<typeof EMPTY_COUNTERS> = EMPTY_COUNTERS;
  #ownMmsi: number | null = null;
  #ownSeenAt: number | null = null;
  #distressOnly = false;
  #boat: Position | null = null;

  constructor({
    limits = AIS_STORE_LIMITS,
    now = Date.now,
  }: { limits?: { maxTargets: number; maxAtons: number }; now?: () => number } = {}) {
    this.#limits = limits;
    this.#now = now;
  }

  get counters(): Readonly<typeof EMPTY_COUNTERS> {
    return this.#counters;
  }

  accept(report: AisReport): void {
    if (this.#distressOnly && (report.kind === 'aton' || !isDistressMmsi(report.mmsi))) return;
    if (report.mmsi === this.#ownMmsi) {
      this.#ownSeenAt = this.#now();
      this.#count('ownHidden');
    } else if (report.kind === 'position') this.#acceptPosition(report);
    else if (report.kind === 'aton') this.#acceptAid(report);
    else this.#acceptStatic(report);
  }

  /** The youngest report first. Forgets who has fallen silent. */
  targets(now = this.#now()): AisTarget[] {
    const { heard, silent } = agedItems(this.#targets, now);
    for (const mmsi of silent) {
      this.#targets.delete(mmsi);
      this.#count('dropped');
    }
    return heard.sort((a, b) => a.ageMs - b.ageMs);
  }

  aids(now = this.#now()): AisAid[] {
    const { heard, silent } = agedItems(this.#aids, now);
    for (const mmsi of silent) this.#aids.delete(mmsi);
    return heard.sort((a, b) => a.ageMs - b.ageMs || a.mmsi - b.mmsi);
  }

  /** Reports of the boat herself are left out; a beacon is never taken for her. */
  setOwnMmsi(mmsi: number | null): void {
    const own = mmsi !== null && isDistressMmsi(mmsi) ? null : mmsi;
    if (own === this.#ownMmsi) return;
    this.#ownMmsi = own;
    this.#ownSeenAt = null;
    if (own === null) return;
    const forgotten = [this.#targets, this.#waiting, this.#aids].map((kept) => kept.delete(own));
    if (forgotten.includes(true)) this.#ownSeenAt = this.#now();
  }

  /** The boat's own MMSI, if a report with it was left out lately. */
  hiddenOwn(now = this.#now()): number | null {
    const isRecent = this.#ownSeenAt !== null && now - this.#ownSeenAt <= OWN_HIDDEN_MEMORY_MS;
    return isRecent ? this.#ownMmsi : null;
  }

  setDistressOnly(distressOnly: boolean): void {
    this.#distressOnly = distressOnly;
    if (!distressOnly) return;
    this.#aids.clear();
    for (const kept of [this.#targets, this.#waiting])
      for (const mmsi of kept.keys()) if (!isDistressMmsi(mmsi)) kept.delete(mmsi);
  }

  /** When there are more vessels than places, those on alarm stay, and then the nearest. */
  setPriorities(boat: Position | null, onAlarm: ReadonlySet<number>): void {
    this.#boat = boat;
    for (const [mmsi, target] of this.#targets) {
      target.awayMetres = boat && haversineMetres(boat, target.item);
      target.stays = isDistressMmsi(mmsi) || onAlarm.has(mmsi);
    }
  }

  clear(): void {
    this.#targets.clear();
    this.#aids.clear();
    this.#waiting.clear();
  }

  #acceptPosition({ kind: _, ...report }: AisPosition): void {
    const { mmsi, vesselClass, sogKnots } = report;
    const awayMetres = this.#boat && haversineMetres(this.#boat, report);
    const target = this.#targets.get(mmsi);
    const known: Particulars | undefined = target?.item ?? this.#waiting.get(mmsi);
    if (!target && !this.#makeRoom(mmsi, awayMetres)) return;
    this.#count('positionReports');
    this.#waiting.delete(mmsi);
    this.#targets.set(mmsi, {
      item: {
        ...report,
        name: report.name ?? known?.name ?? null,
        callSign: known?.callSign ?? null,
        shipType: report.shipType ?? known?.shipType ?? null,
      },
      reportedAt: this.#now(),
      intervalMs: nominalIntervalOf(vesselClass, sogKnots),
      awayMetres,
      stays: target?.stays ?? isDistressMmsi(mmsi),
    });
  }

  /** False when every place is taken by somebody who matters more. */
  #makeRoom(mmsi: number, awayMetres: number | null): boolean {
    if (this.#targets.size < this.#limits.maxTargets) return true;
    // Runs for most reports of a busy port: one pass, and nothing made on the way.
    let last: StoredTarget | null = null;
    for (const target of this.#targets.values()) if (!last || givesWay(target, last)) last = target;
    if (!last) return false;
    const isBeacon = isDistressMmsi(mmsi);
    const isFarther = (awayMetres ?? 0) > (last.awayMetres ?? 0);
    if (!isBeacon && (last.stays || isFarther)) return false;
    this.#targets.delete(last.item.mmsi);
    this.#count('evicted');
    return true;
  }

  #acceptStatic({ mmsi, name, callSign, shipType }: AisStatic): void {
    this.#count('staticReports');
    const target = this.#targets.get(mmsi);
    const known: Particulars | undefined = target?.item ?? this.#waiting.get(mmsi);
    const particulars = {
      name: name ?? known?.name ?? null,
      callSign: callSign ?? known?.callSign ?? null,
      shipType: shipType ?? known?.shipType ?? null,
    };
    if (target) {
      target.item = { ...target.item, ...particulars };
      return;
    }
    this.#count('staticWithoutPosition');
    if (!known && this.#waiting.size >= this.#limits.maxTargets) {
      const [first] = this.#waiting.keys();
      if (first !== undefined) this.#waiting.delete(first);
    }
    this.#waiting.set(mmsi, particulars);
  }

  #acceptAid({ kind: _, ...report }: AisAton): void {
    this.#count('atonReports');
    if (!this.#aids.has(report.mmsi) && this.#aids.size >= this.#limits.maxAtons)
      this.#aids.delete(oldestOf(this.#aids));
    this.#aids.set(report.mmsi, {
      item: report,
      reportedAt: this.#now(),
      intervalMs: ATON_INTERVAL_MS,
    });
  }

  #count(counter: keyof typeof EMPTY_COUNTERS): void {
    this.#counters = { ...this.#counters, [counter]: this.#counters[counter] + 1 };
  }
}

/**
 * The farther vessel, or the one that was heard longer ago while nobody knows where the boat is.
 * Beacons, which are silent between their bursts, give way to nobody but beacons.
 */
function givesWay(a: StoredTarget, b: StoredTarget): boolean {
  if (a.stays !== b.stays) return b.stays;
  return a.awayMetres === null || b.awayMetres === null
    ? a.reportedAt < b.reportedAt
    : a.awayMetres > b.awayMetres;
}

const oldestOf = (items: ReadonlyMap<number, { reportedAt: number }>): number =>
  [...items].reduce((a, b) => (b[1].reportedAt < a[1].reportedAt ? b : a))[0];

function agedItems<Item>(stored: ReadonlyMap<number, Stored<Item>>, now: number) {
  const heard: (Item & Pick<AisTarget, 'ageMs' | 'staleness'>)[] = [];
  const silent: number[] = [];
  for (const [mmsi, { item, reportedAt, intervalMs }] of stored) {
    const ageMs = Math.max(0, now - reportedAt);
    const staleness = stalenessOf(ageMs, intervalMs);
    if (staleness === 'gone') silent.push(mmsi);
    else heard.push({ ...item, ageMs, staleness });
  }
  return { heard, silent };
}
