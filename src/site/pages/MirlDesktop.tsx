import { listed } from '../../lib/listed.ts';
import { DESKTOP_DOWNLOAD_URLS } from '../addresses/site-links.ts';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid, type PageCard } from './common/CardGrid.tsx';
import { DESKTOP_SYSTEMS } from './common/desktop-downloads.ts';
import { PageBody, PageHead, PageSection } from './common/SitePage.tsx';
import { StatementList, type StatementRow } from './common/StatementList.tsx';
import { SurfaceNav } from './common/SurfaceNav.tsx';
import { HAS_PHONE_APP } from './common/site-map.ts';
import { surfacePageMeta } from './common/surface-pages.ts';
import { WarningFigure } from './common/WarningFigure.tsx';
import styles from './mirl/DesktopDownloads.module.css';
import { DesktopDownloads } from './mirl/DesktopDownloads.tsx';
import { NMEA_2000_RELEASED } from './mirl/pi-requirements.ts';
import { RaspberryPiSection } from './mirl/RaspberryPi.tsx';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

const PATH = '/mirl/desktop';
const SYSTEMS = listed(DESKTOP_SYSTEMS);
const HAS_PI_BUILD = DESKTOP_DOWNLOAD_URLS.linuxArm64 !== '';
const HAS_MAC = DESKTOP_SYSTEMS.includes('macOS');
const META = surfacePageMeta(PATH, 'Desktop', {
  title: 'DUDAriva for desktop — planning, not navigation',
  description: `A desktop DUDAriva client for ${SYSTEMS}, for planning on a big screen: chart study and GPX today. Early, and it will never be a navigation instrument — not even with the boat’s own GPS connected.`,
});

export const DESKTOP_USES: readonly PageCard[] = [
  {
    name: 'Building a route',
    blurb:
      'Lay the legs with a pointer and a keyboard, on a screen that shows the whole passage and the pilotage at both ends.',
  },
  {
    name: 'Reading the chart properly',
    blurb:
      'Study the official cells as you study a paper chart: follow a channel, look up a symbol, compare two approaches side by side.',
  },
  {
    name: 'The log, after the fact',
    blurb:
      'Read your passages back on a larger screen than a phone’s. It is the one part of sailing that a laptop is plainly better at.',
  },
  {
    name: 'Getting data in and out',
    blurb:
      'A plotter’s GPX, a route that the club suggests, a friend’s track: on the machine where your files already are.',
  },
];

export const LAPTOP_NEVER: readonly PageCard[] = [
  {
    name: 'Knowing where it is by itself',
    blurb:
      'No Mac has a satellite receiver, and most Windows and Linux machines have none. What they work out from the Wi-Fi nearby tells the town, not the distance off a ledge. A real position comes from the boat’s instruments: an NMEA 0183 feed on her network, a USB GPS, a Signal K server or, in the Linux build, her NMEA 2000 network.',
  },
  {
    name: 'Watching while you are not',
    blurb:
      'Anchor, grounding and wake alarms need a device that stays awake for hours. A laptop sleeps once it is shut and stowed. That goes for this client’s AIS alarm too: it sounds only while the machine is awake with the app open.',
  },
  {
    name: 'Being aboard',
    blurb:
      'It is no marine instrument and won’t become one: not waterproof, not readable in the sun, lost without shore power, and not made for a wet cockpit at fifteen degrees.',
  },
];

const LINUX_UPDATES =
  'Linux is signed, so a copy can check the next release before it installs it; a copy from before signing never checks, and you replace it by hand, once.';

export const SETTLED_DECISIONS: readonly StatementRow[] = [
  {
    subject: 'It is not a navigator',
    says: 'No grounding alerts and no anchor alarm. It reads a position from the boat’s own instruments and logs the passage, and is still nothing to steer by.',
    why: 'A desktop client in the shape of a navigator would be the most dangerous thing on this site. A Mac’s Wi-Fi position is good to about a hundred metres, where an anchor watch needs tens. The boat’s instruments do better, but theirs is the word of a receiver we don’t know, over a network without any sign-in, so no alarm switches on merely because a feed is there. A log is no alarm: where the feed stops, the record keeps the gap, and the passage stays on the machine. The accuracy is always shown, and every figure that the client can’t stand behind is withheld, the accuracy too where a feed states none.',
  },
  HAS_MAC
    ? {
        subject: 'Three platforms, and they are not equal',
        says: `macOS is signed, notarised and updates itself. ${LINUX_UPDATES} Windows is unsigned and doesn’t update itself yet.`,
        why: 'By its signature a build knows its successor. One without refuses to update and says so in its menu, and Windows warns you before it runs. We offer these builds early and say how they differ.',
      }
    : {
        subject: 'It knows its successor',
        says: LINUX_UPDATES,
        why: 'By its signature a build knows the next one. One without refuses to update and says so in its menu.',
      },
  {
    subject: 'It exists now, and it is early',
    says: `${HAS_MAC ? 'On macOS it is signed, notarised and updates itself, and its' : 'Its'} low version number is an honest one.`,
    why: `${HAS_MAC ? 'It opens on any Mac and' : 'It'} looks for updates when it starts. It shows a live position from the instruments and records it in the log. There is still no anchor alarm: that doesn’t follow from a position arriving.`,
  },
  {
    subject: 'The same account, the same charts',
    says: 'Your DUDAriva sign-in, and the same official cells.',
    why: 'There is no second identity to keep. The charts come from the hydrographic office that issues them, by way of our chart service, and carry their own attribution and age.',
  },
];

