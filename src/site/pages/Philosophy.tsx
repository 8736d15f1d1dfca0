import { RouteLink } from '../ui/RouteLink.tsx';
import { usePageMeta } from '../ui/use-page-meta.ts';
import { PageSection, SitePage } from './common/SitePage.tsx';
import { StatementList } from './common/StatementList.tsx';
import { breadcrumbsNode, webPageNode } from './common/structured-data.ts';
import { type NextLink, NextLinksSection, SafetyNoticeSection } from './SafetySection.tsx';

const PATH = '/philosophy';
const TITLE = 'How ZAVO works — the rules the work is done under';
const DESCRIPTION =
  'Translate standards rather than replace them. Never invent a source. Say what the product is certified for at every stage. Return facts and refuse verdicts. Keep provenance as a chain. And turn claims into tests, so the site cannot quietly disagree with the product.';
const META = {
  path: PATH,
  title: TITLE,
  description: DESCRIPTION,
  image: '/og/og-trust.png',
  jsonLd: [
    webPageNode(PATH, TITLE, DESCRIPTION),
    breadcrumbsNode({ name: 'Philosophy', path: PATH }),
  ],
};

/** The page speaks of the third and of the last of them. */
export const PHILOSOPHY_RULES = [
  {
    title: 'Translate standards, never replace them',
    says: 'S-57 becomes GeoJSON, S-52 becomes a style, the IHO’s colour tables become design tokens. No format of our own stands between you and the chart.',
    why: 'Maritime cartography and web development are worlds apart. With a format of our own, you would depend on us in place of the standard. We would rather hand you the standard in a shape you know, and be replaceable.',
  },
  {
    title: 'Never invent a source',
    says: 'Every cell comes from the government authority that issues charts for those waters. Never from a vendor, a mirror, or us.',
    why: 'A chart is a state’s statement about its own waters. Once a platform edits, blends or fills one, nobody can say what they are looking at. This is the one rule with no engineering trade-off to weigh.',
  },
  {
    title: 'Say what it is certified for, at every stage',
    says: 'Situational awareness today. Not an ECDIS, not SOLAS-compliant, not for primary navigation: on every surface, in what our services answer, and before anybody sees a chart in the app.',
    why: 'The ambition, a certified foundation of navigation grade, is far off. It is fair to say where we are going, and not to let anybody think that we have arrived. Each certification is claimed on the day it is earned.',
  },
  {
    title: 'Return facts, refuse verdicts',
    says: 'No field for severity, no order by danger, no “safe” and no “clear”. What the office recorded, with its units, and nothing added.',
    why: 'A verdict would judge a boat, a draught, a sea and a crew that the system can’t see. Where no hazard is charted, the chart records none there, and that is all it says.',
  },
  {
    title: 'Provenance is a chain, not a label',
    says: 'Which office published the cell, at what edition and update; the digest of the archive it came in; the versions that processed it; what the checks found; where it was published.',
    why: '“Official data” is a word on a page. Answering where a depth contour came from with a cell, an edition, an update and a time is a property of the system.',
  },
  {
    title: 'Turn claims into tests',
    says: 'Where a machine can check a promise of this site, it does, and the build fails when the site and the product disagree.',
    why: 'Text goes stale quietly: a figure that is right in most places and wrong in one, a list shorter than its heading says, a feature advertised after it moved. The lasting cure is a test that names the file and the line, so that the wrong version can’t ship.',
  },
] as const;

const RULE_ROWS = PHILOSOPHY_RULES.map(({ title, says, why }) => ({ subject: title, says, why }));

const NEXT: readonly NextLink[] = [
  {
    to: '/trust',
    label: 'What we will not say',
    blurb: 'The refusals in full, and why uncharted water is never reported as safe.',
  },
  {
    to: '/about',
    label: 'What ZAVO is building',
    blurb: 'The three layers that exist, and the line between today and the destination.',
  },
  {
    to: '/data-sources',
    label: 'Every dataset, named',
    blurb: 'Official chart data and the maps around it, kept apart.',
  },
  {
    to: '/navigational-charts',
    label: 'The charts themselves',
    blurb: 'What makes them charts rather than pictures, and a legend for every symbol.',
  },
];

/** The rules that the work is done under, each with its cost. */
export default function PhilosophyPage() {
  usePageMeta(META);
  return (
    <>
      <SitePage
        eyebrow="How we work"
        title="Six rules, and what each one costs"
        lead="These aren’t values. They are rules that the work is really done under, each with the reason for it: a principle that costs nothing is a slogan."
      >
        <StatementList rows={RULE_ROWS} />
        <PageSection
          eyebrow="Where the rest of it lives"
          heading="These are methods, not the claims themselves"
        >
          <p>
            What we claim of the data is said once. That every cell comes from the office that
            issued it, that chart data belongs to nations, and what situational awareness only means
            for your passage: <RouteLink to="/trust">/trust</RouteLink>. Every dataset behind the
            product: <RouteLink to="/data-sources">/data-sources</RouteLink>.
          </p>
          <p>
            If a rule above and one of those pages ever disagree, the disagreement is the defect,
            and the last rule is the one that should catch it.
          </p>
        </PageSection>
      </SitePage>
      <NextLinksSection links={NEXT} />
      <SafetyNoticeSection>
        None of these rules makes ZAVO a navigation system. It is for situational awareness, not an
        ECDIS and not SOLAS-compliant, and the third rule says so before anything else is claimed.
      </SafetyNoticeSection>
    </>
  );
}
