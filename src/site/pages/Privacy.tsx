import { listed } from '../../lib/listed.ts';
import { SIGN_IN_PROVIDERS, SIGN_IN_WAYS } from '../auth/sign-in-providers.ts';
import { BUILD_SETTINGS } from '../build-settings.ts';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { CardGrid } from './common/CardGrid.tsx';
import { MailTo, PolicyBox, PolicyPage, PolicySection } from './common/PolicyPage.tsx';
import { breadcrumbsNode, webPageNode } from './common/structured-data.ts';

export const PRIVACY_VERSION = '2.2';
export const PRIVACY_EFFECTIVE_DATE = 'August 28, 2026';

const PATH = '/privacy';
const TITLE = 'Privacy Policy — DUDAriva';
const DESCRIPTION =
  'How DUDAriva handles your account, your sailing data and your position. Syncing is off by default and switched on feature by feature.';
const META = {
  path: PATH,
  title: TITLE,
  description: DESCRIPTION,
  jsonLd: [
    webPageNode(PATH, TITLE, DESCRIPTION),
    breadcrumbsNode({ name: 'Privacy Policy', path: PATH }),
  ],
};

const PROVIDERS = listed(SIGN_IN_PROVIDERS.map(({ name }) => name));
const NAME_GIVER = PROVIDERS ? 'the provider gives' : 'you give';

/** What each switch uploads once it is on. */
export const SYNC_DISCLOSURES = [
  {
    name: 'Waypoints',
    sends: 'For each waypoint that you save: its name, latitude, longitude and any note.',
  },
  {
    name: 'Routes',
    sends:
      'The names of your routes, and the waypoints of each in their order. It needs waypoint sync, because a route refers to waypoints.',
  },
  {
    name: 'Settings',
    sends:
      'The app’s preferences, including your list of boats (names and dimensions) and the safety depths and air draft that you have set.',
  },
  {
    name: 'Passage log',
    sends:
      'For each passage: when it started and ended, the time zone, distance, highest and average speed over ground, duration, and your notes as captain, on the weather and in general. The names and notes of cruises, too.',
  },
  {
    name: 'Passage tracklines',
    sends:
      'The recorded track itself: for the whole passage a list of positions, each with latitude, longitude, time, speed and course over ground, and heading. It is the most detailed thing that we hold about where you have been.',
  },
  {
    name: 'Profile',
    sends:
      'Your profile photo, your MMSI if you enter one, and the qualifications that you record. You state them yourself, and nobody verifies them.',
  },
  {
    name: 'Crew',
    sends:
      'Invitations that you create, connections that you accept, the display names of both sides, and the crew of a passage. With stat sharing on, your connected crew can see the number of your passages, their total distance and time, and your highest and average speed.',
  },
  {
    name: 'Route sharing',
    sends:
      'A route plan that you share with connected crew: its name, and the latitude and longitude of each mark. It is sent to ZAVO, and that person can read it.',
  },
  {
    name: 'Maintenance log',
    sends:
      'Your maintenance entries (boat, passage, severity, tags and notes) and the photos attached to them, kept in a private folder of your own.',
  },
] as const;

