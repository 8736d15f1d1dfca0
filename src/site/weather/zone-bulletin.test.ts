import { expect, it } from 'vitest';
import { bulletinExpiry, forecastCurrency } from './forecast-currency.ts';
import { expandUgcZones, parseZoneBulletin, segmentForZone } from './zone-bulletin.ts';

const BULLETIN = `000
FZUS51 KZVO 152025
Seas are significant wave heights.

ANZ930-935>937-
AMZ600-160900-
Coastal waters from one cape to the next beyond the five-
fathom line-
Another water-
325 PM EST Sun Nov 15 2026

...GALE WARNING IN EFFECT FROM LATE TONIGHT THROUGH MONDAY
AFTERNOON...
...SMALL CRAFT SHOULD EXERCISE CAUTION

.TONIGHT...NW winds 15 to 20 kt...becoming N.
Seas 4 to 6 ft.
.MON AND MON NIGHT...N winds 35 kt.

Winds and seas higher in and near
thunderstorms.

$$
ANZ940-
160900-
Long Bar-
325 PM EST Sun Nov 15 2026 /225 PM CST Sun Nov 15 2026/

Combined seas 6 to 8 ft. Maximum ebb at
800 PM.

ANZ950-160900-
325 PM EST Sun Nov 15 2026
/225 PM CST Sun Nov 15 2026/
....OUTER WATERS....
.TODAY...Calm.
&&
$$
Forecaster Smith
`.replaceAll('\n', '\r\n');

it('reads of every zone what the bulletin says of it, and nothing of its neighbours', () => {
  const segments = parseZoneBulletin(BULLETIN);
  expect(segmentForZone(segments, 'anz936')).toEqual({
    zoneCodes: ['ANZ930', 'ANZ935', 'ANZ936', 'ANZ937', 'AMZ600'],
    expiryRaw: '160900',
    headlines: [
      'GALE WARNING IN EFFECT FROM LATE TONIGHT THROUGH MONDAY AFTERNOON',
      'SMALL CRAFT SHOULD EXERCISE CAUTION',
    ],
    passages: [
      { label: 'TONIGHT', text: 'NW winds 15 to 20 kt...becoming N. Seas 4 to 6 ft.' },
      { label: 'MON AND MON NIGHT', text: 'N winds 35 kt.' },
      { label: null, text: 'Winds and seas higher in and near thunderstorms.' },
    ],
  });
  expect(segmentForZone(segments, 'ANZ940')?.passages).toEqual([
    { label: null, text: 'Combined seas 6 to 8 ft. Maximum ebb at 800 PM.' },
  ]);
  expect(segmentForZone(segments, 'ANZ950')?.passages).toEqual([
    { label: 'OUTER WATERS', text: '' },
    { label: 'TODAY', text: 'Calm.' },
  ]);
  expect(segmentForZone(segments, 'ANZ931')).toBeNull();
});

it.each([
  ['LEZ061-169', ['LEZ061', 'LEZ169']],
  ['AMZ650-GMZ656>658', ['AMZ650', 'GMZ656', 'GMZ657', 'GMZ658']],
])('%s names %j', (list, zones) => {
  expect(expandUgcZones(list)).toEqual(zones);
});

it.each([
  { raw: '282300', near: '2025-03-01T02:00Z', time: '2025-02-28T23:00Z', why: 'just past' },
  { raw: '010400', near: '2025-01-28T22:00Z', time: '2025-02-01T04:00Z', why: 'next month' },
  { raw: '282300', near: '2025-01-28T22:00Z', time: '2025-01-28T23:00Z', why: 'today' },
  { raw: '312300', near: '2025-04-30T22:00Z', time: null, why: 'in no month near' },
  { raw: '052400', near: '2025-04-05T22:00Z', time: null, why: 'no hour' },
])('a forecast until $raw, seen on $near, ends $why', ({ raw, near, time }) => {
  expect(bulletinExpiry(raw, Date.parse(near))).toBe(time && Date.parse(time));
});

it('a forecast is stale after 12 hours, after its end, and without a time of issue', () => {
  const now = Date.UTC(2025, 0, 28, 22);
  const hours = (count: number) => now - count * 3_600_000;
  expect(forecastCurrency(hours(12) + 1, now + 1, now).isStale).toBe(false);
  expect(forecastCurrency(hours(12), now + 1, now).isStale).toBe(true);
  expect(forecastCurrency(null, now + 1, now).isStale).toBe(true);
  expect(forecastCurrency(hours(1), now, now)).toMatchObject({
    isPastValidity: true,
    isStale: true,
  });
});
