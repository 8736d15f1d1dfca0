/*
 * Shows the AIS marks over the map and lets them be pressed. Targets and aids are planned into one
 * ordered list of marks, which a painter draws on two canvases; the points it answers then place
 * one button per mark. A press goes to the selection, which makes a new scene and so a new
 * drawing. Marks, points and buttons belong together by index alone, so all three must keep the
 * same order.
 */
import type { Map as RendererMap } from 'maplibre-gl';
import {
  type MouseEvent,
  memo,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import type { ScreenPoint } from '../../../lib/map/screen-view.ts';
import { useChartScreen } from '../../chart/frame/chart-screen.ts';
import { useMapMoves } from '../../chart/overlays/use-map-moves.ts';
import { usePlaceInMap } from '../../chart/overlays/use-place-in-map.ts';
import { useDisplay } from '../../display/display-context.ts';
import { nightWatchAttribute } from '../../display/night-watch-visibility.ts';
import { pointerDistance } from '../../ui/pointer-tuning.ts';
import { type AisSelection, useAis, useShownAis } from '../ais-context.tsx';
import './ais-colours.css';
import styles from './AisMarks.module.css';
import { type AisMark, planAisMarks } from './ais-mark.ts';
import { MarkPainter } from './mark-painter.ts';

/** The vessels, beacons and aids to navigation that AIS tells of, on the chart. */
export function AisMarks() {
  const { map } = useChartScreen();
  const place = usePlaceInMap(map);
  return place && map && createPortal(<Marks map={map} />, place);
}

/** How often what can be pressed follows a chart that moves. */
const PLACE_EVERY_MS = 200;

function Marks({ map }: { map: RendererMap }) {
  const { look } = useDisplay();
  const { selection, select } = useAis();
  const { targets, aids } = useShownAis();
  const marks = useMemo(() => planAisMarks(targets, aids), [targets, aids]);
  // A new scene gives draw a new identity, so this memo keeps renders that change nothing from
  // causing another drawing.
  const scene = useMemo(() => {
    // Holds the mark objects themselves, so it must be built from the same list that is drawn.
    // Looking up the selection by sort keeps a vessel and an aid with the same MMSI apart.
    const selected = new Set(marks.filter((mark) => mark.mmsi === selection[sortOf(mark)]));
    return { marks, selected, look };
  }, [marks, selection, look]);

  const layer = useRef<HTMLDivElement>(null);
  const painter = useRef<MarkPainter>(null);
  // Where the last drawing put each mark, by its index in the list; null for one out of sight.
  // Kept in a ref, since a moving chart would otherwise render the component at each step.
  const points = useRef<readonly (ScreenPoint | null)[]>([]);
  const placedAt = useRef(0);
  const draw = useCallback(
    (chart: RendererMap, isStill = !chart.isMoving()) => {
      if (!layer.current) return;
      // Made at the first drawing, when the canvases it looks up in the layer exist, then kept,
      // because it remembers its sprites and the names it chose.
      painter.current ??= new MarkPainter(layer.current);
      points.current = painter.current.draw(chart, scene, isStill);
      // While the chart moves, the buttons follow at intervals: placed at 1000 ms, they are left
      // alone at 1150 and moved again at 1200. A drawing of a still chart is not held back.
      if (!isStill && performance.now() - placedAt.current < PLACE_EVERY_MS) return;
      placedAt.current = performance.now();
      placeButtons(layer.current, points.current);
    },
    [scene],
  );
  useMapMoves(map, draw);
  useEffect(() => {
    // Passing true makes the last drawing of a move choose names and place the buttons, however
    // recently they were placed.
    const settle = () => draw(map, true);
    map.on('moveend', settle);
    return () => void map.off('moveend', settle);
  }, [map, draw]);

  // Lets press read the current marks and selection without depending on them. Its identity then
  // stays the same, and the memoized buttons are not rendered anew for each report or selection.
  const latest = useRef({ marks, selection });
  useLayoutEffect(() => {
    latest.current = { marks, selection };
  });
  const press = useCallback(
    (own: Pressed, event: MouseEvent) => {
      const { marks, selection } = latest.current;
      // Marks may lie over each other: a finger means the one it is nearest to.
      const nearest =
        event.detail > 0 && layer.current ? nearestTo(event, layer.current, points.current) : -1;
      // A click from the keyboard has a detail of 0 and leaves nearest at -1. No mark has that
      // index, so the button's own mark is taken.
      const mark = marks[nearest];
      const { sort, mmsi } = mark ? { sort: sortOf(mark), mmsi: mark.mmsi } : own;
      // Both sorts are cleared before one is set, so at most one mark is selected; pressing the
      // selected one again clears it.
      select({ vessel: null, aid: null, [sort]: selection[sort] === mmsi ? null : mmsi });
    },
    [select],
  );
  // The painter takes the first canvas for marks and the second for names, so their order matters.
  return (
    <div ref={layer} className={styles.layer}>
      <canvas />
      <canvas {...nightWatchAttribute('aisTargetName')} />
      {marks.map((mark) => (
        <MarkButton
          key={`${sortOf(mark)}${mark.mmsi}`}
          sort={sortOf(mark)}
          mmsi={mark.mmsi}
          name={mark.name}
          label={mark.label}
          category={mark.look.kind === 'vessel' ? mark.look.category : undefined}
          distress={mark.look.kind === 'distress' ? mark.look.mode : undefined}
          isStale={mark.look.stale}
          isSelected={scene.selected.has(mark)}
          onPress={press}
        />
      ))}
    </div>
  );
}

type Pressed = { sort: keyof AisSelection; mmsi: number };

const sortOf = ({ look }: AisMark): keyof AisSelection => (look.kind === 'aid' ? 'aid' : 'vessel');

/** What a finger, the keyboard and a screen reader find of a mark; its picture is on the canvas. */
const MarkButton = memo(function MarkButton({
  sort,
  mmsi,
  name,
  label,
  category,
  distress,
  isStale,
  isSelected,
  onPress,
}: Pressed & {
  name: string;
  label: string | null;
  category?: string;
  distress?: string;
  isStale: boolean;
  isSelected: boolean;
  onPress(pressed: Pressed, event: MouseEvent): void;
}) {
  return (
    <button
      type="button"
      className={styles.mark}
      aria-label={name}
      aria-pressed={isSelected}
      data-sort={sort}
      data-label={label}
      data-category={category}
      data-distress={distress}
      data-stale={isStale}
      onClick={(event) => onPress({ sort, mmsi }, event)}
    />
  );
});

/**
 * Relies on the buttons standing in the document in the order of the marks. A button without a
 * point is hidden, which also takes it out of the keyboard's reach.
 */
function placeButtons(layer: Element, points: readonly (ScreenPoint | null)[]): void {
  for (const [index, button] of layer.querySelectorAll('button').entries()) {
    const at = points[index];
    button.hidden = !at;
    if (at) button.style.transform = `translate(${Math.round(at.x)}px, ${Math.round(at.y)}px)`;
  }
}

function nearestTo(
  { clientX, clientY }: MouseEvent,
  layer: Element,
  points: readonly (ScreenPoint | null)[],
): number {
  const { left, top } = layer.getBoundingClientRect();
  const press = { x: clientX - left, y: clientY - top };
  // Infinity keeps each index in line with its mark, while a mark out of sight loses to one in
  // sight: 12, Infinity and 5 give index 2.
  const distances = points.map((at) =>
    at ? pointerDistance(press, at) : Number.POSITIVE_INFINITY,
  );
  return distances.indexOf(Math.min(...distances));
}
