// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { expect, it, vi } from 'vitest';
import { MirlAuthContext } from '../auth/MirlAuthContext.tsx';
import Account from './Account.tsx';
import { ACCOUNT_DATA_WORDS } from './account-words.ts';

// Guards the key on the page's outer element: both users are rendered into the same root, so
// without it React would keep SignOut's state and Ben would see Ann's question.
it('keeps no question that was asked of one person for another, who was signed in by a link', () => {
  // React warns about act in an environment that doesn't set this.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const place = document.createElement('div');
  const root = createRoot(place);
  const show = (id: string) =>
    act(() =>
      root.render(
        <MemoryRouter>
          <MirlAuthContext value={{ loading: false, user: { id } } as never}>
            <Account />
          </MirlAuthContext>
        </MemoryRouter>,
      ),
    );
  // The confirm label is on the page only while the question is open.
  const isAsked = () => place.textContent.includes(ACCOUNT_DATA_WORDS.signOutConfirm);
  show('ann');
  const buttons = [...place.querySelectorAll('button')];
  // Opens the question for Ann; the expectation after it proves that there was something to lose
  // in the change.
  act(() => buttons.find(({ textContent }) => textContent === 'Sign out')!.click());
  expect(isAsked()).toBe(true);
  show('ben');
  expect(isAsked()).toBe(false);
  act(() => root.unmount());
});
