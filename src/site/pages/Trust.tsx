/*
 * Renders the page on where the charts come from and what the product declines to claim. Two card
 * lists supply the principles and the refusals, and prose between them explains the reasons and
 * quotes the client's own messages. The sections sit inside the shared page frame; the onward
 * links and the safety notice follow it as siblings. Apart from the security address and one
 * wording that depends on HAS_PLATFORM, the content is fixed when the module is written, and the
 * component keeps no state.
 */
import { CONTACT_EMAIL, HAS_PLATFORM } from '../addresses/site-links.ts';
import { BUILD_SETTINGS } from '../build-settings.ts';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid, type PageCard } from './common/CardGrid.tsx';
import { PageSection, SitePage } from './common/SitePage.tsx';
import { breadcrumbsNode, webPageNode } from './common/structured-data.ts';
import { WarningFigure } from './common/WarningFigure.tsx';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';
import styles from './Trust.module.css';

/**
 * Shared by the metadata, the web page node and the breadcrumb so that all three name one address;
 * it has to match the route under which the page is served.
 */
const PATH = '/trust';
/**
 * Goes to the metadata and the structured data. The heading that readers see is a different
 * sentence, passed to SitePage below, so changing one leaves the other as it was.
 */
const TITLE = "Trust — where ZAVO's chart data comes from";
/**
 * Makes the same promise as the first two principle cards, that cells come from the issuing office
 * and stay unmodified, but as a copy. If the way charts are taken in ever changes, this text has
 * to change along with the cards.
 */
const DESCRIPTION =
  'Every cell comes from the hydrographic office that issues it, with its edition and update number carried through unmodified. What situational awareness only actually means, and what ZAVO will not tell you.';
/**
 * One object for the life of the module, so usePageMeta gets the same reference on every render.
 * The image is given as a path from the site's root, in the same form as the page's path.
 */
const META = {
  path: PATH,
  title: TITLE,
  description: DESCRIPTION,
  image: '/og/og-trust.png',
  jsonLd: [webPageNode(PATH, TITLE, DESCRIPTION), breadcrumbsNode({ name: 'Trust', path: PATH })],
};

/**
 * The first card names NOAA as the office for US waters, and the section on whose data it is says
 * that no other office's charts are published today. Publishing another office's charts therefore
 * means going through both passages. The readonly type keeps importers from adding or reordering
 * cards at compile time; it does not freeze the array at run time.
 */
export const PROVENANCE_PRINCIPLES: readonly PageCard[] = [
  {
    name: 'The issuing office, always',
    blurb:
      'Every cell comes from the hydrographic office that issues it, never from a mirror, a scraped collection or a redrawing of somebody else’s chart. In US waters that office is NOAA.',
  },
  {
    name: 'Source content is never modified',
    blurb:
      'We reproject, tile and style the data. We don’t correct it, smooth it, fill its gaps or merge it. What the office published is what you see.',
  },
  {
    name: 'Provenance rides on the feature',
    blurb:
      'A depth contour can be traced to one cell, at one edition and update. The answer to “where is this from?” is given where you read it, not in a footnote about the dataset.',
  },
  {
    name: 'Charts say how old they are',
    blurb:
      'A cell that has aged says so on the surface where it is read. To hide its age behind a fresh drawing would be the worst lie that this software could tell.',
  },
];

/**
 * Two of these cards quote messages that the client prints, and the quotes are plain copies with
 * no import behind them. The sentence about absent chart data appears a second time in the warning
 * figure, there in full with the words on the radius. If the client's wording changes, both places
 * must follow, or the page will quote something that readers cannot find in the app.
 */
export const REFUSALS: readonly PageCard[] = [
  {
    name: 'Uncharted is not clear',
    blurb:
      'Where the chart carries nothing, the chart client says “Absence of chart data means uncharted, not clear.” Missing data is never an all-clear, and nothing may turn it into one.',
  },
  {
    name: 'No verdicts, anywhere',
    blurb:
      'ZAVO states what was observed. It never calls water safe or a passage clear, and never reports that there are no hazards. The app’s palette has no colour for success.',
  },
  {
    name: "We name the office, or we say we can't",
    blurb:
      'Where no issuing office is published for a chart, the client prints “ISSUING OFFICE NOT STATED BY ZAVO” in place of a credit that sounds right.',
  },
  {
    name: 'We earn a certification before claiming it',
    blurb:
      'One day this is meant to be type-approved infrastructure of navigation grade. It isn’t today, and doesn’t call itself that. The disclaimers say what it is certified for now.',
  },
];

/**
 * Listing a target here does not guarantee a link. NextLinksSection drops those that the screen
 * check rejects: if it turned down only "/developers", three links would remain, and if it turned
 * down all four, the whole section would vanish with its heading. Order is kept, so the first
 * accepted entry leads.
 */
