// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { HostGpsFix } from '../../desktop-bridge/host-gps.ts';
import { NMEA_FIX_QUALITY_TUNING } from '../../instruments/nmea/nmea-tuning.ts';
import type { FixSample } from '../../instruments/position-fix/fix-sample.ts';
import type { PositionListener } from '../../instruments/position-fix/position-state.ts';
import { PHONE_SILENT_AFTER_MS } from '../../instruments/silent-after.ts';
import { createValueStore } from '../../lib/value-store.ts';
import { newPassage, passageTuningFor, recordPassageFix } from '../logbook/passage-model.ts';
import { writePreference } from '../preferences/preference-store.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { BoatLocator } from './boat-locator.ts';
import { currentFix, measuringPoint } from './position-reading.ts';
import { positionNotices } from './readouts/position-notices.ts';
import type { PositionSourceDescriptor } from './sources/position-source.ts';
import { feedInForce } from './sources/source-in-force.ts';
import { POSITION_NOT_UPDATING } from './words/silent-gps-words.ts';
import { AUTOMATIC_SWITCH_WORDS } from './words/source-change-words.ts';

const START = Date.UTC(2027, 5, 1, 12);

let say: { feed: PositionListener; computer: PositionListener };
let isComputerRead = false;

/** The desktop's chart in automatic mode, with a computer that knows its place. */
async function aboard() {
  const automatic = { chosen: null, isAutomatic: true, status: null };
  const inForce = createValueStore(feedInForce(automatic));
  const tuning = NMEA_FIX_QUALITY_TUNING;
  const common = { tuning, tickMs: 1000, inForce };
  const computer: PositionSourceDescriptor = {
    ...common,
    kind: 'browser',
    launch: { kind: 'remembered' },
    source: {
      start(listener) {
        say.computer = listener;
        isComputerRead = true;
      },
      stop() {
        isComputerRead = false;
      },
    },
  };
  const locator = new BoatLocator({
    ...common,
    kind: 'instrument',
    launch: { kind: 'feed' },
    source: {
      start(listener) {
        say.feed = listener;
      },
      stop() {},
    },
    standIn: computer,
  });
  let relay = (_message: unknown) => {};
  const hostGps = {
    subscribe(handler: typeof relay) {
      relay = handler;
      return () => {};
    },
  };
  const files = ['read', 'readRange', 'size', 'write', 'remove', 'exists'];
  const members = Object.fromEntries(files.map((name) => [name, relay]));
  const bridge = { kind: 'desktop', hostGps, files: members };
  const end = locator.start({ zuruDevivor: bridge });
  await pass(0);
  const rows = () =>
    positionNotices(locator.get(), locator.inForce.get(), 'metric').map(({ row }) => row);
  return { locator, inForce, rows, end, serve: (message: unknown) => relay(message) };
}

function hear(who: 'feed' | 'computer', fix: Partial<FixSample> = {}): void {
  const motion = { speedMps: 3, courseDegreesTrue: 90 };
  const place = { latitude: who === 'feed' ? 42 : 42.01, longitude: -71, accuracyM: 5 };
  say[who]({ kind: 'fixed', sample: { ...place, ...motion, at: Date.now(), ...fix } });
}

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

let boat: Awaited<ReturnType<typeof aboard>>;
const latitude = () => currentFix(boat.locator.get())?.latitude ?? null;

beforeEach(() => {
  vi.useFakeTimers({ now: START });
  localStorage.clear();
  sessionStorage.clear();
  say = { feed: () => {}, computer: () => {} };
});
afterEach(() => {
  boat.end();
  vi.useRealTimers();
});

