import { Link } from 'react-router';
import { COMPLEXITY_COPY, COMPLEXITY_LEVELS } from '../preferences/chart-detail.ts';
import { buttonClass } from '../ui/Button.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid, type PageCard } from './common/CardGrid.tsx';
import { PageBody, PageHead, PageSection } from './common/SitePage.tsx';
import { StatementList } from './common/StatementList.tsx';
import { breadcrumbsNode, webPageNode } from './common/structured-data.ts';
import { PRODUCT_IMAGE } from './common/surface-pages.ts';
import { WarningFigure } from './common/WarningFigure.tsx';
import { LegendSection, SYMBOL_COUNT } from './legend/LegendSection.tsx';
import { ChartBackdrop } from './live-charts/ChartBackdrop.tsx';
import { CoverageSection } from './live-charts/CoverageSection.tsx';
import { CURRENT_CELL_COUNT, grouped } from './live-charts/charted-cells.ts';
import { PaletteRamps } from './live-charts/PaletteRamps.tsx';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

const PATH = '/navigational-charts';
const TITLE = 'The charts | ZAVO';
const DESCRIPTION =
  'The official NOAA electronic navigational charts of US waters, drawn as vector data rather than scanned pictures, downloadable whole for offline passages, with a legend for every symbol the chart can draw.';
const META = {
  path: PATH,
  title: TITLE,
  description: DESCRIPTION,
  image: PRODUCT_IMAGE,
  jsonLd: [
    webPageNode(PATH, TITLE, DESCRIPTION),
    breadcrumbsNode({ name: 'ZAVO', path: '/' }, { name: 'The charts', path: PATH }),
  ],
};

const OFFLINE_LIMITS: readonly PageCard[] = [
  {
    name: 'Bring its symbols',
    blurb:
      'Symbols and labels aren’t in the download. Open the chart online once first, so that they are stored as well.',
  },
  {
    name: 'Alert you as fully',
    blurb: 'Some alerts need a connection. Offline is not simply the online chart without one.',
  },
];

export const DRAWN_POINTS: readonly PageCard[] = [
  {
    name: 'The chart is data, not a picture',
    blurb:
      'Magnify a scan and you get larger pixels; ask it something and you get nothing. Here each depth area, contour, buoy and wreck is an object with its own attributes, drawn anew at every zoom.',
  },
  {
    name: 'Symbols drawn from vector artwork',
    blurb:
      'Every symbol starts as geometry from the S-52 Presentation Library and is drawn at the size that the standard sets for your screen.',
  },
  {
    name: 'Type that stays type',
    blurb:
      'Soundings, the characters of lights and the names of places are set from fonts as the chart is drawn: upright and sharp at any zoom.',
  },
  {
    name: 'The same data answers questions',
    blurb:
      'Tap a feature for what the hydrographic office recorded. Filter or restyle the chart, and nothing has to be surveyed or scanned again.',
  },
];

export const PORTRAYAL_CARDS: readonly PageCard[] = [
  {
    name: 'The ECDIS standard',
    blurb:
      'IHO S-52 from the Presentation Library’s own look-up tables, as on a professional bridge.',
  },
  {
    name: 'The house style',
    blurb:
      'The same rules with a softer palette and simpler marks, for a phone in a cockpit. Colours that carry meaning stay.',
  },
  {
    name: 'The paper look',
    blurb:
      'The same data in the buff and blue of a printed chart, with the shapes of its marks. You can still ask every one of them.',
  },
];

export const SEARCH_EXAMPLES: readonly { ask: string; gets: string }[] = [
  {
    ask: 'A place by name',
    gets: 'Harbours, sounds, islands, channels and anchorages, by any of their words in any order. Half-remembered names and misspellings still land.',
  },
  {
    ask: 'A mark with no name',
    gets: '“red 16” finds the buoy: marks are also known by what the office recorded of them, which is colour, number and shape.',
  },
  {
    ask: 'One kind of thing',
    gets: 'Only anchorages, only lights, only wrecks, or only what lies in a box that you draw. What doesn’t fit is left out, not ranked lower.',
  },
];

const NEXT: readonly NextLink[] = [
  {
    to: '/mirl',
    label: 'DUDAriva',
    blurb:
      'The app that draws these charts: a whole region offline, any feature read out in words, and a written list of what it won’t tell you.',
  },
  {
    to: '/data-sources',
    label: 'Where every dataset comes from',
    blurb:
      'The register of sources, with a line between official chart data and the map around it.',
  },
  {
    to: '/developers',
    label: 'The same charts, as an API',
    blurb: 'Vector tiles, S-57 features as typed GeoJSON, and spatial queries.',
  },
];

