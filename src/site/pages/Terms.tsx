/*
 * Renders the terms of service as one fixed document: a warning box, then thirteen numbered
 * sections inside the shared policy frame. Almost all of it is literal text; the maker's name, the
 * governing law and the legal address come from the build settings. Page metadata and structured
 * data are put together once, when the module loads, from the same path, title and description.
 * The component keeps no state and has no branches, so a change here is mostly a change of
 * wording, and its care lies in the references between passages.
 */
import { BUILD_SETTINGS } from '../build-settings.ts';
import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import {
  MailTo,
  PolicyBox,
  PolicyPage,
  PolicySection as TermsSection,
} from './common/PolicyPage.tsx';
import { breadcrumbsNode, webPageNode } from './common/structured-data.ts';

/**
 * Written by hand, with nothing tying it to the wording below, so an edit to the text leaves it
 * unchanged unless somebody raises it. It is a string because versions are not decimals: as a
 * number, 1.10 would equal 1.1 and be lower than 1.2. The export lets other modules name the same
 * version that the page passes to its frame.
 */
export const TERMS_VERSION = '1.2';
/**
 * Display text, handed to the frame as it stands. Being no Date object, it cannot slip by a day in
 * another time zone, but it cannot be sorted either: as strings, "August" comes before "July".
 * Section 11 promises that a material change is announced in the App before it takes effect, so a
 * new date has to leave room for that announcement.
 */
export const TERMS_EFFECTIVE_DATE = 'August 28, 2026';

/**
 * Feeds the page metadata, the web page node and the breadcrumb, which therefore agree. The safety
 * notice that other pages end with links to the same address through a literal of its own, so
 * moving the page means changing that link as well as this constant.
 */
const PATH = '/terms';
/**
 * Used for the metadata and the web page node. The heading on the page, "DUDAriva Terms of
 * Service", and the breadcrumb's "Terms of Service" are separate literals, so renaming the
 * document means editing three strings.
 */
const TITLE = 'Terms of Service — DUDAriva';
/**
 * Repeats in short what the warning box says at length and what nonSolasSentence says elsewhere:
 * not an ECDIS, not SOLAS-compliant, not for primary navigation. The three wordings share no
 * constant, so a change in the product's position must be made in each of them, or the page's
 * description and its text will disagree.
 */
const DESCRIPTION =
  'The terms you agree to when using DUDAriva. Situational awareness only — not an ECDIS, not SOLAS-compliant, not for primary navigation.';
/**
 * Built once at module level, so every render passes the same object to usePageMeta; a literal
 * inside the component would be a new object each time. The structured data has two nodes, one
 * describing the page and one giving its place in the breadcrumbs, and both take their path from
 * the constant above, so they point to one address.
 */
const META = {
  path: PATH,
  title: TITLE,
  description: DESCRIPTION,
  jsonLd: [
    webPageNode(PATH, TITLE, DESCRIPTION),
    breadcrumbsNode({ name: 'Terms of Service', path: PATH }),
  ],
};

