import { type CSSProperties, type ReactNode, useEffect } from 'react';
import { nightWatchAttribute } from '../display/night-watch-visibility.ts';
import { ChromeLayer } from './ChromeLayer.tsx';
import { FramePlace } from './FramePlace.tsx';
import { ChartMarginalia, type MarginaliaInputs } from './marginalia/ChartMarginalia.tsx';
import { ProvenanceRail, type ProvenanceReport } from './marginalia/ProvenanceRail.tsx';
import './chart-chrome.css';
import { type ChromeMetrics, chromeCssVariables } from './chrome-metrics.ts';
import { useTakenGround } from './RailPart.tsx';
import { useChromeMetrics } from './use-chrome-metrics.ts';

/** What stands in the frame's own rows and columns. An empty slot draws nothing. */
export interface ChromeSlots extends MarginaliaInputs {
  menu?: ReactNode;
  topControls?: ReactNode;
  instruments?: ReactNode;
  topMiddle?: ReactNode;
  view?: ReactNode;
  whereAmI?: ReactNode;
  banner?: ReactNode;
  scaleBar?: ReactNode;
  provenance?: ProvenanceReport;
  /** The button that nothing ever lies over. */
  mobButton?: ReactNode;
  controls?: ReactNode;
  degradations?: ReactNode;
  mobStanding?: boolean;
  onMetrics?: (metrics: ChromeMetrics) => void;
  /** Whatever has a layer of its own, each in a `ChromeLayer`. */
  children?: ReactNode;
}

/**
 * The frame of controls, cards and small print over the chart. What the chart's first picture needs
 * comes as a slot; features are loaded later, and fill the frame's places by `AtFramePlace`.
 */
export function ChartChrome(slots: ChromeSlots) {
  const { mobStanding = false, onMetrics, provenance, office } = slots;
  const {
    metrics,
    containerRef,
    topRowRef,
    topClusterRef,
    railRef,
    bottomStripRef,
    marginaliaRef,
    controlsRef,
  } = useChromeMetrics(mobStanding);
  useEffect(() => onMetrics?.(metrics), [metrics, onMetrics]);
  const ground = useTakenGround();
  return (
    <div
      ref={containerRef}
      className="mirl-chrome"
      data-regime={metrics.regime}
      data-low={metrics.isLow || undefined}
      data-crowded={metrics.isCrowded || undefined}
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
        <div
          ref={railRef}
          className="mirl-rail"
          style={{ '--mirl-rail-ground': `${ground}px` } as CSSProperties}
        >
          {metrics.hostsProvenanceRail && provenance && (
            <div className="mirl-rail-head">
              <ProvenanceRail office={office} report={provenance} />
            </div>
          )}
          <FramePlace name="rail" />
        </div>
      </ChromeLayer>
      {slots.mobButton && (
        <ChromeLayer layer="mob-button" anchor="bottom-trailing">
          {slots.mobButton}
        </ChromeLayer>
      )}
      <ChromeLayer layer="control-column" anchor="bottom-trailing">
        <div ref={controlsRef} className="mirl-control-column">
          {slots.controls}
        </div>
      </ChromeLayer>
      <ChromeLayer layer="bottom-strip" anchor="bottom">
        <div ref={bottomStripRef} className="mirl-bottom-strip">
          {slots.degradations}
          <FramePlace name="recording" />
          <div ref={marginaliaRef} className="mirl-chrome-footer">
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
      {slots.children}
      <ChromeLayer layer="question" anchor="center">
        <div className="mirl-place" data-question-place />
      </ChromeLayer>
    </div>
  );
}
