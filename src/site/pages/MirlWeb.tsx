/*
 * Renders the page for the browser client from fixed rows and links, with its limits taken from
 * the shared capability module. The component has no props or state and tests no platform flag
 * itself. Its content keeps two kinds of gap apart: what is still to come stands in the opening
 * prose, and what a browser can't do at all stands in the shared list. A new text has to go to the
 * right side of that line.
 */
import { Link } from 'react-router';
import { buttonClass } from '../ui/Button.tsx';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid } from './common/CardGrid.tsx';
import { BROWSER_LIMITS } from './common/capabilities.ts';
import { PageBody, PageHead, PageSection } from './common/SitePage.tsx';
import { StatementList, type StatementRow } from './common/StatementList.tsx';
import { SurfaceNav } from './common/SurfaceNav.tsx';
import { SURFACES_INTRO } from './common/site-map.ts';
import { surfacePageMeta } from './common/surface-pages.ts';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

/**
 * Goes into the metadata and into `SurfaceNav` as the current page, so both follow a change made
 * here.
 */
const PATH = '/mirl/web';
/**
 * Created once at module load and reused by every render. The description repeats claims that the
 * page body makes about offline regions and the anchor alarm, so edit the two together.
 */
const META = surfacePageMeta(PATH, 'Web', {
  title: 'VEVErer — the browser client',
  description:
    'VEVErer is the browser chart surface for DUDAriva, live on the same account, with official charts, offline regions, waypoints, the logbook, tides and conditions in a browser. It will not claim an anchor alarm a browser cannot guarantee.',
});

/**
 * The first row describes a state that can change: which records can be edited in the browser and
 * which sync only from the app. Its reason gives the order to keep, which is to settle the
 * conflicts of a record type first and open it to a second writer afterwards. When another type is
 * opened, `says` needs the update while `why` still holds.
 */
export const WEB_RULES: readonly StatementRow[] = [
  {
    subject: 'It writes where writes are settled',
    says: 'Waypoints, routes, crew and your boats can be edited here, and GPX goes in and out. Passages still sync only from the app.',
    why: 'Two clients that write the same rows fail silently: the write succeeds, the screen looks right, and the damage shows days later on another device. So each kind of record opens to a second writer only once its conflicts are settled. Where two edits really disagree, both copies stay.',
  },
  {
    subject: 'It is the same account',
    says: 'Your DUDAriva sign-in, not a second identity.',
    why: 'A separate account would be a second thing to lose, with a second password, and switches that disagree with the first. With one account the browser gets just what the same rules grant the phone.',
  },
  {
    subject: 'It refuses verdicts',
    says: 'It states what is charted and what was measured, and never that water is safe, clear or good.',
    why: 'Such a word is a judgement that the data doesn’t support. An empty chart and safe water are different facts.',
  },
];

/**
 * Shown under the heading "What you can use today", so an entry here should lead to something that
 * is already available.
 */
const NEXT: readonly NextLink[] = [
  {
    to: '/mirl/iphone',
    label: 'DUDAriva on the phone',
    blurb: 'The app, with the alerts that a browser can’t have.',
  },
  {
    to: '/navigational-charts',
    label: 'The charts both draw',
    blurb: 'Official NOAA cells as vector data, and a legend for every symbol on the screen.',
  },
  {
    to: '/mirl',
    label: 'What DUDAriva is',
    blurb: 'The case for official charts, and what the app refuses to tell you, wherever it runs.',
  },
];

/**
 * Unlike the two pages above, this one puts `PageHead` inside `PageBody` and uses no
 * `ChartBackdrop`.
 */
export default function MirlWebPage() {
  usePageMeta(META);
  // The sentence before the cards promises "not ever", so `BROWSER_LIMITS` may hold permanent
  // limits alone; a feature that is merely unfinished would make that sentence untrue. The safety
  // notice has its own wording in place of the shared `ONBOARDING_NOTE`, because it describes a
  // disclaimer that is part of the page and can't be dismissed, not a step the user takes. An edit
  // to the shared note therefore doesn't reach this page.
  return (
    <>
      <PageBody>
        <PageHead
          eyebrow="For the web"
          title="The chart, in a browser"
          lead="VEVErer is here now, on the same DUDAriva account. It is narrower than the app by choice, and this page says where its edges are."
          note="Sign in with your DUDAriva account."
        >
          <Link to="/app/chart" className={buttonClass('filled')}>
            Open the chart
          </Link>
        </PageHead>
        <PageSection heading="What it is">
          <p>
            The same official charts that DUDAriva draws, in a browser, on the machine that is
            already open. Who issued a chart and how current it is comes with the chart itself. Sign
            in, and the chart is there.
          </p>
          <p>
            It isn’t a port of the app. A region that you downloaded draws without a signal, and
            waypoints, routes, the logbook, tides, buoy conditions and GPX are all here. You draw a
            route and follow it, and record a passage and read it back. What is still the app’s
            alone are legs that begin by themselves and passages that travel between your devices:
            gaps that we track, not decisions. The <RouteLink to="/mirl">overview</RouteLink> lists
            everything with where it runs.
          </p>
        </PageSection>
        <PageSection eyebrow="Already settled" heading="The rules it is built inside">
          <p>These are no features. Whatever is added has to keep to them.</p>
          <StatementList rows={WEB_RULES} />
        </PageSection>
        <PageSection eyebrow="The honest part" heading="What a browser will never do">
          <p>
            “Not yet” and “not ever” are different promises. A browser can’t do these, so VEVErer
            won’t offer them however finished it gets.
          </p>
          <CardGrid cards={BROWSER_LIMITS} />
          <p>If you need any of them, you need the app, on a device that goes with you.</p>
        </PageSection>
        <SurfaceNav current={PATH} intro={SURFACES_INTRO} />
      </PageBody>
      <NextLinksSection heading="What you can use today" links={NEXT} />
      <SafetyNoticeSection>
        On VEVErer the disclaimer is in the page before any script runs, and no control dismisses
        it: the browser’s form of the step that the app makes you take.
      </SafetyNoticeSection>
    </>
  );
}
