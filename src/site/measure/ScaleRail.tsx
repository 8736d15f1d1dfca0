/*
 * Draws an upright bar whose length stands for a distance in nautical miles at the chart's middle.
 * On map moves, the measure callback works out the metres per pixel there and lets
 * chooseScaleLength pick a bar for the available height. The choice is kept in state, and without
 * one a placeholder stands in its place.
 */
import type { Map as RendererMap } from 'maplibre-gl';
import { useCallback, useRef, useState } from 'react';
import { screenView } from '../../lib/map/screen-view.ts';
import { useMapMoves } from '../map/overlays/use-map-moves.ts';
import { useWholeFigures } from '../map/overlays/use-whole-figures.ts';
import { useElementSize } from '../ui/use-element-size.ts';
import styles from './ScaleRail.module.css';
import {
  chooseScaleLength,
  looksTheSame,
  nmText,
  SCALE_PARTS,
  type ScaleChoice,
} from './scale-choice.ts';

/** On a shorter bar the two figures would lie over each other. */
const LEAST_FOR_HALVES_PX = 56;

/** How long a round number of nautical miles is in the middle of the chart. */
export function ScaleRail({ map }: { map: RendererMap | null }) {
  // The outer box is measured, not the bar, whose height itself comes from the choice.
  const [room, { height }] = useElementSize();
  const [choice, setChoice] = useState<ScaleChoice | null>(null);
  const measure = useCallback(
    (chart: RendererMap) => {
      const { lat, lng } = chart.getCenter();
      const middle = { latitude: lat, longitude: lng };
      // Up the screen, as the bar stands: a tilted chart has more miles there than across.
      const metresPerPixel = screenView(chart).metresPerPixel(middle, chart.getBearing());
      const next = chooseScaleLength(metresPerPixel, height);
      // Returning the shown object leaves the state identical, so React can skip the work of an
      // update while the map moves but the bar would look the same.
      setChoice((shown) => (looksTheSame(shown, next) ? shown : next));
    },
    [height],
  );
  useMapMoves(map, measure);
  const figures = useRef<HTMLDivElement>(null);
  useWholeFigures(map, figures);
  // With role img the figures inside are presentational, so this label has to carry the value by
  // itself.
  const label = choice
    ? `Chart scale: the bar spans ${nmText(choice.valueNm)}.`
    : 'Chart scale unavailable at this zoom.';
  // The middle figure needs a bar of at least 56 px: one of 60 px for 2 nm shows both 1 and 2 nm,
  // one of 50 px only the 2.
  return (
    <div ref={room} role="img" aria-label={label} className={styles.room} data-testid="chart.scale">
      <div ref={figures} className={styles.figures}>
        {choice ? (
          <div className={styles.scale} style={{ height: choice.lengthPx }}>
            <div className={styles.parts}>
              {Array.from({ length: SCALE_PARTS }, (_, part) => (
                <i key={part.toString()} />
              ))}
            </div>
            {choice.lengthPx >= LEAST_FOR_HALVES_PX && (
              <span style={{ top: '50%' }}>{nmText(choice.valueNm / 2)}</span>
            )}
            <span style={{ top: '100%' }}>{nmText(choice.valueNm)}</span>
          </div>
        ) : (
          <span className={styles.none}>SCALE —</span>
        )}
      </div>
    </div>
  );
}
