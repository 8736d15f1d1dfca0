import {
  APP_STORE_DEVELOPER_URL,
  APP_STORE_URL,
  INSTAGRAM_URL,
  PLAY_STORE_URL,
  SITE_ORIGIN,
  SOCIAL_LINKS,
  siteUrl,
} from '../../addresses/site-links.ts';
import { BUILD_SETTINGS } from '../../build-settings.ts';
import type { JsonLdNode } from '../../ui/use-page-meta.ts';

/** What each page tells search engines of itself. The document describes the maker and the site. */

const ORGANIZATION = { '@id': `${SITE_ORIGIN}/#organization` };
/**
 * Only a reference. It has to equal the id under which the document describes the site, or the
 * nodes that point here lead nowhere.
 */
const WEB_SITE = { '@id': `${SITE_ORIGIN}/#website` };
/**
 * Exported so that a page can pass it to webPageNode as its main entity, and the two nodes are
 * joined by the same id.
 */
export const APP_NODE_ID = `${SITE_ORIGIN}/mirl#app`;
const LANGUAGE = 'en-US';

/**
 * The path is relative to the site; siteUrl makes the full address from it.
 */
export interface Crumb {
  name: string;
  path: string;
}

/** "Home" always comes first, and isn't given. */
export function breadcrumbsNode(...crumbs: Crumb[]): JsonLdNode {
  // With "Home" in front the trail is never empty, so its last entry exists even when no crumbs
  // are given. One crumb for "/developers" takes position 2, and its path gives the node its id.
  const trail = [{ name: 'Home', path: '/' }, ...crumbs];
  return {
    '@type': 'BreadcrumbList',
    '@id': `${siteUrl(trail.at(-1)!.path)}#breadcrumbs`,
    itemListElement: trail.map(({ name, path }, at) => ({
      '@type': 'ListItem',
      position: at + 1,
      name,
      item: siteUrl(path),
    })),
  };
}

/**
 * Without a main entity the spread adds nothing, so the member is missing rather than empty.
 */
export const webPageNode = (
  path: string,
  name: string,
  description: string,
  mainEntityId?: string,
): JsonLdNode => ({
  '@type': 'WebPage',
  '@id': `${siteUrl(path)}#webpage`,
  url: siteUrl(path),
  name,
  description,
  inLanguage: LANGUAGE,
  isPartOf: WEB_SITE,
  about: ORGANIZATION,
  ...(mainEntityId && { mainEntity: { '@id': mainEntityId } }),
});

/**
 * The store and profile addresses pass through a filter, so one that is empty doesn't appear among
 * them.
 */
export const mobileAppNode = (): JsonLdNode => ({
  '@type': 'MobileApplication',
  '@id': APP_NODE_ID,
  name: 'DUDAriva',
  url: siteUrl('/mirl'),
  operatingSystem: 'iOS, iPadOS',
  applicationCategory: 'NavigationApplication',
  applicationSubCategory: 'Marine navigation situational awareness',
  description:
    'A sailing app for iPhone and iPad built on official hydrographic charts. Works offline, decodes what the chart means, and states what it does not know.',
  disambiguatingDescription:
    'Situational awareness only — not for primary navigation. DUDAriva is not an ECDIS and is not SOLAS-compliant. Chart coverage is US waters, from NOAA.',
  inLanguage: LANGUAGE,
  downloadUrl: APP_STORE_URL,
  sameAs: known(APP_STORE_URL, PLAY_STORE_URL, INSTAGRAM_URL),
  publisher: ORGANIZATION,
  featureList: [
    'Official NOAA electronic navigational charts, in US waters',
    'Whole regions downloaded for offline use across a multi-day passage',
    'Chart features decoded to plain language rather than raw S-57 codes',
    'What is around a position, and what lies ahead on a course',
    'Passage recording with track, distance, duration and speed over ground',
    'Tide and current predictions from the nearest NOAA station, US waters only',
  ],
});

/** Adds the maker's accounts to what the document says of the maker. */
export const organizationNode = (): JsonLdNode => ({
  '@type': 'Organization',
  ...ORGANIZATION,
  sameAs: known(...SOCIAL_LINKS.map(({ href }) => href), APP_STORE_DEVELOPER_URL),
});

export function webApiNode(path: string): JsonLdNode {
  const documentation = BUILD_SETTINGS.apiDocumentUrl;
  // Resolving "./" drops the last part of the path: a document at "/v1/openapi.json" gives the
  // base "/v1/". The check comes first because the URL constructor throws on what it can't parse.
  // An empty base then leaves out both the address and the documentation.
  const base = URL.canParse(documentation) ? new URL('./', documentation).href : '';
  return {
    '@type': 'WebAPI',
    '@id': `${siteUrl(path)}#api`,
    name: 'ZAVO API',
    ...(base && { url: base, documentation }),
    description:
      'Official electronic navigational charts as vector tiles, S-57 features as GeoJSON, spatial queries returning distance and depth clearance in metres, and whole regions as offline bundles.',
    disambiguatingDescription:
      'Chart coverage is US waters, from NOAA. Situational awareness only — ZAVO is not an ECDIS and is not SOLAS-compliant, and neither is anything built on it.',
    inLanguage: LANGUAGE,
    termsOfService: siteUrl('/terms'),
    provider: ORGANIZATION,
    isPartOf: WEB_SITE,
  };
}

export interface BlogPostingInput {
  path: string;
  headline: string;
  description: string;
  /** YYYY-MM-DD */
  datePublished: string;
  /**
   * A path on this site, like the post's own. An empty string counts as no image.
   */
  image?: string;
}

/**
 * The path must be the one that the blog's list arrives at for this post, since both ids are made
 * from it.
 */
export const blogPostingNode = ({
  path,
  headline,
  description,
  datePublished,
  image,
}: BlogPostingInput): JsonLdNode => ({
  '@type': 'BlogPosting',
  '@id': postId(path),
  mainEntityOfPage: siteUrl(path),
  url: siteUrl(path),
  headline,
  description,
  datePublished,
  inLanguage: LANGUAGE,
  author: ORGANIZATION,
  publisher: ORGANIZATION,
  isPartOf: WEB_SITE,
  ...(image && { image: siteUrl(image) }),
});

/**
 * Posts are listed by id alone. The path "/blog" and the slug "a" give "/blog/a", which has to
 * match the path given to blogPostingNode; a path that ends in a slash would double it and break
 * the link.
 */
export const blogNode = (
  path: string,
  name: string,
  description: string,
  posts: readonly { slug: string }[],
): JsonLdNode => ({
  '@type': 'Blog',
  '@id': `${siteUrl(path)}#blog`,
  url: siteUrl(path),
  name,
  description,
  inLanguage: LANGUAGE,
  isPartOf: WEB_SITE,
  publisher: ORGANIZATION,
  blogPost: posts.map(({ slug }) => ({ '@id': postId(`${path}/${slug}`) })),
});

/**
 * The one place where a post's id is formed, for the post itself and for the blog that lists it.
 * As a constant below its users, it is ready only once the module has loaded, so the builders
 * mustn't be called while it loads.
 */
const postId = (path: string): string => `${siteUrl(path)}#post`;

/** A profile or listing without an address is none. */
const known = (...addresses: string[]): string[] => addresses.filter((address) => address !== '');
