// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { BrowserRouter, useLocation, useNavigate } from 'react-router';
import { expect, it } from 'vitest';
import { setProjection, useProjection } from './use-projection.ts';

// React expects this flag wherever act is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it('stands in the address that the router knows, and stays as it was chosen', async () => {
  history.replaceState({ idx: 0 }, '', '/app/chart?c=1,2&z=3&proj=mercator');
  let move = () => {};
  const Page = () => {
    const { search } = useLocation();
    const navigate = useNavigate();
    // Reassigned on each render so that it builds on the newest query; a stale one would bring
    // proj=mercator back.
    move = () => void navigate({ search: search.replace('z=3', 'z=4') }, { replace: true });
    return <p>{`${useProjection().projection} ${search}`}</p>;
  };
  const host = document.createElement('div');
  const root = createRoot(host);
  await act(async () =>
    root.render(
      <BrowserRouter>
        <Page />
      </BrowserRouter>,
    ),
  );
  expect(host.textContent).toBe('mercator ?c=1,2&z=3&proj=mercator');
  await act(async () => setProjection('globe'));
  await act(async () => move());
  // Deleting a parameter through URLSearchParams writes the whole query anew, which can turn the
  // comma into %2C, so both forms pass. With proj gone, globe now comes from the stored
  // preference.
  expect(host.textContent).toMatch(/^globe \?c=1(,|%2C)2&z=4$/);
  expect(location.search).not.toContain('proj');
});
