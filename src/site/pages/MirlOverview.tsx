/*
 * Renders the main product page, whose content depends on two flags from the site map, one for the
 * phone app and one for the desktop client. The flags are read at two moments: while the module
 * loads, for the metadata and the list of cards, and again at render, for the buttons, paragraphs
 * and capability labels. They therefore need their final value before this module is evaluated, or
 * the halves would disagree. The rest is fixed content passed to shared layout components.
 * `Capabilities` is a constant declared below the page component, which works because it is first
 * used at render, after the whole module has run.
 */
import { Link } from 'react-router';
import { listed } from '../../lib/listed.ts';
import { APP_STORE_URL } from '../addresses/site-links.ts';
import { buttonClass } from '../ui/Button.tsx';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid, type PageCard } from './common/CardGrid.tsx';
import {
  CAPABILITY_GROUPS,
  type CapabilityWhere,
  WHERE_LABELS,
  WHERE_SENTENCES,
} from './common/capabilities.ts';
import { ONBOARDING_NOTE } from './common/onboarding-note.ts';
import { PageBody, PageHead, PageSection } from './common/SitePage.tsx';
import { StatementList, type StatementRow } from './common/StatementList.tsx';
import { SurfaceNav } from './common/SurfaceNav.tsx';
import {
  HAS_DESKTOP_APP,
  HAS_PHONE_APP,
  PLACES,
  PLATFORMS,
  SURFACES,
  SURFACES_INTRO,
} from './common/site-map.ts';
import {
  APP_NODE_ID,
  breadcrumbsNode,
  mobileAppNode,
  organizationNode,
  webPageNode,
} from './common/structured-data.ts';
import { PRODUCT_CRUMB, PRODUCT_IMAGE } from './common/surface-pages.ts';
import { WarningFigure } from './common/WarningFigure.tsx';
import { ChartBackdrop } from './live-charts/ChartBackdrop.tsx';
import { AirGapDiagram } from './mirl/AirGapDiagram.tsx';
import styles from './mirl/Capabilities.module.css';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

/**
 * Used for the metadata path and again for the structured-data node of the page, which have to
 * name the same address. The sibling pages spell '/mirl' out in their own links and don't follow a
 * change made here.
 */
const PATH = '/mirl';
/**
 * The web is appended after the spread, so it comes last whatever the site map lists. With
 * `PLATFORMS` holding iPhone and iPad, `listed` would receive three entries: iPhone, iPad, the
 * web. An empty `PLATFORMS` would leave the web as the single entry.
 */
const TITLE = `DUDAriva — official charts, offline, on ${listed([...PLATFORMS, 'the web'])}`;
/**
 * `PLACES` is dropped into the middle of a sentence, after "A sailing app" and before a comma. It
 * has to be a phrase that reads on from there and brings no punctuation of its own at the end.
 */
const DESCRIPTION = `A sailing app ${PLACES}, built on official hydrographic charts. Works offline, decodes what the chart means, states what it does not know, and syncs only what you switch on.`;
/**
 * The phone flag decides two things here that must agree: whether the app's node is in the list,
 * and whether the page node is given the app's id. If just one of them followed the flag, the page
 * could point at a node that isn't there. With the flag on, the list has four nodes: page, app,
 * organisation, breadcrumbs. With it off, it has three and the id is `undefined`. Spreading an
 * empty array adds no entry, whereas a bare `HAS_PHONE_APP && node` would leave `false` in the
 * list.
 */
const META = {
  path: PATH,
  title: TITLE,
  description: DESCRIPTION,
  image: PRODUCT_IMAGE,
  jsonLd: [
    webPageNode(PATH, TITLE, DESCRIPTION, HAS_PHONE_APP ? APP_NODE_ID : undefined),
    ...(HAS_PHONE_APP ? [mobileAppNode()] : []),
    organizationNode(),
    breadcrumbsNode(PRODUCT_CRUMB),
  ],
};

/**
 * These cards depend on no flag and are shown whichever clients exist. Their sentences carry their
 * own limits, such as "in US waters" or the remark that the list says when more was found than it
 * shows. Keep those limits when shortening a text, because without them the card would promise
 * more than it does now.
 */
