/*
 * Draws the measurement over the map and lets its points be moved by pointer or keys. The points
 * of the shared state, with a held point or the pointer laid over them, give both the spans for
 * the figures and the great-circle paths for the lines. React renders the elements, and
 * paintMeasurement gets them with the current view through useMapMoves. A held point changes only
 * what is shown; the state gets its new place through movePoint.
 */
import type { Map as RendererMap } from 'maplibre-gl';
import { type KeyboardEvent, useCallback, useLayoutEffect, useMemo, useRef } from 'react';
import { type Position, sampleGreatCircle, unwrapLongitudes } from '../../lib/geodesy.ts';
import { screenView } from '../../lib/map/screen-view.ts';
import { useChartScreen } from '../chart-frame/chart-screen.ts';
import { ARROWS } from '../map/overlays/arrow-keys.ts';
import { placeUnder } from '../map/overlays/map-point.ts';
import { useMapMoves } from '../map/overlays/use-map-moves.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import styles from './Measure.module.css';
import { MeasureReadoutCard } from './MeasureReadoutCard.tsx';
import { useMeasure } from './measure-context.tsx';
import { bearingOf, pointName, rangeOf } from './measure-words.ts';
import { canRemovePoint, type MeasureState, measuredSpans } from './measurement.ts';
import { paintMeasurement, SEGMENTS } from './paint-measurement.ts';
import { usePointDrag } from './use-point-drag.ts';
import { useSecondPoint } from './use-second-point.ts';

/** The measurement on the chart: its lines, points to take hold of, and figures. */
export function MeasureLayer() {
  const { map } = useChartScreen();
  const { state } = useMeasure();
  // Ruler exists only with a map and a measurement, so its hooks need not handle a missing map.
  return map && state.kind !== 'off' ? <Ruler map={map} /> : null;
}

function Ruler({ map }: { map: RendererMap }) {
  const { state, selectPoint, movePoint, finishAt } = useMeasure();
  const [units] = usePreference(PREFERENCES.distanceUnits);
  const isPlaced = state.kind === 'placed';
  // Keeps the same array while the state is the same. The points, paths and draw function depend
  // on it, and while placing, pointsOf would build a new array on each render.
  const placed = useMemo(() => pointsOf(state), [state]);
  const pointer = useSecondPoint(map, state.kind === 'placing', finishAt);
  const { held, grab } = usePointDrag({
    map,
    points: placed,
    onGrab: selectPoint,
    onDrop: movePoint,
  });
  // A held point replaces its own entry in a copy, so placed stays as it is; an index outside the
  // array would make with throw a RangeError. While placing, the pointer is added as a second
  // point, so one placed point already gives a span to show.
  const points = useMemo(() => {
    const shown = held ? placed.with(held.index, held.at) : placed;
    return pointer ? [...shown, pointer] : shown;
  }, [placed, held, pointer]);
  // Computed from the shown points, not taken from the context, so that labels, handle names and
  // card follow a point in hand.
  const spans = useMemo(() => measuredSpans(points), [points]);
  // Leaving out the first point shifts the index by one, so points[index] is the point before
  // `to`. Three points give the paths 0 to 1 and 1 to 2; a single point gives none.
  const paths = useMemo(
    () => points.slice(1).map((to, index) => pathTo(to, points[index]!)),
    [points],
  );

  const layer = useRef<HTMLDivElement>(null);
  const draw = useCallback(
    (chart: RendererMap) => {
      if (layer.current) paintMeasurement(layer.current, screenView(chart), points, paths);
    },
    [points, paths],
  );
  useMapMoves(map, draw);
  const onKeyDown = useHandleKeys(map, layer);
  return (
    <div ref={layer} className={styles.layer} data-testid="chart.measure">
      <svg className={styles.lines} aria-hidden="true">
        {spans.map((_, index) => (
          <g key={index.toString()}>
            <path className={styles.halo} />
            <path />
          </g>
        ))}
      </svg>
      {isPlaced &&
        spans.map((span, index) => (
          <div key={index.toString()} data-label className={styles.label} aria-hidden="true">
            <span>{rangeOf(span, units)}</span>
            <span>{bearingOf(span)}</span>
          </div>
        ))}
      {placed.map((_, index) => (
        <button
          key={index.toString()}
          type="button"
          data-handle={index}
          data-end={index === 0 || index === placed.length - 1}
          data-active={isPlaced && state.active === index}
          className={styles.handle}
          aria-label={pointName(index, spans, units)}
          aria-keyshortcuts={canRemovePoint(state) ? 'Delete Backspace' : undefined}
          onPointerDown={grab(index)}
          onKeyDown={(event) => onKeyDown(index, event)}
        />
      ))}
      <MeasureReadoutCard map={map} spans={spans} />
    </div>
  );
}

function pointsOf(state: MeasureState): readonly Position[] {
  if (state.kind === 'placed') return state.points;
  return state.kind === 'placing' ? [state.from] : [];
}

/**
 * The line is sampled because a great circle is generally not straight on the chart, and unwrapped
 * so that it does not jump by 360° at the antimeridian.
 */
const pathTo = (to: Position, from: Position): Position[] =>
  unwrapLongitudes(sampleGreatCircle(from, to, SEGMENTS));

const STEP_PX = { standard: 4, far: 24 };

/** Moves and removes the point whose handle has the focus. */
function useHandleKeys(map: RendererMap, layer: { current: HTMLElement | null }) {
  const { state, movePoint, removePoint } = useMeasure();
  // The handle that gets the focus after a removal. It is set in the key handler and read once the
  // shorter list is in the page.
  const focusNext = useRef<number | null>(null);
  useLayoutEffect(() => {
    if (focusNext.current === null || !state) return;
    layer.current?.querySelector<HTMLElement>(`[data-handle="${focusNext.current}"]`)?.focus();
    // Forgotten at once, or the next state change would pull the focus back to this handle.
    focusNext.current = null;
  }, [state, layer]);
  return (index: number, event: KeyboardEvent) => {
    const arrow = ARROWS[event.key];
    const isRemoval = event.key === 'Delete' || event.key === 'Backspace';
    // Other keys, such as Tab, keep their usual effect.
    if (!arrow && !isRemoval) return;
    event.preventDefault();
    event.stopPropagation();
    if (isRemoval && canRemovePoint(state)) {
      // The point before the removed one gets the focus: removing index 2 leads to handle 1.
      // Removing index 0 stays at 0, where the next point has moved up.
      focusNext.current = Math.max(0, index - 1);
      removePoint(index);
    }
    const point = pointsOf(state)[index];
    // For a removal key there is no arrow, so `at` is undefined and the handler ends below.
    const at = arrow && point && screenView(map).point(point);
    if (!at) return;
    const step = event.shiftKey ? STEP_PX.far : STEP_PX.standard;
    // The step is taken in screen pixels: with Shift and arrow.x of 1, a point at x 100 goes to
    // 124. The distance on the ground therefore depends on the zoom.
    const to = placeUnder(map, { x: at.x + arrow.x * step, y: at.y + arrow.y * step });
    if (to) movePoint(index, to);
  };
}
