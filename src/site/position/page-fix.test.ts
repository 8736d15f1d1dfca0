import { expect, it, vi } from 'vitest';
import { createValueStore } from '../../lib/value-store.ts';
import { publishPageFix } from './page-fix.ts';
import type { PositionReading } from './position-reading.ts';

const SERVER = { host: 'boat.local', port: 3000 };
const FIX = { latitude: 42, longitude: -71, accuracyM: null, speedMps: 2, courseDegreesTrue: 90 };

const fixed = (at: number, held = false): Pick<PositionReading, 'state' | 'quality' | 'gate'> => ({
  state: { kind: 'fixed', sample: { ...FIX, at } },
  quality: { tier: 'ordinary', accuracyM: null },
  gate: held ? { kind: 'held', heldMs: 1000, ignored: { reason: 'noStatedAccuracy' } } : null,
});
/** The page of an application that takes fixes. */
const hosting = (publish: (fix: unknown) => void) => {
  const files = ['read', 'readRange', 'size', 'write', 'remove', 'exists'];
  const bridge = { kind: 'desktop', hostSignalK: { publish } };
  return {
    zuruDevivor: { ...bridge, files: Object.fromEntries(files.map((name) => [name, () => {}])) },
  };
};

it('hands over each change of the position once, and that there is none any more', () => {
  const publish = vi.fn();
  const reading = createValueStore(fixed(1));
  const end = publishPageFix(reading, SERVER, hosting(publish));
  reading.set(fixed(1));
  reading.set(fixed(1, true));
  reading.set({ ...fixed(1), state: { kind: 'waiting' } });
  end();
  reading.set(fixed(2));
  expect(publish.mock.calls.map(([fix]) => fix)).toMatchObject([
    { v: 1, server: SERVER, fix: { at: 1, latitude: 42, tier: 'ordinary', held: false } },
    { fix: { at: 1, held: true } },
    { fix: null },
  ]);
});

it('is silent where nobody takes it, and takes no harm from one who fails', () => {
  const publish = vi.fn(() => {
    throw new Error('gone');
  });
  const reading = createValueStore(fixed(1));
  publishPageFix(reading, null, hosting(publish))();
  publishPageFix(reading, SERVER, {})();
  expect(publish).not.toHaveBeenCalled();
  publishPageFix(reading, SERVER, hosting(publish));
  reading.set(fixed(2));
  expect(publish).toHaveBeenCalledTimes(2);
});
