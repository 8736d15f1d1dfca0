/*
 * Checks `shareRail` with claims shaped like real parts of the rail; each expected array gives the
 * number of steps granted per claim, in the order the claims are passed.
 */
import { expect, it } from 'vitest';
import { type RailClaim, shareRail } from './rail-room.ts';

const tide: RailClaim = [{ rank: 'reading', least: 44 }];
const openTide: RailClaim = [...tide, { rank: 'opened', least: 180 }];
const way: RailClaim = [
  { rank: 'way', least: 62 },
  { rank: 'details', least: 280 },
];
const vessels: RailClaim = [{ rank: 'watch', least: 44 }];
const alarm: RailClaim = [
  { rank: 'alarm', least: 130 },
  { rank: 'watch', least: 182 },
  { rank: 'room', least: 300 },
];

// At 250 with the alarm, 258 is to be shared, as each part counts 8 for its gap. The alarm takes
// 138 and leaves 120, the way takes 70 and leaves 50, and the tide's 52 no longer fits: [0, 1, 1].
it.each([
  ['what steers the boat grows before an alarm does', [tide, way, alarm], 580, [1, 2, 2]],
  ['a large screen has room for all', [tide, way, alarm], 700, [1, 2, 3]],
  [
    'the rest gives way to an alarm, and the way before the tide',
    [tide, way, alarm],
    250,
    [0, 1, 1],
  ],
  ['an alarm stands even where there is no room', [tide, way, alarm], 100, [0, 0, 1]],
  [
    'what is opened comes before what merely stands there',
    [way, vessels, openTide],
    250,
    [1, 0, 2],
  ],
  ['of two that are open, the later one', [openTide, openTide], 200, [0, 2]],
])('%s', (_, claims, height, granted) => {
  expect(shareRail(claims, height)).toEqual(granted);
});