export const CHART_FOUNDATIONS: readonly PageCard[] = [
  {
    name: 'Official charts, with their provenance',
    blurb:
      'Every cell in US waters comes from the office that issues it, with its source, edition and update number. Where we don’t publish an office, the app says so and invents no credit.',
  },
  {
    name: 'A whole region, offline',
    blurb:
      'Gigabytes of chart, not a cache of the parts you happened to open. It keeps its full symbols through days without a signal.',
  },
  {
    name: 'Charts that say how old they are',
    blurb:
      'Everything you tap ends with the issuing office and how current its cell is. An aged chart says so where you read it.',
  },
  {
    name: 'What’s around you, answered',
    blurb:
      'What lies ahead on your course and what is near a position, each with its distance and its clearance against your own safety depth. When more was found than is listed, the list says so.',
  },
];

/**
 * The `why` texts defend showing less over showing something wrong. For the bridge, take two spans
 * charted at 10 and 20 metres: an average of 15 would overstate the first by 5 and understate the
 * second by 5, so each span stands for itself. For the radar reflector, the two quoted messages
 * separate data that is not carried at all from a value left blank for one aid, and neither may be
 * read as "there is none". The rows that begin with "In the phone app" limit the claim to that
 * client and need those words.
 */
export const CHART_IN_WORDS: readonly StatementRow[] = [
  {
    subject: 'A light',
    says: 'Its character in plain words, its colour and sectors, and a lamp that flashes the charted rhythm at the charted period.',
    why: 'Not raw codes like LITCHR 2, SIGGRP (2), COLOUR 3, and no period to count against a watch. Where the chart contradicts itself, no rhythm is drawn rather than a guessed one.',
  },
  {
    subject: 'A bridge',
    says: 'In the phone app, “Charted clearance (this span)” first, then the clearances of the other spans, each for itself.',
    why: 'One bridge is many objects on the chart, and their clearances can differ by ten metres. One averaged number would be wrong for most of the bridge.',
  },
  {
    subject: 'A radar reflector',
    says: 'In the phone app, “Not carried in ZAVO’s chart data here”, or “Not stated for this aid”, which is something else.',
    why: 'Charts hardly ever fill this in, so its absence says nothing. To print “no radar reflector” would be a false statement about an aid to navigation.',
  },
];

/**
 * Held apart from the array below so that it can be included or left out as a whole. It is the one
 * card on this page that sets `wide`, and its text is far longer than the others. The feature and
 * its limits share a single string, so the card can't be shown without saying that the data is
 * unchecked, that a silent vessel doesn't appear and that a lookout is still needed. The
 * statements about which clients have it, and about trials with a real receiver, are literals to
 * be updated by hand.
 */
const OTHER_VESSELS: PageCard = {
  name: 'Other vessels, from your own AIS',
  wide: true,
  blurb:
    'On the desktop client only: when the boat’s instruments carry AIS, the chart draws the vessels that the receiver hears, as they report themselves, and AIS aids as broadcasts, never as charted aids. A tab lists each vessel’s closest point of approach, the time to it, range and bearing, and sounds an alarm at limits that you set. ZAVO supplies and checks none of this. A vessel that doesn’t transmit, or wasn’t heard, isn’t shown. Nothing received is stored, synced or sent. It has not been tried with a real AIS receiver yet. It is situational awareness: not collision avoidance, not for primary navigation, not an ECDIS, not SOLAS-compliant. Keep a lookout. It isn’t on iPhone or iPad yet, and not on Android or in the browser.',
};

/**
 * The conditional spread at the end runs once, when the module loads. With the desktop flag on
 * there are five cards and the AIS card is last; with it off there are four, and the empty array
 * leaves no gap or `false` entry for `CardGrid` to handle.
 */
export const ON_THE_WATER: readonly PageCard[] = [
  {
    name: 'Passages',
    blurb:
      'A recording keeps the track, the distance, the time and the speed over ground, with room for the log, the weather and your notes.',
  },
  {
    name: 'Waypoints and routes',
    blurb:
      'Waypoints strung into legs, with bearing, distance and cross-track. A route that you send to a confirmed crew member arrives in the phone app labelled “drawn for another boat, not yours”.',
  },
  {
    name: 'Tides',
    blurb:
      'NOAA predictions for US waters, worked out on your device so that they need no signal. A station that is far away says how far.',
  },
  {
    name: 'Conditions and pressure',
    blurb:
      'Observations from the nearest buoys, each with its distance and its time, and the trend of the phone’s own barometer.',
  },
  ...(HAS_DESKTOP_APP ? [OTHER_VESSELS] : []),
];

