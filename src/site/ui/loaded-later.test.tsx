// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { loadedLater, loadedQuietly, loadPanelsAhead } from './loaded-later.tsx';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it('says that a part could not be loaded, and loads it when asked again', async () => {
  const load = vi.fn(async () => ({ name }: { name: string }) => <p>Hello {name}</p>);
  load.mockRejectedValueOnce(new Error('no connection'));
  const Part = loadedLater(load);
  const root = createRoot(document.body);
  await act(async () => root.render(<Part name="Tess" />));
  expect(document.body.textContent).toContain('could not be loaded');
  await act(async () => document.querySelector('button')?.click());
  expect(document.body.textContent).toBe('Hello Tess');
  act(() => root.unmount());
});

it('shows a panel at once whose code was fetched ahead', async () => {
  vi.stubGlobal('requestIdleCallback', (act: () => void) => act());
  const Part = loadedLater(async () => () => <p>Weather</p>);
  expect(await loadPanelsAhead()).toBe(true);
  const root = createRoot(document.body);
  act(() => root.render(<Part />));
  expect(document.body.textContent).toBe('Weather');
  act(() => root.unmount());
  vi.unstubAllGlobals();
});

it('has what stands over the chart come by itself once it can be loaded', async () => {
  vi.useFakeTimers();
  const load = vi.fn(async () => () => <p>Tide</p>);
  load.mockRejectedValueOnce(new Error('no connection'));
  const Part = loadedQuietly(load);
  const root = createRoot(document.body);
  await act(async () => root.render(<Part />));
  expect(document.body.textContent).toBe('');
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(document.body.textContent).toBe('Tide');
  act(() => root.unmount());
  vi.useRealTimers();
});
