// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { paintOwnShip } from './paint-own-ship.ts';

it('writes nothing anew while the boat lies still', () => {
  document.body.innerHTML = '<svg><text></text></svg>';
  const ringLabels = [{ x: 1, y: 2, text: '1 nm' }];
  const picture = { mark: null, ringStep: null, rings: '', ringLabels, cogLine: '' };
  const paint = () => paintOwnShip(document.querySelector('svg')!, picture, '');
  paint();
  const write = vi.spyOn(document.querySelector('text')!, 'setAttribute');
  paint();
  expect(write).not.toHaveBeenCalled();
});
