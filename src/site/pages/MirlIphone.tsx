/*
 * Renders the product page for the phone from fixed content. Module constants hold the cards, rows
 * and links, and the component hands them to shared layout pieces, with the longer prose written
 * straight into the JSX. The component takes no props and keeps no state, so its output changes
 * only when these constants or the imported ones do. The closing list of names is the one part
 * built here from shared capability data, so a capability added there appears on this page without
 * an edit.
 */
import { Link } from 'react-router';
import { APP_STORE_URL } from '../addresses/site-links.ts';
import { buttonClass } from '../ui/Button.tsx';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid, type PageCard } from './common/CardGrid.tsx';
import { CAPABILITY_GROUPS, PLATFORM_ONLY_CAPABILITIES } from './common/capabilities.ts';
import { ONBOARDING_NOTE } from './common/onboarding-note.ts';
import { PageBody, PageHead, PageSection } from './common/SitePage.tsx';
import { StatementList, type StatementRow } from './common/StatementList.tsx';
import { SurfaceNav } from './common/SurfaceNav.tsx';
import { surfacePageMeta } from './common/surface-pages.ts';
import { WarningFigure } from './common/WarningFigure.tsx';
import { ChartBackdrop } from './live-charts/ChartBackdrop.tsx';
import styles from './mirl/NameLists.module.css';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

/**
 * Serves both the page metadata and the `current` prop of `SurfaceNav`, so the two can't drift
 * apart. Other pages link here with their own literal '/mirl/iphone', and a new path has to be
 * entered there as well.
 */
const PATH = '/mirl/iphone';
/**
 * Built once when the module loads, not in the component, so each render passes the same object to
 * `usePageMeta`. Title and description are plain literals here and don't follow the platform lists
 * that the overview page builds its title from.
 */
const META = surfacePageMeta(PATH, 'iPhone', {
  title: 'DUDAriva for iPhone — official charts, offline',
  description:
    'DUDAriva on the phone: official NOAA charts for US waters, a whole region offline, and a barometer the phone already has.',
});

/**
 * The figures in these texts, 44 points for a control and eight hours for a Lock Screen card, are
 * claims about the app typed in by hand. Nothing ties them to the app's own values, so a change
 * there needs an edit here. `readonly` stops a change to the array at compile time only, which
 * matters because the array is exported and shared by whoever imports it.
 */
export const HELM_POINTS: readonly PageCard[] = [
  {
    name: 'Ordered by where your thumb is',
    blurb:
      'The most urgent panel stands nearest to your thumb, so you reach the alerts without looking and without a second hand. You can order them anew.',
  },
  {
    name: 'Nothing you need is smaller than your finger',
    blurb:
      'Every control that does something is at least 44 points wide and high, and the waypoints on the chart are larger still. We assume a wet hand on a heeled deck.',
  },
  {
    name: 'The barometer is the phone’s own',
    blurb:
      'iPhones carry a pressure sensor: the one weather instrument aboard that needs no signal and no station ashore. The app reads it directly and keeps its history on the phone.',
  },
  {
    name: 'It keeps reporting from the Lock Screen',
    blurb:
      'While a passage records, a live card carries it on the Lock Screen and in the Dynamic Island. iOS ends such a card after eight hours, so the app replaces it, and says so when there will be none.',
  },
];

/**
 * Each row splits a claim into what is concerned, what it does and the reason for it. The rows
 * don't stand in the order of giving way: the legend comes second here, yet its text says that it
 * shrinks first. By the limits stated, text set at 10 points could go down to 7 in the instrument
 * values and to 6 in the legend, while the disclaimer stays at 10. The percentages are literals
 * and have to be kept in step with the app by hand.
 */
export const GIVE_WAY_ORDER: readonly StatementRow[] = [
  {
    subject: 'The instrument values',
    says: 'They shrink, down to 70 %, and never wrap to a second line.',
    why: 'Four readings across a narrow phone are the point of this row. A wrapped one would make it taller, and the chart smaller, just while you read it.',
  },
  {
    subject: 'The soundings legend',
    says: 'It shrinks further, to 60 %, and is the first to do so.',
    why: 'It names the unit of the depths. That matters less than the line below it, so it is spent first.',
  },
  {
    subject: 'The non-SOLAS disclaimer',
    says: 'It does not shrink, at all, on any screen.',
    why: 'It keeps its size while everything around it gives way, and the whole footer ignores taps, so no gesture makes it smaller. A disclaimer that shrinks under pressure is gone when the screen is busiest.',
  },
];

/**
 * The onward links leave out this page itself. The targets are literal paths that nothing here
 * checks, so a renamed route has to be changed in this list too.
 */
const NEXT: readonly NextLink[] = [
  {
    to: '/mirl',
    label: 'What DUDAriva is',
    blurb: 'The case for official charts, and what the app refuses to tell you, on every surface.',
  },
  {
    to: '/navigational-charts',
    label: 'The charts it draws',
    blurb:
      'Official NOAA cells as vector data, a whole region offline, and a legend for every symbol.',
  },
  {
    to: '/mirl/ipad',
    label: 'On a bigger screen',
    blurb:
      'The same build on iPad, and the one fact to check first: Wi-Fi-only models have no GPS receiver.',
  },
];

