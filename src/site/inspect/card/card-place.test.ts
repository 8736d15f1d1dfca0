/*
 * Checks where the card is put, first by exact positions on one chart, then by rules that must
 * hold for points spread over screens of many sizes. The rules are that the card keeps its gap
 * from the point, stays readable and does not leave the chart at the top or bottom.
 */
import { expect, it } from 'vitest';
import { CARD_GAP_PX, placeInspectCard } from './card-place.ts';

const INSETS = { top: 12, bottom: 12, left: 12, right: 80 };

it.each([
  ['beside the point, at its height', { x: 400, y: 300 }, { x: 434, y: 100 }],
  ['on the other side at the edge', { x: 900, y: 300 }, { x: 546, y: 100 }],
  ['below where there is room', { x: 400, y: 100 }, { x: 434, y: 134 }],
])('stands %s', (_, at, place) => {
  // With a card of 320 by 400, a point at x 400 puts it at 434, a gap of 34. At x 900 there is no
  // room to the right, so it ends 34 before the point: 900 - 34 - 320 = 546. Centred on y 300, its
  // top is at 100.
  const chart = { width: 1000, height: 700 };
  expect(placeInspectCard(at, chart, { width: 320, height: 400 }, INSETS)).toMatchObject(place);
});

// The last number is the card's width: what the insets leave, 390 - 12 - 80 = 298, but at most
// 320.
it.each([
  ['phone', { width: 390, height: 844 }, { top: 150, bottom: 90, left: 12, right: 80 }, 298],
  ['small phone', { width: 320, height: 568 }, { top: 150, bottom: 90, left: 12, right: 80 }, 228],
  [
    'phone on its side',
    { width: 844, height: 390 },
    { top: 60, bottom: 60, left: 12, right: 80 },
    320,
  ],
  [
    'small phone on its side',
    { width: 667, height: 375 },
    { top: 108, bottom: 115, left: 12, right: 80 },
    320,
  ],
  ['tablet', { width: 820, height: 1180 }, { top: 100, bottom: 90, left: 12, right: 80 }, 320],
  [
    'desktop with a panel',
    { width: 1440, height: 900 },
    { top: 100, bottom: 80, left: 12, right: 432 },
    320,
  ],
])('never covers the point, and can be read: %s', (_, chart, insets, width) => {
  // The last height is more than any of these charts can hold, so maxHeight has to cut it.
  for (const height of [180, 600, 3000]) {
    for (let x = 5; x < chart.width; x += 45) {
      for (let y = 5; y < chart.height; y += 45) {
        const place = placeInspectCard({ x, y }, chart, { width, height }, insets);
        const shown = Math.min(height, place.maxHeight);
        // Being clear of the point in one direction is enough, with the gap included.
        const beside = x <= place.x - CARD_GAP_PX || x >= place.x + place.width + CARD_GAP_PX;
        const offHeight = y <= place.y - CARD_GAP_PX || y >= place.y + shown + CARD_GAP_PX;
        expect(beside || offHeight, `${x},${y}`).toBe(true);
        // Even the lowest card tried, 180 high, must be shown whole.
        expect(shown, `${x},${y}`).toBeGreaterThanOrEqual(180);
        expect(place.y).toBeGreaterThanOrEqual(0);
        expect(place.y + shown).toBeLessThanOrEqual(chart.height);
      }
    }
  }
});
