// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, it, vi } from 'vitest';
import { ChromeTooltip } from './ChromeTooltip.tsx';

afterEach(() => void vi.useRealTimers());

it('gives the chart free some seconds after a tap, until the next one', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('matchMedia', () => ({
    matches: false,
    addEventListener() {},
    removeEventListener() {},
  }));
  vi.useFakeTimers();
  const page = document.body.appendChild(document.createElement('div'));
  act(() =>
    createRoot(page).render(
      <ChromeTooltip description="Follows the boat" side="leading" anchor="top">
        {() => <button type="button">Follow</button>}
      </ChromeTooltip>,
    ),
  );
  const isOpen = () => page.querySelector<HTMLElement>('.mirl-tip')?.dataset.open;
  const button = page.querySelector('button')!;
  // The browser tells a tap's focus from the keyboard's.
  vi.spyOn(button, 'matches').mockReturnValue(false);
  const tap = () =>
    act(() => {
      button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
      button.focus();
    });
  tap();
  expect(isOpen()).toBe('true');
  act(() => vi.advanceTimersByTime(6000));
  expect(isOpen()).toBe('false');
  tap();
  expect(isOpen()).toBe('true');
});
