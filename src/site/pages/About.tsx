/*
 * Builds the static /about page from constants fixed when the module loads. The wording that
 * depends on the platform is chosen by HAS_PLATFORM, which decides how many layer cards there are,
 * what the last card says and which number the heading above them gives, so these three have to
 * change together. Title, path and description feed both the page metadata and its structured
 * data. The component keeps no state and fetches nothing: it passes the constants to the shared
 * layout parts and adds the safety notice last.
 */
import { HAS_PLATFORM } from '../addresses/site-links.ts';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid, type PageCard } from './common/CardGrid.tsx';
import { PageSection, SitePage } from './common/SitePage.tsx';
import { PLACES } from './common/site-map.ts';
import { breadcrumbsNode, webPageNode } from './common/structured-data.ts';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

/**
 * Used for the page metadata, the web page node and the breadcrumb, so all three name the same
 * address. The route itself is declared elsewhere and has to match it.
 */
const PATH = '/about';
/**
 * This is the full title for metadata. The visible heading is written separately in the component
 * and leaves out the "About" part, so a change of wording has to be made in both places.
 */
const TITLE = 'About ZAVO — the modern infrastructure layer for the sea';
/**
 * Search results and link previews can show a description without the page around it, so the limit
 * on navigation use is stated in this text too and not left to the notice at the foot.
 */
const DESCRIPTION =
  'ZAVO turns official hydrographic office data into infrastructure: continuously current, provenance-tracked, and built to be built on. Situational awareness today — not certified for primary navigation, and we say so plainly.';
/**
 * Built once at module load, so each render hands over the same object. The structured data takes
 * the same title and description as the metadata, which keeps the two from drifting apart when one
 * is reworded.
 */
const META = {
  path: PATH,
  title: TITLE,
  description: DESCRIPTION,
  image: '/og/og-default.jpg',
  jsonLd: [webPageNode(PATH, TITLE, DESCRIPTION), breadcrumbsNode({ name: 'About', path: PATH })],
};

/**
 * Cards run from the bottom layer to the top, which is what the heading "each one under the next"
 * relies on. With HAS_PLATFORM true the spread adds one card, giving 1 + 1 + 1 = 3 and the heading
 * word "Three"; with false it spreads an empty array, leaving 2 and "Two". The heading doesn't
 * count this array, so a further card needs a new word there. The last blurb switches as well,
 * because "that API" would otherwise point at a card that isn't shown.
 */
export const ABOUT_LAYERS: readonly PageCard[] = [
  {
    name: 'The data',
    blurb:
      'Every official cell, from the authority that issues charts for those waters, taken in continuously and traceable from the source archive to the tile on your screen. Never a mirror, a scrape, or a chart that we drew.',
  },
  ...(HAS_PLATFORM
    ? [
        {
          name: 'The API',
          blurb:
            'Nautical data as easy to use as a weather API: official charts as vector tiles and as features that can be asked about. Building on them no longer takes a cartographer on staff.',
        },
      ]
    : []),
  {
    name: 'The software',
    blurb: HAS_PLATFORM
      ? 'Applications on that API rather than beside it, DUDAriva first. Building on our own platform is how we find its gaps before anybody else does.'
      : 'Applications on that data, DUDAriva first.',
  },
];

/**
 * PLACES is set into the middle of a sentence: the template supplies the space before it and the
 * full stop after it. It therefore has to read as the end of "Official charts …" and bring no full
 * stop of its own.
 */
const NEXT: readonly NextLink[] = [
  {
    to: '/philosophy',
    label: 'How we decide',
    blurb: 'Translate standards, refuse verdicts, turn claims into tests.',
  },
  {
    to: '/trust',
    label: 'Where the charts come from',
    blurb: 'Provenance, sovereignty, and what situational awareness only means.',
  },
  {
    to: '/mirl',
    label: 'DUDAriva',
    blurb: `Official charts ${PLACES}.`,
  },
  {
    to: '/developers',
    label: 'The platform',
    blurb: 'The API and the SDK, for whoever builds the next thing.',
  },
];

/** What the maker builds, and why. */
export default function AboutPage() {
  // Nothing here depends on props or state, so the metadata can be the module constant and needs
  // no memo.
  usePageMeta(META);
  return (
    <>
      <SitePage
        eyebrow="About ZAVO"
        title="The modern infrastructure layer for the sea"
        lead="The maritime world runs on data that is authoritative, and old-fashioned to work with. We take the charts that nations already publish and make them something software can be built on."
      >
        <PageSection
          eyebrow="Why it exists"
          heading="The charts are excellent. Getting at them is not."
        >
          <p>
            Electronic navigational charts are meticulous and official, and governments publish
            them. But they arrive as S-57 exchange sets made for chartplotters and ECDIS consoles,
            through portals older than the modern web, in formats that few developers know.
          </p>
          <p>
            So there is public data of the highest quality with almost nothing modern built on it.
            We exist to close that gap, without changing anything that the offices published.
          </p>
        </PageSection>
        <PageSection
          eyebrow="What we built"
          heading={`${HAS_PLATFORM ? 'Three' : 'Two'} layers, each one under the next`}
        >
          <CardGrid cards={ABOUT_LAYERS} />
          <p>
            Coverage today is US waters, from NOAA. The system was laid out for many countries from
            its first table, so adding one is a matter of data. A country whose data isn’t licensed
            to us isn’t served, and this site won’t imply otherwise.
          </p>
        </PageSection>
        <PageSection
          eyebrow="What it is certified for"
          heading="Situational awareness, and we say so first"
        >
          <p>
            ZAVO is not an ECDIS, not SOLAS-compliant and not for primary navigation. That sentence
            stands at the top of our own documents and on every surface we ship. The rest of the
            work has to earn its way past it.
          </p>
          <p>
            The destination is further off: a certified foundation of navigation grade,
            type-approved drawing, charts that an autonomous vessel could be trusted with. None of
            it is true yet, and none has a date. We claim each certification on the day we earn it.
          </p>
          <p>
            <RouteLink to="/trust">What that means in practice</RouteLink>: what we refuse to tell
            you, and why an absence of charted danger is never reported as safe water.
          </p>
        </PageSection>
        <PageSection eyebrow="Who it is for" heading="Anyone who needs the real charts">
          <p>
            Developers and maritime software teams who build on official data. Fleets and operators
            who need their vessels against a current chart. Agents and autonomous systems that ask a
            navigator’s questions, which is why the platform is written for machines to read as
            carefully as for people. And sailors, through DUDAriva, the first thing built on it.
          </p>
        </PageSection>
      </SitePage>
      <NextLinksSection links={NEXT} />
      <SafetyNoticeSection>
        ZAVO is for situational awareness. It is not an ECDIS, it is not SOLAS-compliant, and it
        must not be used as a primary means of navigation. Navigate with official charts and
        publications, and with type-approved equipment where it is required.
      </SafetyNoticeSection>
    </>
  );
}
