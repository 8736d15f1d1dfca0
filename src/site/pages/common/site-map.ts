import { BUILD_SETTINGS } from '../../build-settings.ts';

export interface SiteLinkRow {
  to: string;
  label: string;
  note?: string;
}

/** What the product runs on, as the menus and the product pages name it. */
export interface Surface {
  path: string;
  name: string;
  status: string;
  short: string;
}

export const SURFACES: readonly Surface[] = [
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
    status: 'Mac signed · Windows and Linux early',
    short: 'Mac, Windows, Linux',
  },
];

/** The header's navigation. */
export const SITE_NAV: readonly SiteLinkRow[] = [
  { to: '/mirl', label: 'DUDAriva' },
  { to: '/navigational-charts', label: 'Charts' },
  { to: '/developers', label: 'API' },
];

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
    ],
  },
  {
    title: 'API',
    links: [
      { to: '/developers', label: 'Developers' },
      { to: '/mirl/ai-agent', label: 'AI agents' },
    ],
  },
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