/** What the charts of the application are, where they reach, and how to read them. */
export default function MirlChartsPage() {
  usePageMeta(META);
  return (
    <>
      <ChartBackdrop>
        <PageHead
          eyebrow="Step one — what you are looking at"
          title="The charts underneath"
          lead="DUDAriva draws the official charts that NOAA issues for US waters: no approximation drawn anew, and no photograph of a paper chart. Source, edition and update number travel with every feature."
        >
          <a href="#legend" className={buttonClass('filled')}>
            Every symbol, {SYMBOL_COUNT} of them
          </a>
          <a href="#coverage" className={buttonClass('outline')}>
            Where the charts are, all {grouped(CURRENT_CELL_COUNT)} cells
          </a>
          <Link to="/mirl" className={buttonClass('outline')}>
            The app that draws them
          </Link>
        </PageHead>
      </ChartBackdrop>
      <PageBody>
        <PageSection
          eyebrow="From the start, not as an add-on"
          heading="The whole region comes with you"
        >
          <p>
            You download a whole official chart region: gigabytes, not a cache of what you happened
            to open. It keeps drawing with its full symbols through days without a signal.
          </p>
          <h3>Two things offline does not do</h3>
          <CardGrid cards={OFFLINE_LIMITS} />
        </PageSection>
        <PageSection heading="Drawn, not photographed">
          <p>
            Many apps show scanned charts. Past the resolution of their scan they turn to squares,
            and nobody can ask, filter or restyle them.
          </p>
          <CardGrid cards={DRAWN_POINTS} />
        </PageSection>
        <PageSection
          eyebrow="Three ways to draw the same chart"
          heading="Portrayal is a setting, not a rebuild"
        >
          <p>
            The look changes, the data doesn’t. The same cells go through another set of symbols,
            and nothing is downloaded again.
          </p>
          <CardGrid cards={PORTRAYAL_CARDS} />
          <h3>Day, dusk and night</h3>
          <p>
            The standard has three colour tables, not one that is dimmed twice. Night keeps your
            eyes used to the dark at the helm. The app can follow the sun, ask you as the light
            fades, or leave it to you.
          </p>
          <PaletteRamps />
        </PageSection>
        <PageSection eyebrow="How much to show" heading="Keep it simple, or see all of it">
          <p>
            Four levels decide how much of the chart is drawn. They are about clutter, never danger.
          </p>
          <WarningFigure quote="No level hides a hazard">
            Wrecks, rocks, obstructions, depth areas, contours, soundings and the limits of surveys
            stay on every level. What goes are things like the limits of anchorages and areas of
            cables, never what a hull can strike.
          </WarningFigure>
          <StatementList
            rows={COMPLEXITY_LEVELS.map((level) => ({
              subject: COMPLEXITY_COPY[level].label,
              says: COMPLEXITY_COPY[level].summary,
            }))}
          />
        </PageSection>
        <PageSection eyebrow="Finding things" heading="Search the chart, not a list of ports">
          <p>
            The names come from the cells. What is charted can be found, and what you find is a real
            feature.
          </p>
          <CardGrid cards={SEARCH_EXAMPLES.map(({ ask, gets }) => ({ name: ask, blurb: gets }))} />
          <p>
            Search takes a name and returns places. What lies under a position is another question.
          </p>
        </PageSection>
        <PageSection eyebrow="Asking the chart" heading="Tap it and read what the office recorded">
          <p>
            Every mark can be asked what it is. A light gives its character, colour, period, height
            and range; a wreck its depth, and how it was surveyed; a depth area its range. You read
            words, with the S-57 class beside them.
          </p>
          <p>
            Lights blink on the chart in their recorded rhythm, which is the one that the answer
            prints.
          </p>
          <p>
            What comes back is what was recorded, and nothing more: no verdict, no order by danger,
            no judgement of what is safe.
          </p>
        </PageSection>
        <PageSection eyebrow="Staying current" heading="The chart tells you how old it is">
          <p>
            Every cell carries the edition and the update number that its office gave it. The chart
            shows them for what is on the screen, the oldest cell first, because a view is only as
            current as its stalest part.
          </p>
          <p>New editions are rebuilt from the office’s own release as they are issued.</p>
        </PageSection>
        <CoverageSection />
        <LegendSection />
      </PageBody>
      <NextLinksSection heading="Step two — the software on them" links={NEXT} />
      <SafetyNoticeSection>
        A legend explains what a symbol means, but not what the water is doing, and neither does
        DUDAriva. Where the chart has no data the answer is uncharted, never clear.
      </SafetyNoticeSection>
    </>
  );
}
