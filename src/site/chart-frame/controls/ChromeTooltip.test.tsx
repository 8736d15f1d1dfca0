// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, it, vi } from 'vitest';
import { ChromeTooltip } from './ChromeTooltip.tsx';

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

function showControl({ hovers, isDone }: { hovers: boolean; isDone?: boolean }) {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('matchMedia', () => ({
    matches: hovers,
    addEventListener() {},
    removeEventListener() {},
  }));
  const page = document.body.appendChild(document.createElement('div'));
  act(() =>
    createRoot(page).render(
      <ChromeTooltip description="Follows the boat" side="leading" anchor="top" isDone={isDone}>
        {() => <button type="button">Follow</button>}
      </ChromeTooltip>,
    ),
  );
  const button = page.querySelector('button')!;
  // The browser tells a press's focus from the keyboard's.
  vi.spyOn(button, 'matches').mockReturnValue(false);
  const point = (event: string) =>
    act(() => void button.dispatchEvent(new PointerEvent(event, { bubbles: true })));
  return {
    isOpen: () => page.querySelector<HTMLElement>('.mirl-tip')?.dataset.open === 'true',
    enter: () => point('pointerover'),
    press() {
      point('pointerdown');
      act(() => button.focus());
    },
  };
}

it('gives the chart free some seconds after a tap, until the next one', () => {
  vi.useFakeTimers();
  const { isOpen, press } = showControl({ hovers: false });
  press();
  expect(isOpen()).toBe(true);
  act(() => vi.advanceTimersByTime(6000));
  expect(isOpen()).toBe(false);
  press();
  expect(isOpen()).toBe(true);
});

it('gives the chart free as soon as a mouse has done what it advises', () => {
  const control = showControl({ hovers: true });
  control.enter();
  expect(control.isOpen()).toBe(true);
  control.press();
  expect(control.isOpen()).toBe(false);
  // A press isn't all that it takes.
  const held = showControl({ hovers: true, isDone: false });
  held.enter();
  held.press();
  expect(held.isOpen()).toBe(true);
});
