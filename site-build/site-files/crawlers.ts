import { hasScreen, ROUTES } from '../../src/site/site-frame/route-table.ts';
import { publicUrl } from './settings.ts';

/**
 * What stays out of search indexes. Each is the beginning of the paths it covers, so none ends in a
 * slash that would leave the page itself open.
 */
export const DISALLOWED = [
  '/account',
  // What needs a session; a new page there stays out by default.
  '/app',
  // It only leads on, but a crawler would follow it.
  '/chart',
  '/signin',
  '/signup',
  '/forgot-password',
  '/reset-password',
  '/auth/',
  // Links with a token that counts once: an indexed one is published, a followed one is spent.
  '/crew',
  '/i/',
  '/confirm-subscription',
  '/unsubscribe',
  '/admin',
] as const;

const SEARCH = ['Googlebot', 'Bingbot', 'Twitterbot', 'facebookexternalhit'];
const LANGUAGE_MODELS = [
  'GPTBot',
  'ChatGPT-User',
  'Google-Extended',
  'PerplexityBot',
  'ClaudeBot',
  'Applebot-Extended',
  'cohere-ai',
];

/** A crawler with a group of its own ignores the one for "*", so every rule stands in every group. */
export function robots(): string {
  const group = (agent: string, ...allowed: string[]) =>
    [
      `User-agent: ${agent}`,
      ...['/', ...allowed].map((path) => `Allow: ${path}`),
      ...DISALLOWED.map((path) => `Disallow: ${path}`),
    ].join('\n');
  return `${[
    `# Crawler rules of ${publicUrl('/')}\n# Other hosts serve the same file; a header keeps them out of indexes.`,
    ...SEARCH.map((agent) => group(agent)),
    '# Language models are welcome, and find the whole site in plain words in one file.',
    ...LANGUAGE_MODELS.map((agent) => group(agent, '/llms.txt')),
    group('*'),
    `Sitemap: ${publicUrl('/sitemap.xml')}`,
  ].join('\n\n')}\n`;
}

/** Pages that anybody may find, without those whose address holds a name. */
export const indexedPaths = (): string[] =>
  ROUTES.map(({ path }) => path).filter(
    (path) =>
      hasScreen(path) && !path.includes(':') && !DISALLOWED.some((start) => path.startsWith(start)),
  );

export function sitemap(notePaths: readonly string[]): string {
  const rows = [...indexedPaths(), ...notePaths].map(
    (path) => `  <url><loc>${publicUrl(path)}</loc></url>`,
  );
  return `<?xml version="1.0" encoding="UTF-8"?>
<urlset xmlns="http://www.sitemaps.org/schemas/sitemap/0.9">
${rows.join('\n')}
</urlset>
`;
}
