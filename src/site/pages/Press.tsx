import { APP_STORE_URL, CONTACT_EMAIL } from '../addresses/site-links.ts';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid, type PageCard } from './common/CardGrid.tsx';
import { contactSubject, mailLink } from './common/mail-links.ts';
import { PageSection, SitePage } from './common/SitePage.tsx';
import { StatementList } from './common/StatementList.tsx';
import { HAS_PHONE_APP, SURFACES } from './common/site-map.ts';
import { breadcrumbsNode, webPageNode } from './common/structured-data.ts';
import styles from './Press.module.css';
import {
  type NextLink,
  NextLinksSection,
  nonSolasSentence,
  SafetyNoticeSection,
} from './SafetySection.tsx';

const PATH = '/press';
const TITLE = 'DUDAriva for press — the checkable facts, and the claims to avoid';
const DESCRIPTION =
  'What DUDAriva is, where it runs, and the claims that ZAVO will ask to have corrected. Situational awareness only — not an ECDIS and not for primary navigation.';
const META = {
  path: PATH,
  title: TITLE,
  description: DESCRIPTION,
  image: '/og/og-mirl.png',
  jsonLd: [webPageNode(PATH, TITLE, DESCRIPTION), breadcrumbsNode({ name: 'Press', path: PATH })],
};

export const PRESS_FACTS = [
  {
    label: 'What it is',
    value:
      'A sailing app built on the official electronic navigational charts, as the hydrographic office for those waters issues them.',
  },
  {
    label: 'Who makes it',
    value:
      'ZAVO. DUDAriva is the first app for sailors on ZAVO’s platform for official hydrographic data.',
  },
  {
    label: 'Where the charts come from',
    value:
      'The government authority that issues charts for those waters: NOAA, for US coastal waters and the Great Lakes. Never a vendor, never a mirror, never changed by us.',
  },
  {
    label: 'Where it works',
    value:
      'US waters. We give no date for any others, and a piece that implies charts of the whole world is wrong.',
  },
  {
    label: 'Offline',
    value:
      'Whole chart regions, gigabytes of them, not a store of tiles that happened to be opened. They keep their full symbols with no signal, and tides are worked out on the device.',
  },
] as const;

export const CLAIMS_TO_CORRECT = [
  {
    claim: '“It replaces your chartplotter.”',
    why: 'It doesn’t, and this is the one correction that we always ask for. DUDAriva is not an ECDIS and not type-approved for anything. A reader who leaves the plotter off because of a review has taken advice that we didn’t give.',
  },
  {
    claim: '“NOAA-approved”, “official ZAVO charts”, “endorsed by NOAA”.',
    why: 'NOAA has not endorsed us, and the charts are NOAA’s. What is right: the app draws the official cells that NOAA issues, each with its source, edition and update number.',
  },
  {
    claim: '“It tells you whether the water ahead is clear.”',
    why: 'It reports what the chart carries near a position and ahead on a course, with distances and clearances against a depth that the skipper sets. It never gives a verdict. No charted data means uncharted, not clear, and the app has no colour for success, so that an empty panel can’t reassure anybody.',
  },
  {
    claim: '“Charts worldwide.”',
    why: 'US waters. Every other claim on this page holds only there.',
  },
  {
    claim: '“AI-generated charts”, or that an AI drew the hydrography.',
    why: 'The chart data is sovereign and unaltered. An AI coding agent wrote much of the software around it. That is another sentence, and mixing the two says something false about the data.',
  },
] as const;

const TO_TEST: readonly PageCard[] = [
  {
    name: 'Bridge clearances are per span',
    blurb:
      'One bridge is many charted objects, whose clearances can differ by ten metres. The app gives the span that you tapped, then the others one by one, never an average that would be wrong for most of the bridge.',
  },
  {
    name: 'A light it cannot resolve does not flash',
    blurb:
      'Tap a light, and it flashes the charted rhythm at the charted period, explained in plain words. Where the chart’s own timings disagree, the app draws no rhythm rather than picking one.',
  },
  {
    name: 'There is no success colour',
    blurb:
      'The palette has none. A panel with nothing in it is a closed drawer, not a verdict: an empty chart and safe water are different facts.',
  },
  {
    name: 'It names the input it is missing',
    blurb:
      '“No NOAA tide station near this bridge — air gap not computed” is something to act on; “Unavailable” isn’t. Assumptions stand in rows of their own, as large as the numbers that they qualify.',
  },
];

/** How the subject of mail from the press begins. */
export const PRESS_SUBJECT = contactSubject('Press');

