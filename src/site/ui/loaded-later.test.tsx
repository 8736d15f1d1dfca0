// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { loadedLater, loadedQuietly, loadPartsAhead } from './loaded-later.tsx';

// React looks for this flag when act is used, and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it('says that a part could not be loaded, and loads it when asked again', async () => {
  const load = vi.fn(async () => ({ name }: { name: string }) => <p>Hello {name}</p>);
  // Only the first call fails; the next one falls through to the function above, so trying again
  // succeeds.
  load.mockRejectedValueOnce(new Error('no connection'));
  const Part = loadedLater(load);
  const root = createRoot(document.body);
  // The async act also waits for the effect that starts the load and for its rejection.
  await act(async () => root.render(<Part name="Tess" />));
  expect(document.body.textContent).toContain('could not be loaded');
  await act(async () => document.querySelector('button')?.click());
  expect(document.body.textContent).toBe('Hello Tess');
  act(() => root.unmount());
});

it('shows a panel at once whose code was fetched ahead', async () => {
  // Idle work runs at once here. The parameter is the callback handed over and hides React's act
  // inside this arrow.
  vi.stubGlobal('requestIdleCallback', (act: () => void) => act());
  const Part = loadedLater(async () => () => <p>Weather</p>);
  // The set of parts belongs to the module, so the part of the test above is gone over too; it is
  // already known and isn't loaded twice.
  expect(await loadPartsAhead()).toBe(true);
  const root = createRoot(document.body);
  // A plain act is enough: the first render starts from the part already fetched, with no busy
  // state between.
  act(() => root.render(<Part />));
  expect(document.body.textContent).toBe('Weather');
  act(() => root.unmount());
  vi.unstubAllGlobals();
});

it.each([
  [loadedLater, 'could not be loaded'],
  [loadedQuietly, ''],
])('has a part come by itself once it can be loaded', async (later, meanwhile) => {
  const load = vi.fn(async () => () => <p>Tide</p>);
  load.mockRejectedValueOnce(new Error('no connection'));
  const Part = later(load);
  const root = createRoot(document.body);
  await act(async () => root.render(<Part />));
  expect(document.body.textContent).toContain(meanwhile);
  expect(document.body.textContent).not.toContain('Tide');
  // The effect of the missing part is still listening, and this makes it look again.
  await act(async () => window.dispatchEvent(new Event('online')));
  expect(document.body.textContent).toBe('Tide');
  act(() => root.unmount());
});
