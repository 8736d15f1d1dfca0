import type {
  AisAton,
  AisReport,
  AisStatic,
  NoPosition,
} from '../../instruments/ais/ais-report.ts';
import { type AisAid, type AisTarget, isPlaced } from '../../instruments/ais/ais-target.ts';
import { isDistressMmsi } from '../../instruments/ais/distress-beacon.ts';
import {
  ATON_INTERVAL_MS,
  BEACON_INTERVAL_MS,
  nominalIntervalOf,
  stalenessOf,
} from '../../instruments/ais/report-age.ts';
import { type RestingPlace, restingPlace, restsAt } from '../../instruments/ais/resting-place.ts';

const AIS_STORE_LIMITS = { maxTargets: 500, maxAtons: 200 } as const;
/** Far more than ever call at once, and too few to crowd out the vessels. */
const MOST_BEACONS = 50;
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
  isOnAlarm?: boolean;
}

type KeptTarget = Omit<AisTarget, 'ageMs' | 'staleness'>;
type StoredTarget = Stored<KeptTarget> & {
  isOnAlarm: boolean;
  isBeacon: boolean;
  rest: RestingPlace | null;
};
type StoredAid = Stored<Omit<AisAid, 'ageMs' | 'staleness'>>;

/** The vessels, beacons and aids to navigation around the boat, as their transponders last told. */
export class AisTargetStore {
  readonly #limits: { maxTargets: number; maxAtons: number };
  readonly #now: () => number;
  readonly #targets = new Map<number, StoredTarget>();
  readonly #aids = new Map<number, StoredAid>();
  /** What vessels out of sight have said of themselves: their names come minutes apart. */
  readonly #waiting = new Map<number, Particulars>();
  #counters: Readonly<typeof EMPTY_COUNTERS> = EMPTY_COUNTERS;
  #ownMmsi: number | null = null;
  /** What the boat's own transponder gives as hers, where the user has given nothing. */
  #transponderMmsi: number | null = null;
  #ownSeenAt: number | null = null;
  #distressOnly = false;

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

  /** Answers whose report it was: the boat's own is left out. */
  accept(report: AisReport | NoPosition): 'own' | 'others' {
    if (report.mmsi === this.#ownMmsi) {
      this.#ownSeenAt = this.#now();
      this.#count('ownHidden');
      return 'own';
    }
    if (report.mmsi === this.#transponderMmsi) return 'own';
    if (report.kind === 'position') this.#acceptPosition(report);
    else if (report.kind === 'noPosition') this.#acceptCall(report);
    else if (report.kind === 'aton') this.#acceptAton(report);
    else this.#acceptStatic(report);
    return 'others';
  }

  /** The youngest report first. Forgets who has fallen silent. */
  targets(now = this.#now()): AisTarget[] {
    const { heard, silent } = agedItems(this.#targets, now);
    for (const mmsi of silent) {
      this.#letGo(mmsi);
      this.#count('dropped');
    }
    const shown = this.#distressOnly ? heard.filter(({ mmsi }) => isDistressMmsi(mmsi)) : heard;
    return shown.sort((a, b) => a.ageMs - b.ageMs);
  }

  aids(now = this.#now()): AisAid[] {
    const { heard, silent } = agedItems(this.#aids, now);
    for (const mmsi of silent) this.#aids.delete(mmsi);
    return this.#distressOnly ? [] : heard.sort((a, b) => a.ageMs - b.ageMs || a.mmsi - b.mmsi);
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

  /** Some transponders pass on what they send as if they had heard it, and a second receiver hears it. */
  noteTransponder(mmsi: number): void {
    if (mmsi === this.#transponderMmsi || isDistressMmsi(mmsi)) return;
    this.#transponderMmsi = mmsi;
    this.#targets.delete(mmsi);
  }

  /** The boat's own MMSI, if a report with it was left out lately. */
  hiddenOwn(now = this.#now()): number | null {
    const isRecent = this.#ownSeenAt !== null && now - this.#ownSeenAt <= OWN_HIDDEN_MEMORY_MS;
    return isRecent ? this.#ownMmsi : null;
  }

  /** Vessels and aids are out of sight, and what they report is kept for when they are shown. */
  setDistressOnly(distressOnly: boolean): void {
    this.#distressOnly = distressOnly;
  }

  /** A vessel with a collision alarm is kept however long she is silent, and before all without one. */
  keep(onAlarm: ReadonlySet<number>): void {
    for (const [mmsi, target] of this.#targets) target.isOnAlarm = onAlarm.has(mmsi);
  }

  #acceptPosition({
    kind: _,
    ...report
  }: { kind: string } & Omit<KeptTarget, 'callSign' | 'isAtRest'>): void {
    const { mmsi, vesselClass, sogKnots } = report;
    const isBeacon = isDistressMmsi(mmsi);
    const target = this.#targets.get(mmsi);
    const known: Particulars | undefined = target?.item ?? this.#waiting.get(mmsi);
    if (!target && !this.#makeRoom(isBeacon)) return;
    this.#count('positionReports');
    this.#waiting.delete(mmsi);
    const now = this.#now();
    const rest = isPlaced(report) ? restingPlace(target?.rest, report, now) : null;
    this.#targets.set(mmsi, {
      item: {
        ...report,
        name: report.name ?? known?.name ?? null,
        callSign: known?.callSign ?? null,
        shipType: report.shipType ?? known?.shipType ?? null,
        isAtRest: rest !== null && restsAt(rest, report, now),
      },
      reportedAt: now,
      intervalMs: isBeacon ? BEACON_INTERVAL_MS : nominalIntervalOf(vesselClass, sogKnots),
      isOnAlarm: target?.isOnAlarm ?? false,
      isBeacon,
      rest,
    });
  }

  /** A beacon often knows where it is only minutes after it has begun to call. */
  #acceptCall({ mmsi, navigationalStatus }: NoPosition): void {
    if (!isDistressMmsi(mmsi)) return;
    const { latitude = null, longitude = null } = this.#targets.get(mmsi)?.item ?? {};
    // A place that it has told before still leads to it.
    this.#acceptPosition({
      kind: 'position',
      mmsi,
      vesselClass: 'A',
      latitude,
      longitude,
      navigationalStatus,
      sogKnots: null,
      cogDegreesTrue: null,
      accuracyFlag: false,
      name: null,
      shipType: null,
    });
  }

