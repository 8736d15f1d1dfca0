/*
 * Checks the geometry that brings a mark out from under a card: by a shift of the mark, or by a
 * smaller share of its distance to a boat that stays in place. Screen y grows downwards, so a
 * negative y leads up.
 */
import { expect, it } from 'vitest';
import { boxAround, partInSight, wayOutFromUnder } from './clear-of-card.ts';

const GROUND = { left: 0, right: 320, top: 110, bottom: 720 };
const CARD = { left: 10, right: 320, top: 430, bottom: 720 };
const MARK = { aside: 20, above: 20, below: 40 };

// At y = 500 the mark reaches down to 540, and the card begins at 430: hence -110. Under the tall
// card, going up would leave the ground, so left is the way.
it.each([
  { mark: 'above the card', at: { x: 160, y: 380 }, way: null },
  { mark: 'under its upper half', at: { x: 160, y: 500 }, way: { x: 0, y: -110 } },
  { mark: 'under its lower edge', at: { x: 160, y: 700 }, way: { x: 0, y: -310 } },
  {
    mark: 'under a card that takes the height',
    card: { left: 140, right: 320, top: 100, bottom: 720 },
    at: { x: 200, y: 120 },
    way: { x: -80, y: 0 },
  },
  { mark: 'under a card that takes everything', card: GROUND, at: { x: 160, y: 400 }, way: null },
])('leads a mark $mark to where it can be seen', ({ at, card = CARD, way }) => {
  expect(wayOutFromUnder(card, boxAround(at, MARK), GROUND)).toEqual(way);
});

// At 721 the share would be 110 / 441, just under the least allowed, 0.25.
it.each([
  { mark: 'above the card', at: { x: 160, y: 380 }, part: null },
  // 150 px below the boat, of which 110 can be seen.
  { mark: 'under it', at: { x: 160, y: 430 }, part: 110 / 150 },
  { mark: 'too far below', at: { x: 160, y: 721 }, part: null },
])('brings a mark $mark nearer to a followed boat', ({ at, part }) => {
  expect(partInSight(CARD, at, MARK, { x: 160, y: 280 })).toBe(part);
});
