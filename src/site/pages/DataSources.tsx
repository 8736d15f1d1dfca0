/*
 * Lays out the public register of datasets, in which chart data is kept apart from the map, the
 * conditions and what a boat hears itself. The dataset entries are imported as four lists and
 * drawn by one table component, while the statements, cards and links around them are constants of
 * this module. Much of the prose refers to those lists by count or by position, such as "one
 * office", "all four" or "named above", so a change of an entry calls for reading the text near
 * it. Only the comparison table varies with HAS_PLATFORM.
 */
import type { ReactNode } from 'react';
import { CONTACT_EMAIL, HAS_PLATFORM } from '../addresses/site-links.ts';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid, type PageCard } from './common/CardGrid.tsx';
import { FactTable } from './common/FactTable.tsx';
import { PageSection, SitePage } from './common/SitePage.tsx';
import { breadcrumbsNode, webPageNode } from './common/structured-data.ts';
import styles from './DataSources.module.css';
import {
  CHART_DATA_SOURCES,
  CONDITIONS_SOURCES,
  CONTEXT_MAP_SOURCES,
  type DatasetEntry,
  ON_BOARD_SOURCES,
} from './dataset-registers.ts';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

/**
 * Shared by the metadata, the web page node and the breadcrumb. Links on other pages write the
 * address out themselves, so they don't follow a change made here.
 */
const PATH = '/data-sources';
/**
 * Names both products because the register covers both. The visible heading is shorter and says
 * the same without them.
 */
const TITLE = 'Data sources — every dataset behind DUDAriva and VEVErer';
/**
 * Claims a single origin for the charts, as do the text of the first register and the comparison
 * table. If a second office is ever published, this sentence has to change along with them, since
 * it is also what the structured data says about the page.
 */
const DESCRIPTION =
  'Charts come from NOAA and no one else. The basemap, tides, currents and marine observations each have their own origin, and the line between sovereign chart data and contextual map data is drawn explicitly.';
/**
 * Unlike a page with the default preview picture, this one names an image of its own. The
 * structured data is put together here, at module load, from the same constants as the metadata,
 * so the two agree without any work during a render.
 */
const META = {
  path: PATH,
  title: TITLE,
  description: DESCRIPTION,
  image: '/og/og-data-sources.png',
  jsonLd: [
    webPageNode(PATH, TITLE, DESCRIPTION),
    breadcrumbsNode({ name: 'Data sources', path: PATH }),
  ],
};

/** Licences and terms behind the map under the chart. */
const ORIGINS = [
  { href: 'https://carto.com/attributions', label: 'CARTO attributions' },
  {
    href: 'https://www.openstreetmap.org/copyright',
    label: 'OpenStreetMap copyright and licence',
  },
  {
    href: '/zerevore-derivation.json',
    label: 'How the land layer is derived from OpenStreetMap',
  },
  {
    href: '/zavobase-derivation.json',
    label: 'How inland water is derived from OpenStreetMap',
  },
  {
    href: 'https://www.naturalearthdata.com/about/terms-of-use/',
    label: 'Natural Earth terms of use',
  },
  { href: 'https://www.usgs.gov/3d-elevation-program', label: 'USGS 3D Elevation Program' },
] as const;

/**
 * Printed straight below the table of on-board sources, and written as limits on what that table
 * lists. Each entry is a pair: a lead set in bold, which has to hold as a sentence by itself, and
 * the explanation after it. The lead is also the React key, so no two may be the same. These are
 * promises about how the desktop client behaves (stale targets removed, nothing sent off the boat,
 * broadcast aids kept apart from charted ones), so a change of that behaviour has to be reflected
 * here.
 */
const HEARD_ON_BOARD: readonly Statement[] = [
  [
    'A target is a vessel describing itself.',
    'Position, name and type are whatever its transponder was set to send. We repeat them as heard, say so on every target, and can’t check them.',
  ],
  [
    'A vessel that is not shown is not a vessel that is not there.',
    'Many craft carry no transponder, and your receiver can’t hear one that is switched off, set wrongly or out of range.',
  ],
  [
    'A target that stops reporting does not linger.',
    'It is shown as stale, then removed. It never stays where it was last heard as if it were current.',
  ],
  [
    'Closest approach is worked out on board, from what was heard.',
    'The desktop client can show a target’s range, bearing, closest point of approach and the time to it, and sound an alarm. Your computer works it out from the target’s own report and your boat’s position, course and speed. A target that isn’t heard, or reports wrongly, gives a wrong answer or none. It is situational awareness, not collision avoidance, and replaces no lookout.',
  ],
  [
    'An aid to navigation heard over AIS is drawn as a broadcast, never as chart.',
    'It has a symbol of its own, says whether it is virtual or off position, and is never merged with a charted aid or put in its place.',
  ],
  [
    'Nothing heard this way leaves the boat.',
    'It is shown on devices on board and goes no further than the boat’s own network. It isn’t sent to us, stored or synced to your account, and is gone when the feed closes.',
  ],
];

