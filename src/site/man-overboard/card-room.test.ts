import { describe, expect, it } from 'vitest';
import { type CardRoom, roomForCard, type Surroundings } from './card-room.ts';

const TABLET: Surroundings = {
  width: 1180,
  height: 760,
  top: 110,
  bottom: 100,
  controls: 68,
  railFoot: 100,
  railWidth: 364,
  railHeight: 300,
};
const ON_ITS_SIDE: Surroundings = {
  width: 667,
  height: 375,
  top: 56,
  bottom: 50,
  controls: 68,
  railFoot: 50,
  railWidth: 310,
  railHeight: 240,
};
const UPRIGHT: Surroundings = {
  width: 390,
  height: 844,
  top: 165,
  bottom: 90,
  controls: 68,
  railFoot: 90,
  railWidth: 180,
  railHeight: 44,
};

describe('the card for a person overboard', () => {
  it.each([
    ['a tablet', TABLET, 0, 0],
    ['a tablet, on a chart that does not follow the boat', TABLET, 150, 60],
    ['a phone on its side', ON_ITS_SIDE, 0, 0],
    ['a phone on its side, with the boat to the right', ON_ITS_SIDE, 25, 0],
    ['an upright phone', UPRIGHT, 0, 0],
  ])('hides neither her nor the boat on %s', (_, around, x, y) => {
    const boat = { x: around.width / 2 + x, y: around.height / 2 + y };
    const pin = { x: boat.x, y: boat.y - 90 };
    const { left, top, width, height } = roomForCard(
      around,
      { boat, pin },
      () => ({ least: 176, facts: 260, whole: 480 }),
      null,
    )!;
    for (const { x, y } of [boat, pin])
      expect(x > left && x < left + width && y > top && y < top + height).toBe(false);
    expect(height).toBeGreaterThanOrEqual(176);
  });

  it('keeps to the way back where more of it would hide the boat', () => {
    const boat = { x: 195, y: 332 };
    const { top, height } = roomForCard(
      { ...UPRIGHT, height: 664, railWidth: 310, railHeight: 140 },
      { boat, pin: boat },
      () => ({ least: 130, facts: 210, whole: 400 }),
      null,
    )!;
    expect(top + height).toBeLessThan(boat.y);
  });

  it('stays where it is until it is in the way, or its text has no room', () => {
    const boat = { x: 590, y: 380 };
    let room: CardRoom | null = null;
    const placeWith = (x: number, y: number, textHeight = 250) => {
      room = roomForCard(
        TABLET,
        { boat, pin: { x, y } },
        () => ({ least: 176, facts: 200, whole: textHeight }),
        room,
      );
      return [room?.left, room?.top];
    };
    const first = placeWith(100, 600);
    expect(first).toEqual([680, 118]);
    expect(placeWith(900, 600)).toEqual(first);
    const aside = placeWith(900, 300);
    expect(aside).not.toEqual(first);
    expect(placeWith(100, 600)).toEqual(aside);
    expect(placeWith(100, 600, 500)).toEqual(first);
  });

  it('makes way for a mark that drifts under it before it loses the times and the position', () => {
    const heights = () => ({ least: 176, facts: 260, whole: 700 });
    const placeWith = (x: number, before: CardRoom | null) =>
      roomForCard(TABLET, { boat: { x: 590, y: 380 }, pin: { x, y: 400 } }, heights, before);
    const first = placeWith(640, null);
    expect(placeWith(660, first)?.height).toBeGreaterThanOrEqual(260);
  });
});
