// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { MemoryRouter, Route, Routes } from 'react-router';
import { expect, it, vi } from 'vitest';
import { announceSessionChange } from '../auth/signed-in-identity.ts';
import { AUTH_STORAGE_KEY } from '../backend/session-storage.ts';
import CrewInvitePage from './CrewInvite.tsx';

it('says for whom it opens, also after somebody else has signed in by another tab', () => {
  // React looks for this flag and warns about `act` when it isn't set.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const place = document.createElement('div');
  const root = createRoot(place);
  const signIn = (email: string) => {
    // The address doubles as the id, so the two sign-ins differ in both.
    localStorage.setItem(AUTH_STORAGE_KEY, JSON.stringify({ user: { id: email, email } }));
    announceSessionChange();
  };
  // Done before the first render, so no component needs updating and `act` isn't required.
  signIn('ann@example.com');
  act(() =>
    root.render(
      <MemoryRouter initialEntries={[`/crew/${'A'.repeat(16)}`]}>
        <Routes>
          <Route path="/crew/:token" element={<CrewInvitePage />} />
        </Routes>
      </MemoryRouter>,
    ),
  );
  expect(place.textContent).toContain('opens for ann@example.com');
  // Nothing is rendered anew by the test here: the page has to notice the announced change itself.
  act(() => signIn('ben@example.com'));
  expect(place.textContent).toContain('opens for ben@example.com');
  act(() => root.unmount());
});
