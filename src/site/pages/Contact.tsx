/*
 * Gives visitors prepared mail links, one for each reason to write, and sorts chart faults by who
 * can correct them. A table of reasons is turned into display rows once, when the module loads,
 * with link and visible subject made from the same value. The page has no form and sends nothing
 * itself: each contact is a link that the visitor's mail program opens. The security and privacy
 * addresses come from the build settings and bypass the subject scheme.
 */
import { CONTACT_EMAIL } from '../addresses/site-links.ts';
import { BUILD_SETTINGS } from '../build-settings.ts';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import styles from './Contact.module.css';
import { contactMailLink, contactSubject } from './common/mail-links.ts';
import { PageSection, SitePage } from './common/SitePage.tsx';
import { StatementList } from './common/StatementList.tsx';
import { breadcrumbsNode, webPageNode } from './common/structured-data.ts';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

/**
 * The web page node and the breadcrumb take this value too, so a move of the page is one change
 * here plus the route.
 */
const PATH = '/contact';
/**
 * Meant for metadata, where it has to make sense without the page. The visible heading is "Write
 * to a person".
 */
const TITLE = 'Contact ZAVO about DUDAriva';
/**
 * Says already which faults go to the chart office and which to the maker, the same division that
 * the two boxes on the page explain. Both texts have to change if that division does.
 */
const DESCRIPTION =
  'How to reach ZAVO about DUDAriva: support, feedback, general enquiries and legal. Chart errors in the official data go to NOAA, who can correct them — errors in how ZAVO draws them go to ZAVO.';
/**
 * Title and description are passed on twice, to the metadata and to the structured data, from the
 * same constants.
 */
const META = {
  path: PATH,
  title: TITLE,
  description: DESCRIPTION,
  image: '/og/og-default.jpg',
  jsonLd: [webPageNode(PATH, TITLE, DESCRIPTION), breadcrumbsNode({ name: 'Contact', path: PATH })],
};

/**
 * `reason` is the label that visitors see, and `subject` is what the mail helpers receive. They
 * are separate because they may differ: the "General" entry is sent with "Hello". The array is
 * exported and declared `as const`, so importers get the exact strings as types and can't assign
 * to the entries. The "Legal" blurb says "below", which holds only while the paragraph with the
 * two other addresses follows the table.
 */
export const CONTACT_REASONS = [
  {
    reason: 'Support',
    subject: 'Support',
    blurb:
      'Something is broken, won’t sign in, or doesn’t do what this site says. Tell us the device and what you were doing. A screenshot of the chart is worth more than a description of it.',
  },
  {
    reason: 'Feedback',
    subject: 'Feedback',
    blurb:
      'The app works, and is wrong for the way you sail. That is the most useful mail we get, and the one least often sent.',
  },
  {
    reason: 'General',
    subject: 'Hello',
    blurb:
      'Anything else, including whether ZAVO can do something that it doesn’t do yet. Wishes for charts of other waters belong here.',
  },
  {
    reason: 'Legal',
    subject: 'Legal',
    blurb:
      'Terms, attribution, and anything that a lawyer would want in writing. Privacy requests and security reports have addresses of their own, below.',
  },
] as const;

/**
 * The names shift here: the row's `subject` is the visible reason, while the entry's own `subject`
 * goes to the helpers. For "General" the row is headed "General", its link comes from
 * contactMailLink('Hello') and the code shown comes from contactSubject('Hello'). Showing the
 * subject lets a visitor whose mail link doesn't open type it by hand.
 */
const REASON_ROWS = CONTACT_REASONS.map(({ reason, subject, blurb }) => ({
  subject: reason,
  to: contactMailLink(subject),
  says: blurb,
  why: <code>{contactSubject(subject)}</code>,
}));

/**
 * Serves as link target and as the source of the link text, which is only the host name, without
 * scheme or trailing slash. It has to stay an absolute address: `new URL` throws on a relative
 * one, and that would happen while the page renders.
 */
const OFFICE_SITE = 'https://nauticalcharts.noaa.gov/';

/**
 * Shown under the heading "Before you write", so these are pages that may answer a question
 * without a mail.
 */
