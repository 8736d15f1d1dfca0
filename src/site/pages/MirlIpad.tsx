import { Link } from 'react-router';
import { APP_STORE_URL } from '../addresses/site-links.ts';
import { buttonClass } from '../ui/Button.tsx';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid, type PageCard } from './common/CardGrid.tsx';
import { ONBOARDING_NOTE } from './common/onboarding-note.ts';
import { PageBody, PageHead, PageSection } from './common/SitePage.tsx';
import { StatementList, type StatementRow } from './common/StatementList.tsx';
import { SurfaceNav } from './common/SurfaceNav.tsx';
import { surfacePageMeta } from './common/surface-pages.ts';
import { WarningFigure } from './common/WarningFigure.tsx';
import { ChartBackdrop } from './live-charts/ChartBackdrop.tsx';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

const PATH = '/mirl/ipad';
const META = surfacePageMeta(PATH, 'iPad', {
  title: 'DUDAriva for iPad — the same app, measured',
  description:
    'DUDAriva on iPad: the same binary as the iPhone build, with chart chrome that measures its container — the footer at 1.75x and an expanded provenance rail. Note that Wi-Fi-only iPads have no GPS receiver.',
});

export const EXTRA_ROOM: readonly PageCard[] = [
  {
    name: 'The disclaimer gets bigger, first',
    blurb:
      'Once there is room, the chart’s whole footer is drawn 1.75 times as large, and the non-SOLAS line grows from 8 points to 14. Of all that a larger screen could buy, that sentence comes first.',
  },
  {
    name: 'An expanded provenance rail',
    blurb:
      'Where the chart comes from, in full and not in one line of credit. It begins with the oldest cell on the screen, because a view is only as current as its stalest part, and speaks of the cells on this screen only.',
  },
  {
    name: 'Panels that stop growing',
    blurb:
      'Panels on the chart end at 420 points, however much room there is. A row of controls never becomes a banner across the chart.',
  },
];

export const MEASURED_CASES: readonly StatementRow[] = [
  {
    subject: 'Split View',
    says: 'On half an iPad you get the phone’s compact footer, and that is right.',
    why: 'The app doesn’t ask whether it runs on an iPad. It measures its room, so a narrow half counts as narrow. Asking for the device would put 14-point lines into a 400-point column.',
  },
  {
    subject: 'Rotating the iPad',
    says: 'The room is measured again; which way up the iPad is doesn’t matter.',
    why: 'A turned iPad in Slide Over is narrow both ways. An automatic sweep goes through every width from 320 to 1366 points and checks that nothing runs over and no panel leaves its place.',
  },
  {
    subject: 'A browser window',
    says: 'The same rule holds there, unchanged.',
    why: 'A window that you drag changes its size all the time, and no name of a device describes that. What serves Split View is what a browser needs.',
  },
];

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
    to: '/mirl/iphone',
    label: 'On the phone',
    blurb:
      'The same build at the other end: panels in reach of a thumb, and what gives way when the screen runs out.',
  },
];

export default function MirlIpadPage() {
  usePageMeta(META);
  return (
    <>
      <ChartBackdrop>
        <PageHead
          eyebrow="For iPad"
          title="The same app, measured"
          lead="There is no iPad edition. This is the iPhone build, drawing more around the chart because it measured the room it was given."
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
        <PageSection eyebrow="Before anything else" heading="Check which iPad you have">
          <WarningFigure quote="No GPS on this iPad">
            Wi-Fi-only iPads have no GPS receiver at all, not a weak one. Only the cellular models
            carry one, and they need no mobile-data contract to use it. On a Wi-Fi iPad the app says
            this in as many words, and shows no empty field instead.
          </WarningFigure>
          <p>
            Without a position you still have the charts, the offline regions, everything that you
            tap and read, planning, and the log. Where the boat is, what is around her and what lies
            ahead on her course need an iPad that can tell where it is.
          </p>
        </PageSection>
        <PageSection eyebrow="On a bigger screen" heading="What the extra room is spent on">
          <p>
            Not on more panels. It goes to the two things that a phone must shorten: the safety line
            under the chart, and where the chart came from.
          </p>
          <CardGrid cards={EXTRA_ROOM} />
          <p>
            Nothing in the provenance rail is a button, and it stays away unless a chart larger than
            a phone’s still fits beside it.
          </p>
        </PageSection>
        <PageSection eyebrow="How it decides" heading="It never asks what device it is">
          <p>
            The usual way is to ask iOS whether this is an iPad, and to draw something else if so.
            DUDAriva measures the space that it was handed and decides by that number. You meet the
            difference in three places.
          </p>
          <StatementList rows={MEASURED_CASES} />
        </PageSection>
        <PageSection eyebrow="The honest part" heading="What an iPad does not get yet">
          <p>
            What stands around the chart measures its room. The rest doesn’t: there is no side pane,
            no layout in two columns, and no iPad arrangement of the screens behind the chart. That
            work is designed, not built.
          </p>
          <p>
            There are no keyboard shortcuts, nothing made for a trackpad or an Apple Pencil, and
            nothing for an external display. The automatic sweep finds nothing that runs over, but
            the round across real iPads is still to be done.
          </p>
        </PageSection>
        <PageSection heading="One app, one account">
          <p>
            There is nothing extra to find or install. One build runs on both, so charts, offline
            regions and explanations are the same. Sign in with the same account, and the waypoints,
            routes and passage log whose sync is switched on come along. What is off stays off, for
            each device and each feature, as on the phone.
          </p>
        </PageSection>
        <PageSection eyebrow="The feature set" heading="There is no iPad list to read">
          <p>
            An iPad doesn’t get less. Everything that the phone does is here: the charts and their
            explanations, the alerts, the tides, the buoys and the forecast, routes, waypoints and
            GPX, the passage log, the maintenance log, crew and boats, the widgets and the Lock
            Screen cards.
          </p>
          <p>
            A second list would soon say something else. The one that is kept is on{' '}
            <RouteLink to="/mirl/iphone">the iPhone page</RouteLink>.
          </p>
          <p>
            The one thing that isn’t the same on every iPad is a position. That is a fact about the
            hardware, and why it comes first on this page.
          </p>
        </PageSection>
        <SurfaceNav
          current={PATH}
          intro="The iPhone and iPad builds are one and the same. The browser and the desktop are clients of their own; each card says where it stands. Almost no desktop computer has a GPS, so that client gets a real position only from the boat’s own instruments."
        />
      </PageBody>
      <NextLinksSection links={NEXT} />
      <SafetyNoticeSection>{ONBOARDING_NOTE}</SafetyNoticeSection>
    </>
  );
}
