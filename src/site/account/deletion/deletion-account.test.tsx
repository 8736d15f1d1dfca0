// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { expect, it, vi } from 'vitest';
import type { MirlAuthContextValue } from '../../auth/MirlAuthContext.tsx';
import { DeleteAccountSection } from './DeleteAccountSection.tsx';

it('names the account, and takes no word that was typed for another one', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const place = document.createElement('div');
  const root = createRoot(place);
  const show = (email: string) => {
    const auth: Partial<MirlAuthContextValue> = { loading: false, user: { id: email, email } };
    const section = <DeleteAccountSection auth={auth as MirlAuthContextValue} />;
    act(() => root.render(<MemoryRouter>{section}</MemoryRouter>));
    expect(place.textContent).toContain(email);
  };
  const isOffered = () => !place.querySelector('button')!.disabled;
  show('ann@example.com');
  const field = place.querySelector('input')!;
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!;
  act(() => {
    setValue.call(field, 'delete');
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
  expect(isOffered()).toBe(true);
  // Ben signs in, in another tab.
  show('ben@example.com');
  expect(isOffered()).toBe(false);
  act(() => root.unmount());
});
