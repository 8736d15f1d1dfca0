import { describe, expect, it } from 'vitest';
import type { AisPosition, AisStatic } from '../../instruments/ais/ais-report.ts';
import { AisTargetStore } from './target-store.ts';

const position = (mmsi: number, changes: Partial<AisPosition> = {}): AisPosition => ({
  kind: 'position',
  mmsi,
  vesselClass: 'A',
  latitude: 0,
  longitude: 0,
  sogKnots: 12,
  cogDegreesTrue: 90,
  accuracyFlag: true,
  navigationalStatus: 0,
  name: null,
  shipType: null,
  ...changes,
});
const particulars = (mmsi: number, changes: Partial<AisStatic> = {}): AisStatic => ({
  kind: 'static',
  mmsi,
  vesselClass: 'A',
  name: 'Halyard',
  callSign: null,
  shipType: null,
  ...changes,
});
const aid = (mmsi: number) => ({
  kind: 'aton' as const,
  mmsi,
  latitude: 0,
  longitude: 0,
  aidType: 1,
  name: null,
  accuracyFlag: true,
  virtual: true,
  offPosition: null,
});

const BEACON = 972_000_001;

function storeAt(limits = { maxTargets: 3, maxAtons: 2 }) {
  const clock = { now: 0 };
  const store = new AisTargetStore({ limits, now: () => clock.now });
  const heard = () => store.targets().map(({ mmsi }) => mmsi);
  return { clock, store, heard };
}

describe('the store', () => {
  it.each([
    ['a ship under way', {}, 30_000, 60_000],
    ['a ship at anchor', { sogKnots: 2.9 }, 540_000, 1_080_000],
    ['a yacht under way', { vesselClass: 'B', sogKnots: 2 }, 90_000, 180_000],
    ['a yacht of unknown speed', { vesselClass: 'B', sogKnots: null }, 540_000, 1_080_000],
  ] as const)('knows when %s has gone quiet', (_case, changes, staleMs, goneMs) => {
    const { clock, store } = storeAt();
    store.accept(position(1, changes));
    const after = (ms: number) => {
      clock.now = ms;
      return store.targets()[0]?.staleness;
    };
    expect([staleMs, staleMs + 1, goneMs, goneMs + 1].map(after)).toEqual([
      'current',
      'stale',
      'stale',
      undefined,
    ]);
  });

  it('joins what a vessel says of herself to where she says she is, whichever comes first', () => {
    const { store } = storeAt();
    store.accept(particulars(1, { shipType: 70 }));
    store.accept(particulars(1, { name: null, callSign: 'WH1' }));
    expect(store.targets()).toEqual([]);
    store.accept(position(1, { shipType: 60 }));
    expect(store.targets()[0]).toMatchObject({ name: 'Halyard', callSign: 'WH1', shipType: 60 });
    store.accept(particulars(1, { name: 'Halyard II' }));
    store.accept(position(1));
    expect(store.targets()[0]).toMatchObject({ name: 'Halyard II', callSign: 'WH1', shipType: 60 });
  });

  it('forgets the oldest particulars first when too many wait for a position', () => {
    const { store } = storeAt();
    for (const mmsi of [1, 2, 3, 1, 4]) store.accept(particulars(mmsi));
    for (const mmsi of [1, 2, 4]) store.accept(position(mmsi));
    expect(store.targets().map(({ name }) => name)).toEqual([null, 'Halyard', 'Halyard']);
  });

  it('gives the place of the vessel heard longest ago to a new one, but never that of a beacon', () => {
    const { clock, store, heard } = storeAt();
    for (const mmsi of [BEACON, 1, 2, 1, 3]) {
      clock.now += 1;
      store.accept(position(mmsi));
    }
    expect(heard()).toEqual([3, 1, BEACON]);
    expect(store.counters.evicted).toBe(1);
    for (const mmsi of [974_000_001, 970_000_001, 970_000_002, 4]) store.accept(position(mmsi));
    expect(heard()).toEqual([974_000_001, 970_000_001, 970_000_002]);
  });

  it('keeps the vessels on alarm, and the names of those that gave way', () => {
    const { store, heard } = storeAt();
    for (const mmsi of [1, 2, 3]) store.accept(position(mmsi, { name: `No. ${mmsi}` }));
    store.keep(new Set([1]));
    store.accept(position(4));
    expect(heard()).toEqual([1, 3, 4]);
    store.accept(position(2));
    expect(store.targets().at(-1)).toMatchObject({ mmsi: 2, name: 'No. 2' });
  });

  it('lets no flood of invented beacons crowd out the vessels', () => {
    const { clock, store, heard } = storeAt({ maxTargets: 500, maxAtons: 2 });
    for (let mmsi = 1; mmsi <= 460; mmsi += 1) store.accept(position(mmsi));
    store.keep(new Set([1]));
    for (let beacon = 0; beacon < 500; beacon += 1) {
      clock.now += 1;
      store.accept(position(970_000_000 + beacon));
    }
    const ships = heard().filter((mmsi) => mmsi < 970_000_000);
    expect([ships.length, ships.includes(1), heard()[0]]).toEqual([450, true, 970_000_499]);
  });

  it('leaves out the boat herself, and says so for a while', () => {
    const { clock, store, heard } = storeAt();
    store.accept(position(1));
    store.accept(position(BEACON));
    store.setOwnMmsi(1);
    expect([heard(), store.hiddenOwn()]).toEqual([[BEACON], 1]);
    clock.now = 1_080_001;
    expect(store.hiddenOwn()).toBeNull();
    store.accept(position(1));
    expect([store.targets(), store.hiddenOwn()]).toEqual([[], 1]);
    store.setOwnMmsi(BEACON);
    store.accept(position(BEACON));
    expect([heard(), store.hiddenOwn()]).toEqual([[BEACON], null]);
  });

  it('tells of beacons alone while vessels are hidden, and of what it heard meanwhile after that', () => {
    const { store, heard } = storeAt();
    const tell = () => {
      for (const mmsi of [1, BEACON]) store.accept(position(mmsi));
      store.accept(aid(9));
    };
    tell();
    store.setDistressOnly(true);
    tell();
    expect([heard(), store.aids()]).toEqual([[BEACON], []]);
    store.setDistressOnly(false);
    expect([heard(), store.aids().length]).toEqual([[1, BEACON], 1]);
  });
});
