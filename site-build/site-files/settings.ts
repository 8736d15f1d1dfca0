import { BUILD_SETTINGS } from '../../src/site/build-settings.ts';

const text = (value: string | undefined, whenUnset = ''): string => value?.trim() || whenUnset;

/** Settings that only the files for machines need, and the client's pages don't. */
export const FILE_SETTINGS = {
  /** The phone app's identifier with its team's, as Apple writes them: "TEAM.bundle". */
  appleAppId: text(import.meta.env?.SITE_APPLE_APP_ID),
  androidPackage: text(import.meta.env?.SITE_ANDROID_PACKAGE),
  /** SHA-256 of the certificate that signs the Android app: 32 bytes with colons between them. */
  androidCertificate: text(import.meta.env?.SITE_ANDROID_CERTIFICATE),
  securityPolicyUrl: text(import.meta.env?.SITE_SECURITY_POLICY_URL),
  /** The planet archive from which the land under the chart was cut, and where its recipe can be read. */
  planetBuildDate: text(import.meta.env?.SITE_PLANET_BUILD_DATE, '2026-08-01'),
  derivationRepository: text(import.meta.env?.SITE_DERIVATION_REPOSITORY),
  /** Where notes are written: "owner/name" on GitHub, and the service that signs editors in there. */
  notesRepository: text(import.meta.env?.SITE_NOTES_REPOSITORY),
  notesSignInUrl: text(import.meta.env?.SITE_NOTES_SIGN_IN_URL),
} as const;

/** The whole address of a path on the one site that search engines index. */
export const publicUrl = (path: string): string => `${BUILD_SETTINGS.productionOrigin}${path}`;