const NEXT: readonly NextLink[] = [
  {
    to: '/trust',
    label: 'What ZAVO will not tell you',
    blurb: 'Several common questions are answered by a refusal, not by a gap.',
  },
  {
    to: '/navigational-charts',
    label: 'The symbol you are looking at',
    blurb: 'A legend of every symbol that the chart can draw is often faster than asking.',
  },
  {
    to: '/privacy',
    label: 'Your data',
    blurb: 'What is recorded about you, what isn’t, and how to have it removed.',
  },
];

/** How to reach the maker, and who can mend which fault of a chart. */
export default function ContactPage() {
  // Called with the module constant, so a render doesn't build new metadata.
  usePageMeta(META);
  // Each of these addresses is used as mailto target and as visible text, so the build settings
  // have to hold a bare address, with no name or scheme around it. The mail link for drawing
  // faults further down calls contactMailLink with a subject of its own, "Chart rendering", which
  // isn't among CONTACT_REASONS and so doesn't appear in the table.
  const { securityEmail, privacyEmail } = BUILD_SETTINGS;
  return (
    <>
      <SitePage
        eyebrow="Contact"
        title="Write to a person"
        lead="There is no ticket portal and no chatbot. Pick the closest reason below, and the mail reaches somebody who can act on it."
      >
        <PageSection heading="What are you writing about?">
          <p>
            Each reason opens a mail to <code>{CONTACT_EMAIL}</code> with its subject already set.
            Please leave the subject alone: it brings the mail to the right person.
          </p>
          <StatementList rows={REASON_ROWS} />
          <p>
            Two addresses are best reached directly:{' '}
            <a href={`mailto:${securityEmail}`}>{securityEmail}</a> for anything that looks like a
            vulnerability, and <a href={`mailto:${privacyEmail}`}>{privacyEmail}</a> for access,
            export and deletion of your data, which{' '}
            <RouteLink to="/privacy">the privacy policy</RouteLink> describes in full.
          </p>
        </PageSection>
        <PageSection
          eyebrow="Something on the chart is wrong"
          heading="It matters a great deal which kind of wrong"
        >
          <p>
            It reads as one question and is two. Sending us the first kind does nothing for other
            sailors.
          </p>
          <div className={styles.kinds}>
            <section className={styles.official}>
              <h3>The chart itself is wrong</h3>
              <p>
                A depth, a mark, a name or an obstruction doesn’t match the water. Only the office
                that issued the chart can correct it: in US waters, NOAA. We never change what an
                office published, so a report to us alone leaves the chart wrong for everyone else.
              </p>
              <p>
                NOAA’s Office of Coast Survey takes reports directly:{' '}
                <a href={OFFICE_SITE} target="_blank" rel="noopener noreferrer">
                  {new URL(OFFICE_SITE).hostname}
                </a>
                . Please send it there first. A copy to us is welcome, so that we know that a cell
                is under review.
              </p>
            </section>
            <section>
              <h3>ZAVO is drawing it wrong</h3>
              <p>
                The cell is right and the drawing isn’t: a symbol is missing or stands for the wrong
                thing, a light has the wrong character, or the edition is older than NOAA’s latest.
                That fault is ours. A screenshot and roughly where you were are enough to start.
              </p>
              <p>
                <a href={contactMailLink('Chart rendering')}>Report it to {CONTACT_EMAIL}</a>
              </p>
            </section>
          </div>
          <p>
            You can’t tell which it is? Write and say so. Telling one from the other is our job.
          </p>
        </PageSection>
        <PageSection eyebrow="The honest part" heading="This is email, and it is email on purpose">
          <p>
            No form, no ticket number, no automated reply. A form that only writes an email loses
            your copy of it, takes no attachment the way your mail program does, and fails without a
            word when the network drops.
          </p>
          <p>
            A real support system is planned, and has no date. The subject on each link above is
            there so that it can sort today’s mail, too.
          </p>
        </PageSection>
      </SitePage>
      <NextLinksSection heading="Before you write" links={NEXT} />
      <SafetyNoticeSection>
        Nothing on this page is a channel for distress. DUDAriva is for situational awareness, is
        not an ECDIS and is not SOLAS-compliant. In an emergency at sea, call the Coast Guard on VHF
        channel 16, not ZAVO.
      </SafetyNoticeSection>
    </>
  );
}
