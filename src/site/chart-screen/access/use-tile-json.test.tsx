// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { TileJsonNotice } from '../../tiles/tile-notice.ts';
import { useTileJson } from './use-tile-json.ts';

const request = vi.fn<typeof fetch>();
const getToken = async () => 'token';
const root = createRoot(document.createElement('div'));
let notice: TileJsonNotice | null;

function Probe() {
  notice = useTileJson('NOAA_ENC', getToken, null);
  return null;
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('fetch', request);
  vi.useFakeTimers();
});
afterEach(() => {
  act(() => root.unmount());
  vi.useRealTimers();
});

it('names the issuer of a chart that was opened behind a login page once the service answers', async () => {
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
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
