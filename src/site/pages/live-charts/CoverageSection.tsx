/*
 * Shows where charts exist, as a live map beside the same facts in figures. The map half waits for
 * the page, fetches the chart's code when its box is near, and then follows the status and credits
 * that the chart reports. The other half is rendered from counts alone, so it stands whatever
 * becomes of the map.
 */
import { type ComponentType, useEffect, useRef, useState } from 'react';
import { Button } from '../../ui/Button.tsx';
import { NAV_DISCLAIMER_TEXT } from '../../ui/NavDisclaimer.tsx';
import { heroAllowed, pageHasLoaded, whenNearAndIdle } from '../common/hero-gate.ts';
import { PageSection } from '../common/SitePage.tsx';
import type CoverageChartType from './CoverageChart.tsx';
import styles from './CoverageSection.module.css';
import {
  CHART_SOURCES,
  CHARTED_TERRITORIES,
  CURRENT_CELL_COUNT,
  grouped,
  OUTLINELESS_CELL_COUNT,
  SCALE_BANDS,
} from './charted-cells.ts';
import {
  COVERAGE_FRAMES,
  type CoverageMapStatus,
  SCALE_BAND_VARIABLES,
} from './coverage-layers.ts';
import type { MapCredits } from './public-tiles.ts';

/**
 * Taken from a type-only import, which vanishes from the built code. The chart and its renderer
 * are therefore loaded by the dynamic import and not along with this section.
 */
type CoverageChart = ComponentType<Parameters<typeof CoverageChartType>[0]>;

/** Where the charts are: a live map of the cells, and the same in numbers and words. */
export const CoverageSection = () => (
  <PageSection
    id="coverage"
    eyebrow="Where the charts are"
    heading="Every cell ZAVO holds, drawn on one map"
  >
    <p>
      Each outline is one issued cell’s own footprint, not a box around it. They overlap, because
      NOAA issues the same water at several scales: the brighter a stretch of coast looks, the more
      scales cover it.
    </p>
    <div className={styles.columns}>
      <CoverageMap />
      <CoverageFacts />
    </div>
  </PageSection>
);

/**
 * Goes from an empty box to a mounted chart, and on to either working buttons or a notice. The box
 * itself is rendered in every state, because the effect watches it to decide when to load.
 */
function CoverageMap() {
  const box = useRef<HTMLDivElement>(null);
  // Wrapped in an object, as React would take a bare component for an updater function and call
  // it.
  const [part, setPart] = useState<{ Chart: CoverageChart } | null>(null);
  const [status, setStatus] = useState<CoverageMapStatus | null>(null);
  const [credits, setCredits] = useState<MapCredits>({});
  // Holds one of the entries of COVERAGE_FRAMES itself, not a copy: the pressed button is found by
  // identity, and the chart moves when the identity changes.
  const [frame, setFrame] = useState(COVERAGE_FRAMES[0]);
  useEffect(() => {
    let isGone = false;
    const load = async () => {
      try {
        const { default: Chart } = await import('./CoverageChart.tsx');
        if (!isGone) setPart({ Chart });
      } catch {
        // Without this a failed import would leave the box empty for good, as no chart would be
        // there to report a status.
        if (!isGone) setStatus('unavailable');
      }
    };
    // Does nothing until the watching has begun, so the cleanup can call it even if the component
    // goes before the page has loaded.
    let cancel = () => {};
    void pageHasLoaded().then(() => {
      if (isGone) return;
      // The box is sure to exist here, since isGone has just ruled out that the component was
      // unmounted.
      if (heroAllowed()) cancel = whenNearAndIdle(box.current!, load);
      else setStatus('unavailable');
    });
    return () => {
      isGone = true;
      cancel();
    };
  }, []);
  // Buttons and credits wait for cells on the screen. With "empty" or "unavailable" the notice
  // replaces the chart, which unmounts it and closes its map, so neither comes to life afterwards.
  const isCharted = status === 'charted';
  return (
    <div className={styles.panel}>
      <div ref={box} className={`theme-standard chart-dusk ${styles.box}`}>
        {status === 'unavailable' || status === 'empty' ? (
          <div className={styles.missing}>
            <strong>The coverage map is not available right now</strong>
            <p>
              The counts below are current either way — they come from the chart registry, not from
              the map. What is missing is the picture, not the coverage.
            </p>
          </div>
        ) : (
          part && (
            <part.Chart
              frame={frame}
              onStatusChange={setStatus}
              onCredits={(told) => setCredits((known) => ({ ...known, ...told }))}
            />
          )
        )}
      </div>
      <div className={styles.frames}>
        {COVERAGE_FRAMES.map((choice) => (
          <Button
            key={choice.id}
            look="outline"
            aria-pressed={choice === frame}
            disabled={!isCharted}
            onClick={() => setFrame(choice)}
          >
            {choice.label}
          </Button>
        ))}
        <span>Two fingers to pan · ctrl-scroll to zoom</span>
      </div>
      <p className={styles.credits}>
        {isCharted && credits.charts && `Cell footprints: ${credits.charts} · `}
        {isCharted && credits.basemap && `Basemap ${credits.basemap} · `}
        {NAV_DISCLAIMER_TEXT}
      </p>
    </div>
  );
}

