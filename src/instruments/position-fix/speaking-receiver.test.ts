import { expect, it } from 'vitest';
import { destinationPoint } from '../../lib/geodesy.ts';
import { lenderOfMotion, SpeakingReceiver } from './speaking-receiver.ts';

const HERE = { latitude: 42, longitude: -71 };
const moving = { speedMps: 3, courseDegreesTrue: 90 };

it.each([
  { fix: 'neither speed nor course', speedMps: null, eastMetres: 45, lends: true },
  { fix: 'a speed alone', speedMps: 3, eastMetres: 5, lends: true },
  { fix: 'a speed of nothing, as at a berth', speedMps: 0, eastMetres: 5, lends: false },
  { fix: 'neither, far from the other', speedMps: null, eastMetres: 55, lends: false },
  { fix: 'neither, beside a log', speedMps: null, eastMetres: null, lends: true },
])('a receiver with $fix is lent the motion of another: $lends', (row) => {
  const { speedMps, eastMetres, lends } = row;
  const place = eastMetres === null ? null : destinationPoint(HERE, 90, eastMetres);
  const other = { place, ...moving };
  const still = { speedMps: null, courseDegreesTrue: null };
  const fix = { ...HERE, ...still, speedMps };
  const lender = lenderOfMotion(fix, () => [{ place: HERE, ...still }, other]);
  expect(lender).toBe(lends ? other : null);
});

it.each([
  { beside: 'one that still has the boat where she was', word: 'fullFix', speaks: 'other' },
  { beside: 'one that has lost its fix', word: 'noFix', speaks: 'first' },
] as const)(
  'a receiver that leaps away, beside $beside: the $speaks speaks',
  ({ word, speaks }) => {
    const receivers = new SpeakingReceiver<string>();
    const away = destinationPoint(HERE, 90, 20_000);
    for (let now = 0; now < 10_000; now += 1000) {
      receivers.hear('first', 'fullFix', now, now < 5000 ? HERE : away);
      receivers.hear('other', word, now + 500, HERE);
    }
    expect(receivers.id).toBe(speaks);
    // Better than none, once the other is silent.
    expect(receivers.hear('first', 'fullFix', 15_000, away)).toBe(true);
  },
);
