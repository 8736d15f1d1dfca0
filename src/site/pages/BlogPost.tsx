/*
 * Shows one note, chosen by the slug in the address. The entry with title, date and description is
 * looked up at once, while the text is loaded separately, so the header appears first and the body
 * follows. The same entry also yields the metadata. An unknown slug leads to a page that says so,
 * with metadata of its own.
 */
import { useEffect, useMemo, useState } from 'react';
import { useParams } from 'react-router';
import { RouteLink } from '../ui/RouteLink.tsx';
import { type PageMeta, usePageMeta } from '../ui/use-page-meta.ts';
import styles from './BlogPost.module.css';
import { blogPostingNode, breadcrumbsNode } from './common/structured-data.ts';
import {
  BLOG_PATH,
  type BlogPostEntry,
  blogPostPath,
  findBlogPost,
  formatPostDate,
  loadPostBody,
} from './notes/posts.ts';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

/**
 * The index comes first, since a reader may have arrived by a direct link without having seen it.
 */
const NEXT: readonly NextLink[] = [
  {
    to: BLOG_PATH,
    label: 'Everything else written here',
    blurb: 'The rest of the notes, newest first.',
  },
  {
    to: '/navigational-charts',
    label: 'The charts themselves',
    blurb: 'What makes them charts rather than pictures, and a legend of every symbol.',
  },
  {
    to: '/trust',
    label: 'Where the data comes from',
    blurb: 'Provenance, what it isn’t certified for, and what ZAVO won’t say about water.',
  },
];

/** One note. */
export default function BlogPostPage() {
  const post = findBlogPost(useParams().slug);
  // metaOf builds a new object on each call. The memo keeps one object while the entry stays the
  // same, for example across the render that follows the arrival of the text.
  usePageMeta(useMemo(() => metaOf(post), [post]));
  // Without a post the slug is undefined, and the hook then loads nothing.
  const body = usePostBody(post?.slug);
  // This return has to stay below the hooks: React needs the same hooks on each render, also when
  // the address changes from a known slug to an unknown one.
  if (!post) return <MissingPost />;
  return (
    <>
      <article
        className={styles.post}
        data-prerender-ready={body === null ? undefined : 'blog-post'}
      >
        <header>
          <p className={styles.eyebrow}>
            <RouteLink to={BLOG_PATH}>Notes</RouteLink>
          </p>
          <h1>{post.title}</h1>
          <p className={styles.lead}>{post.description}</p>
          <time dateTime={post.date}>{formatPostDate(post.date)}</time>
        </header>
        {body === null ? (
          <div className={styles.waiting} aria-busy="true" />
        ) : (
          // Made by the build from Markdown, in which markup of others is refused.
          <div className={styles.text} dangerouslySetInnerHTML={{ __html: body }} />
        )}
      </article>
      <NextLinksSection links={NEXT} />
      <SafetyNoticeSection subject="ZAVO">
        Nothing written in this post changes what the product is for. It is situational awareness,
        not an ECDIS and not SOLAS-compliant. To explain how something is built is never to claim
        that it is certified.
      </SafetyNoticeSection>
    </>
  );
}

/**
 * Ready at once, as there is no text to wait for. The mark has its own value, which tells this
 * page from a note that was found.
 */
const MissingPost = () => (
  <section className={styles.post} data-prerender-ready="blog-post-missing">
    <h1>No such post</h1>
    <p>
      Nothing is published at this address. Everything ZAVO has written is on{' '}
      <RouteLink to={BLOG_PATH}>the notes index</RouteLink>.
    </p>
  </section>
);

/**
 * The path is that of the index, so the metadata doesn't present the unknown address as a page.
 */
const MISSING: PageMeta = {
  path: BLOG_PATH,
  title: 'Post not found | ZAVO',
  description: 'That post does not exist. Everything ZAVO has published is on the notes index.',
};

function metaOf(post: BlogPostEntry | undefined): PageMeta {
  if (!post) return MISSING;
  const { slug, title, description, date, image } = post;
  const path = blogPostPath(slug);
  // An absent image leaves the key out altogether instead of setting it to undefined. The
  // breadcrumb has two steps here, the index and then the note.
  return {
    path,
    title: `${title} | ZAVO`,
    description,
    ...(image && { image }),
    jsonLd: [
      blogPostingNode({ path, headline: title, description, datePublished: date, image }),
      breadcrumbsNode({ name: 'Notes', path: BLOG_PATH }, { name: title, path }),
    ],
  };
}

/** The text of the note that is open; null until it is there, and while its code can't be had. */
function usePostBody(slug: string | undefined): string | null {
  // The slug is stored with the text so that the last line can tell whose text it is.
  const [loaded, setLoaded] = useState<{ slug: string; body: string }>();
  useEffect(() => {
    if (!slug) return;
    let isCurrent = true;
    // The second argument handles a failed load only. State is left alone then, so the caller goes
    // on getting null.
    loadPostBody(slug).then(
      (body) => {
        if (isCurrent && body !== undefined) setLoaded({ slug, body });
      },
      (error: unknown) => console.warn('The note could not be loaded.', error),
    );
    // Runs when the slug changes or the page goes away. If a reader moves from "a" to "b" while
    // "a" is loading, the late answer for "a" finds its flag false and is dropped.
    return () => {
      isCurrent = false;
    };
  }, [slug]);
  // Just after a move from "a" to "b", state still holds the text of "a". Comparing slugs gives
  // null for that render, so it never stands under the title of "b". With no slug and nothing
  // loaded, both sides are undefined and equal, and the ?? turns the missing body into null.
  return loaded?.slug === slug ? (loaded?.body ?? null) : null;
}
