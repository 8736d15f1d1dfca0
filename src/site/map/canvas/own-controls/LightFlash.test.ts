import { expect, it } from 'vitest';
import { legendItems } from './LightFlash.tsx';

it('counts flashes of one kind that follow each other', () => {
  const on = { on: true, duration: 400, color: '#ffffff' };
  const words = (...phases: Parameters<typeof legendItems>[0]) =>
    legendItems(phases).map((item) => item.words);
  expect(words(on, on, { on: false, duration: 2900 })).toEqual(['2× 0.4s', '2.9s']);
  expect(words(on, { on: false, duration: 50 }, on)).toEqual(['0.4s', '0.05s', '0.4s']);
});
