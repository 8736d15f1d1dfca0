// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, it, vi } from 'vitest';
import { DailyDisclaimerBanner } from './DailyDisclaimerBanner.tsx';

const banner = () => document.querySelector('[role=status]');

afterEach(() => vi.useRealTimers());

it('shows the sentence for three seconds a day, and counts no day on which it had none', () => {
  Reflect.set(globalThis, 'IS_REACT_ACT_ENVIRONMENT', true);
  vi.useFakeTimers({ now: new Date(2027, 0, 31, 12) });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const draw = (sentence?: string) =>
    act(() => root.render(<DailyDisclaimerBanner enabled sentence={sentence} />));
  draw();
  act(() => vi.advanceTimersByTime(10_000));
  expect(localStorage.getItem('veverer.dailyDisclaimer.shownOn')).toBeNull();
  draw('Not for navigation.');
  expect(banner()?.getAttribute('aria-label')).toBe('Not for navigation.');
  act(() => vi.advanceTimersByTime(3_000));
  expect(banner()).toBeNull();
  expect(localStorage.getItem('veverer.dailyDisclaimer.shownOn')).toBe('2027-01-31');
});
