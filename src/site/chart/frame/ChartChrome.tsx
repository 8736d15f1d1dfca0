/*
 * Lays out everything that stands over the chart and passes its measurements on. The slots come in
 * as ready nodes and are set into layers, each with an anchor; some layers are left out when their
 * slot is empty, while the top cluster, rail, control column and bottom strip stay in place.
 * `useChromeMetrics` hands out refs for those measured parts and returns metrics, which come back
 * as data attributes and CSS variables on the root, decide whether the rail hosts the provenance,
 * and go to `onMetrics`.
 */
import { type CSSProperties, type ReactNode, useEffect } from 'react';
import { nightWatchAttribute } from '../../display/night-watch-visibility.ts';
import { ChromeLayer } from './ChromeLayer.tsx';
import { ChartMarginalia, type MarginaliaInputs } from './marginalia/ChartMarginalia.tsx';
import { ProvenanceRail, type ProvenanceReport } from './marginalia/ProvenanceRail.tsx';
import './chart-chrome.css';
import { type ChromeMetrics, chromeCssVariables } from './chrome-metrics.ts';
import { useChromeMetrics } from './use-chrome-metrics.ts';

/** Everything that may stand around the chart, by its place. An empty slot draws nothing. */
export interface ChromeSlots extends MarginaliaInputs {
  menu?: ReactNode;
  topControls?: ReactNode;
  /**
   * Its wrapper is drawn even when the slot is empty, as are those of `topMiddle` and `view`, so
   * the top row keeps its three parts.
   */
  instruments?: ReactNode;
  topMiddle?: ReactNode;
  view?: ReactNode;
  /**
   * Stands inside the measured top cluster, below the row, without a wrapper or a night watch
   * attribute of its own.
   */
  whereAmI?: ReactNode;
  /**
   * The stack is left out only for an empty value. An element whose component draws nothing still
   * counts as filled and leaves an empty stack.
   */
  banner?: ReactNode;
  scaleBar?: ReactNode;
  /**
   * Shown at the head of the rail, and only while the metrics say that the rail hosts it.
   */
  provenance?: ProvenanceReport;
  rail?: ReactNode;
  layersCard?: ReactNode;
  controls?: ReactNode;
  /**
   * Shares the bottom strip with `recording` and the small print, in that order from the top, so
   * it counts towards what is measured there.
   */
  degradations?: ReactNode;
  recording?: ReactNode;
  notice?: ReactNode;
  dailyBanner?: ReactNode;
  /**
   * Set straight into the root without a layer around them, so panels have to bring their own
   * placement.
   */
  panels?: ReactNode;
  progress?: ReactNode;
  mob?: ReactNode;
  /**
   * Goes into the metrics as well as into `data-urgent`, so it can change the layout and not only
   * the looks. It is separate from `mob`, which is just the card.
   */
  mobStanding?: boolean;
  /**
   * Called after the first render, then whenever the metrics or this function change. A function
   * made anew in each render would be called after each one.
   */
  onMetrics?: (metrics: ChromeMetrics) => void;
}

/** The frame of controls, cards and small print over the chart. */
export function ChartChrome(slots: ChromeSlots) {
  const { mobStanding = false, onMetrics, provenance, office } = slots;
  // The three refs of the top and the root are taken by name; the rest, for rail, bottom strip and
  // marginalia, stay together in `refs`. Each has to sit on its element, since the hook knows the
  // parts only through them.
  const { metrics, containerRef, topRowRef, topClusterRef, ...refs } =
    useChromeMetrics(mobStanding);
  useEffect(() => onMetrics?.(metrics), [metrics, onMetrics]);
  // React writes a false data attribute out as "false", which a selector such as [data-low] would
  // still match; `|| undefined` leaves the attribute away instead.
  return (
    <div
      ref={containerRef}
      className="mirl-chrome"
      data-regime={metrics.regime}
      data-low={metrics.isLow || undefined}
      data-urgent={mobStanding || undefined}
      style={chromeCssVariables(metrics) as CSSProperties}
    >
      <ChromeLayer layer="top-cluster" anchor="top">
        <div ref={topClusterRef} className="mirl-top-cluster">
          <div ref={topRowRef} className="mirl-top-row">
            <div className="mirl-top-leading">
              {slots.menu}
              {slots.topControls}
              <div className="mirl-instruments" {...nightWatchAttribute('instruments')}>
                {slots.instruments}
              </div>
            </div>
            <div className="mirl-top-middle" {...nightWatchAttribute('headingStrip')}>
              {slots.topMiddle}
            </div>
            <div className="mirl-top-view">{slots.view}</div>
          </div>
          {slots.whereAmI}
          {slots.banner && (
            <div className="mirl-banner-stack" {...nightWatchAttribute('banners')}>
              {slots.banner}
            </div>
          )}
        </div>
      </ChromeLayer>
      {slots.scaleBar && (
        <ChromeLayer layer="scale-bar" anchor="top-trailing" inert nightWatch="scaleBar">
          {slots.scaleBar}
        </ChromeLayer>
      )}
      <ChromeLayer layer="rail" anchor="bottom-leading">
        <div ref={refs.railRef} className="mirl-rail">
          {metrics.hostsProvenanceRail && provenance && (
            <div className="mirl-rail-head">
              <ProvenanceRail office={office} report={provenance} />
            </div>
          )}
          {slots.rail}
        </div>
      </ChromeLayer>
      {slots.layersCard && (
        <ChromeLayer layer="layers-card" anchor="bottom-trailing">
          <div className="mirl-layers-plate">{slots.layersCard}</div>
        </ChromeLayer>
      )}
      <ChromeLayer layer="control-column" anchor="bottom-trailing">
        <div className="mirl-control-column">{slots.controls}</div>
      </ChromeLayer>
      <ChromeLayer layer="bottom-strip" anchor="bottom">
        <div ref={refs.bottomStripRef} className="mirl-bottom-strip">
          {slots.degradations}
          {slots.recording}
          <div ref={refs.marginaliaRef} className="mirl-chrome-footer">
            <ChartMarginalia
              soundings={slots.soundings}
              scaleBand={slots.scaleBand}
              disclaimerSentence={slots.disclaimerSentence}
              completeness={slots.completeness}
              office={office}
              contextCredit={slots.contextCredit}
            />
          </div>
        </div>
      </ChromeLayer>
      {slots.notice && (
        <ChromeLayer layer="notice" anchor="bottom" inert nightWatch="notices">
          {slots.notice}
        </ChromeLayer>
      )}
      {slots.dailyBanner && (
        <ChromeLayer layer="daily-banner" anchor="center" inert nightWatch="dailyBanner">
          {slots.dailyBanner}
        </ChromeLayer>
      )}
      {slots.panels}
      {slots.progress && (
        <ChromeLayer layer="progress" anchor="top" inert nightWatch="progress">
          {slots.progress}
        </ChromeLayer>
      )}
      {slots.mob && (
        <ChromeLayer layer="mob" anchor="top-leading" nightWatch="mobCard">
          {slots.mob}
        </ChromeLayer>
      )}
    </div>
  );
}
