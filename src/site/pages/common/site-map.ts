/*
 * Decides which pages the site's menus and footer link to, and how its titles and sentences name
 * what the product runs on. The full table of surfaces is first cut down by the absent
 * applications, and two flags are read from what is left. The platform list, the sentences, the
 * home title and the footer all follow from these, so they agree with each other in each build. It
 * is all worked out once, when the module loads, which is why the order of the constants matters.
 */
import { listed } from '../../../lib/listed.ts';
import { ABSENT_APPLICATIONS, HAS_PLATFORM } from '../../addresses/site-links.ts';
import { BUILD_SETTINGS } from '../../build-settings.ts';
import { DESKTOP_SYSTEMS } from './desktop-downloads.ts';

export interface SiteLinkRow {
  to: string;
  label: string;
  /**
   * Filled by the footer's links to the surfaces, with their short status.
   */
  note?: string;
}

/** What the product runs on, as the menus and the product pages name it. */
export interface Surface {
  path: string;
  name: string;
  status: string;
  /**
   * The few words that fit beside a link, where the status is a full line.
   */
  short: string;
}

/**
 * The desktop's words follow the builds that have a link. With all three systems linked, its short
 * text is "Mac, Windows, Linux"; with Windows and Linux alone, the status names just these two as
 * early.
 */
const ALL_SURFACES: readonly Surface[] = [
  {
    path: '/mirl/iphone',
    name: 'iPhone',
    status: 'On the App Store — free to download',
    short: 'on the App Store',
  },
  {
    path: '/mirl/ipad',
    name: 'iPad',
    status: 'On the App Store — the same app, in the same download',
    short: 'on the App Store',
  },
  {
    path: '/mirl/web',
    name: 'Web',
    status: 'Live — the browser client, on your DUDAriva account',
    short: 'live',
  },
  {
    path: '/mirl/desktop',
    name: 'Desktop',
    status: DESKTOP_SYSTEMS.includes('macOS')
      ? 'Mac signed · Windows and Linux early'
      : `${listed(DESKTOP_SYSTEMS)}, early`,
    short: DESKTOP_SYSTEMS.join(', ').replace('macOS', 'Mac'),
  },
];

/**
 * Anything that names surfaces should read this list and not the full one, or it would offer a
 * page that this build leaves out.
 */
export const SURFACES = ALL_SURFACES.filter(({ path }) => !ABSENT_APPLICATIONS.includes(path));
const hasPage = (path: string) => SURFACES.some((surface) => surface.path === path);
/**
 * Speaks for the iPad too: the lists below name both devices or neither by the iPhone's page
 * alone.
 */
export const HAS_PHONE_APP = hasPage('/mirl/iphone');
export const HAS_DESKTOP_APP = hasPage('/mirl/desktop');

/** What it runs on, the browser last, as sentences and titles list it. */
export const PLATFORMS: readonly string[] = [
  ...(HAS_PHONE_APP ? ['iPhone', 'iPad'] : []),
  ...(HAS_DESKTOP_APP ? ['desktop'] : []),
];

/** The same within a sentence: "on iPhone and iPad, in the browser and on the desktop". */
export const PLACES = listed([
  ...(HAS_PHONE_APP ? ['on iPhone and iPad'] : []),
  'in the browser',
  ...(HAS_DESKTOP_APP ? ['on the desktop'] : []),
]);

/** What the cards of the surfaces are introduced with. */
export const SURFACES_INTRO = [
  ...(HAS_PHONE_APP ? ['iPhone and iPad are one app, in one download.'] : []),
  ...(HAS_DESKTOP_APP ? ['The browser and the desktop are clients of their own.'] : []),
  'Each card says where it stands.',
].join(' ');

/**
 * With both applications it ends in "iPhone, iPad, desktop & web", with the desktop alone in
 * "desktop & web", and with neither in "the web".
 */
export const HOME_TITLE = `DUDAriva — official nautical charts for ${
  PLATFORMS.length > 0 ? `${PLATFORMS.join(', ')} & web` : 'the web'
}`;

/** The header's navigation. */
export const SITE_NAV: readonly SiteLinkRow[] = [
  { to: '/mirl', label: 'DUDAriva' },
  { to: '/navigational-charts', label: 'Charts' },
  { to: '/developers', label: 'API' },
];

/**
 * Kept apart because its place varies: under "API" where there is a platform, otherwise at the end
 * of the "DUDAriva" group. It is in the footer exactly once either way.
 */
const AI_AGENTS: SiteLinkRow = { to: '/mirl/ai-agent', label: 'AI agents' };

/**
 * The "API" group is left out as a whole without a platform, so no empty heading remains.
 */
export const FOOTER_GROUPS: readonly { title: string; links: readonly SiteLinkRow[] }[] = [
  {
    title: 'The charts',
    links: [
      { to: '/navigational-charts', label: 'What the charts are' },
      { to: '/data-sources', label: 'Data sources' },
    ],
  },
  {
    title: 'DUDAriva',
    links: [
      { to: '/mirl', label: 'Overview' },
      ...SURFACES.map(({ path, name, short }) => ({ to: path, label: name, note: short })),
      ...(HAS_PLATFORM ? [] : [AI_AGENTS]),
    ],
  },
  ...(HAS_PLATFORM
    ? [{ title: 'API', links: [{ to: '/developers', label: 'Developers' }, AI_AGENTS] }]
    : []),
  {
    title: BUILD_SETTINGS.makerName,
    links: [
      { to: '/about', label: 'About' },
      { to: '/trust', label: 'Trust' },
      { to: '/philosophy', label: 'Philosophy' },
      { to: '/blog', label: 'Notes' },
      { to: '/privacy', label: 'Privacy' },
      { to: '/terms', label: 'Terms' },
      { to: '/contact', label: 'Contact' },
      { to: '/press', label: 'Press' },
    ],
  },
];

/** True when the path is the base or lies below it. */
export const isUnderPath = (path: string, base: string): boolean =>
  path === base || path.startsWith(`${base}/`);
