/*
 * Draws a vertical ladder of chart bands with a marker at the current zoom, and turns presses and
 * drags on it into zooms and band choices. One span of zooms, picked by mode and band, serves both
 * directions: zoom to marker, and pointer to zoom. The bar handles the pointer, while each band's
 * button handles the click that follows. The two share a ref that tells a press from a drag. Zoom
 * and band themselves belong to the parent and come back as props.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import {
  bandsForZoom,
  CHART_BAND_COLOURS,
  CHART_BAND_ORDER,
  CHART_BANDS,
  type ChartBand,
} from '../../../../portrayal/style/chart-bands.ts';
import type { MapMode } from '../chart-settings.ts';
import styles from './BandZoomLadder.module.css';

/**
 * The end must lie above the start, since positions are divided by the difference.
 */
interface ZoomSpan {
  from: number;
  to: number;
}

/** The zooms that the whole ladder stands for while every scale is shown. */
const WHOLE: ZoomSpan = { from: 4, to: 18 };

/** The zooms at which each band is the finest one. */
const SEGMENTS: Readonly<Record<ChartBand, ZoomSpan>> = {
  Overview: { from: 4, to: 5 },
  General: { from: 5, to: 7 },
  Coastal: { from: 7, to: 9 },
  Approach: { from: 9, to: 11 },
  Harbor: { from: 11, to: 18 },
};

const UNLIT: Readonly<Record<ChartBand, string>> = {
  Overview: '#142533',
  General: '#193167',
  Coastal: '#11435a',
  Approach: '#1b5044',
  Harbor: '#4c6119',
};

/**
 * Used to centre the tag on the marker and to keep it within the ladder's ends.
 */
const TAG_HEIGHT_PX = 28;
/** How far a press may slip and still choose a band. */
const SLIP_PX = 4;

export interface BandZoomLadderProps {
  zoom: number;
  mapMode: MapMode;
  /**
   * In chart mode it sets the span and the lit band; in continuous mode it only names the tag when
   * no band is found for the zoom.
   */
  selectedBand: ChartBand;
  onZoomChange(zoom: number): void;
  onBandClick?(band: ChartBand): void;
}

/** The span of zooms that the ladder's height stands for. */
export function ladderSpan(mapMode: MapMode, band: ChartBand): ZoomSpan {
  if (mapMode === 'continuous') return WHOLE;
  return { from: CHART_BANDS[band].minZoom, to: CHART_BANDS[band].maxZoom };
}

const withinOne = (value: number): number => Math.min(1, Math.max(0, value));

export const ladderPosition = (zoom: number, { from, to }: ZoomSpan): number =>
  withinOne((zoom - from) / (to - from));

/**
 * The inverse of the position within the span: 0.25 of 4 to 18 gives 7.5.
 */
export const ladderZoom = (position: number, { from, to }: ZoomSpan): number =>
  from + withinOne(position) * (to - from);

/** Shows the zoom and its chart band, and takes both from a finger. */
export function BandZoomLadder(props: BandZoomLadderProps) {
  const { zoom, mapMode, selectedBand, onZoomChange, onBandClick } = props;
  const ladder = useRef<HTMLDivElement>(null);
  // A ref and not state, so that moves between two renders read the latest value and cause no
  // render themselves.
  const press = useRef({ from: 0, isDrag: false });
  const height = useHeight(ladder);
  const span = ladderSpan(mapMode, selectedBand);
  // At zoom 11 of 4 to 18 and a height of 280, the marker sits at 140 and the tag's top at 126.
  const marker = ladderPosition(zoom, span) * height;
  const lit = mapMode === 'chart' ? [selectedBand] : bandsForZoom(zoom);
  const named = lit[0] ?? selectedBand;
  const zoomTo = ({ clientY, currentTarget }: PointerEvent<HTMLElement>) => {
    // The handlers sit on the bar, so this is the box of the whole ladder even when a single band
    // was pressed.
    const box = currentTarget.getBoundingClientRect();
    onZoomChange(ladderZoom((clientY - box.top) / box.height, span));
  };
  return (
    <div className={styles.ladder}>
      <div
        className={styles.tag}
        style={{ top: Math.min(Math.max(0, marker - TAG_HEIGHT_PX / 2), height - TAG_HEIGHT_PX) }}
      >
        <span>z{zoom.toFixed(1)}</span>
        <span style={{ color: `color-mix(in srgb, ${CHART_BAND_COLOURS[named]} 65%, white)` }}>
          {CHART_BANDS[named].label}
        </span>
      </div>
      <div
        ref={ladder}
        className={styles.bar}
        onPointerDown={(event) => {
          press.current = { from: event.clientY, isDrag: false };
          // The band itself holds the pointer: whoever holds it gets the click.
          if (event.target instanceof Element) event.target.setPointerCapture(event.pointerId);
          // A press zooms at once, within the span shown at that moment; the click that may choose
          // another band comes after it.
          zoomTo(event);
        }}
        onPointerMove={(event) => {
          const { target, pointerId, clientY } = event;
          // Without capture the pointer is merely passing over.
          if (!(target instanceof Element) || !target.hasPointerCapture(pointerId)) return;
          // Once past the slip it stays a drag, even if the finger returns to where it began.
          press.current.isDrag ||= Math.abs(clientY - press.current.from) > SLIP_PX;
          if (press.current.isDrag) zoomTo(event);
        }}
      >
        {CHART_BAND_ORDER.map((band) => (
          <button
            key={band}
            type="button"
            title={CHART_BANDS[band].label}
            aria-label={`${CHART_BANDS[band].label} band`}
            aria-pressed={mapMode === 'chart' && band === selectedBand}
            style={{
              flexGrow: SEGMENTS[band].to - SEGMENTS[band].from,
              background: lit.includes(band) ? CHART_BAND_COLOURS[band] : UNLIT[band],
            }}
            onClick={(event) => {
              event.stopPropagation();
              const { isDrag } = press.current;
              // Cleared here as well, since a click from the keyboard has no pointer press before
              // it and would otherwise be taken for the end of the last drag.
              press.current.isDrag = false;
              if (!isDrag) onBandClick?.(band);
            }}
          />
        ))}
        <span className={styles.marker} style={{ top: marker }} />
      </div>
    </div>
  );
}

function useHeight(element: { current: HTMLElement | null }): number {
  const [height, setHeight] = useState(280);
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      // A hidden ladder measures 0; the last real height is kept then.
      if (entry && entry.contentRect.height > 0) setHeight(entry.contentRect.height);
    });
    if (element.current) observer.observe(element.current);
    return () => observer.disconnect();
  }, [element]);
  return height;
}