const NEXT: readonly NextLink[] = [
  {
    to: '/mirl/ipad',
    label: 'The big screen that exists',
    blurb:
      'An iPad is the large chart that can go along, and its cellular models know where they are.',
  },
  {
    to: '/mirl/iphone',
    label: 'DUDAriva on the phone',
    blurb: 'With the position and the alerts that a laptop can’t have.',
  },
  {
    to: '/navigational-charts',
    label: 'The charts it draws',
    blurb: 'Official NOAA cells as vector data, and a legend for every symbol on the screen.',
  },
  {
    to: '/mirl',
    label: 'What DUDAriva is',
    blurb: 'The case for official charts, and what the app refuses to tell you, wherever it runs.',
  },
];

export default function MirlDesktopPage() {
  usePageMeta(META);
  return (
    <>
      <PageBody>
        <div className={styles.opening}>
          <PageHead
            eyebrow="For the desktop"
            title="A desk is for planning"
            lead={`A DUDAriva client for the half of sailing that happens at a desk, on ${SYSTEMS}. It is early, and nothing to navigate by.`}
          />
          <DesktopDownloads />
          {HAS_PI_BUILD && (
            <p className={styles.note}>
              On a Raspberry Pi, <a href="#raspberry-pi">check the requirements first</a>: a 32-bit
              system and a missing FUSE 2 both fail looking like a bad download.
            </p>
          )}
        </div>
        <PageSection
          eyebrow="Before anything else"
          heading="A desk does not know where it is by itself"
        >
          <WarningFigure quote="Almost no computer has a GPS receiver">
            No Mac has one, and most Windows and Linux machines have none; some tablets, and laptops
            with a modem, do. All of them still offer applications a position worked out from the
            Wi-Fi nearby: an answer the size of a town that looks like a fix.
          </WarningFigure>
          <p>
            The danger is alongside. Among a marina’s networks a laptop shows a convincing position.
            Once the boat leaves they are gone, and what stays is nothing, or a last position that
            doesn’t say how old it is.
          </p>
          <p>
            An iPad without a GPS says no. A desktop machine says yes, badly. So the client shows
            the accuracy beside the position, never says what lies ahead on the chart, and raises no
            alarm but the one on the closest approach of AIS vessels, which tells you when it can’t
            work.
          </p>
          <p>
            A real position comes from the boat: an NMEA 0183 feed on her network, a USB GPS, or a
            Signal K server aboard, which states no accuracy, so none is drawn. A feed that stops
            shows as stopped within seconds.{' '}
            {NMEA_2000_RELEASED && (
              <>
                The Linux build can also read the boat’s NMEA 2000 network, where it only listens
                {HAS_PI_BUILD && (
                  <>
                    ; <a href="#raspberry-pi">the Raspberry Pi section</a> says what that needs
                  </>
                )}
                .{' '}
              </>
            )}
            The source changes, the refusals don’t: the position is the word of a receiver that we
            don’t know.
          </p>
          <p>
            With AIS on the instruments, vessels are drawn as they report themselves, and AIS aids
            to navigation, virtual ones too, as broadcasts and never as charted aids. A tab at the
            left edge of the chart ranks every vessel heard by its closest point of approach, the
            time to it, range and true bearing. One that closes inside 0.5 nautical miles and 10
            minutes, or inside limits of your own, sets off an alarm that you see and hear. Two
            boats that barely move set off none: at anchor, a neighbour who drags may come without a
            sound.
          </p>
          <p>
            All of it is worked out on your machine, from the reports and from the boat’s own
            position, course and speed. Nobody can warn you of a vessel that is silent or wasn’t
            heard. The tab says when it can’t work, and a watch that stops sounds “WATCH LOST”. Your
            own boat is left out by the MMSI that you enter in the tab, or else by the one in your
            profile, when profile sync is on. We supply no AIS data, and none is stored, synced or
            sent. All this was tried on recorded traffic and simulated vessels, not yet with a real
            receiver. It is situational awareness: not collision avoidance, not primary navigation,
            not an ECDIS, not SOLAS-compliant. Keep a lookout.
          </p>
        </PageSection>
        <PageSection
          eyebrow="What it is for"
          heading="The half of sailing that happens sitting down"
        >
          <p>
            All four of these work today, and none of them needs the machine to know where it is.
          </p>
          <CardGrid cards={DESKTOP_USES} />
          <p>
            A plan made here is a plan, not a checked passage. Nothing on a screen relieves you of
            reading the official chart for the water ahead.
          </p>
        </PageSection>
        <PageSection eyebrow="Already settled" heading="Four decisions, made before the product">
          <p>
            The client is built inside these. The third is the honest answer to how finished it is.
          </p>
          <StatementList rows={SETTLED_DECISIONS} />
        </PageSection>
        <PageSection eyebrow="The honest part" heading="What a laptop will never do">
          <p>
            “Later” and “never” are different promises. These three are on no roadmap, because a
            laptop can’t do them.
          </p>
          <CardGrid cards={LAPTOP_NEVER} />
          <p>
            If you need any of them, and under way you need all three, you need the app on a device
            that goes along.
          </p>
        </PageSection>
        {HAS_PI_BUILD && <RaspberryPiSection />}
        <SurfaceNav
          current={PATH}
          intro={`${HAS_PHONE_APP ? 'iPhone and iPad are one app, in one download. ' : ''}VEVErer, the browser client, is live on the same account. This client is early${HAS_MAC ? ': signed and notarised on macOS, signed on Linux, unsigned on Windows' : ''}. Without the boat’s own instruments it doesn’t know where she is.`}
        />
      </PageBody>
      <NextLinksSection heading="What you can use today" links={NEXT} />
      <SafetyNoticeSection>
        A bigger screen changes nothing about that. A plan drawn at a desk is checked against the
        official chart for the water that you enter: by you, aboard, before it matters.
      </SafetyNoticeSection>
    </>
  );
}
