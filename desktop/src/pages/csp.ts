import {
  CAPTCHA_HOST,
  FRAME_RULE,
  PAGE_RULES,
  WORKER_RULE,
  writePolicy,
} from '../../../src/node/page-policy.ts';

/** The settings of the build that the application itself reads, by the names that the client's build has for them. */
export const DESKTOP_SETTINGS = [
  ...(['MIRL_SUPABASE_URL', 'ZAVO_SUPABASE_URL', 'ZAVO_SUPABASE_STAGING_URL'] as const),
  ...(['TILE_WORKER_BASE', 'TILE_WORKER_STAGING_BASE', 'NWS_BASE_URL'] as const),
  ...(['OFFLINE_BASE_URL', 'OFFLINE_STAGING_URL', 'OFFLINE_PACK_HOSTS'] as const),
  ...(['ERROR_REPORT_HOSTS', 'LOG_INGEST_HOSTS', 'SITE_ORIGIN', 'SITE_STAGING_ORIGIN'] as const),
  ...(['ZAVO_PASS_KEYS', 'HOST_MODE_RELEASED'] as const),
] as const;

export type BuildSettings = Readonly<Partial<Record<(typeof DESKTOP_SETTINGS)[number], string>>>;

/**
 * The outside origins that pages may reach. Those of the maker's own services come from the build's
 * settings; one that isn't set isn't allowed.
 */
export function cspHosts(settings: BuildSettings) {
  const backend = originOf(settings.MIRL_SUPABASE_URL);
  return {
    mirlSupabase: backend,
    mirlSupabaseSocket: backend.replace(/^http/, 'ws'),
    zavoSupabase: originOf(settings.ZAVO_SUPABASE_URL),
    zavoSupabaseStaging: originOf(settings.ZAVO_SUPABASE_STAGING_URL),
    tiles: originOf(settings.TILE_WORKER_BASE),
    tilesStaging: originOf(settings.TILE_WORKER_STAGING_BASE),
    offline: originOf(settings.OFFLINE_BASE_URL),
    offlineStaging: originOf(settings.OFFLINE_STAGING_URL),
    /** The object stores that serve chart packs: "https://*." and their domain. */
    r2Packs: originOf(settings.OFFLINE_PACK_HOSTS),
    cartoApex: 'https://basemaps.cartocdn.com',
    cartoWildcard: 'https://*.basemaps.cartocdn.com',
    glyphs: 'https://fonts.openmaptiles.org',
    noaa: originOf(settings.NWS_BASE_URL) || 'https://api.weather.gov',
    turnstile: CAPTCHA_HOST,
    googleAvatars: 'https://lh3.googleusercontent.com',
    googleFontsCss: 'https://fonts.googleapis.com',
    googleFontsFiles: 'https://fonts.gstatic.com',
    sentry: originOf(settings.ERROR_REPORT_HOSTS),
    betterstack: originOf(settings.LOG_INGEST_HOSTS),
    /** Any plain WebSocket; which of them may open, the session's own rule decides. */
    signalK: 'ws:',
  } as const;
}

export type CspHosts = ReturnType<typeof cspHosts>;

/** The content security policy of every page. `connect` adds sources that pages may reach. */
export function desktopCsp(hosts: CspHosts, { connect = [] }: { connect?: string[] } = {}): string {
  return writePolicy([
    ['default-src', "'self'"],
    ...PAGE_RULES,
    ['style-src', "'self'", "'unsafe-inline'", hosts.googleFontsCss],
    ['font-src', "'self'", 'data:', hosts.googleFontsFiles],
    [
      'img-src',
      ...["'self'", 'data:', 'blob:'],
      ...[hosts.cartoApex, hosts.cartoWildcard, hosts.googleAvatars],
    ],
    WORKER_RULE,
    [
      'connect-src',
      ...["'self'", hosts.mirlSupabase, hosts.mirlSupabaseSocket],
      ...[hosts.zavoSupabase, hosts.zavoSupabaseStaging, hosts.turnstile],
      ...[hosts.tiles, hosts.tilesStaging, hosts.offline, hosts.offlineStaging, hosts.r2Packs],
      ...[hosts.cartoApex, hosts.cartoWildcard, hosts.glyphs, hosts.noaa],
      ...[hosts.sentry, hosts.betterstack, hosts.signalK, ...connect],
    ],
    FRAME_RULE,
    ['manifest-src', "'self'"],
  ]);
}

/** The outside hosts that a policy lets pages reach. */
export const hostsIn = (policy: string): string[] => [
  ...new Set(Array.from(policy.matchAll(/\bhttps?:\/\/([^\s:;/]+)/g), ([, host = '']) => host)),
];

/** The public site and its trial copy, in this order; those that are set. */
export const siteOrigins = (settings: BuildSettings): string[] =>
  [settings.SITE_ORIGIN, settings.SITE_STAGING_ORIGIN].map(originOf).filter(Boolean);

/** Scheme, host and port of a setting's address; empty when it is unset or no web address. */
function originOf(address = ''): string {
  const url = URL.canParse(address) ? new URL(address) : null;
  return url?.protocol === 'https:' || url?.protocol === 'http:' ? url.origin : '';
}
