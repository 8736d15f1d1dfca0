/*
 * Draws the leg being steered as an SVG line over the map, with a pin at its target. `CourseLine`
 * takes the leg from the navigator and shows nothing without one. `Line` samples the great circle
 * once for each pair of ends, then projects those points again as the map moves, writing to the
 * paths directly instead of rendering.
 */
import type { Map as RendererMap } from 'maplibre-gl';
import { type CSSProperties, useCallback, useMemo, useRef } from 'react';
import {
  haversineMetres,
  type Position,
  sampleGreatCircle,
  unwrapLongitudes,
} from '../../lib/geodesy.ts';
import { screenView, svgPath } from '../../lib/map/screen-view.ts';
import { resolveColourToken } from '../../portrayal/catalogue/colours.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useDisplay } from '../display/display-context.ts';
import { useMapMoves } from '../map/overlays/use-map-moves.ts';
import { usePinnedElement } from '../map/overlays/use-pinned-element.ts';
import styles from './CourseLine.module.css';
import { useLeg } from './use-navigator.ts';

/** The line to the target, and the target itself when no saved mark stands there. */
export function CourseLine() {
  const { map } = useChartScreen();
  const leg = useLeg();
  // Without a leg, `leg?.markId` is undefined and not null, so there is no pin then either.
  const point = leg?.markId === null ? leg : null;
  // Must stay above the early return, as hooks have to run in the same order on every render. With
  // no pin its coordinates are undefined.
  const marker = usePinnedElement<HTMLDivElement>(map, point?.latitude, point?.longitude);
  if (!map || !leg) return null;
  return (
    <div className={styles.layer} aria-hidden="true">
      {leg.origin && <Line map={map} from={leg.origin} to={leg} />}
      {point && (
        <div ref={marker} className={styles.marker} data-testid="chart.goToPoint">
          <svg viewBox="0 0 26 29" aria-hidden="true">
            <path className={styles.halo} d={PIN} />
            <circle className={styles.halo} cx="13" cy="13" r="10.5" />
            <path d={PIN} />
            <circle cx="13" cy="13" r="10.5" />
          </svg>
          <span>{point.name}</span>
        </div>
      )}
    </div>
  );
}

const PIN = 'M13,27L7.9,15.1A5.5,5.5 0 1 1 18.1,15.1Z';

/** Lies over the map, whose own lines end at 85 degrees. */
function Line({ map, from, to }: { map: RendererMap; from: Position; to: Position }) {
  const { look } = useDisplay();
  // Sampling depends on the ends alone, so moving the map doesn't repeat it. New points also make
  // a new `draw`.
  const points = useMemo(() => greatCirclePoints(from, to), [from, to]);
  const drawing = useRef<SVGSVGElement>(null);
  const draw = useCallback(
    (chart: RendererMap) => {
      const path = svgPath(screenView(chart).line(points));
      // Both paths get the same shape: they are one line drawn twice, for the casing and the line
      // itself.
      for (const line of drawing.current?.children ?? []) line.setAttribute('d', path);
    },
    [points],
  );
  useMapMoves(map, draw);
  // Passed as custom properties, so the stylesheet can use colours that follow the chosen colour
  // table.
  const colours = {
    '--line': resolveColourToken('PLRTE', look.colourTable),
    '--casing': resolveColourToken('UIBCK', look.colourTable),
  } as CSSProperties;
  return (
    <svg
      ref={drawing}
      className={styles.line}
      style={colours}
      aria-hidden="true"
      data-testid="chart.courseLine"
    >
      <path />
      <path />
    </svg>
  );
}

const SEGMENT_M = 20_000;
/**
 * Caps the work for long legs. 100 km gives 5 segments of 20 km; 10,000 km would give 500 and gets
 * 256, each about 39 km long.
 */
const MOST_SEGMENTS = 256;

/** Along the great circle, the short way around the Earth. */
function greatCirclePoints(from: Position, to: Position): Position[] {
  const segments = Math.ceil(haversineMetres(from, to) / SEGMENT_M);
  // Longitudes are made to run on past 180° instead of changing sign, so a leg over that meridian
  // doesn't leap across the chart.
  return unwrapLongitudes(sampleGreatCircle(from, to, Math.min(MOST_SEGMENTS, segments)));
}
