import type { BlogPostEntry } from '../../src/site/pages/notes/posts.ts';
import { robots, sitemap } from './crawlers.ts';
import { zavobaseDerivation, zerevoreDerivation } from './derivations.ts';
import { editorConfig } from './editor.ts';
import { feed } from './feed.ts';
import { llmsText } from './llms.ts';
import { wellKnownFiles } from './well-known.ts';

/** The site's files for machines, by their paths, with the addresses and names of this build. */
export function siteFiles(
  posts: readonly BlogPostEntry[],
  builtAt: Date,
): Readonly<Record<string, string>> {
  const json = (value: unknown) => `${JSON.stringify(value, null, 2)}\n`;
  const wellKnown = Object.entries(wellKnownFiles(builtAt));
  const editor = editorConfig();
  return {
    'robots.txt': robots(),
    'sitemap.xml': sitemap(posts.map(({ slug }) => `/blog/${slug}`)),
    'feed.xml': feed(posts, builtAt),
    'llms.txt': llmsText(posts),
    'zerevore-derivation.json': json(zerevoreDerivation()),
    'zavobase-derivation.json': json(zavobaseDerivation()),
    ...Object.fromEntries(wellKnown.map(([name, text]) => [`.well-known/${name}`, text])),
    ...(editor && { 'admin/config.yml': editor }),
  };
}