/**
 * Puts the shared groups first and adds one more group at the end. The added object has a title
 * and items but no `intro`, so code that walks this list can rely on those two fields alone.
 * Titles become React keys below, so the added title must differ from each shared one. Nothing is
 * filtered by where a capability runs, in contrast to the overview page. A capability that stood
 * in a shared group and among the platform-only ones would be printed twice, since ids need to be
 * unique only within their own list.
 */
const NAME_LISTS = [
  ...CAPABILITY_GROUPS,
  { title: 'On the phone itself', items: PLATFORM_ONLY_CAPABILITIES },
];

/**
 * The hook is called first and without a condition, as React requires of hooks. The store button
 * is a plain anchor because its target lies outside the router, while `Link` changes the page
 * without a full load. The store button and the text about the App Store build are unconditional
 * here: this page doesn't read `HAS_PHONE_APP`, so turning that flag off leaves them as they are.
 * The nested `map` calls turn each group into a heading with a list, and a group without items
 * would still show its heading above an empty list.
 */
export default function MirlIphonePage() {
  usePageMeta(META);
  return (
    <>
      <ChartBackdrop>
        <PageHead
          eyebrow="For iPhone"
          title="DUDAriva on the phone"
          lead="Official charts for US waters, a whole region offline, and an app made for one hand on a wet deck."
        >
          <a href={APP_STORE_URL} className={buttonClass('filled')}>
            Download on the App Store
          </a>
          <Link to="/mirl" className={buttonClass('outline')}>
            What DUDAriva is
          </Link>
        </PageHead>
      </ChartBackdrop>
      <PageBody>
        <PageSection eyebrow="At the helm" heading="Built for the screen you already have out">
          <p>
            The phone isn’t the small version of the app. It is the one in your pocket when the wind
            gets up, and that decided several things from the start.
          </p>
          <CardGrid cards={HELM_POINTS} />
        </PageSection>
        <PageSection
          eyebrow="When the screen runs out"
          heading="What gives way, and what never does"
        >
          <p>
            An upright phone is the narrowest screen that DUDAriva draws on, and the chart’s footer
            has more to say than fits. Most apps cut off whatever comes last. Here the lines have a
            rank.
          </p>
          <StatementList rows={GIVE_WAY_ORDER} />
        </PageSection>
        <PageSection
          eyebrow="The oldest instrument aboard"
          heading="A barometer that works with no signal"
        >
          <p>
            Buoy observations and tide predictions need a connection, or must have been fetched
            before. The phone’s pressure sensor needs neither, so past coverage it is the only sign
            of the weather left. The app reads it directly, keeps its history on the phone, and
            shows the change of the last hour beside the three-hour tendency, as a weather office
            states it.
          </p>
          <p>
            It fills in nothing that it hasn’t measured. After a week ashore there is no tendency
            until the phone has recorded enough, and the app says that the reading isn’t available
            yet rather than draw a trend from two points.
          </p>
          <WarningFigure quote="A rising barometer is not an all-clear">
            Pressure is an observation about the air, and is reported as one. The app doesn’t turn a
            trend into a forecast, and it has no colour for good news anywhere.
          </WarningFigure>
        </PageSection>
        <PageSection eyebrow="Where it actually is" heading="On the App Store, and young">
          <p>
            Anyone can install it. It is new, and was tried on a small number of boats: those of the
            people who build it, and of a few sailors they know. Read its limits before you rely on
            it.
          </p>
          <p>
            One of them here and now: the anchor alarm is an ordinary iOS notification. The ringer
            switch, a Focus and Do Not Disturb all outrank it, because Apple has not granted ZAVO
            the right to override them. The app says so where you switch the alarm on. It is no
            substitute for an anchor watch.
          </p>
        </PageSection>
        <PageSection eyebrow="All of it" heading="Everything DUDAriva does, it does here">
          <p>
            The phone is the surface with nothing missing. All of this is in the App Store build
            now.
          </p>
          <div className={styles.lists}>
            {NAME_LISTS.map(({ title, items }) => (
              <section key={title}>
                <h3>{title}</h3>
                <ul>
                  {items.map(({ id, name }) => (
                    <li key={id}>{name}</li>
                  ))}
                </ul>
              </section>
            ))}
          </div>
          <p>
            Several of these exist only here. <RouteLink to="/mirl">The overview</RouteLink> says
            which, and why: an anchor watch and a barometer are things that a browser can’t be made
            to do, not things that VEVErer has yet to get to.
          </p>
        </PageSection>
        <SurfaceNav
          current={PATH}
          intro="One app, one download: the iPad build is the iPhone build. The browser and the desktop are clients of their own. Each card says where it stands."
        />
      </PageBody>
      <NextLinksSection links={NEXT} />
      <SafetyNoticeSection>{ONBOARDING_NOTE}</SafetyNoticeSection>
    </>
  );
}
