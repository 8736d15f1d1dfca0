// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { type Measure, MeasureProvider, useMeasure } from './measure-context.tsx';

const at = (latitude: number, longitude: number) => ({ latitude, longitude });

it('says aloud what comes of measuring, again when it is the same, and ends with Escape', () => {
  Reflect.set(globalThis, 'IS_REACT_ACT_ENVIRONMENT', true);
  // Reader sets this anew on each render, so the calls below use the current context value.
  let measure!: Measure;
  const Reader = () => {
    measure = useMeasure();
    return null;
  };
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  act(() =>
    root.render(
      <MeasureProvider>
        <Reader />
      </MeasureProvider>,
    ),
  );
  // Within act, state and effects settle before the text is read.
  const said = (change: () => void) => {
    act(change);
    return page.querySelector('[role="status"]')?.textContent;
  };
  const pressEscape = () =>
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true }));
  expect(said(pressEscape)).toBe('');
  const first = said(() => measure.startAt(at(0, 0)));
  expect(first).toMatch(/^First point placed\. .*\.$/);
  // The added space makes the repeated words a changed text, which a live region can announce.
  expect(said(() => measure.startAt(at(0, 0)))).toBe(`${first} `);
  // A sixtieth of a degree along the equator is about one nautical mile, due east.
  const mile = said(() => measure.finishAt(at(0, 1 / 60)));
  expect(mile).toMatch(/^1\.00 nm, 090°T\. /);
  // Selecting leaves the figures alike, so nothing is said again.
  expect(said(() => measure.selectPoint(0))).toBe(mile);
  expect(said(pressEscape)).toBe('Measurement removed. The line is off the chart.');
  expect(measure.state.kind).toBe('off');
  // The same figures are said again, because a new measurement forgets the last ones.
  expect(said(() => measure.placeSpan(at(0, 0), at(0, 1 / 60)))).toBe(mile);
  act(() => root.unmount());
});