describe('without instruments', () => {
  it('has the computer’s own position after a press, and at the next start by itself', async () => {
    boat = await aboard();
    say.feed({ kind: 'waiting' });
    expect([boat.locator.get().state.kind, boat.locator.ownSwitch]).toEqual(['waiting', 'off']);
    boat.locator.turnOn();
    hear('computer');
    expect([latitude(), boat.locator.ownSwitch]).toEqual([42.01, 'on']);
    boat.end();
    boat = await aboard();
    hear('computer');
    // Instruments are found in that time, and the boat must not jump to them at every start.
    expect(latitude()).toBeNull();
    await pass(15_000);
    hear('computer');
    expect(latitude()).toBe(42.01);
  });

  it('gives way to the first instrument, for as long as the application runs', async () => {
    writePreference(PREFERENCES.ownPosition, true);
    boat = await aboard();
    await pass(15_000);
    hear('computer');
    const status = { kind: 'open', since: 1, source: { id: 'serial:gps', label: 'GPS' } };
    boat.inForce.set(feedInForce({ chosen: null, isAutomatic: true, status }));
    hear('feed');
    expect([latitude(), isComputerRead, boat.locator.ownSwitch]).toEqual([42, false, null]);
    expect(boat.rows()).toEqual([AUTOMATIC_SWITCH_WORDS.switchedRow]);
    await pass(31_000);
    expect(boat.rows()).toEqual([POSITION_NOT_UPDATING]);
    boat.end();
    boat = await aboard();
    await pass(60_000);
    expect([isComputerRead, boat.locator.ownSwitch]).toEqual([false, null]);
    // Whoever stops the feeds has the computer's position at once.
    boat.inForce.set(feedInForce({ chosen: null, isAutomatic: false, status: { kind: 'off' } }));
    await pass(0);
    hear('computer');
    expect(latitude()).toBe(42.01);
  });
});

const android: HostGpsFix = {
  label: 'Anna GPS',
  latitude: 42.02,
  longitude: -71,
  at: START,
  tier: 'ordinary',
  basis: null,
  accuracyM: 8,
  accuracyBasis: 'android-r68-scaled',
  reportedRadiusM: null,
  speedMps: 2,
  courseDegreesTrue: 90,
};
const iphone = {
  ...android,
  accuracyM: null,
  accuracyBasis: 'ios-unstated',
  reportedRadiusM: 12,
  tier: 'degraded',
  basis: 'iOS radius',
};

it('tells of all fixes that have queued up in one go, or the page would never be done drawing', async () => {
  boat = await aboard();
  const heard: (number | null)[] = [];
  boat.locator.subscribe(() => heard.push(latitude()));
  for (let count = 1; count <= 100; count += 1) {
    hear('feed', { latitude: 42 + count / 1e6 });
    await Promise.resolve();
  }
  await pass(1);
  expect(heard.length).toBeLessThan(4);
  expect(heard.at(-1)).toBe(42.0001);
});

describe('the phone that the Host serves', () => {
  it('is a running position that grows old by itself, and is remembered', async () => {
    boat = await aboard();
    const { locator, serve } = boat;
    const changes = vi.fn();
    locator.subscribe(changes);
    serve({ serving: true, fix: android });
    serve({ serving: true, fix: { ...android } });
    await pass(1);
    expect(changes).toHaveBeenCalledTimes(1);
    expect(locator.get()).toMatchObject({
      sample: { latitude: 42.02, accuracyM: 8 },
      quality: { tier: 'ordinary', accuracyM: 8 },
      voice: { stater: 'Anna GPS' },
      running: true,
      stale: false,
    });
    // What can be switched is the computer's own.
    expect(locator.ownSwitch).toBe('off');
    await pass(PHONE_SILENT_AFTER_MS - 2);
    expect(locator.get().stale).toBe(false);
    await pass(2);
    expect(locator.get().stale).toBe(true);
    expect(measuringPoint(locator.get())).toMatchObject({ fix: { at: START }, current: false });
    serve({ serving: true, fix: iphone });
    expect(locator.get()).toMatchObject({
      sample: { accuracyM: null, unstated: { tier: 'degraded', basis: 'iOS radius' } },
      quality: { tier: 'degraded', accuracyM: null, basis: 'iOS radius' },
    });
    serve({ serving: true, fix: { ...android, latitude: 95 } });
    expect([latitude(), locator.get().sample?.latitude]).toEqual([null, 42.02]);
  });

  it('is recorded without gaps for as long as the Host waits for it', async () => {
    boat = await aboard();
    boat.serve({ serving: true, fix: android });
    const point = { ...android, at: START + 15_000, sogKnots: null, cogDegreesTrue: null };
    const tuning = passageTuningFor(boat.locator.tuning);
    expect(recordPassageFix(newPassage('a', START), point, tuning).pauses).toEqual([]);
  });

  it('does not hide that the instruments have failed', async () => {
    boat = await aboard();
    boat.serve({ serving: true, fix: android });
    expect(boat.rows()).toEqual([]);
    hear('feed');
    say.feed({ kind: 'unavailable' });
    expect(boat.rows()).toEqual(['NO POSITION FROM THE FEED · SHOWING ANNA GPS']);
  });
});
