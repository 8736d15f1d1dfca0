// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { expect, it, vi } from 'vitest';
import './HeaderTide.tsx';
import { HeaderTideChip } from './HeaderTideChip.tsx';

vi.mock('../backend/backend.ts', () => ({
  mirlRestUrl: 'https://b.example/rest/v1/',
  mirlAnonKey: 'k',
}));

const BOSTON = {
  station: { id: 'noaa:1', name: 'Boston', lat: 42.35, lon: -71.05, station_type: 'R' },
  dist_m: 1_800,
  harmonics: [{ name: 'M2', amplitude_m: 0, phase_utc_deg: 0, speed_dph: 28.98 }],
  datums: { MSL: 1, MLLW: 0 },
};
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const HARBOUR = { latitude: 42.36, longitude: -71.03 };
const ENGLISH_CHANNEL = { latitude: 50, longitude: -2 };

it.each([
  { permission: 'granted', coords: HARBOUR, positions: 1, requests: 1 },
  { permission: 'granted', coords: ENGLISH_CHANNEL, positions: 1, requests: 0 },
  // The browser would ask the visitor.
  { permission: 'prompt', coords: HARBOUR, positions: 0, requests: 0 },
])('$permission at $coords.latitude: $requests requests', async (visitor) => {
  const request = vi.fn(async () => Response.json(BOSTON));
  vi.stubGlobal('fetch', request);
  const getCurrentPosition = vi.fn((tell: (position: object) => void) =>
    tell({ coords: visitor.coords }),
  );
  vi.stubGlobal('navigator', {
    geolocation: { getCurrentPosition },
    permissions: { query: async () => ({ state: visitor.permission }) },
  });
  const header = document.createElement('div');
  const root = createRoot(header);
  await act(async () => {
    root.render(
      <MemoryRouter>
        <HeaderTideChip />
      </MemoryRouter>,
    );
  });
  const label = header.querySelector('a')?.getAttribute('aria-label');
  expect(label).toBe(visitor.requests > 0 ? 'Tide at Boston: 3.3 ft, turning' : undefined);
  expect(getCurrentPosition).toHaveBeenCalledTimes(visitor.positions);
  expect(request).toHaveBeenCalledTimes(visitor.requests);
  act(() => root.unmount());
});

it('leaves the page as it is when its code cannot be loaded', async () => {
  vi.stubGlobal('navigator', {
    geolocation: { getCurrentPosition: (tell: (at: object) => void) => tell({ coords: HARBOUR }) },
    permissions: { query: async () => ({ state: 'granted' }) },
  });
  vi.resetModules();
  const load = vi.fn(() => {
    throw new TypeError('Failed to fetch dynamically imported module');
  });
  vi.doMock('./HeaderTide.tsx', load);
  const offline = await import('./HeaderTideChip.tsx');
  const page = document.createElement('div');
  const root = createRoot(page);
  await act(async () => root.render(<p>Crew{<offline.HeaderTideChip />}</p>));
  await vi.waitFor(() => expect(load).toHaveBeenCalled());
  await act(async () => {});
  expect(page.textContent).toBe('Crew');
  act(() => root.unmount());
});