/** What people agree to by using the application. */
export default function TermsPage() {
  // A hook, so it stays at the top level of the component and ahead of any early return that may
  // be added later.
  usePageMeta(META);
  // These values are set into the middle of sentences and must fit the grammar there. The law
  // follows "governed by the law of" and is followed by a comma, so it should be a bare name
  // without a full stop. The maker's name comes just before the bracketed short forms “ZAVO”, “we”
  // and “us”. React renders undefined as nothing, so a value left unset would not raise an error
  // here but leave a gap in a sentence of the agreement.
  const { makerName, law, legalEmail } = BUILD_SETTINGS;
  // Some passages depend on their position. Section 2 speaks of "the box above" and makes it a
  // term of the agreement, so the box must stay ahead of the sections. The section numbers are
  // typed by hand, and section 7 refers to §4 for the reader's own content: a section inserted
  // before the fourth means renumbering those after it and changing that reference too. The
  // explicit {' '} pieces hold the space between words, since JSX drops whitespace around a line
  // break.
  return (
    <PolicyPage
      ready="terms"
      title="DUDAriva Terms of Service"
      version={TERMS_VERSION}
      effective={TERMS_EFFECTIVE_DATE}
    >
      <PolicyBox heading="Not for navigation — read this first" warns>
        <p>
          DUDAriva provides situational awareness only. It is <strong>not</strong> an ECDIS, it is{' '}
          <strong>not</strong> SOLAS-compliant, and it must <strong>not</strong> be used for primary
          navigation. You must navigate with official, government-issued charts and publications
          and, where required, type-approved equipment. You are responsible for the safety of your
          vessel and everyone aboard.
        </p>
      </PolicyBox>

      <TermsSection n={1} title="Who you are agreeing with">
        <p>
          This is an agreement between you and {makerName} (“ZAVO”, “we”, “us”). It covers every
          form of DUDAriva: the application for iPhone and iPad with its widget, the web application
          and the desktop application, with the account and syncing services behind them (together
          “the App”). By using the App you agree to it.
        </p>
        <p>
          The ZAVO developer platform and its programming interfaces aren’t covered here. They have
          terms of their own.
        </p>
      </TermsSection>

      <TermsSection n={2} title="Safety, and the limits of the data">
        <p>
          The box above is itself a term of this agreement, not a disclaimer added to it. Beyond it:
        </p>
        <ul>
          <li>
            Chart data is reproduced from the sources of official hydrographic offices. Each cell’s
            source, edition and update number are carried through unchanged, and its content is
            never altered.
          </li>
          <li>
            We don’t warrant that chart data is current, complete or accurate. Offices issue
            corrections all the time, and a copy may be out of date, offline above all.
          </li>
          <li>
            Depths, tides, currents and weather are predictions, or reproductions of others’ data.
            Actual conditions differ.
          </li>
          <li>
            The App may be unavailable or wrong. Don’t rely on it where its failure would endanger
            you.
          </li>
        </ul>
      </TermsSection>

      <TermsSection n={3} title="Your account">
        <p>
          You need an account to sync. You must be at least 13, give accurate information, keep your
          credentials secure, and answer for what happens under your account. You can delete it at
          any time from within the App. We may suspend or end an account for a breach of these
          terms, or where the law requires it.
        </p>
      </TermsSection>

      <TermsSection n={4} title="Your content">
        <p>
          Your waypoints, routes, passages, notes, photos and other material remain yours. You let
          us store, copy and process them only to run the App for you: to sync your devices, to back
          them up, and to deliver them to the people you share them with. That permission ends when
          the material or your account is deleted. We don’t use your content for advertising, and
          don’t sell it. You answer for what you upload, and for your right to upload it.
        </p>
      </TermsSection>

      <TermsSection n={5} title="Crew and sharing">
        <p>
          Connecting shows your display name. Sharing a route makes it visible to whoever receives
          it. Stat sharing shows the totals of your passages to connected crew. What was shared
          can’t be recalled; revoking only stops access from then on. Don’t harass anyone, and don’t
          send invitations to people who didn’t ask for them.
        </p>
      </TermsSection>

      <TermsSection n={6} title="Acceptable use">
        <p>You may not:</p>
        <ul>
          <li>
            extract, scrape or redistribute chart data, or build a competing chart product with it.
            The terms of the hydrographic offices limit what we may allow;
          </li>
          <li>reverse-engineer the App, except where that right can’t lawfully be excluded;</li>
          <li>
            interfere with the service or its access controls, or load it unreasonably by automated
            means;
          </li>
          <li>use the App unlawfully, or in a way that endangers anyone.</li>
        </ul>
      </TermsSection>

      <TermsSection n={7} title="Reports and feedback">
        <p>
          This covers the feedback, bug reports, support requests and chart issues that you send us.
          The <RouteLink to="/privacy">Privacy Policy</RouteLink> says what a report collects.
        </p>
        <p>
          <strong>Telling us is not telling the authorities, and does not replace it.</strong>{' '}
          Hazards, aids to navigation that are missing, damaged or out of place, pollution and the
          like go to the coastguard or the hydrographic office responsible. Nothing you send us is
          forwarded to them automatically.
        </p>
        <p>
          <strong>We do not promise to act on a report.</strong> We don’t commit ourselves to read,
          investigate, verify, act on or answer it. We never change official chart data, and so
          promise no correction, no verification and no safe water. For a suspected error in the
          official chart, the App offers a link to the office’s own reporting service.
        </p>
        <p>
          <strong>Ideas and suggestions you send us, we may use.</strong> Freely, without payment,
          confidentiality or credit. This does not touch §4. Your content stays yours.
        </p>
        <p>
          <strong>What not to send.</strong> No other person’s personal information, no report that
          you know to be false, above all about a hazard or anyone’s safety, and nothing harassing
          or abusive. We may decline, close or delete reports, and withdraw the tool from an account
          that misuses it.
        </p>
        <p>
          <strong>The App is not an emergency service.</strong> It can’t summon help. In an
          emergency, contact the coastguard or your local emergency number.
        </p>
      </TermsSection>

      <TermsSection n={8} title="Our intellectual property">
        <p>
          The App, its software, its symbology and rendering systems, and the ZAVO name and marks
          belong to ZAVO. Chart data belongs to the hydrographic offices that issue it, and the App
          gives the credit that they require. Nothing of this passes to you.
        </p>
      </TermsSection>

      <TermsSection n={9} title="Warranties and liability">
        <p>
          THE APP IS PROVIDED “AS IS” AND “AS AVAILABLE”, WITHOUT WARRANTIES OF ANY KIND, EXPRESS OR
          IMPLIED, INCLUDING THOSE OF MERCHANTABILITY, FITNESS FOR A PARTICULAR PURPOSE AND
          NON-INFRINGEMENT.
        </p>
        <p>
          We aren’t liable for indirect, incidental, special, consequential or punitive damages, for
          lost profits or lost data, or for the loss of a vessel or damage to it. Our total
          liability is limited to what you paid us for the App in the twelve months before the
          claim, or 100 US dollars, whichever is more.
        </p>
        <p>
          Liability that can’t lawfully be excluded, such as for death or personal injury caused by
          negligence, or for fraud, is not excluded. Your statutory rights as a consumer are
          unaffected.
        </p>
      </TermsSection>

      <TermsSection n={10} title="Indemnity">
        <p>
          You indemnify ZAVO against claims that arise from your misuse of the App, your breach of
          these terms, or content that you upload or share, except where the claim arises from our
          own act or omission.
        </p>
      </TermsSection>

      <TermsSection n={11} title="Changes and ending">
        <p>
          We announce a material change in the App before it takes effect. If you go on using the
          App, you accept it; if you don’t accept it, stop using the App and delete your account. We
          may discontinue the App with reasonable notice and a chance to export your data.
        </p>
      </TermsSection>

      <TermsSection n={12} title="Governing law and disputes">
        <p>
          These terms are governed by the law of {law}, without its rules on conflicts of laws.
          Where the applicable law permits it, disputes are settled by binding individual
          arbitration, and you and we waive class actions. If you live in the European Union or the
          United Kingdom as a consumer, you keep the mandatory law of your country and your local
          courts.
        </p>
      </TermsSection>

      <TermsSection n={13} title="Contact">
        <p>
          Write to <MailTo address={legalEmail} />. How we handle data is in the{' '}
          <RouteLink to="/privacy">Privacy Policy</RouteLink>.
        </p>
      </TermsSection>
    </PolicyPage>
  );
}
