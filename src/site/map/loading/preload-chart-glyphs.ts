import { BUILD_SETTINGS } from '../../build-settings.ts';
import { RESOLVED_TILE_BASE_URL } from '../../tiles/tile-base-url.ts';

const FIRST_GLYPHS = '/v1/glyphs/Open%20Sans%20Regular/0-255.pbf';

/** The chart's first letters, and the way to its servers, before the renderer asks for them. */
export function preloadChartGlyphs(): void {
  if (typeof document === 'undefined') return;
  const tiles = RESOLVED_TILE_BASE_URL.replace(/\/+$/, '');
  hint('preload', tiles + FIRST_GLYPHS, { as: 'fetch', fetchPriority: 'high' });
  for (const server of [tiles, BUILD_SETTINGS.backendUrl.replace(/\/+$/, '')]) {
    if (server) hint('preconnect', server);
  }
}

function hint(rel: string, href: string, more: Partial<HTMLLinkElement> = {}): void {
  const hints = document.head.querySelectorAll<HTMLLinkElement>(`link[rel="${rel}"]`);
  if ([...hints].some((link) => link.getAttribute('href') === href)) return;
  const link = document.createElement('link');
  document.head.append(Object.assign(link, { rel, href, crossOrigin: 'anonymous', ...more }));
}
