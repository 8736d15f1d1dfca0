/** A note as every list of notes shows it. */
export interface BlogPostEntry {
  slug: string;
  title: string;
  description: string;
  /** YYYY-MM-DD, in UTC. */
  date: string;
  /** The site path of its share card; without one, the site's own is shown. */
  image?: string;
}

const ENTRIES = import.meta.glob<BlogPostEntry>('/content/blog/*.md', {
  query: '?entry',
  import: 'default',
  eager: true,
});

const BODIES = import.meta.glob<string>('/content/blog/*.md', {
  query: '?body',
  import: 'default',
});

/** Every published note, newest first. */
export const BLOG_POSTS: readonly BlogPostEntry[] = Object.values(ENTRIES).sort(
  (a, b) => b.date.localeCompare(a.date) || a.slug.localeCompare(b.slug),
);

export const BLOG_PATH = '/blog';
export const BLOG_TITLE = 'Notes from the chart table';

export const blogPostPath = (slug: string): string => `${BLOG_PATH}/${slug}`;

export const findBlogPost = (slug: string | undefined): BlogPostEntry | undefined =>
  BLOG_POSTS.find((post) => post.slug === slug);

/** The note's text as markup, which the build has made from its source. */
export const loadPostBody = async (slug: string): Promise<string | undefined> =>
  BODIES[`/content/blog/${slug}.md`]?.();

const MONTHS = [
  ...['January', 'February', 'March', 'April', 'May', 'June', 'July'],
  ...['August', 'September', 'October', 'November', 'December'],
];

/** "2026-09-11" as "11 September 2026", on every machine and in every time zone. */
export function formatPostDate(date: string): string {
  const [year, month, day] = date.split('-');
  const name = MONTHS[Number(month) - 1];
  return name ? `${Number(day)} ${name} ${year}` : date;
}