/**
 * The counterpart to the registers: what is deliberately absent. The third entry says "the one
 * named above" and means the satellite view, so this section has to stay below the parts of the
 * page that mention it. The fourth has to agree with HEARD_ON_BOARD: vessels are drawn from the
 * user's own receiver and from no other source. A new dataset that touches depths, mirrors,
 * imagery or vessel positions would make one of these entries untrue, so check them whenever a
 * register grows.
 */
const ABSENCES: readonly Statement[] = [
  [
    'No crowd-sourced or user-contributed depths.',
    'Not from other users, not from a community’s soundings, not from us. A hydrographic office surveyed every sounding that you see.',
  ],
  [
    'No third-party chart mirrors.',
    'Charts are fetched from the issuing office’s own catalogue. Nobody who repackages them is in between.',
  ],
  [
    'No imagery but the one named above.',
    'DUDAriva’s optional satellite view is the only imagery anywhere. VEVErer shows none, and we serve none of our own.',
  ],
  [
    'No AIS network.',
    'No receivers, no feed, no vessel positions from us. The only vessels ever drawn are those that your own receiver hears.',
  ],
  [
    'No modification of anything received.',
    'Chart data is reprojected, tiled and styled. It is never corrected, smoothed, filled in or merged across offices.',
  ],
];

/**
 * Sorted by where a dataset shows: on both products, on the first only, on the desktop client
 * only. There is deliberately no card for the browser alone, since the paragraph below says that
 * the browser gets nothing that the app for phones and tablets lacks. A dataset that came to the
 * browser first would need a card here and a new sentence there. The last card sets `wide`, which
 * the other two leave out, and it is the one that isn't about a dataset supplied over the
 * internet.
 */
const BY_SURFACE: readonly PageCard[] = [
  {
    name: 'On both',
    blurb:
      'NOAA’s charts with their provenance; ZEREvore, its shaded relief and the world basemap around them; tide predictions from NOAA CO-OPS; observations from NOAA’s buoys; forecasts and warnings of the National Weather Service; place search.',
  },
  {
    name: 'DUDAriva only, today',
    blurb:
      'The optional satellite view, the tidal currents, and the forecast zones drawn over the chart. The browser client has none of them.',
  },
  {
    name: 'DUDAriva for desktop only',
    blurb:
      'AIS targets heard by your own receiver. They aren’t a dataset of ours: they come from the boat, and show only when you switch them on.',
    wide: true,
  },
];

/**
 * Starts with the page that gives the reasons, because this one only records the facts. The links
 * go on from there to what becomes of the data, the limits of the app and the terms.
 */
const NEXT: readonly NextLink[] = [
  {
    to: '/trust',
    label: 'Why these are the rules',
    blurb: 'This page is the register, that one the argument.',
  },
  {
    to: '/navigational-charts',
    label: 'What the chart data becomes',
    blurb: 'The cells, drawn: two styles, and a legend of every symbol.',
  },
  {
    to: '/mirl',
    label: 'What DUDAriva will not tell you',
    blurb: 'The app’s own refusals, in its own words.',
  },
  { to: '/terms', label: 'Terms', blurb: 'Among them, what is promised of a chart’s currency.' },
];

