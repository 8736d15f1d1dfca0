import { type ComponentType, lazy, Suspense } from 'react';
import { loadedLater } from '../../ui/loaded-later.tsx';
import { RouteLink } from '../../ui/RouteLink.tsx';
import { PageSection } from '../common/SitePage.tsx';

const loadLegend = () => import('./SymbolLegend.tsx');
const MissingLegend = loadedLater(() => loadLegend().then((module) => module.default));
const SymbolLegend = lazy<ComponentType>(() =>
  loadLegend().catch(() => ({ default: MissingLegend })),
);

/** The page counts them before the legend has come. */
export const SYMBOL_COUNT = 146;

/** The reader's legend on the page about the charts. */
export const LegendSection = () => (
  <PageSection id="legend" eyebrow="The legend" heading="Every symbol the chart can draw">
    <p>
      All {SYMBOL_COUNT} of them, collected from the shipping chart style itself rather than by
      hand: what the style can draw is on this page, and nothing else. Each is shown on the chart’s
      own deep-water colour, because the colour of a mark is part of its meaning.
    </p>
    <p>
      The names are those of the S-52 Presentation Library. A symbol that is drawn for several kinds
      of feature lists every kind.
    </p>
    <Suspense fallback={<p aria-busy="true">Loading the legend…</p>}>
      <SymbolLegend />
    </Suspense>
    <p>
      The symbology follows the IHO S-52 Presentation Library and the IALA Maritime Buoyage System,
      Region B, as used in US waters. It is reproduced as a reader’s legend, with acknowledgement to
      the International Hydrographic Organization. A symbol on this page is no substitute for the
      chart it stands on, or for{' '}
      <RouteLink to="/mirl">what the app will and will not tell you</RouteLink>.
    </p>
  </PageSection>
);