/**
 * Words and figures adapt to the counts: the sentence about places goes together with the list
 * when no territory is named, and the note on missing outlines goes when their number is 0. The
 * swatches use the style variables that the map layers read too, so a band has one colour in both
 * places. Numbers are grouped the American way, 1234 as "1,234".
 */
const CoverageFacts = () => (
  <div className={styles.facts}>
    <section>
      <h3>Chart source</h3>
      <p className={styles.source}>
        {CHART_SOURCES[0].id === 'NOAA_ENC' ? 'NOAA' : CHART_SOURCES[0].id}{' '}
        <span>
          — {CHART_SOURCES.length === 1 ? 'the only' : 'one'} hydrographic office ZAVO publishes
        </span>
      </p>
      <p>
        {grouped(CURRENT_CELL_COUNT)} current cells.{' '}
        {CHARTED_TERRITORIES.length > 0 && (
          <>
            “US waters” undersells them, so here are the places by name. No other nation’s charts
            are on the map, and none are promised.
          </>
        )}
      </p>
      {CHARTED_TERRITORIES.length > 0 && (
        <>
          <ul aria-label="Charted territories">
            {CHARTED_TERRITORIES.map(({ id, label }) => (
              <li key={id}>{label}</li>
            ))}
          </ul>
          <p>
            The mainland’s Atlantic, Pacific and Gulf coasts come on top. Antarctica and the
            approaches to the Panama Canal are there because NOAA charts them, not because coverage
            reaches beyond one office.
          </p>
        </>
      )}
    </section>
    <section>
      <h3>Scale bands</h3>
      <dl>
        {SCALE_BANDS.map(({ id, label, blurb, cells }) => (
          <div key={id}>
            <dt>
              <span
                className={styles.swatch}
                style={{ background: `hsl(var(--${SCALE_BAND_VARIABLES[id]}))` }}
              />
              {label} — {grouped(cells)}
            </dt>
            <dd>{blurb}</dd>
          </div>
        ))}
      </dl>
      {OUTLINELESS_CELL_COUNT > 0 && (
        <p>
          {OUTLINELESS_CELL_COUNT} further current cells have no recorded outline and are not drawn
          on the map. They are counted here rather than quietly folded in.
        </p>
      )}
    </section>
    <section>
      <h3>What blank means</h3>
      <p>
        Water with no outline over it is water ZAVO holds no chart for, and only that. It does not
        say that the water is deep, open or clear. Where there is no chart data the answer is
        uncharted, and uncharted is never the same as clear.
      </p>
    </section>
  </div>
);
