/*
 * Renders the home page: hero, roadmap, highlights, onward links and a safety notice, in that
 * order. The build-wide flag HAS_PLATFORM decides whether a block about the API, with its
 * early-access form, appears between the highlights and the links. The page's own code keeps no
 * state; apart from that flag its composition is fixed.
 */
import { HAS_PLATFORM } from '../addresses/site-links.ts';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { EarlyAccessSection } from './common/EarlyAccess.tsx';
import { PageBody, PageSection } from './common/SitePage.tsx';
import { HOME_TITLE } from './common/site-map.ts';
import { HighlightsSection } from './home/Highlights.tsx';
import { HomeHero } from './home/HomeHero.tsx';
import { RoadmapSection } from './home/Roadmap.tsx';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

/** The document says the same before any script runs. */
const META = {
  path: '/',
  title: HOME_TITLE,
  description:
    'The modern infrastructure layer for the sea. Official electronic navigational charts, offline resilience and spatial queries — starting with DUDAriva, the sailing app built entirely on it.',
};

/**
 * None of these three leads to /developers. On this page that link stands inside the block guarded
 * by HAS_PLATFORM, so a build without the platform doesn't offer it here. Adding it to this list
 * would get round the guard.
 */
const NEXT: readonly NextLink[] = [
  {
    to: '/navigational-charts',
    label: 'The charts',
    blurb:
      'What makes them charts and not pictures, how a whole region goes offline, and a legend for every symbol.',
  },
  {
    to: '/mirl',
    label: 'DUDAriva',
    blurb: 'The app on those charts: what it explains, what it records, and where it stops.',
  },
  {
    to: '/trust',
    label: 'Where the data comes from',
    blurb:
      'Official chart data, the rules for its provenance, and what “situational awareness only” rules out.',
  },
];

/**
 * With HAS_PLATFORM false, the && expression yields false, which React renders as nothing, and the
 * links follow the highlights directly. PlatformSections is a const declared further down; that
 * works because this body runs at render time, after the whole module has been evaluated. Calling
 * it while the module loads would throw a ReferenceError.
 */
export default function HomePage() {
  // Title and description come from a constant outside the component, so every render passes the
  // same object. Unlike the developer pages, this one supplies no image and no structured data.
  usePageMeta(META);
  return (
    <>
      <HomeHero />
      <RoadmapSection />
      <HighlightsSection />
      {HAS_PLATFORM && <PlatformSections />}
      <NextLinksSection links={NEXT} />
      <SafetyNoticeSection>
        Acknowledging that DUDAriva is not for primary navigation is a step of its own when you
        first open the app. It is no pre-ticked box, and you can’t scroll past it.{' '}
        <RouteLink to="/trust">What that means</RouteLink>.
      </SafetyNoticeSection>
    </>
  );
}

/** The developer platform, and where to ask for it. */
const PlatformSections = () => (
  <>
    <PageBody>
      <PageSection eyebrow="Underneath all of it" heading="The same platform, as an API">
        <p>
          The charts, the offline regions and the spatial queries that the app runs on are also an
          API with a typed SDK, made for software and agents as much as for people. Access opens in
          stages, not by a key that you issue yourself.{' '}
          <RouteLink to="/developers">What the platform is</RouteLink>.
        </p>
      </PageSection>
    </PageBody>
    <EarlyAccessSection
      eyebrow="Early access"
      heading="Tell us what you want to build"
      source="api-early-access"
    >
      Leave an address, and you hear when access opens for what you are building. If it is the app
      that interests you, ask on its own pages: that is another list.
    </EarlyAccessSection>
  </>
);
