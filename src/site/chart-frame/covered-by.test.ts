import { expect, it } from 'vitest';
import { chromeMetrics, NOTHING_MEASURED } from './chrome-metrics.ts';
import { coveredByAlarm, coveredByCard, coveredByRail } from './covered-by.ts';

const PHONE = {
  ...NOTHING_MEASURED,
  width: 390,
  height: 844,
  top: 150,
  bottom: 110,
  railWidth: 310,
};

it.each([
  // From 416 px on there are cards, so that she stands at 283.
  { rail: 'cards behind which she would stand', changes: { railHeight: 310 }, bottomInset: 278 },
  { rail: 'cards well below her', changes: { railHeight: 200 } },
  { rail: 'cards that leave her no room', changes: { railHeight: 530 } },
  { rail: 'cards beside her', changes: { railHeight: 310, width: 844 } },
])('of the room for a followed boat, $rail take $bottomInset px', ({ changes, bottomInset }) => {
  const insets = coveredByRail(chromeMetrics({ ...PHONE, ...changes }, false));
  expect(insets?.bottomInset).toBe(bottomInset);
});

it('has a followed boat stand in the middle of what an alarm leaves free', () => {
  const covered = (changes: object, cardLeft?: number) =>
    coveredByAlarm(chromeMetrics({ ...PHONE, ...changes }, false), cardLeft);
  const tablet = { width: 1024, height: 768, railWidth: 364 };
  expect(covered(tablet, 376)).toEqual({ leadingInset: 364 });
  expect(covered(tablet, 650)).toEqual({ leadingInset: 364, trailingInset: 374 });
  expect(covered({ railHeight: 310 })).toEqual({ bottomInset: 278 });
});

it.each([
  { card: 'below the middle', left: 12, top: 427, changes: {}, insets: { bottomInset: 267 } },
  {
    card: 'as high as a phone on its side',
    left: 279,
    top: 64,
    changes: { width: 667, height: 375, top: 60 },
    insets: { trailingInset: 388 },
  },
  { card: 'in the corner of a desktop', left: 1052, top: 500, changes: { width: 1440 } },
])('keeps a followed boat clear of a card $card', ({ left, top, changes, insets }) => {
  const chrome = chromeMetrics({ ...PHONE, ...changes }, false);
  expect(coveredByCard(chrome, { left, top, width: 320 })).toEqual(insets);
});
