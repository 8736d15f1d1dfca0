// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { TileJsonNotice } from '../../tiles/tile-notice.ts';
import { useTileJson, useTilesetAvailability } from './use-tile-json.ts';

const request = vi.fn<typeof fetch>();
const getToken = async () => 'token';
let root: ReturnType<typeof createRoot>;
let notice: TileJsonNotice | null;
let land: string;

function Probe() {
  notice = useTileJson('NOAA_ENC', getToken, null);
  return null;
}

function LandProbe() {
  land = useTilesetAvailability(getToken);
  return null;
}
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('fetch', request);
  vi.useFakeTimers();
  root = createRoot(document.createElement('div'));
});
afterEach(() => {
  act(() => root.unmount());
  vi.useRealTimers();
});

it('names the issuer of a chart that was opened behind a login page once the service answers', async () => {
  request.mockImplementation(async () => new Response('<html>Marina WiFi'));
  await act(async () => root.render(<Probe />));
  await pass(60_000);
  expect(notice).toBeNull();
  request.mockImplementation(async () => Response.json({ attribution: 'Hydrographic Office' }));
  await pass(60_000);
  expect(notice).toEqual({ attribution: 'Hydrographic Office' });
  const asked = request.mock.calls.length;
  await pass(600_000);
  expect(request).toHaveBeenCalledTimes(asked);
});

it('offers the land again once a service that was down for a moment is back', async () => {
  request.mockImplementation(async () => new Response('', { status: 503 }));
  await act(async () => root.render(<LandProbe />));
  expect(land).toBe('unavailable');
  request.mockImplementation(async () => Response.json({}));
  await pass(60_000);
  expect(land).toBe('available');
});