  /** False when every place is taken by somebody who matters more. */
  #makeRoom(isBeacon: boolean): boolean {
    const isFull = this.#targets.size >= this.#limits.maxTargets;
    if (!isFull && !isBeacon) return true;
    // Runs for most reports of a busy port: one pass, and nothing made on the way.
    let last: StoredTarget | null = null;
    let lastBeacon: StoredTarget | null = null;
    let beacons = 0;
    for (const target of this.#targets.values()) {
      if (!last || givesWay(target, last)) last = target;
      if (!target.isBeacon) continue;
      beacons += 1;
      if (!lastBeacon || givesWay(target, lastBeacon)) lastBeacon = target;
    }
    if (beacons >= MOST_BEACONS && isBeacon) last = lastBeacon;
    else if (!isFull) return true;
    if (!last || rightToStay(last) > (isBeacon ? BEACON : VESSEL)) return false;
    this.#letGo(last.item.mmsi);
    this.#count('evicted');
    return true;
  }

  #letGo(mmsi: number): void {
    const target = this.#targets.get(mmsi);
    this.#targets.delete(mmsi);
    if (target) this.#remember(mmsi, target.item);
  }

  #remember(mmsi: number, { name, callSign, shipType }: Particulars): void {
    if (!this.#waiting.has(mmsi) && this.#waiting.size >= this.#limits.maxTargets) {
      const [first] = this.#waiting.keys();
      if (first !== undefined) this.#waiting.delete(first);
    }
    this.#waiting.set(mmsi, { name, callSign, shipType });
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
    this.#remember(mmsi, particulars);
  }

  #acceptAton({ kind: _, ...report }: AisAton): void {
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

const [VESSEL, BEACON, CLOSE_APPROACH] = [0, 1, 2];

/** Beacons are easily invented; a vessel on collision course never makes room for one. */
function rightToStay({ isOnAlarm, isBeacon }: StoredTarget): number {
  if (isBeacon) return BEACON;
  return isOnAlarm ? CLOSE_APPROACH : VESSEL;
}

/**
 * The one that was heard longer ago: a ferry that is still far off may be here before the boats at
 * their moorings report again.
 */
function givesWay(a: StoredTarget, b: StoredTarget): boolean {
  const [one, other] = [rightToStay(a), rightToStay(b)];
  return one === other ? a.reportedAt < b.reportedAt : one < other;
}

const oldestOf = (items: ReadonlyMap<number, { reportedAt: number }>): number =>
  [...items].reduce((a, b) => (b[1].reportedAt < a[1].reportedAt ? b : a))[0];

function agedItems<Item>(stored: ReadonlyMap<number, Stored<Item>>, now: number) {
  const heard: (Item & Pick<AisTarget, 'ageMs' | 'staleness'>)[] = [];
  const silent: number[] = [];
  for (const [mmsi, { item, reportedAt, intervalMs, isOnAlarm }] of stored) {
    const ageMs = Math.max(0, now - reportedAt);
    const staleness = stalenessOf(ageMs, intervalMs);
    if (staleness !== 'gone') heard.push({ ...item, ageMs, staleness });
    else if (isOnAlarm) heard.push({ ...item, ageMs, staleness: 'stale' });
    else silent.push(mmsi);
  }
  return { heard, silent };
}
