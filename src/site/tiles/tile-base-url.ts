import { DEFAULT_TILE_BASE_URL } from '../../portrayal/catalogue/tile-sets.ts';
import { BUILD_SETTINGS } from '../build-settings.ts';

interface Deployment {
  /** The tile service named by the build. */
  tileWorkerBase: string;
  siteKind: string;
  /** Null where the code runs without a page. */
  hostname: string | null;
}

const MAKER_DOMAIN = 'dudariva.example';
const STAGING_SITE_HOSTS: readonly string[] = [`staging.${MAKER_DOMAIN}`];
const PREVIEW_HOST_SUFFIX = '.previews.example';
/** The desktop's pages have a host of their own, which some windows reach below localhost. */
const LOCAL_HOST = /^(|localhost|.+\.localhost|127\.0\.0\.1|\[::1\]|dudariva)$/;

/** The staging service has the host name of the real one behind "staging-". */
const STAGING_TILE_BASE_URL = DEFAULT_TILE_BASE_URL.replace('://', '://staging-');

export function resolveTileBaseUrl({ tileWorkerBase, siteKind, hostname }: Deployment): string {
  const named = tileWorkerBase.trim();
  if (named) return named;
  if (hostname === null) return DEFAULT_TILE_BASE_URL;
  const isStaging = STAGING_SITE_HOSTS.includes(hostname) || hostname.endsWith(PREVIEW_HOST_SUFFIX);
  if (isStaging && siteKind !== 'public') return STAGING_TILE_BASE_URL;
  if (!LOCAL_HOST.test(hostname) && !`.${hostname}`.endsWith(`.${MAKER_DOMAIN}`)) {
    console.warn(
      `[zavo] TILE_WORKER_BASE is unset and "${hostname}" is not a known host of DUDAriva. Charts come from ${DEFAULT_TILE_BASE_URL}; set TILE_WORKER_BASE for this deployment.`,
    );
  }
  return DEFAULT_TILE_BASE_URL;
}

/** Where this page finds tiles, notices, sprites and glyphs; it may end in a slash. */
export const RESOLVED_TILE_BASE_URL = resolveTileBaseUrl({
  tileWorkerBase: BUILD_SETTINGS.tileWorkerBase,
  siteKind: BUILD_SETTINGS.siteKind,
  hostname: typeof location === 'undefined' ? null : location.hostname,
});
