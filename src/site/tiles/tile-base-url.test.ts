import { expect, it, vi } from 'vitest';
import { resolveTileBaseUrl } from './tile-base-url.ts';

const LIVE = 'https://tiles.dudariva.example';
const STAGING = 'https://staging-tiles.dudariva.example';

it.each([
  { hostname: 'boat.example', tileWorkerBase: ' https://t.example/ ', base: 'https://t.example/' },
  { hostname: 'www.dudariva.example', tileWorkerBase: '  ', base: LIVE },
  { hostname: 'localhost', base: LIVE },
  { hostname: 'dudariva', base: LIVE },
  { hostname: 'dudariva.localhost', base: LIVE },
  { hostname: null, base: LIVE },
  { hostname: 'b7.previews.example', siteKind: 'local', base: STAGING },
  { hostname: 'b7.previews.example', base: LIVE, warns: true },
  { hostname: 'notdudariva.example', base: LIVE, warns: true },
])('$hostname $siteKind $tileWorkerBase', ({ base, warns, ...deployment }) => {
  const warn = vi.spyOn(console, 'warn').mockReset().mockReturnValue();
  expect(resolveTileBaseUrl({ tileWorkerBase: '', siteKind: 'public', ...deployment })).toBe(base);
  expect(warn).toHaveBeenCalledTimes(warns ? 1 : 0);
  if (warns)
    expect(warn.mock.calls[0]?.[0]).toContain(
      `TILE_WORKER_BASE is unset and "${deployment.hostname}"`,
    );
});
