import type { BlogPostEntry } from '../../src/site/pages/notes/posts.ts';
import { publicUrl } from './settings.ts';

/** The notes as an Atom feed. */
export function feed(posts: readonly BlogPostEntry[], builtAt: Date): string {
  const index = publicUrl('/blog');
  const updated = posts[0] ? midnight(posts[0].date) : builtAt.toISOString();
  return `<?xml version="1.0" encoding="UTF-8"?>
<!-- Made from content/blog/ when the site is built. Edit the notes there. -->
<feed xmlns="http://www.w3.org/2005/Atom">
  <title>ZAVO — notes</title>
  <subtitle>Why ZAVO builds charts the way it does.</subtitle>
  <link href="${publicUrl('/feed.xml')}" rel="self"/>
  <link href="${index}"/>
  <id>${index}</id>
  <updated>${updated}</updated>
  <author>
    <name>ZAVO</name>
  </author>
${posts.map(entry).join('')}</feed>
`;
}

function entry({ slug, title, description, date }: BlogPostEntry): string {
  const address = publicUrl(`/blog/${slug}`);
  return `  <entry>
    <title>${escapeXml(title)}</title>
    <link href="${address}"/>
    <id>${address}</id>
    <updated>${midnight(date)}</updated>
    <published>${midnight(date)}</published>
    <summary>${escapeXml(description)}</summary>
  </entry>
`;
}

const midnight = (date: string) => `${date}T00:00:00Z`;

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

const escapeXml = (text: string) => text.replace(/[&<>]/g, (sign) => ENTITIES[sign]!);
