import { describe, expect, it } from 'vitest';
import { ChartVisibility, marksShownOnChart } from './chart-visibility.ts';

const { initial } = ChartVisibility;

describe('what the chart draws', () => {
  it('is every mark and no route, until the user says otherwise', () => {
    expect([initial.isVisible('a', 'mark'), initial.isVisible('a', 'route')]).toEqual([
      true,
      false,
    ]);
    const hidden = initial.setVisible(false, 'a', 'mark');
    expect(hidden.encoded()).toBe('{"defaults":{},"exceptions":{"mark":["a"]}}');
    expect(marksShownOnChart([{ id: 'a' }, { id: 'b' }], hidden, new Set(['a']))).toHaveLength(2);
    expect(hidden.toggle('a', 'mark').equals(initial)).toBe(true);
    expect(hidden.forget('b', 'mark')).toBe(hidden);
    expect(hidden.setAll(false, 'mark').visible(['a', 'b'], 'mark')).toEqual([]);
  });

  it('comes back from the device as it was', () => {
    const chosen = initial
      .setAll(false, 'mark')
      .toggle('b', 'mark')
      .toggle('a', 'mark')
      .toggle('r', 'route');
    expect(ChartVisibility.decode(chosen.encoded())?.equals(chosen)).toBe(true);
    expect(chosen.encoded()).toContain('"mark":["a","b"]');
  });

  it.each([
    ['no JSON', null],
    ['[]', null],
    ['{"defaults":{"mark":"yes"}}', null],
    ['{"exceptions":{"wreck":[1]}}', null],
    ['{"exceptions":{"wreck":["a"],"mark":[]}}', initial],
  ])('read from %s', (text, expected) => {
    const decoded = ChartVisibility.decode(text);
    expect(expected ? decoded?.equals(expected) : decoded).toBe(expected && true);
  });
});