const NEXT: readonly NextLink[] = [
  {
    to: '/mirl',
    label: 'DUDAriva in full',
    blurb: 'The product at length, with the features that this page doesn’t repeat.',
  },
  {
    to: '/trust',
    label: 'What ZAVO will not tell you',
    blurb: 'Why it isn’t for navigation, and the limits that we publish rather than hide.',
  },
  {
    to: '/data-sources',
    label: 'Data sources',
    blurb: 'Every dataset behind the charts, with its office and its licence.',
  },
  {
    to: '/about',
    label: 'About ZAVO',
    blurb: 'Who builds this, and what the platform under DUDAriva is for.',
  },
];

/** What writers can check, and what they will be asked to correct. */
export default function PressPage() {
  usePageMeta(META);
  return (
    <>
      <SitePage
        eyebrow="Press"
        title="Written to be checked"
        lead="Everything below is a fact that we can be held to. There is no paragraph to lift: one that is written to be lifted is written to skip the checking. If a fact here is wrong, we want to know."
      >
        <PageSection eyebrow="The one thing ZAVO asks" heading="Keep this sentence in the piece">
          <blockquote className={styles.sentence}>{nonSolasSentence()}</blockquote>
          <p>
            It isn’t small print for the last line. A reader who comes away thinking that the app
            stands in for official charts, publications and type-approved equipment has been
            misinformed by the piece, and the piece is where that is put right. Navigate with the
            real thing, and use DUDAriva to understand it.
          </p>
          <p>
            The reasons behind it are on <RouteLink to="/trust">the trust page</RouteLink>.
          </p>
        </PageSection>
        <PageSection heading="The facts">
          <p>
            Each of these also stands elsewhere on this site, so that this page can’t drift from
            what the product does.
          </p>
          <StatementList
            rows={PRESS_FACTS.map(({ label, value }) => ({ subject: label, says: value }))}
          />
          <p>
            Where the chart data comes from, dataset by dataset, is on{' '}
            <RouteLink to="/data-sources">data sources</RouteLink>.
          </p>
        </PageSection>
        <PageSection heading="Where it runs, and how far along each one is">
          <p>
            None of them is finished, and the status beside each is the product’s own. A piece that
            lists the platforms without it describes four editions of a finished product, which
            don’t exist.
          </p>
          <StatementList
            rows={SURFACES.map(({ path, name, status }) => ({
              subject: name,
              to: path,
              says: status,
            }))}
          />
          {APP_STORE_URL && (
            <p>
              For iPhone and iPad it is one app in one download:{' '}
              <a href={APP_STORE_URL} target="_blank" rel="noopener noreferrer">
                see it on the App Store
              </a>
              .
            </p>
          )}
        </PageSection>
        <PageSection
          eyebrow="Before it goes to print"
          heading="Claims ZAVO will ask you to correct"
        >
          <p>
            A careful writer could arrive at each of these honestly from the rest of this site. So
            they stand here, rather than being found later.
          </p>
          <ul className={styles.claims}>
            {CLAIMS_TO_CORRECT.map(({ claim, why }) => (
              <li key={claim}>
                <strong>{claim}</strong>
                <p>{why}</p>
              </li>
            ))}
          </ul>
        </PageSection>
        <PageSection heading="Four things worth testing yourself">
          <p>
            Claims are cheap. These four can be checked against a chart that you already trust, and
            we would rather be judged on them.
          </p>
          <CardGrid cards={TO_TEST} />
          <p>
            What the charts are, and the symbols behind all four, is on{' '}
            <RouteLink to="/navigational-charts">the charts page</RouteLink>.
          </p>
        </PageSection>
        <PageSection heading="The mark, and screenshots">
          <section className={styles.files}>
            <h3>Files</h3>
            <p>
              The brand mark is at <a href="/zavo-mark.svg">/zavo-mark.svg</a>. There is no archive
              to download: it would be a version behind. Tell us which screen you need, at what
              size, and we take it for you.
            </p>
            <p>
              <a href={mailLink(`${PRESS_SUBJECT} — assets`)}>Ask for screenshots</a>
            </p>
          </section>
          <p>
            Anything else, be it an interview, a fact to check before it runs or a correction to
            this page, goes to <a href={mailLink(PRESS_SUBJECT)}>{CONTACT_EMAIL}</a>. Please leave
            the start of the subject alone: it brings the mail to the right person. We would much
            rather check a sentence before it is printed than after.
          </p>
        </PageSection>
      </SitePage>
      <SafetyNoticeSection>
        {HAS_PHONE_APP ? 'On iPhone and iPad, saying' : 'Saying'} that you have understood this is a
        step of its own. It can’t be skipped, and no chart can be reached before it. That is worth
        knowing when you describe how the app treats the subject: the product holds to it, not only
        this site.
      </SafetyNoticeSection>
      <NextLinksSection heading="Where to next" links={NEXT} />
    </>
  );
}
