import { BUILD_SETTINGS } from '../../src/site/build-settings.ts';
import { FILE_SETTINGS, publicUrl } from './settings.ts';

const DAY_MS = 86_400_000;
/** A contact file counts for nothing once it has expired, and should be believed for less than a year. */
const SECURITY_DAYS = 330;

/** What phones and security researchers look for below "/.well-known/"; nothing is there for an app that isn't named. */
export function wellKnownFiles(builtAt: Date): Record<string, string> {
  const { appleAppId, androidPackage, androidCertificate } = FILE_SETTINGS;
  return {
    'security.txt': securityContact(builtAt),
    ...(appleAppId && { 'apple-app-site-association': json(appleLinks(appleAppId)) }),
    ...(androidPackage &&
      androidCertificate && {
        'assetlinks.json': json([
          {
            relation: ['delegate_permission/common.handle_all_urls'],
            target: {
              namespace: 'android_app',
              package_name: androidPackage,
              sha256_cert_fingerprints: [androidCertificate.toUpperCase()],
            },
          },
        ]),
      }),
  };
}

const json = (value: unknown) => `${JSON.stringify(value, null, 2)}\n`;

function securityContact(builtAt: Date): string {
  const { securityPolicyUrl } = FILE_SETTINGS;
  return [
    `Contact: mailto:${BUILD_SETTINGS.securityEmail}`,
    `Expires: ${new Date(builtAt.getTime() + SECURITY_DAYS * DAY_MS).toISOString()}`,
    'Preferred-Languages: en',
    `Canonical: ${publicUrl('/.well-known/security.txt')}`,
    ...(securityPolicyUrl ? [`Policy: ${securityPolicyUrl}`] : []),
    '',
  ].join('\n');
}

/** Links that open the phone app rather than a page. */
const appleLinks = (appId: string) => ({
  applinks: {
    details: [
      {
        appIDs: [appId],
        components: [
          { '/': '/crew/*', comment: 'DUDAriva crew and referral invitation links' },
          { '/': '/app/*', comment: 'DUDAriva chart links — /app/chart?c=<lat>,<lon>&z=<zoom>' },
          {
            '/': '/join',
            comment: 'Host Mode join links without the trailing slash — /join#v=1&h=…',
          },
          {
            '/': '/join/*',
            comment:
              'Host Mode join links — /join/#v=1&h=…&k=…&f=…&a=…; the fragment never reaches a server',
          },
        ],
      },
    ],
  },
  webcredentials: { apps: [appId] },
});
