// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { MirlAuthContext } from '../auth/MirlAuthContext.tsx';
import { announceSessionChange } from '../auth/signed-in-identity.ts';
import { AUTH_STORAGE_KEY } from '../backend/session-storage.ts';
import { CutOffBanner } from './Banners.tsx';

it('tells a sign-in that was ended elsewhere from a lost line, and while there is one', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  localStorage.setItem(AUTH_STORAGE_KEY, JSON.stringify({ user: { id: 'ann' } }));
  const place = document.createElement('div');
  const root = createRoot(place);
  const show = (isCutOff: boolean) =>
    act(() =>
      root.render(
        <MirlAuthContext value={{ session: null, user: { id: 'ann' } } as never}>
          <CutOffBanner isCutOff={isCutOff} />
        </MirlAuthContext>,
      ),
    );
  show(false);
  expect(place.textContent).toBe('');
  show(true);
  expect(place.textContent).toMatch(/^OFFLINE/);
  act(() => place.querySelector('button')!.click());
  expect(place.textContent).toBe('');
  // The line is back, and the sign-in refused.
  localStorage.removeItem(AUTH_STORAGE_KEY);
  act(announceSessionChange);
  expect(place.textContent).toMatch(/^SIGNED OUT — SIGN IN AGAIN/);
  show(false);
  expect(place.textContent).toMatch(/^SIGNED OUT/);
  act(() => root.unmount());
});
