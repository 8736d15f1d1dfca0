/*
 * Draws the track of the shown passage over the chart while the logbook panel is open. The shown
 * summary gives the id, the whole record is fetched by it, and `Track` turns its points into
 * screen positions. React draws the elements once, and `draw` then writes their attributes
 * directly as the map moves, without a render for each move.
 */
import type { Map as RendererMap } from 'maplibre-gl';
import { useCallback, useId, useMemo, useRef, useState } from 'react';
import { screenView } from '../../lib/map/screen-view.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { useIsOpen } from '../chart-frame/panels/use-open-panel.ts';
import { useMapMoves } from '../map/overlays/use-map-moves.ts';
import { createTrailPicture } from '../own-ship/own-ship-picture.ts';
import { useLogbook, useWholePassage } from './logbook-context.tsx';
import styles from './PassageTrackLayer.module.css';
import { passageSegments } from './passage-model.ts';
import type { PassageRecord } from './passage-record.ts';
import { TrackFlag } from './TrackFlag.tsx';

const FLAG_SIZE = 20;

/** The passage that the logbook shows, over the chart. */
export function PassageTrackLayer() {
  const { panels } = useChartScreen();
  const isOpen = useIsOpen(panels, 'logbook');
  const { shown } = useLogbook();
  return shown && isOpen ? <ReadTrack id={shown.id} /> : null;
}

function ReadTrack({ id }: { id: string }) {
  // While there is no whole record to draw, the chart shows no track.
  const passage = useWholePassage(id);
  return passage && <Track passage={passage} />;
}

function Track({ passage }: { passage: PassageRecord }) {
  const { map } = useChartScreen();
  // A run of one point has no line to draw. The memo keeps the same array between renders, on
  // which the identity of `draw` depends.
  const runs = useMemo(() => passageSegments(passage).filter((run) => run.length > 1), [passage]);
  const drawing = useRef<SVGSVGElement>(null);
  // State with an initializer gives each mounted track one picture function of its own, kept
  // across renders.
  const [picture] = useState(createTrailPicture);
  // Changes identity with the passage, so the map hook below receives a function that draws the
  // new points and not the old ones.
  const draw = useCallback(
    (chart: RendererMap) => {
      const svg = drawing.current;
      if (!svg) return;
      const view = screenView(chart);
      svg.querySelector('defs path')?.setAttribute('d', picture(view, runs));
      const { points } = passage;
      // The same test decides below whether the flags exist. With fewer than two points the object
      // is empty and the loop does nothing.
      const ends = points.length > 1 ? { start: points[0], finish: points.at(-1) } : {};
      for (const [kind, end] of Object.entries(ends)) {
        // A point that the view cannot place gives nothing, and its flag is hidden instead of
        // staying at its last position.
        const at = end && view.point(end);
        const flag = svg.querySelector(`[data-flag="${kind}"]`);
        flag?.setAttribute('visibility', at ? 'visible' : 'hidden');
        // The flags are drawn at 0,0, the default of `TrackFlag`, and moved by this transform
        // alone: x 120.46 becomes 120.5.
        if (at) flag?.setAttribute('transform', `translate(${at.x.toFixed(1)},${at.y.toFixed(1)})`);
      }
    },
    [passage, runs, picture],
  );
  useMapMoves(map, draw);
  // Both strokes, casing and line, refer to one path by this id, so `draw` sets its shape once. A
  // fixed id could clash with another in the document.
  const line = useId();
  return (
    <svg
      ref={drawing}
      className={styles.track}
      aria-hidden="true"
      data-passage={passage.id}
      data-testid="chart.passageTrack"
    >
      <defs>
        <path id={line} />
      </defs>
      <use href={`#${line}`} className={styles.casing} />
      <use href={`#${line}`} className={styles.line} />
      {passage.points.length > 1 && (
        <>
          <TrackFlag kind="start" size={FLAG_SIZE} className={styles.flag} />
          <TrackFlag kind="finish" size={FLAG_SIZE} className={styles.flag} />
        </>
      )}
    </svg>
  );
}