/** Every dataset that the products show, and who answers for it. */
export default function DataSourcesPage() {
  // Some constants and components used below, among them DISTINCTION and DatasetTable, are
  // declared further down the module. That works because they are read only when the page renders,
  // after the module has finished loading; using one in a constant above would throw. In the list
  // of origins, a target starting with "/" is a file of this site and opens in the same tab
  // through a plain anchor, while the others open a new tab with `noopener noreferrer`. The
  // comparison table has three heads, so each row of DISTINCTION needs three cells; it has four
  // rows with HAS_PLATFORM and three without.
  usePageMeta(META);
  return (
    <>
      <SitePage
        eyebrow="Data sources"
        title="Every dataset, and where it came from"
        lead="This register is complete for DUDAriva and VEVErer. It answers who surveyed, measured or drew what is on your screen, and whether they are the office entitled to say it."
      >
        <PageSection
          eyebrow="The distinction"
          heading="Chart data and map data are not the same thing"
        >
          <p>
            The most important thing here is the line between the first register and the rest. The
            two come from different worlds and carry different authority. We keep them apart in the
            database, in what we serve and on this page.
          </p>
          <FactTable heads={['', 'Chart data', 'Contextual map data']} rows={DISTINCTION} />
          <p>
            Contextual data never gets a row in the catalogue that governs charts, and no endpoint
            that answers with features can reach it. Where a basemap disagrees with the chart about
            where the land is, the chart’s answer stands. Where a basemap shows water, the chart’s
            own is drawn over it, and nothing from a basemap ever carries a depth.
          </p>
        </PageSection>
        <PageSection eyebrow="Register one" heading="Chart data">
          <p>
            One office. Charts are sovereign products: a nation surveys its waters, publishes cells
            and issues corrections. We publish a chart from the office that issued it, or not at
            all.
          </p>
          <DatasetTable sources={CHART_DATA_SOURCES} />
          <div className={styles.credit}>
            <h3>The credit the chart carries</h3>
            <p>
              <code>Chart data © NOAA Office of Coast Survey</code>
            </p>
            <p>
              Our service sends this line beside the tiles, and the chart reads it there. Typed into
              the app, it would go on showing after the data behind it had changed. Where there is
              no office to name, the app says so in words.
            </p>
          </div>
          <h3>What travels with every cell</h3>
          <p>
            The source cell, its edition and the update applied to it are there on every current
            cell that we serve, so that a depth contour can be traced to its chart where you read
            it. The date of publication is the exception: NOAA doesn’t publish one for every cell.
            Then the app says that it isn’t stated, and doesn’t put the date of our download in its
            place.
          </p>
          <h3>The rest of the catalogue</h3>
          <p>
            Many more offices are registered than published: Canada, the UK, Norway, Germany,
            France, Japan, Australia and others. Each waits for its licence and holds no charts.
            Coverage today is US waters, from NOAA. Outside them the app says exactly that, since
            missing data is never good news.
          </p>
        </PageSection>
        <PageSection eyebrow="Register two" heading="Contextual map data">
          <p>
            The land under the chart, the world around it, and their names. It isn’t chart data and
            is held to other rules. It comes from open data and map providers, never reaches an
            endpoint that answers with features, and is kept off the chart’s water.
          </p>
          <DatasetTable sources={CONTEXT_MAP_SOURCES} />
          <p>
            Two pieces of software stand behind the map: MapLibre, the open-source renderer that
            draws all of it, and the label font Open Sans, with the few characters that it lacks
            (the Hawaiian ʻokina among them) from Noto Sans. Our own tile host serves both fonts.
          </p>
          <ul>
            {ORIGINS.map(({ href, label }) => (
              <li key={href}>
                {href.startsWith('/') ? (
                  <a href={href}>{label}</a>
                ) : (
                  <a href={href} target="_blank" rel="noopener noreferrer">
                    {label}
                  </a>
                )}
              </li>
            ))}
          </ul>
        </PageSection>
        <PageSection eyebrow="Register three" heading="Conditions — observed and predicted">
          <p>
            Tides, currents and weather are about the water without being a survey of it. They are
            measured at a station, or predicted for one, and true of a moment rather than a place.
            All of them come from parts of NOAA.
          </p>
          <DatasetTable sources={CONDITIONS_SOURCES} />
          <p>
            All four are for the United States only, and we hold to that limit. The buoy network has
            partner stations in other oceans, and a question from outside US waters would otherwise
            be answered by a buoy thousands of miles away.
          </p>
          <p>
            A station’s reading is one point, and a prediction is a model. Neither describes the
            water where you are, and we don’t show them as though they did.
          </p>
        </PageSection>
        <PageSection eyebrow="Register four" heading="Heard on board — not supplied by ZAVO">
          <p>
            Everything above arrives over the internet. DUDAriva for desktop can also read your
            boat’s own instruments, and draw the vessels that an AIS receiver among them hears. We
            run no receivers, and take no AIS feed from anyone.
          </p>
          <DatasetTable sources={ON_BOARD_SOURCES} />
          <Statements statements={HEARD_ON_BOARD} />
        </PageSection>
        <PageSection eyebrow="Derived, not sourced" heading="Place search adds no new source">
          <p>
            Place search asks no outside gazetteer. Its index is made from the names on our own
            chart features, so what it finds comes from the same office, cell and edition as the
            chart.
          </p>
          <p>
            It therefore knows the water and not the land: it finds a charted anchorage, not a
            restaurant, and reaches exactly as far as the chart does.
          </p>
        </PageSection>
        <PageSection eyebrow="The absences" heading="What ZAVO does not use">
          <p>A register is only as honest as what it declines to include.</p>
          <Statements statements={ABSENCES} />
        </PageSection>
        <PageSection eyebrow="By surface" heading="DUDAriva and VEVErer do not carry the same set">
          <p>
            DUDAriva is the app for phones and tablets, VEVErer the browser client on the same
            account. DUDAriva for desktop is that client as an installed app, and the only one that
            can read a boat’s instruments.
          </p>
          <CardGrid cards={BY_SURFACE} />
          <p>
            Nothing that the browser gets is missing from DUDAriva. Both installed apps carry a
            small copy of the world basemap for use without signal, which a browser tab can’t. When
            any of this changes, it is published here first.
          </p>
        </PageSection>
        <PageSection heading="A correction, or a licensing question">
          <p>
            Both go to <a href={`mailto:${CONTACT_EMAIL}`}>{CONTACT_EMAIL}</a>. A wrong credit is a
            defect, and we would rather hear of it than find it.
          </p>
        </PageSection>
      </SitePage>
      <NextLinksSection links={NEXT} />
      <SafetyNoticeSection>
        Naming a source is not vouching for it. These offices publish the best that they have, when
        they have it. A chart or a forecast can be out of date or incomplete while every credit on
        this page is right.
      </SafetyNoticeSection>
    </>
  );
}

