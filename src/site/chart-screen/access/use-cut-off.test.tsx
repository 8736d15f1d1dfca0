// @vitest-environment happy-dom
import type { Map as RendererMap } from 'maplibre-gl';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import type { TileTokenProvider } from '../../tiles/tile-access.ts';
import { useCutOff } from './use-cut-off.ts';

it('hears of a dead line behind a router that stays up', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  const listeners = new Map<string, (event: object) => void>();
  const on = (type: string, listener: (event: object) => void) => listeners.set(type, listener);
  const map = { on, off() {} } as object as RendererMap;
  const noteCutOff = vi.fn();
  const access = { drawsPack: false, provider: { noteCutOff } as Partial<TileTokenProvider> };
  function Probe() {
    useCutOff(null, map, access as Parameters<typeof useCutOff>[2]);
    return null;
  }
  const root = createRoot(document.createElement('div'));
  await act(async () => root.render(<Probe />));
  expect(noteCutOff).not.toHaveBeenCalled();
  // As the renderer tells of a request without an answer.
  const error = Object.assign(new Error('AJAXError: Failed to fetch (0)'), { status: 0 });
  const tile = { tileID: { key: 'k', canonical: { x: 0, y: 0, z: 0 } } };
  await act(async () => listeners.get('error')?.({ error, tile }));
  expect(noteCutOff).toHaveBeenCalledOnce();
  act(() => root.unmount());
  vi.unstubAllGlobals();
});
