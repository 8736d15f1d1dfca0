// @vitest-environment happy-dom
import { act, Suspense } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { lazyScreen } from './lazy-screen.tsx';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it('says that a page could not be loaded, and opens it once there is a connection', async () => {
  const load = vi.fn(async () => ({ default: () => <p>Your crew</p> }));
  load.mockRejectedValueOnce(new Error('no connection'));
  load.mockRejectedValueOnce(new Error('still none'));
  const pageFailed = vi.fn();
  vi.stubGlobal('zuruDevivor', { recovery: { pageFailed } });
  const { Screen } = lazyScreen(load);
  const root = createRoot(document.body);
  const show = () =>
    act(async () =>
      root.render(
        <Suspense>
          <Screen />
        </Suspense>,
      ),
    );
  const lineMaybeBack = () => act(async () => window.dispatchEvent(new Event('online')));
  await show();
  await lineMaybeBack();
  expect(document.body.textContent).toContain('This page could not be loaded');
  expect(pageFailed).toHaveBeenCalledTimes(1);
  await lineMaybeBack();
  expect(document.body.textContent).toBe('Your crew');
  await act(async () => root.render(null));
  await show();
  expect(document.body.textContent).toBe('Your crew');
  act(() => root.unmount());
});
