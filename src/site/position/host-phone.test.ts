import { expect, it } from 'vitest';
import type { HostGpsFix } from '../../desktop-bridge/desktop-bridge.ts';
import { createValueStore } from '../../lib/value-store.ts';
import { orHostPhone } from './host-phone.ts';
import { fixedReading } from './position-reading.fixture.ts';

const android: HostGpsFix = {
  label: 'Anna GPS',
  latitude: 42,
  longitude: -71,
  at: 5,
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

it('shows the phone that the Host serves, and the own position before and after', () => {
  const own = createValueStore(fixedReading({ latitude: 1 }));
  let send = (_message: unknown) => {};
  const files = ['read', 'readRange', 'size', 'write', 'remove', 'exists'];
  const hostGps = {
    subscribe(handler: typeof send) {
      send = handler;
      return () => (send = () => {});
    },
  };
  const bridge = {
    kind: 'desktop',
    hostGps,
    files: Object.fromEntries(files.map((name) => [name, send])),
  };
  const shown = orHostPhone(own);
  const end = shown.follow({ zuruDevivor: bridge });
  let changes = 0;
  shown.subscribe(() => changes++);
  expect(shown.get()).toBe(own.get());

  send({ serving: true, fix: android });
  send({ serving: true, fix: { ...android } });
  expect(changes).toBe(1);
  expect(shown.get()).toMatchObject({
    sample: { latitude: 42, accuracyM: 8 },
    quality: { tier: 'ordinary', accuracyM: 8 },
    voice: { stater: 'Anna GPS' },
    stale: false,
  });
  send({ serving: true, fix: iphone });
  expect(shown.get()).toMatchObject({
    sample: { accuracyM: null, unstated: { tier: 'degraded', basis: 'iOS radius' } },
    quality: { tier: 'degraded', accuracyM: null, basis: 'iOS radius' },
  });
  send({ serving: true, fix: { ...android, latitude: 95 } });
  expect(shown.get()).toBe(own.get());
  send({ serving: true, fix: android });
  end();
  expect(shown.get()).toBe(own.get());
});
