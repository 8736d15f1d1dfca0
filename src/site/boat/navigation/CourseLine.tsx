/*
 * Shows the current leg on the chart in two independent parts: a line as a map overlay, and a
 * pinned HTML marker for a target that is not a saved mark. Both follow `useLeg`, so a new leg
 * updates them without further calls.
 */
import { useMemo } from 'react';
import { useChartScreen } from '../../chart/frame/chart-screen.ts';
import { COURSE_LINE, courseLineFeature } from '../../chart/overlays/course-line.ts';
import { useOverlay } from '../../chart/overlays/use-overlay.ts';
import { usePinnedElement } from '../../chart/overlays/use-pinned-element.ts';
import styles from './CourseLine.module.css';
import { useLeg } from './use-navigator.ts';

/** The line to the target, and the target itself when no saved mark stands there. */
export function CourseLine() {
  const { map } = useChartScreen();
  const leg = useLeg();
  // A leg without an origin yet gives no line, but its marker can already show.
  const features = useMemo(() => (leg?.origin ? [courseLineFeature(leg.origin, leg)] : []), [leg]);
  useOverlay(map, COURSE_LINE, features);
  // Without a leg, `leg?.markId` is undefined rather than null, so this gives null too.
  const point = leg?.markId === null ? leg : null;
  const marker = usePinnedElement<HTMLDivElement>(map, point?.latitude, point?.longitude);
  // Returns only after the hooks above, which have to run in the same order on each render.
  if (!map || !point) return null;
  return (
    <div className={styles.layer} aria-hidden="true">
      <div ref={marker} className={styles.marker} data-testid="chart.goToPoint">
        <svg viewBox="0 0 26 29" aria-hidden="true">
          <path className={styles.halo} d={PIN} />
          <circle className={styles.halo} cx="13" cy="13" r="10.5" />
          <path d={PIN} />
          <circle cx="13" cy="13" r="10.5" />
        </svg>
        <span>{point.name}</span>
      </div>
    </div>
  );
}

const PIN = 'M13,27L7.9,15.1A5.5,5.5 0 1 1 18.1,15.1Z';
