/*
 * Renders the page that describes the platform to people who may build on it. Its content is kept
 * in module-level constants: page metadata with structured data, three card lists and a list of
 * onward links, all built once when the module loads. On render the component hands the metadata
 * to usePageMeta, then places the card lists inside page sections and adds the early-access form,
 * the links and a safety notice after the main body. The component holds no state and takes no
 * props, so its own output is the same on every render. Several sentences in the markup describe
 * the lists they stand beside, so lists and prose have to change together.
 */
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid, type PageCard } from './common/CardGrid.tsx';
import { EarlyAccessSection } from './common/EarlyAccess.tsx';
import { PageSection, SitePage } from './common/SitePage.tsx';
import { breadcrumbsNode, webPageNode } from './common/structured-data.ts';
import { WarningFigure } from './common/WarningFigure.tsx';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

/**
 * Feeds the web page node, the breadcrumb and META, so the three can't disagree about the address.
 * Links elsewhere spell '/developers' out, for example on the home page and on the page for AI
 * agents. Changing this constant doesn't move them.
 */
const PATH = '/developers';
/**
 * Goes both to the structured data and to the page metadata. Edit it here and the two stay equal;
 * a literal in either place would let them drift apart.
 */
const TITLE = 'ZAVO for developers and AI agents — official charts as an API';
/**
 * Shared by META and the web page node, like the title. It sums up the card lists below in one
 * sentence: tiles, features, queries and bundles come from DEVELOPER_SURFACES, the SDK, spec and
 * MCP server from AGENT_FACTS. A change to what those cards claim should be carried over to this
 * text.
 */
const DESCRIPTION =
  'Official hydrographic chart data as vector tiles, structured features, spatial queries and offline bundles. Typed SDK, public OpenAPI spec, MCP server. Early access is opening in stages.';
/**
 * Two nodes: the page itself, and a breadcrumb trail to which this page contributes a single step.
 * The page for AI agents passes a product crumb ahead of its own, because it sits one level
 * deeper. The array reads PATH, TITLE and DESCRIPTION while the module loads, so it has to stand
 * below them.
 */
const DEVELOPERS_JSON_LD = [
  webPageNode(PATH, TITLE, DESCRIPTION),
  breadcrumbsNode({ name: 'Developers', path: PATH }),
];
/**
 * Lives outside the component, so each render passes the very same object to usePageMeta and not a
 * fresh copy. The preview image is also the one that the page for AI agents names, so replacing
 * that file changes both pages.
 */
const META = {
  path: PATH,
  title: TITLE,
  description: DESCRIPTION,
  image: '/og/og-developers.png',
  jsonLd: DEVELOPERS_JSON_LD,
};

/**
 * The page introduces these cards with “All four read the same official cells”. That sentence is
 * plain text and doesn't count the array: with a fifth card it would be wrong, and so would a card
 * whose data comes from anything but those cells. The list is exported, so an edit can also reach
 * other modules that import it.
 */
export const DEVELOPER_SURFACES: readonly PageCard[] = [
  {
    name: 'Charts as vector tiles',
    blurb:
      'Official ENCs as vector tiles, styled after S-52 in day, dusk and night palettes. We serve them ourselves; nothing is passed on from a tile vendor.',
  },
  {
    name: 'Features as structured data',
    blurb:
      'The S-57 objects under the picture, as typed GeoJSON: depth areas, soundings, wrecks, aids to navigation. Every feature names its source cell.',
  },
  {
    name: 'Spatial questions',
    blurb:
      'What is near a position, in a sector ahead of a course, or in a corridor along a route. Each feature comes with its distance, and its clearance against a safety depth that you supply.',
  },
  {
    name: 'Whole regions, offline',
    blurb:
      'A region as a signed bundle that a device can carry through a passage. The app ships on the same mechanism.',
  },
];

/**
 * Shown under a line saying that these are properties of the format itself, so a card belongs here
 * when the response carries the promise, not when a client has to behave well to keep it. The
 * second card separates two empty results: charted water without features, and water without a
 * chart. The page for AI agents makes the same distinction through the field coverage.covered, so
 * the two texts must keep agreeing.
 */
export const DEVELOPER_PROMISES: readonly PageCard[] = [
  {
    name: 'Facts, never severities',
    blurb:
      'A response states distances and clearances. It never says “danger” and never ranks, and the SDK’s own field descriptions say the same.',
  },
  {
    name: 'Empty is not clear',
    blurb:
      'Every spatial response says which cells cover the area. No features in charted water, and no chart at all, are different answers.',
  },
  {
    name: 'Provenance on the feature',
    blurb: 'Each feature names its source cell, with edition and update number.',
  },
  {
    name: 'Attribution travels with the data',
    blurb:
      'The issuing office’s attribution and the navigational disclaimer are fields of the response.',
  },
];