/** What happens to people's data, section by section. */
export default function PrivacyPage() {
  usePageMeta(META);
  const { makerName, country, privacyEmail, securityEmail } = BUILD_SETTINGS;
  return (
    <PolicyPage
      ready="privacy"
      title="DUDAriva Privacy Policy"
      version={PRIVACY_VERSION}
      effective={PRIVACY_EFFECTIVE_DATE}
    >
      <PolicyBox heading="The short version">
        <ul>
          <li>
            <strong>DUDAriva has an account.</strong> You sign in {SIGN_IN_WAYS}. We store the email
            address, and the display name that {NAME_GIVER} us.
          </li>
          <li>
            <strong>Syncing is off until you turn it on, feature by feature.</strong> A new
            installation uploads none of your sailing data. Each kind of data has a switch of its
            own, and each is off by default.
          </li>
          <li>
            <strong>If you turn on passage syncing, we hold your track.</strong> ZAVO can then see
            where you sailed, and would have to hand it over if valid legal process compelled us.
            You can turn the switch off and delete the data.
          </li>
          <li>
            <strong>Some position information reaches us even before you sign in.</strong> Drawing a
            chart, looking up a tide and asking what is nearby tell our servers roughly where you
            are looking. See §5.
          </li>
          <li>
            <strong>No analytics, no advertising, no tracking.</strong> The App holds no kit for
            analytics, advertising, attribution or crash reports. We neither sell nor share personal
            information, and don’t track you across apps or websites.
          </li>
        </ul>
      </PolicyBox>

      <PolicySection n={1} title="Scope">
        <p>
          This policy covers every form of DUDAriva: the application for iPhone and iPad with its
          widget, the web application, the desktop application, and the account and syncing services
          behind them. “The App” means all of them. It doesn’t cover our main website and developer
          platform, which have a policy of their own, nor the services of the App Store and Google
          Play.
        </p>
        <p>
          {makerName} is the controller of your personal data. Write to{' '}
          <MailTo address={privacyEmail} />.
        </p>
      </PolicySection>

      <PolicySection n={2} title="What we never collect">
        <p>The App doesn’t collect any of these, and has no code to do it:</p>
        <ul>
          <li>
            Contacts, calendar, microphone or health data. It never asks for those permissions.
          </li>
          <li>
            The advertising identifier (IDFA or AAID). That is why you see no App Tracking
            Transparency prompt.
          </li>
          <li>
            Analytics of what you do: no screen views, taps, sessions, funnels or events of feature
            use.
          </li>
        </ul>
        <p>
          The outside software in the App is open source: the map renderer{' '}
          <a href="https://maplibre.org/" target="_blank" rel="noopener noreferrer">
            MapLibre
          </a>
          , which draws the chart, and smaller parts, all of which{' '}
          <a href="/licences.txt">this list</a> names. None of them is an analytics or an
          advertising library.
        </p>
      </PolicySection>

      <PolicySection n={3} title="Your account">
        <p>
          You sign in {SIGN_IN_WAYS}. We store your email address, the display name that{' '}
          {NAME_GIVER} us
          {PROVIDERS && ' and, where it gives one, a link to your profile picture there'}.
          {PROVIDERS.includes('Apple') &&
            ' If you hide your email address with Apple, we receive only the relay address.'}
        </p>
        <p>
          We record when you accepted the terms and this policy, and when you acknowledged that
          DUDAriva is not for primary navigation. We hold those times as long as the account exists,
          as the evidence that you were told.
        </p>
      </PolicySection>

      <PolicySection n={4} title="What syncing sends, switch by switch">
        <p>
          Your sailing data is created and kept on your device. Syncing copies it to our servers, so
          that it survives a lost phone and reaches your other devices.{' '}
          <strong>Every switch below is off until you turn it on.</strong> When you do, we record
          your consent with its time and the version of the text that you agreed to.
        </p>
        <CardGrid cards={SYNC_DISCLOSURES.map(({ name, sends }) => ({ name, blurb: sends }))} />
        <p>
          Turning a switch off stops further uploads. In the browser and on the desktop it also
          deletes what was sent from our servers; the controls in §9 delete the rest. Every synced
          record carries an identifier of the device that made it, so that changes from several
          devices can be brought together.
        </p>
      </PolicySection>

      <PolicySection n={5} title="Position information that is sent regardless">
        <p>Three things are true of any chart that comes over a network:</p>
        <ul>
          <li>
            <strong>Drawing the chart.</strong> Each request for a piece of the chart reveals the
            area that you are viewing, whether or not you are signed in.
          </li>
          <li>
            <strong>Answering questions about your surroundings.</strong> What is nearby, what lies
            ahead on your course, conditions and place search send the position or the area that you
            ask about.
          </li>
          <li>
            <strong>Tides.</strong> Finding the nearest station sends a position, without your
            account’s credentials, whether or not you are signed in.
          </li>
        </ul>
        <p>
          The App also reports which offline chart regions it holds, with a random identifier of the
          installation. It isn’t your account and isn’t linked to advertising. We use it to size and
          run the offline service.
        </p>
        <p>
          None of this is a record of where your boat has been. Only passage syncing makes one (§4).
        </p>
      </PolicySection>

      <PolicySection n={6} title="Reporting a problem">
        <p>
          You can send us feedback, a bug, a support request or a chart issue from within the App.{' '}
          <strong>Nothing here happens in the background.</strong> A report is sent when you send
          it.
        </p>
        <h3>What a report carries</h3>
        <ul>
          <li>
            Your account, so that we can reply, and so that only you and ZAVO can read the report.
            Your name and email address travel to the support workspace in §8.
          </li>
          <li>Which kind of report it is: feedback, bug, support or chart issue.</li>
          <li>The subject and the message that you wrote.</li>
          <li>The version and platform that you are using.</li>
          <li>
            A random identifier made on the device, so that a report sent twice over a poor line
            doesn’t open two conversations. It isn’t derived from the device, the account or your
            position.
          </li>
          <li>A priority, worked out from the words.</li>
        </ul>
        <h3>We read your words automatically to sort urgency</h3>
        <p>
          The server looks through subject and message for language that suggests urgency, danger
          included, and stores the resulting priority with the report. Somebody in trouble then
          doesn’t wait behind a feature request.{' '}
          <strong>It is not a decision made about you.</strong> It doesn’t affect your account,
          builds no profile, is shared with nobody outside the support workspace, and summons no
          help. DUDAriva is no emergency service: in distress, call the coastguard or your local
          emergency number.
        </p>
        <h3>What a report does not carry</h3>
        <p>
          No trackline, passage, route, screenshot, attachment, device identifier or contact detail
          beyond your account’s email address. No IP address, device model or version of the
          operating system.
        </p>
        <h3>The position that can come with a chart issue</h3>
        <p>A chart issue offers to attach what is needed to find the place again:</p>
        <ul>
          <li>the position that the report is about, and its accuracy;</li>
          <li>
            the zoom level, and whether the chart came from a downloaded region or the network;
          </li>
          <li>
            the chart cells on screen, with edition, update number, issue date, issuing office and
            scale band;
          </li>
          <li>the charted object under your finger, if one was identified;</li>
          <li>the chart detail level that you have set.</li>
        </ul>
        <p>
          The position, the cells and the detail level are shown to you as readable lines before
          anything is sent. Zoom and scale bands go with them. One switch turns the attachment off,
          and the report still sends. The position then doesn’t leave the device at all, not even as
          an empty field. The stored report says which case it was, so that choosing not to attach
          stays different from having nothing to attach.
        </p>
        <p>
          This isn’t one of the switches in §4, because a report is written by hand, shown to you,
          sent once, and withdrawn by deleting it.
        </p>
        <h3>How long we keep it</h3>
        <p>
          Until you delete your account, or we delete the report. Deleting the account destroys your
          reports, chart issues included. It doesn’t remove the copy in the support workspace: ask{' '}
          <MailTo address={privacyEmail} />, and we remove that, too.
        </p>
        <h3>What we will not tell you</h3>
        <p>
          That the water is safe, that anything was checked or verified, or that the chart will be
          corrected. We never change official chart data. A report to us doesn’t discharge any duty
          to report a hazard to the authority. DUDAriva is for situational awareness, not for
          primary navigation.
        </p>
      </PolicySection>

      <PolicySection n={7} title="Location, motion and the barometer">
        <p>
          Your device’s location shows your position on the chart. While a passage that you started
          is being recorded, it goes on in the background, which is why the App asks for that
          permission. Barometer readings show the trend of the pressure and stay on the device. Your
          live position is shared with the DUDAriva widget on the same device, and doesn’t leave the
          device that way.
        </p>
      </PolicySection>

      <PolicySection n={8} title="Who else sees your data">
        <ul>
          <li>
            <strong>Other people, only when you choose.</strong> Crew see your display name, whoever
            you share a route plan with can read it, and stat sharing shows the totals of your
            passages.
          </li>
          <li>
            <strong>Those who run our infrastructure.</strong> A hosted backend with database,
            sign-in and file storage, and a content delivery network that serves chart data. They
            act on our instructions.
          </li>
          {PROVIDERS && (
            <li>
              <strong>{PROVIDERS}</strong>, when you sign in there.
            </li>
          )}
          <li>
            <strong>The support workspace.</strong> Reports are copied into a private workspace of a
            team chat service: subject and message, your name and email address, the priority of §6
            and, for a chart issue with the attachment on, the position and the cells.
          </li>
          <li>
            <strong>A hydrographic office, only if you choose.</strong> The App offers a link to the
            office’s own reporting service. Nothing is forwarded automatically.
          </li>
          <li>
            <strong>Nobody else.</strong> We don’t sell your data or share it for advertising. We
            disclose it only under valid legal process, or where it is needed to protect life at
            sea.
          </li>
        </ul>
      </PolicySection>

      <PolicySection n={9} title="Your controls and your rights">
        <p>
          This section differs materially from that of earlier versions, because there are accounts
          now. You can:
        </p>
        <ul>
          <li>turn off any sync switch;</li>
          <li>delete single waypoints, routes, passages and maintenance entries;</li>
          <li>
            delete your account, and with it your profile, your sailing data and the reports that
            you sent (§6 says which one copy stays);
          </li>
          <li>
            ask for access to your data, its correction, its export or a restriction, by writing to{' '}
            <MailTo address={privacyEmail} />.
          </li>
        </ul>
        <p>
          These are rights under the GDPR, the UK GDPR and the CCPA/CPRA. We apply them to everyone,
          free of charge, and treat nobody differently for using them.
        </p>
        <p>
          Deleting your account deletes the records of your consent too, that of the safety
          acknowledgement included. We keep no copy.
        </p>
      </PolicySection>

      <PolicySection n={10} title="Retention">
        <p>
          We hold your account’s data while the account exists, and delete your sailing data with
          it. An item that you delete is marked as deleted, so that your other devices learn of it.
          It is removed from our servers when you turn that kind of syncing off, or delete your data
          or your account. Operational logs may hold the areas for which charts were requested. We
          keep them for a limited time, for security and reliability, and never use them to profile
          anyone.
        </p>
      </PolicySection>

      <PolicySection n={11} title="Security">
        <p>
          On iPhone and iPad your session is kept in the iOS Keychain, and isn’t synced to iCloud.
          Data is encrypted on its way. The database itself decides who may read a record, so that
          one account can’t read another’s data. Please report vulnerabilities to{' '}
          <MailTo address={securityEmail} />.
        </p>
      </PolicySection>

      <PolicySection n={12} title="Children">
        <p>
          DUDAriva isn’t directed at children under 13, and we don’t knowingly collect their
          information. If a child has an account, write to <MailTo address={privacyEmail} /> and we
          delete it.
        </p>
      </PolicySection>

      <PolicySection n={13} title="International transfers">
        <p>
          We are based in {country}, and your data is processed there. Transfers out of the European
          Economic Area or the United Kingdom rely on the European Commission’s Standard Contractual
          Clauses.
        </p>
      </PolicySection>

      <PolicySection n={14} title="A note on safety">
        <p>
          DUDAriva provides situational awareness only. It is not an ECDIS, it is not
          SOLAS-compliant, and it must not be used for primary navigation. Nothing in this policy
          changes that, and neither does anything that you choose to sync. See the{' '}
          <RouteLink to="/terms">Terms</RouteLink>.
        </p>
      </PolicySection>

      <PolicySection n={15} title="Changes">
        <p>
          A material change raises the version number above. Where it affects data that we already
          hold, we announce it in the App before it takes effect.
        </p>
      </PolicySection>
    </PolicyPage>
  );
}
