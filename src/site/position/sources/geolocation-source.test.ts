import { afterEach, expect, it, vi } from 'vitest';
import type { PositionState } from '../../../instruments/position-fix/position-state.ts';
import { GeolocationSource } from './geolocation-source.ts';

function device() {
  const watches = new Map<number, { found: PositionCallback; failed: PositionErrorCallback }>();
  let last = 0;
  const geolocation = {
    watchPosition(found: PositionCallback, failed?: PositionErrorCallback | null) {
      last += 1;
      watches.set(last, { found, failed: failed ?? (() => {}) });
      return last;
    },
    clearWatch: (id: number) => void watches.delete(id),
  };
  return { geolocation, watches };
}

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('passes on what the device says until it is stopped', () => {
  const { geolocation, watches } = device();
  const source = new GeolocationSource({ secureContext: true, geolocation });
  const states: PositionState[] = [];
  source.start((state) => states.push(state));
  source.start((state) => states.push(state));
  const [watch] = watches.values();
  for (const code of [1, 2, 3])
    watch?.failed({ code, message: '', PERMISSION_DENIED: 1, POSITION_UNAVAILABLE: 2, TIMEOUT: 3 });
  const coords = { latitude: 54, longitude: 10, accuracy: 12, speed: null, heading: null };
  const position = { coords: { ...coords, altitude: null, altitudeAccuracy: null }, timestamp: 5 };
  const found = { ...position, toJSON: () => '', coords: { ...position.coords, toJSON: () => '' } };
  watch?.found(found);
  source.stop();
  watch?.found(found);
  expect(states.map(({ kind }) => kind)).toEqual([
    'acquiring',
    'denied',
    'unavailable',
    'timeout',
    'fixed',
  ]);
  expect(states.at(-1)).toMatchObject({
    sample: { latitude: 54, accuracyM: 12, speedMps: null, courseDegreesTrue: null, at: 5 },
  });
  expect(watches.size).toBe(0);
});

it('begins anew once the user allows what was refused', async () => {
  const permission = Object.assign(new EventTarget(), { state: 'denied' });
  vi.stubGlobal('navigator', { permissions: { query: async () => permission } });
  const { geolocation, watches } = device();
  const states: PositionState[] = [];
  new GeolocationSource({ secureContext: true, geolocation }).start((state) => states.push(state));
  watches.get(1)?.failed({ code: 1 } as GeolocationPositionError);
  await Promise.resolve();
  for (const state of ['prompt', 'granted', 'granted']) {
    permission.state = state;
    permission.dispatchEvent(new Event('change'));
  }
  expect(states.map(({ kind }) => kind)).toEqual(['acquiring', 'denied', 'acquiring']);
  expect([...watches.keys()]).toEqual([2]);
});

it.each([
  { name: 'an old fix that is told twice', taken: [-600, -600], told: [0, 1], at: -600 },
  { name: 'old fixes that come in one go', taken: [-600, -599], told: [0, 0], at: -599 },
  { name: 'a clock that is ahead', taken: [-600, -599, -597], told: [0, 1, 3], at: 3 },
  { name: 'a late fix by such a clock', taken: [-600, -597, -596], told: [0, 3, 9], at: 4 },
  { name: 'a clock that is behind', taken: [600], told: [0], at: 0 },
])('knows $name', ({ taken, told, at }) => {
  vi.useFakeTimers();
  const { geolocation, watches } = device();
  const states: PositionState[] = [];
  new GeolocationSource({ secureContext: true, geolocation }).start((state) => states.push(state));
  for (const [index, seconds] of taken.entries()) {
    vi.setSystemTime(told[index]! * 1000);
    const coords = { latitude: 54, longitude: 10, accuracy: 12 };
    watches.get(1)?.found({ coords, timestamp: seconds * 1000 } as GeolocationPosition);
  }
  expect(states.at(-1)).toMatchObject({ sample: { at: at * 1000 } });
});

it.each([
  { deps: { secureContext: false, ...device() }, kind: 'insecure' },
  { deps: { secureContext: true, geolocation: undefined }, kind: 'unsupported' },
])('says $kind', ({ deps, kind }) => {
  const states: PositionState[] = [];
  new GeolocationSource(deps).start((state) => states.push(state));
  expect(states).toEqual([{ kind }]);
});
