import { expect, it } from 'vitest';
import { simplify } from './simplify.ts';

it('straightens a line only as far as allowed, and keeps a ring a ring', () => {
  const wavy: [number, number][] = [
    [0, 0],
    [1, 0.1],
    [2, 0],
    [3, 2],
    [4, 0],
  ];
  expect(simplify(wavy, 0.2, 1)).toEqual([wavy[0], wavy[2], wavy[3], wavy[4]]);

  const round = Array.from({ length: 41 }, (_, i): [number, number] => {
    const angle = ((i % 40) / 20) * Math.PI;
    return [Math.cos(angle) * 10, Math.sin(angle) * 10];
  });
  const ring = simplify(round, 0.5, 1);
  expect(ring.length).toBeLessThan(round.length / 2);
  expect(ring[0]).toEqual(ring.at(-1));
  const radii = ring.map(([x, y]) => Math.hypot(x, y));
  expect(Math.min(...radii)).toBeCloseTo(10);
});
