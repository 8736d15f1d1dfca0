import { listed } from '../../lib/listed.ts';
import {
  APP_STORE_URL,
  PLAY_STORE_URL,
  SITE_ORIGIN,
  SOCIAL_LINKS,
  siteUrl,
} from '../addresses/site-links.ts';
import { BUILD_SETTINGS } from '../build-settings.ts';
import { HOME_TITLE } from '../pages/common/site-map.ts';
import { hasScreen } from './route-table.ts';

/**
 * What the site's documents say without scripts.
 * `{{name}}` in the document stands for the text of that name. Used when the client is built.
 */
export function fillSiteDocument(document: string): string {
  const texts: Record<string, string> = {
    origin: SITE_ORIGIN,
    title: HOME_TITLE.replaceAll('&', '&amp;'),
    robots:
      SITE_ORIGIN === BUILD_SETTINGS.productionOrigin
        ? 'index, follow, max-snippet:-1, max-image-preview:large'
        : 'noindex, nofollow',
    siteGraph: JSON.stringify(siteGraph()).replaceAll('<', '\\u003c'),
    plainAddresses: plainAddresses(),
    stores: storeLinks(),
  };
  return document.replace(/\{\{(\w+)\}\}/g, (_, name: string) => {
    const text = texts[name];
    if (text === undefined) throw new Error(`The page asks for {{${name}}}, which nothing fills.`);
    return text;
  });
}

/** Where the phone application can be had, as far as it can. */
function storeLinks(): string {
  const listings = [
    { href: APP_STORE_URL, where: 'in the App Store', words: 'Download on the App Store' },
    { href: PLAY_STORE_URL, where: 'on Google Play', words: 'Get it on Google Play' },
  ].filter(({ href }) => href !== '');
  if (listings.length === 0) return '<p>No store has it yet.</p>';
  const links = listings.map(({ href, words }) => `<a class="press" href="${href}">${words}</a>`);
  return `<div class="presses">${links.join('')}</div>
      <p class="note">
        Connect is still being tested. The DUDAriva ${listed(listings.map(({ where }) => where))} can’t
        connect to a Host yet. Until it can, it works on its own on your phone.
      </p>`;
}

/** The number by which the App Store knows the phone application, for the browser's banner. */
export const appStoreId = (): string | null =>
  BUILD_SETTINGS.appStoreUrl.match(/\/id(\d+)/)?.[1] ?? null;

export function xAccount(): string | null {
  const name = BUILD_SETTINGS.socialX.match(/^https?:\/\/[^/]+\/(\w+)/)?.[1];
  return name ? `@${name}` : null;
}

function siteGraph() {
  const { makerName, contactEmail, securityEmail, privacyEmail } = BUILD_SETTINGS;
  const home = siteUrl('/');
  const organisation = siteUrl('/#organization');
  return {
    '@context': 'https://schema.org',
    '@graph': [
      {
        '@type': 'Organization',
        '@id': organisation,
        name: makerName,
        alternateName: 'ZAVO',
        url: home,
        logo: { '@type': 'ImageObject', url: siteUrl('/favicon.png'), width: 960, height: 960 },
        description:
          'Software and data infrastructure for maritime. Official electronic navigational charts from the hydrographic offices that issue them, served as vector tiles, structured features and offline bundles.',
        email: contactEmail,
        sameAs: SOCIAL_LINKS.filter(({ name }) => name === 'X' || name === 'GitHub').map(
          ({ href }) => href,
        ),
        contactPoint: [
          { '@type': 'ContactPoint', contactType: 'security', email: securityEmail },
          { '@type': 'ContactPoint', contactType: 'privacy', email: privacyEmail },
        ],
      },
      {
        '@type': 'WebSite',
        '@id': siteUrl('/#website'),
        url: home,
        name: 'ZAVO',
        inLanguage: 'en-US',
        publisher: { '@id': organisation },
      },
    ],
  };
}

/** The addresses that say something without scripts; one that is not there yet is left out. */
function plainAddresses(): string {
  const api = BUILD_SETTINGS.apiDocumentUrl;
  const rows = [
    {
      href: '/llms.txt',
      note: 'the whole site in plain language, self-contained, with every claim about what the product does and does not do',
    },
    api && { href: api, note: 'the developer interface as an OpenAPI 3.1 document' },
    {
      href: '/sitemap.xml',
      note: 'every indexable address of this site',
    },
    hasScreen('/mirl/ai-agent') && {
      href: '/mirl/ai-agent',
      note: 'the same claims as a page, with endpoint shapes and units; it needs scripts',
    },
  ];
  const items = rows
    .filter((row) => typeof row === 'object')
    .map(({ href, note }) => {
      const text = href.replace(/^https?:\/\//, '');
      return `<li><a href="${href}">${text}</a>: ${note}</li>`;
    });
  const lead = 'These addresses answer what their path implies, without credentials:';
  return `<p>${lead}</p><ul>${items.join('')}</ul>`;
}
