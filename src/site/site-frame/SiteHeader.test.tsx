// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { expect, it } from 'vitest';
import { SiteHeader } from './SiteHeader.tsx';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it('closes the menu on another page, on Escape, and leaves it closed on the way back', async () => {
  const router = createMemoryRouter([{ path: '*', element: <SiteHeader /> }], {
    initialEntries: ['/developers/x'],
  });
  const page = document.body.appendChild(document.createElement('div'));
  await act(async () => createRoot(page).render(<RouterProvider router={router} />));
  const menu = () => page.querySelector('#site-nav-mobile');
  const button = () => page.querySelector<HTMLButtonElement>('[aria-controls=site-nav-mobile]')!;
  const press = () => act(async () => button().click());

  await press();
  expect(button().getAttribute('aria-label')).toBe('Close menu');
  expect(menu()?.querySelectorAll('[href="/mirl/web"]')).toHaveLength(1);
  await act(() => router.navigate('/developers'));
  expect(menu()).toBeNull();
  await act(() => router.navigate(-1));
  expect(menu()).toBeNull();

  await press();
  const key = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true });
  await act(async () => void document.dispatchEvent(key));
  expect(menu()).toBeNull();
  expect(document.activeElement).toBe(button());
});