/**
 * The sentences in quotation marks are given as the app's own wording, but they are copied and not
 * imported. If the app's message changes, the quotation has to be changed here too. These cards
 * follow the air-gap figure in the same section and carry on its argument: a missing input or an
 * assumption is named, not hidden.
 */
export const WILL_NOT_TELL: readonly PageCard[] = [
  {
    name: 'It does not do all-clears',
    blurb:
      'There is no colour for success. A panel with nothing flagged is a closed drawer, because an empty chart and safe water are different facts.',
  },
  {
    name: 'It names the input it is missing',
    blurb:
      '“No NOAA tide station near this bridge — air gap not computed.” You can act on that. “Unavailable” leaves you nowhere.',
  },
  {
    name: 'Its assumptions are rows, not footnotes',
    blurb:
      '“MHW — assumed; ZAVO publishes no vertical datum for this chart” stands in the same list and the same size as the numbers it qualifies.',
  },
  {
    name: 'It does not know what is in the way',
    blurb:
      'On the way to a mark you get bearing, distance and cross-track, and in as many words that nobody checked what lies between.',
  },
];

/**
 * The link to the phone page isn't tied to `HAS_PHONE_APP`, so it stays in the list when the store
 * button in the header is replaced by the sign-up link.
 */
const NEXT: readonly NextLink[] = [
  {
    to: '/navigational-charts',
    label: 'The charts underneath',
    blurb:
      'What makes them charts and not pictures, the ways to draw them, and a legend for every symbol.',
  },
  {
    to: '/mirl/iphone',
    label: 'On the phone',
    blurb:
      'What the phone’s shape decided: panels in reach of a thumb, its own barometer, and what gives way on a narrow screen.',
  },
  {
    to: '/trust',
    label: 'Why you should believe any of this',
    blurb:
      'Where the chart data comes from, what is never done to it, and what “situational awareness only” rules out.',
  },
];

