// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { type TileRecovery, useTileRecovery } from './use-tile-recovery.ts';

it('keeps the charts on the device when the line has gone again before they are left', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  const access = { reconnect: null, provider: { noteCutOff: vi.fn() } };
  let recovery: TileRecovery | undefined;
  function Probe() {
    recovery = useTileRecovery(access, 'u', 'NOAA_ENC', null);
    return null;
  }
  const root = createRoot(document.createElement('div'));
  act(() => root.render(<Probe />));
  await act(() => recovery?.loadNow());
  expect(access.provider.noteCutOff).toHaveBeenCalledOnce();
  expect(recovery?.rebuildEpoch).toBe(0);
  vi.stubGlobal('fetch', async () => new Response());
  await act(() => recovery?.loadNow());
  expect(recovery?.rebuildEpoch).toBe(1);
  act(() => root.unmount());
  vi.unstubAllGlobals();
});
