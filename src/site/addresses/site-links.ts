import { BUILD_SETTINGS } from '../build-settings.ts';

export const SITE_ORIGIN = BUILD_SETTINGS.siteOrigin;

/** The site's own domain, as a browser names it beside the data it keeps for the site. */
export const SITE_DOMAIN = SITE_ORIGIN.replace(/^[a-z]+:\/\//i, '');

/** Empty on a site without an application for phones. */
export const APP_STORE_URL = BUILD_SETTINGS.appStoreUrl;
export const APP_STORE_DEVELOPER_URL = BUILD_SETTINGS.appStoreDeveloperUrl;

/** Empty while the application has no listing there. */
export const PLAY_STORE_URL = BUILD_SETTINGS.playStoreUrl;

export const CONTACT_EMAIL = BUILD_SETTINGS.contactEmail;

/** The base of the offline service, or undefined in a build without one. */
export const OFFLINE_BASE_URL = BUILD_SETTINGS.offlineBaseUrl || undefined;

export type SocialLink = { name: 'X' | 'Instagram' | 'LinkedIn' | 'GitHub'; href: string };

/** The maker's accounts, in the order in which they are shown. An account without an address is left out. */
export const SOCIAL_LINKS: readonly SocialLink[] = (
  [
    { name: 'X', href: BUILD_SETTINGS.socialX },
    { name: 'Instagram', href: BUILD_SETTINGS.socialInstagram },
    { name: 'LinkedIn', href: BUILD_SETTINGS.socialLinkedIn },
    { name: 'GitHub', href: BUILD_SETTINGS.socialGitHub },
  ] as const
).filter((link) => link.href !== '');

export const INSTAGRAM_URL = BUILD_SETTINGS.socialInstagram;

/** The latest desktop installers; an empty address means that this build is not offered. */
export const DESKTOP_DOWNLOAD_URLS = {
  macArm64: installer('macos', '/desktop/latest/arm64.dmg'),
  macX64: installer('macos', '/desktop/latest/x64.dmg'),
  windows: installer('windows', '/desktop/latest/setup.exe'),
  linux: installer('linux', '/desktop/latest/x64.AppImage'),
  linuxArm64: installer('raspberry-pi', '/desktop/latest/arm64.AppImage'),
} as const;

/** Whether this site has a developer platform to speak of. */
export const HAS_PLATFORM = [
  BUILD_SETTINGS.apiHost,
  BUILD_SETTINGS.tileHost,
  BUILD_SETTINGS.platformHost,
].every((host) => host !== '');

/** Pages of applications, and of a platform for more of them, that this site doesn't have. */
export const ABSENT_APPLICATIONS: readonly string[] = [
  ...(APP_STORE_URL === '' ? ['/mirl/iphone', '/mirl/ipad'] : []),
  ...(Object.values(DESKTOP_DOWNLOAD_URLS).every((url) => url === '') ? ['/mirl/desktop'] : []),
  ...(HAS_PLATFORM ? [] : ['/developers']),
];

/** The absolute address of a path on the site. */
export function siteUrl(path: string): string {
  return `${SITE_ORIGIN}${path.startsWith('/') ? '' : '/'}${path}`;
}

function installer(system: string, path: string): string {
  const { updateFeed, desktopSystems } = BUILD_SETTINGS;
  const isOffered = URL.canParse(updateFeed) && desktopSystems.includes(system);
  return isOffered ? new URL(path, updateFeed).href : '';
}