/** The product: what it does, where each part of it runs, and where it stops. */
export default function MirlPage() {
  // `META` is a module constant, so every render passes the same object and a comparison by
  // reference finds no change. The call stands before the `return` and outside any condition, as
  // the rules of hooks demand.
  usePageMeta(META);
  // With the phone flag on, the main button is a plain anchor to the store; with it off, it is a
  // router link to '/signup', so the header has a filled button either way. The sentence about
  // unequal surfaces hangs on the same flag as the labels in `Capabilities`, because it speaks of
  // what each line says there. `SurfaceNav` gets no `current` here, since this page stands above
  // the single surfaces. The explicit `{' '}` before the privacy link is needed because JSX drops
  // a space at a line break, which would join "the" to the link text.
  return (
    <>
      <ChartBackdrop>
        <PageHead
          eyebrow={`For ${listed(SURFACES.map(({ name }) => name))}`}
          title="DUDAriva"
          lead="The official chart, whole regions offline, explained in plain language, and honest about what it does not know."
        >
          {HAS_PHONE_APP ? (
            <a href={APP_STORE_URL} className={buttonClass('filled')}>
              Download on the App Store
            </a>
          ) : (
            <Link to="/signup" className={buttonClass('filled')}>
              Start with DUDAriva
            </Link>
          )}
          <Link to="/app/chart" className={buttonClass('outline')}>
            Open in this browser
          </Link>
        </PageHead>
      </ChartBackdrop>
      <PageBody>
        <SurfaceNav intro={SURFACES_INTRO} />
        <PageSection eyebrow="What it does" heading="The whole of it, and where each part runs">
          {HAS_PHONE_APP && (
            <p>The surfaces are not equal yet. Each line says where it works today.</p>
          )}
          <Capabilities />
          {HAS_DESKTOP_APP && (
            <p>
              The desktop client has no column here, because it is early. What it is for, and what
              it can never be, is on <RouteLink to="/mirl/desktop">its own page</RouteLink>.
            </p>
          )}
        </PageSection>
        <PageSection heading="The charts underneath">
          <p>
            DUDAriva draws no sea of its own. It shows the official electronic charts that
            professionals carry, from the hydrographic offices that issue them.
          </p>
          <CardGrid cards={CHART_FOUNDATIONS} />
          <p>
            <RouteLink to="/navigational-charts">
              The charts in full — portrayal styles, offline, and a legend for every symbol
            </RouteLink>
          </p>
        </PageSection>
        <PageSection eyebrow="Tap anything" heading="The chart, in words">
          <p>
            An electronic chart is a database. Most apps show its raw codes, or quietly drop what
            they can’t draw. DUDAriva reads them out in plain language, and takes the same care with
            what the chart never filled in.
          </p>
          <StatementList rows={CHART_IN_WORDS} />
        </PageSection>
        <PageSection heading="On the water">
          <CardGrid cards={ON_THE_WATER} />
        </PageSection>
        <PageSection heading="Sailing with crew">
          <p>
            Connect with the people you sail with, add them to a passage, and share a plan before
            you leave the dock. Each side decides what it shares, and switching yours on obliges
            nobody else.
          </p>
        </PageSection>
        <PageSection eyebrow="The honest part" heading="What it will not tell you">
          <p>
            An app that answers every question is guessing at some. DUDAriva states what it observes
            and judges nothing. Where it stops, it says why.
          </p>
          <WarningFigure
            quote="Air gap — observation, not a clearance to pass"
            drawing={<AirGapDiagram />}
          >
            When you tap a bridge, these words stand above the figure, where you read them first.
            The estimate below carries its uncertainty, the datum it assumes, and what it leaves
            out: weather, surge, the river’s flow, and the heel that lowers your mast. Of an opening
            bridge the app says that the clearance when open is not available, and that you must not
            assume that it opens far enough for your rig.
          </WarningFigure>
          <CardGrid cards={WILL_NOT_TELL} />
        </PageSection>
        <PageSection eyebrow="Your data" heading="Nothing syncs until you say so">
          <p>
            Nothing that you record is uploaded until you switch it on. There is a switch for each:
            waypoints, routes, settings, the passage log, the recorded track, your profile, crew,
            the maintenance log and its photos. All of them start off. What stays off stays on your
            phone alone, and the app says plainly that losing the phone loses it.
          </p>
          <p>
            The app isn’t silent all the same. To draw a chart it sends the area you look at; to say
            what is nearby or what the tide does, it sends the position you ask about. It does so
            before you sign in, too, since there is no other way to get the chart.
          </p>
          <p>
            There is no analytics kit, no advertising kit and no tracking. Your data is not sold and
            not given to advertisers. Which switch does what, and what each one sends, is in the{' '}
            <RouteLink to="/privacy">privacy policy</RouteLink>.
          </p>
        </PageSection>
      </PageBody>
      <NextLinksSection links={NEXT} />
      <SafetyNoticeSection>{ONBOARDING_NOTE}</SafetyNoticeSection>
    </>
  );
}

/**
 * With the phone flag on, the filter lets everything through; with it off, only items marked
 * 'both' remain. Of three items, two of them 'both', the page shows three or two. The labels and
 * the legend go with the flag as well, since otherwise each line would carry the same label. A
 * group whose items are all filtered out keeps its heading and intro. `Object.keys` is typed as
 * `string[]`, so the cast is needed to index the two tables; it checks nothing at run time. The
 * legend follows the key order of `WHERE_SENTENCES`, and `data-where` gives stylesheets something
 * to select on.
 */
const Capabilities = () => (
  <div className={styles.catalogue}>
    {CAPABILITY_GROUPS.map(({ title, intro, items }) => (
      <section key={title}>
        <h3>{title}</h3>
        <p>{intro}</p>
        <dl className={styles.items}>
          {items
            .filter(({ where }) => HAS_PHONE_APP || where === 'both')
            .map(({ id, name, blurb, where }) => (
              <div key={id}>
                <dt>{name}</dt>
                <dd>{blurb}</dd>
                {HAS_PHONE_APP && (
                  <dd className={styles.where} data-where={where}>
                    {WHERE_LABELS[where]}
                  </dd>
                )}
              </div>
            ))}
        </dl>
      </section>
    ))}
    {HAS_PHONE_APP && (
      <dl className={styles.legend}>
        {(Object.keys(WHERE_SENTENCES) as CapabilityWhere[]).map((where) => (
          <div key={where}>
            <dt>{WHERE_LABELS[where]}</dt>
            <dd>{WHERE_SENTENCES[where]}</dd>
          </div>
        ))}
      </dl>
    )}
  </div>
);
