import { expect, it } from 'vitest';
import { NmeaQualityScale, statedSatellites } from './quality-scale.ts';

it('grades a wandering HDOP without flicker', () => {
  const scale = new NmeaQualityScale();
  const tiers = [6, 3, 2, 25, 15, 10, 2].map((hdop) => scale.read({ hdop, satellites: 8 }).tier);
  expect(tiers).toEqual([
    'degraded',
    'degraded',
    'ordinary',
    'unusable',
    'unusable',
    'degraded',
    'ordinary',
  ]);
  scale.read({ hdop: 25, satellites: 8 });
  expect(scale.read(null)).toEqual({ tier: 'unusable', basis: 'NO HDOP' });
});

it.each([
  [0.9, 8, 'ordinary', 'HDOP 0.9 · 8 SV'],
  [1.25, 4, 'ordinary', 'HDOP 1.3 · 4 SV'],
  [12, 3, 'degraded', 'HDOP 12.0 · 3 SV'],
  [1, 3, 'degraded', 'HDOP 1.0 · 3 SV'],
  [1, 2, 'unusable', 'HDOP 1.0 · 2 SV'],
  [1, null, 'ordinary', 'HDOP 1.0'],
  [null, 8, 'degraded', 'NO HDOP · 8 SV'],
  [null, 0, 'unusable', 'NO HDOP · 0 SV'],
  [1.4, 0, 'ordinary', 'HDOP 1.4 · 0 SV AS SENT · NOT USED'],
])('HDOP %s with %s satellites is %s: %s', (hdop, satellites, tier, basis) => {
  const evidence = statedSatellites(hdop, satellites);
  expect(new NmeaQualityScale().read(evidence)).toEqual({ tier, basis });
});
