// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { Link, MemoryRouter, useLocation } from 'react-router';
import { expect, it } from 'vitest';
import { ScrollOnArrival } from './ScrollOnArrival.tsx';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const Page = () => (
  <>
    <main>
      <h1>{useLocation().pathname}</h1>
      <ScrollOnArrival />
    </main>
    <Link to="/terms">Terms</Link>
  </>
);

it('leads whoever follows a link to the heading of the new page', () => {
  const root = createRoot(document.body);
  act(() =>
    root.render(
      <MemoryRouter>
        <Page />
      </MemoryRouter>,
    ),
  );
  const focused = () => document.activeElement?.textContent;
  const link = document.querySelector('a');
  link?.focus();
  expect(focused()).toBe('Terms');
  act(() => link?.click());
  expect(focused()).toBe('/terms');
  expect(document.querySelector('h1')?.style.outlineStyle).toBe('none');
  act(() => root.unmount());
});
