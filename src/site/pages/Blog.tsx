/*
 * Lists the published notes as links, with the metadata and structured data of the index. The list
 * comes from one imported array, which feeds both the visible entries and the blog node, so the
 * two can't name different posts. Entries appear in the order of that array, since nothing is
 * sorted here.
 */
import { Link } from 'react-router';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import styles from './Blog.module.css';
import { SitePage } from './common/SitePage.tsx';
import { blogNode, breadcrumbsNode } from './common/structured-data.ts';
import { BLOG_PATH, BLOG_POSTS, BLOG_TITLE, blogPostPath, formatPostDate } from './notes/posts.ts';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

/**
 * Goes into the metadata and the blog node only. The lead that visitors read is separate text in
 * the component.
 */
const DESCRIPTION =
  'Working notes from ZAVO: why charts come from the issuing hydrographic office and nowhere else, why they are drawn from vector data rather than scanned, and why the software refuses to tell you the water is clear.';
/**
 * BLOG_POSTS is read while this module loads, so the node describes the same posts that the list
 * below renders.
 */
const META = {
  path: BLOG_PATH,
  title: 'Notes — why ZAVO builds charts the way it does | ZAVO',
  description: DESCRIPTION,
  jsonLd: [
    blogNode(BLOG_PATH, BLOG_TITLE, DESCRIPTION, BLOG_POSTS),
    breadcrumbsNode({ name: 'Notes', path: BLOG_PATH }),
  ],
};

/**
 * The blurb for /philosophy counts the rules on that page, so it has to be changed if their number
 * does.
 */
const NEXT: readonly NextLink[] = [
  {
    to: '/navigational-charts',
    label: 'The charts themselves',
    blurb: 'What makes them charts rather than pictures, and a legend of every symbol.',
  },
  {
    to: '/philosophy',
    label: 'The rules the work is done under',
    blurb: 'Six rules, each with its cost. A principle without one is a slogan.',
  },
  {
    to: '/trust',
    label: 'What we will not say',
    blurb: 'The refusals in full, and why no charted danger never means safe water.',
  },
];

/** All notes, newest first. */
export default function BlogIndexPage() {
  // The title handed over here is longer than BLOG_TITLE, which serves as the visible heading and
  // as the name in the structured data.
  usePageMeta(META);
  // The ready mark is there from the first render, because the posts arrive with the module and
  // nothing is awaited. Each slug serves as list key and as link target, so two posts must not
  // share one. An empty array gives a sentence in place of an empty list.
  return (
    <div data-prerender-ready="blog-index">
      <SitePage
        eyebrow="Notes"
        title={BLOG_TITLE}
        lead={
          <>
            Why the charts are built the way they are, at the length that the reasons take. The
            product pages make the claims, <RouteLink to="/philosophy">/philosophy</RouteLink> has
            the rules, and here the working is shown.
          </>
        }
      >
        {BLOG_POSTS.length === 0 ? (
          <p>Nothing published yet.</p>
        ) : (
          <ul className={styles.posts}>
            {BLOG_POSTS.map(({ slug, title, description, date }) => (
              <li key={slug}>
                <Link to={blogPostPath(slug)}>
                  <time dateTime={date}>{formatPostDate(date)}</time>
                  <h2>{title}</h2>
                  <p>{description}</p>
                </Link>
              </li>
            ))}
          </ul>
        )}
        <p>
          There is an <a href="/feed.xml">Atom feed</a>.
        </p>
      </SitePage>
      <NextLinksSection links={NEXT} />
      <SafetyNoticeSection subject="ZAVO">
        Nothing written in the notes changes what the product is for. It is situational awareness,
        not an ECDIS and not SOLAS-compliant. To explain how something is built is never to claim
        that it is certified.
      </SafetyNoticeSection>
    </div>
  );
}