/**
 * The section that shows these says that everything listed exists and can be checked without
 * asking. A planned feature, or one that needs credentials to see, would make that sentence
 * untrue, so add a card only once the thing is published.
 */
export const AGENT_FACTS: readonly PageCard[] = [
  {
    name: 'The spec is public and unauthenticated',
    blurb: 'The API’s OpenAPI 3.1 document can be fetched without a key.',
  },
  {
    name: 'There is an MCP server',
    blurb: 'It is published as a package, so that an assistant can be given chart tools directly.',
  },
  {
    name: 'The SDK has no dependencies',
    blurb:
      'None at run time. It works on servers and in browsers, and types every response together with its caveats.',
  },
  {
    name: 'Plain-language files, on purpose',
    blurb:
      'The site publishes /llms.txt and admits AI crawlers in /robots.txt. What the product refuses to do stands there as plainly as what it does.',
  },
];

/**
 * Onward links for the foot of the page, passed to NextLinksSection in this order. The first
 * target is also linked from the section on agents in the body, so a move of that address has to
 * be made in both places.
 */
const NEXT: readonly NextLink[] = [
  {
    to: '/mirl/ai-agent',
    label: 'The same platform, written to be quoted',
    blurb: 'Short claims with their units, for agents and whoever builds them.',
  },
  {
    to: '/mirl',
    label: 'DUDAriva',
    blurb: 'The app that is built on all of this, on every device.',
  },
  {
    to: '/navigational-charts',
    label: 'The chart data itself',
    blurb: 'What the charts are, where they reach, and a legend for every symbol.',
  },
  {
    to: '/data-sources',
    label: 'Every source, named',
    blurb: 'Where each data set comes from, and under which terms.',
  },
];

/** What the platform is, for whoever may build on it. */
export default function DevelopersPage() {
  // A hook, so it is called unconditionally at the top, before the markup is returned. The closing
  // notice below starts with “And neither”, so it reads properly only as the continuation of a
  // sentence that SafetyNoticeSection puts before it.
  usePageMeta(META);
  return (
    <>
      <SitePage
        eyebrow="For developers, AI agents and LLM systems"
        title="Official charts, as infrastructure"
        lead="Every coast’s charts are made with great care, and in formats that few developers know. We take them in as the offices issue them, and serve them as an API that is current and can name the source of each feature."
      >
        <p>
          The DUDAriva app is built entirely on it, on every surface.{' '}
          <RouteLink to="/mirl">See what it does</RouteLink>
        </p>
        <PageSection heading="What the platform serves">
          <p>All four read the same official cells.</p>
          <CardGrid cards={DEVELOPER_SURFACES} />
        </PageSection>
        <PageSection eyebrow="The design commitments" heading="What the responses promise">
          <p>These are properties of the format itself, not of a client that behaves well.</p>
          <CardGrid cards={DEVELOPER_PROMISES} />
        </PageSection>
        <PageSection
          eyebrow="One distinction to get right"
          heading="The API answers along a route. The app refuses to."
        >
          <p>
            The API’s corridor query returns every charted feature near a track, with its distance,
            its distance along the passage, and its clearance. Features without a charted depth are
            never dropped.
          </p>
          <p>The app declines to use it, and marks every route as unexamined.</p>
          <WarningFigure quote="A corridor query is a list of what is charted near a line. It is not a route check.">
            Build on the API, and the same obligation is yours. Absence of a charted feature doesn’t
            mean safe water. It means <strong>uncharted</strong>.
          </WarningFigure>
        </PageSection>
        <PageSection
          eyebrow="Built to be consumed by software"
          heading="Agents are a first-class audience"
        >
          <p>Everything listed here exists, and you can check it without asking us.</p>
          <p>
            One page is written for agents themselves:{' '}
            <RouteLink to="/mirl/ai-agent">ZAVO for AI agents</RouteLink>
          </p>
          <CardGrid cards={AGENT_FACTS} />
        </PageSection>
        <PageSection eyebrow="Where this actually is today" heading="Coverage is US waters">
          <p>
            NOAA is the only hydrographic office whose charts we publish so far. Other nations stand
            in the source catalogue and wait for agreements with their offices.
          </p>
          <p>
            Access opens in stages, and the reference documentation needs credentials.{' '}
            <RouteLink to="/trust">Where the data comes from</RouteLink>
          </p>
        </PageSection>
      </SitePage>
      <EarlyAccessSection
        eyebrow="Early access"
        heading="Tell us what you want to build"
        source="api-early-access"
      >
        Leave an address, and you hear when access opens for what you have in mind.
      </EarlyAccessSection>
      <NextLinksSection links={NEXT} />
      <SafetyNoticeSection subject="ZAVO">
        And neither may anything built on it be presented as though it were.
      </SafetyNoticeSection>
    </>
  );
}
