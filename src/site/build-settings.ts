/**
 * Settings fixed when the client is built. The values of a public release come from its build.
 *
 * Each setting is read by its full name, so that a build carries these values and nothing else of
 * its environment. Outside a build (the desktop's core process) every setting has its default.
 */
const text = (value: string | undefined, whenUnset = ''): string => value?.trim() || whenUnset;

const withoutEndSlashes = (url: string): string => url.replace(/\/+$/, '');

export const BUILD_SETTINGS = {
  backendUrl: text(import.meta.env?.MIRL_SUPABASE_URL),
  backendAnonKey: text(import.meta.env?.MIRL_SUPABASE_ANON_KEY),
  siteOrigin: withoutEndSlashes(text(import.meta.env?.SITE_ORIGIN, 'https://dudariva.example')),
  /** "public" marks a build that never uses the staging tile service. */
  siteKind: text(import.meta.env?.SITE_KIND, 'public'),
  tileWorkerBase: text(import.meta.env?.TILE_WORKER_BASE),
  offlineBaseUrl: withoutEndSlashes(text(import.meta.env?.OFFLINE_BASE_URL)),
  /** The weather service's public interface. */
  nwsBaseUrl: text(import.meta.env?.NWS_BASE_URL, 'https://api.weather.gov'),

  /** Those with which people can sign in, of "apple" and "google"; "none" for neither. */
  signInProviders: text(import.meta.env?.SITE_SIGN_IN_PROVIDERS, 'apple google').split(/[\s,]+/),

  appStoreUrl: text(import.meta.env?.APP_STORE_URL),
  appStoreDeveloperUrl: text(import.meta.env?.APP_STORE_DEVELOPER_URL),
  /** The store's public lookup of the phone application, which names the version on offer. */
  appStoreLookup: text(import.meta.env?.APP_STORE_LOOKUP),
  playStoreUrl: text(import.meta.env?.PLAY_STORE_URL),
  /** Where the desktop's updates are published; its installers lie on the same origin. */
  updateFeed: text(import.meta.env?.UPDATE_FEED),
  /** The systems whose installers lie there. Packages can be made for Linux. */
  desktopSystems: text(import.meta.env?.SITE_DESKTOP_SYSTEMS, 'linux').split(/[\s,]+/),

  makerName: text(import.meta.env?.SITE_MAKER_NAME, 'ZAVO Co.'),
  contactEmail: text(import.meta.env?.SITE_CONTACT_EMAIL, 'hello@dudariva.example'),
  securityEmail: text(import.meta.env?.SITE_SECURITY_EMAIL, 'security@dudariva.example'),
  privacyEmail: text(import.meta.env?.SITE_PRIVACY_EMAIL, 'privacy@dudariva.example'),
  legalEmail: text(import.meta.env?.SITE_LEGAL_EMAIL, 'legal@dudariva.example'),
  /** Where the maker is at home, and whose law the terms name. */
  country: text(import.meta.env?.SITE_COUNTRY, 'the United States'),
  law: text(import.meta.env?.SITE_LAW, 'the State of Delaware, United States'),
  socialX: text(import.meta.env?.SITE_SOCIAL_X),
  socialInstagram: text(import.meta.env?.SITE_SOCIAL_INSTAGRAM),
  socialLinkedIn: text(import.meta.env?.SITE_SOCIAL_LINKEDIN),
  socialGitHub: text(import.meta.env?.SITE_SOCIAL_GITHUB),

  /** The one origin that search engines may index. */
  productionOrigin: withoutEndSlashes(
    text(import.meta.env?.SITE_PRODUCTION_ORIGIN, 'https://dudariva.example'),
  ),
  /** The site's own server functions, each by its name below this address. */
  siteFunctionsUrl: withoutEndSlashes(text(import.meta.env?.SITE_FUNCTIONS_URL)),
  captchaSiteKey: text(import.meta.env?.SITE_CAPTCHA_KEY),
  captchaScript: text(
    import.meta.env?.SITE_CAPTCHA_SCRIPT,
    'https://challenges.cloudflare.com/turnstile/v0/api.js',
  ),

  /** The dark map under the live charts of the site's pages. */
  basemapStyle: text(
    import.meta.env?.SITE_BASEMAP_STYLE,
    'https://basemaps.cartocdn.com/gl/dark-matter-gl-style/style.json',
  ),
  /** The two views between which the chart behind a headline drifts: longitude, latitude, zoom, bearing. */
  heroViews: text(
    import.meta.env?.SITE_HERO_VIEWS,
    '-68.88,44.12,12.9,-16 -68.905,44.132,12.58,-8',
  ),

  /** The developer interface's description, which needs no account. */
  apiDocumentUrl: text(import.meta.env?.SITE_API_DOCUMENT_URL),
  /** The hosts of the maker's developer platform. Without them the pages state nothing of one. */
  apiHost: text(import.meta.env?.SITE_API_HOST),
  tileHost: text(import.meta.env?.SITE_TILE_HOST),
  platformHost: text(import.meta.env?.SITE_PLATFORM_HOST),
} as const;