const NEXT: readonly NextLink[] = [
  {
    to: '/data-sources',
    label: 'Every source, itemised',
    blurb: 'This page is the argument, that one the register: each dataset by name.',
  },
  {
    to: '/mirl',
    label: 'What DUDAriva will not tell you',
    blurb: 'The app’s own refusals, in its own words.',
  },
  {
    to: '/developers',
    label: 'The platform',
    blurb: 'What the API promises, and the one question that it answers and the app doesn’t.',
  },
  {
    to: '/privacy',
    label: 'Privacy',
    blurb: 'Which switch sends what, and what leaves the phone before you turn anything on.',
  },
];

/** Where the charts come from, and what the product refuses to say. */
export default function TrustPage() {
  usePageMeta(META);
  // Used both as the mailto target and as the visible text, so the two cannot differ. Ordinary
  // mail goes to CONTACT_EMAIL, which comes from the site's link constants and not from these
  // settings.
  const { securityEmail } = BUILD_SETTINGS;
  // The fragment lets the links and the notice stand outside the page frame. In the lead,
  // HAS_PLATFORM decides the list: with it the sentence reads "builds the data, the API and the
  // software layer", without it "builds the data and the software layer". That flag and the screen
  // check on the links are separate tests, so hiding the platform in one does not by itself hide
  // it in the other. The notice gets "ZAVO" as its subject because this page speaks for the
  // company, where the default would name the app.
  return (
    <>
      <SitePage
        eyebrow="Trust"
        title="What we are, and what we will not say"
        lead={`We are a small company that builds the ${HAS_PLATFORM ? 'data, the API' : 'data'} and the software layer for the sea. A depth contour is the line between a safe passage and running aground.`}
      >
        <p className={styles.opening}>
          This page holds what most companies put into a footnote. The limits are the product: an
          app that answers every question is guessing at some of them.
        </p>
        <PageSection eyebrow="The data" heading="Every cell comes from the office that issued it">
          <p>
            An electronic navigational chart is a sovereign product. A nation surveys its waters,
            publishes cells, and corrects them all the time. We take in those cells, and nothing
            else.
          </p>
          <CardGrid cards={PROVENANCE_PRINCIPLES} />
          <div className={styles.example}>
            <h3>What a provenance line looks like</h3>
            <dl>
              <div>
                <dt>US5BOSBE · ED4/UPD1 · issued 2025-05-15</dt>
                <dd>
                  A chart of harbour scale over part of Boston: the source cell, its edition, the
                  update applied to it, and the date on which the office published it.
                </dd>
              </div>
              <div>
                <dt>US5BOSCC · ED5/UPD3 · issue date not stated</dt>
                <dd>
                  The same line, honestly incomplete. Not every cell has a date of issue on record.
                  The date on which we fetched the file would look like currency and mean nothing.
                </dd>
              </div>
            </dl>
            <p>
              Both are real cells. Editions advance whenever NOAA reissues them, so these lines show
              the shape of the record, not the state of those two charts today.
            </p>
          </div>
        </PageSection>
        <PageSection
          eyebrow="Whose data it is"
          heading="Chart data belongs to nations, not to platforms"
        >
          <p>
            Hydrographic offices license and restrict their data in different ways, and those
            decisions are theirs. We keep to each office’s terms, which is why coverage grows one
            conversation at a time.
          </p>
          <p>
            Today that means US waters: NOAA is the only office whose charts we publish. Others are
            registered in our catalogue, and stay closed until their terms are met. We prefer a
            smaller honest map to a larger one put together from mirrors. We are the data’s steward,
            not its owner, and each office’s credit goes wherever its charts are shown.
          </p>
        </PageSection>
        <PageSection
          eyebrow="The honest part"
          heading="What situational awareness only actually means"
        >
          <p>
            It isn’t a legal hedge. It is a limit that shapes what we build, and it shows best in
            what the client prints when you tap water where nothing is charted.
          </p>
          <WarningFigure quote="Uncharted, not clear">
            In full: “The loaded chart data carries no feature within this radius. Absence of chart
            data means uncharted, not clear.” Software that takes an empty result for good news will
            one day tell somebody that a shoal isn’t there. So having nothing to say and having good
            news look different on every surface.
          </WarningFigure>
          <CardGrid cards={REFUSALS} />
        </PageSection>
        <PageSection eyebrow="How seriously" heading="The app makes you say it out loud">
          <p>
            That DUDAriva is not for primary navigation is a step of its own before the first chart.
            It isn’t ticked beforehand, and can’t be scrolled past. The only way through is a tap on{' '}
            <strong>“I understand — continue”</strong>.
          </p>
          <p>
            It costs us people who would have signed up. It is the right trade, and most apps of
            this kind can’t say the same.
          </p>
        </PageSection>
        <PageSection heading="Tell us when we are wrong">
          <p>
            A wrong credit, a claim here that doesn’t match what the app does, a provenance line
            that has drifted: these are defects, and we would rather hear of them than find them.
            Security reports go to <a href={`mailto:${securityEmail}`}>{securityEmail}</a>,
            everything else to <a href={`mailto:${CONTACT_EMAIL}`}>{CONTACT_EMAIL}</a>.
          </p>
        </PageSection>
      </SitePage>
      <NextLinksSection links={NEXT} />
      <SafetyNoticeSection subject="ZAVO" />
    </>
  );
}