/**
 * A pair rather than an object, which keeps the long lists above readable. The labels are for the
 * reader and the editor only: both parts are plain strings, so the compiler can't notice if they
 * are swapped, and the explanation would then come out in bold. Being a type, it can be used above
 * its declaration.
 */
type Statement = readonly [lead: string, rest: string];

/**
 * Draws both HEARD_ON_BOARD and ABSENCES. The space between the bold lead and the rest is written
 * here, so the texts need none at their edges. Keys come from the lead, which has to be unique
 * within one list but may recur in the other, since each call makes its own list. The order is
 * kept as given.
 */
const Statements = ({ statements }: { statements: readonly Statement[] }) => (
  <ul>
    {statements.map(([lead, rest]) => (
      <li key={lead}>
        <strong>{lead}</strong> {rest}
      </li>
    ))}
  </ul>
);

/** Row by row: of chart data, and of the map under it. */
const DISTINCTION: readonly (readonly ReactNode[])[] = [
  [
    'What it is',
    'Soundings, depth areas and contours, hazards, aids to navigation and the coastline as charted.',
    'Land, roads, names of places and land cover: the picture that the chart lies on.',
  ],
  [
    'Where it may come from',
    <>
      <strong>Only the issuing hydrographic office.</strong> No exceptions, ever.
    </>,
    'Open data and map providers, under the terms recorded here.',
  ],
  [
    'Can it paint water?',
    'Yes — that is its job.',
    <>
      <strong>Never the chart's.</strong> Only water that no chart covers: lakes and rivers in a
      colour that is no charted blue, or the photograph of DUDAriva’s satellite view.
    </>,
  ],
  ...(HAS_PLATFORM
    ? [
        [
          'Returned by the API?',
          'Yes, carrying the source cell it came from.',
          <>
            <strong>Never.</strong> Rendering only.
          </>,
        ],
      ]
    : []),
];

/**
 * One layout for the four registers, so a field added to the entries has to be shown only here.
 * The key joins dataset and origin because a name alone may recur: entries called "Tides" from
 * offices A and B would get the keys "Tides A" and "Tides B". The pair has to be unique within a
 * register. Name, origin and blurb stand as text of the article, while coverage and surfaces are
 * labelled pairs in a description list. An empty register would leave an empty box, without any
 * message.
 */
const DatasetTable = ({ sources }: { sources: readonly DatasetEntry[] }) => (
  <div className={styles.register}>
    {sources.map(({ dataset, origin, coverage, surfaces, blurb }) => (
      <article key={`${dataset} ${origin}`}>
        <h3>{dataset}</h3>
        <p className={styles.origin}>{origin}</p>
        <p>{blurb}</p>
        <dl>
          <div>
            <dt>Coverage</dt>
            <dd>{coverage}</dd>
          </div>
          <div>
            <dt>Appears on</dt>
            <dd>{surfaces}</dd>
          </div>
        </dl>
      </article>
    ))}
  </div>
);
