// @vitest-environment happy-dom
import type { Map as RendererMap } from 'maplibre-gl';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import type { TileTokenProvider } from '../../tiles/tile-access.ts';
import { useCutOff } from './use-cut-off.ts';

it('turns to the charts on the device where a dead line leaves gaps, but not for a moment', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const ask = vi.fn(async () => new Response());
  vi.stubGlobal('fetch', ask);
  const dead = () => Promise.reject(new TypeError('Failed to fetch'));
  const listeners = new Map<string, (event: object) => void>();
  const on = (type: string, listener: (event: object) => void) => listeners.set(type, listener);
  const map = { on, off() {} } as object as RendererMap;
  const noteCutOff = vi.fn();
  const access = { drawsPack: false, provider: { noteCutOff } as Partial<TileTokenProvider> };
  function Probe() {
    useCutOff(null, map, access as Parameters<typeof useCutOff>[2]);
    return null;
  }
  const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  const root = createRoot(document.createElement('div'));
  await act(async () => root.render(<Probe />));
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  // As the renderer tells of a request without an answer, behind a router that stays up.
  const error = Object.assign(new Error('AJAXError: Failed to fetch (0)'), { status: 0 });
  const tile = { tileID: { key: 'k', canonical: { x: 0, y: 0, z: 0 } } };
  const failTile = () => act(async () => void listeners.get('error')?.({ error, tile }));
  ask.mockImplementationOnce(dead);
  await failTile();
  await pass(60_000);
  await failTile();
  ask.mockImplementation(dead);
  window.dispatchEvent(new Event('offline'));
  await pass(60_000);
  // The line was back at once, or there all the time: what was asked for had been drawn.
  expect(noteCutOff).not.toHaveBeenCalled();
  await failTile();
  await pass(20_000);
  expect(noteCutOff).toHaveBeenCalledOnce();
  // The charts on the device come while a question is still open, and are left when the line is back.
  ask.mockImplementationOnce(() => pause(5_000).then(dead));
  await failTile();
  const draw = (drawsPack: boolean) => {
    access.drawsPack = drawsPack;
    return act(async () => root.render(<Probe />));
  };
  await draw(true);
  await pass(10_000);
  ask.mockImplementation(async () => new Response());
  await draw(false);
  ask.mockImplementation(dead);
  window.dispatchEvent(new Event('offline'));
  await pass(60_000);
  expect(noteCutOff).toHaveBeenCalledOnce();
  act(() => root.unmount());
  vi.unstubAllGlobals();
  vi.useRealTimers();
});
