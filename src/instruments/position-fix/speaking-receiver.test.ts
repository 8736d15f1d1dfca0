import { expect, it } from 'vitest';
import { destinationPoint } from '../../lib/geodesy.ts';
import { lenderOfMotion } from './speaking-receiver.ts';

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
