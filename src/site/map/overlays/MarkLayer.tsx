import type { Map as RendererMap } from 'maplibre-gl';
import {
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type PointerEvent,
  type RefObject,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { formatPositionText } from '../../../instruments/position-fix/position-formats.ts';
import { type LatLon, type Position, positionOf } from '../../../lib/geodesy.ts';
import { screenView } from '../../../lib/map/screen-view.ts';
import { classes } from '../../ui/classes.ts';
import { cursorAttributes } from '../../ui/cursor-attributes.ts';
import { EscapeKey } from '../../ui/escape-stack.tsx';
import { useAnnouncement } from '../../ui/use-announcement.ts';
import { usePointerDrag } from '../../ui/use-pointer-drag.ts';
import { Crosshair } from './Crosshair.tsx';
import styles from './MarkLayer.module.css';
import { placeUnder, pointOnMap } from './map-point.ts';
import { MARK_LAYER_WORDS as WORDS } from './mark-layer-words.ts';
import canvas from './marks-on-map.module.css';
import { nudgedPlace } from './nudge.ts';
import { type ChartMark, PinPainter, type PinScene } from './pin-painter.ts';
import { markIdOf, nearestMark, useMarkPlaces, useMarksOnMap } from './use-marks-on-map.ts';
import { usePlaceInMap } from './use-place-in-map.ts';

export interface MarkLayerProps extends Pick<PinScene, 'size' | 'look'> {
  map: RendererMap | null;
  marks: readonly ChartMark[];
  selectedIds: ReadonlySet<string>;
  onPick(id: string, event: { metaKey: boolean; ctrlKey: boolean; shiftKey: boolean }): void;
  /** Marks can be moved while it is given; a moved mark stays where it was put until this is done. */
  onMove?(id: string, lat: number, lon: number): Promise<unknown>;
  /** While a route is built: where in it each mark stands. */
  ordinals?: ReadonlyMap<string, string> | null;
  /** A press on the chart drops a new mark while it is given. */
  onDrop?(lat: number, lon: number): Promise<{ ok: boolean }>;
}

/** The user's marks on the chart: to be picked, moved and dropped. */
export function MarkLayer(props: MarkLayerProps) {
  const place = usePlaceInMap(props.map);
  return place && props.map && createPortal(<Marks {...props} map={props.map} />, place);
}

const createPainter = (layer: HTMLElement) => new PinPainter(layer);

function Marks({
  map,
  marks,
  selectedIds,
  onPick,
  onMove,
  ordinals = null,
  onDrop,
  size,
  look,
}: MarkLayerProps & { map: RendererMap }) {
  const places = useMarkPlaces();
  const { layer } = places;
  const nearest = (event: { clientX: number; clientY: number }) =>
    nearestMark(marks, places, pointOnMap(map, event));
  const { announcement, announce } = useAnnouncement();
  const tapped = useRef<string>(null);
  useEffect(() => {
    if (tapped.current && !selectedIds.has(tapped.current)) tapped.current = null;
  });
  const { held, cancel, isDragging, grab, keepFromMap, onKeyDown, wasDragged } = useMarkMove({
    map,
    marks,
    tapped,
    onMove,
    announce,
    nearest,
  });
  const scene = useMemo<PinScene>(
    () => ({
      marks: held
        ? marks.map((mark) => (mark.id === held.id ? { ...mark, ...held.at } : mark))
        : marks,
      heldId: held?.id ?? null,
      selected: selectedIds,
      ordinals,
      size,
      look,
    }),
    [marks, held, selectedIds, ordinals, size, look],
  );
  const kept = useMarksOnMap(map, places, createPainter, scene);

  const press = (event: MouseEvent) => {
    const own = markIdOf(event);
    if (wasDragged()) return;
    if (own !== null) {
      event.stopPropagation();
      tapped.current = (event.detail > 0 && nearest(event)?.id) || own;
      onPick(tapped.current, event);
    } else if (onDrop) void drop(placeUnder(map, pointOnMap(map, event)));
  };
  const drop = async (at: Position | null) => {
    if (!onDrop || !at) return;
    const { ok } = await onDrop(at.latitude, at.longitude);
    if (ok) announce(WORDS.dropped(formatPositionText(at.latitude, at.longitude)));
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears for the marks within
    <div
      ref={layer}
      className={classes(canvas.layer, styles.layer)}
      data-movable={onMove !== undefined}
      {...cursorAttributes({
        dragging: isDragging,
        overDraggable: onMove !== undefined,
        overTarget: true,
      })}
      data-testid="chart.marks"
      onPointerDown={grab}
      onMouseDown={keepFromMap}
      onTouchStart={keepFromMap}
      onKeyDown={onKeyDown}
      onClick={press}
    >
      {onDrop && (
        <div
          className={styles.ground}
          {...cursorAttributes({ toolArmed: true })}
          data-testid="chart.dropGround"
        />
      )}
      <canvas />
      <div className={canvas.buttons} data-at-rest>
        {marks.map(
          (mark) =>
            (!kept || kept.has(mark.id)) && (
              <MarkButton
                key={mark.id}
                mark={mark}
                ordinal={ordinals ? (ordinals.get(mark.id) ?? '') : null}
                isSelected={selectedIds.has(mark.id)}
                isMovable={onMove !== undefined}
              />
            ),
        )}
      </div>
      {cancel && <EscapeKey onPress={cancel} />}
      {onDrop && <Crosshair map={map} announce={announce} onDrop={(at) => void drop(at)} />}
      <p className="mirl-hidden" role="status">
        {announcement}
      </p>
    </div>
  );
}

/** What a finger, the keyboard and a screen reader find of a mark; its picture is on the canvas. */
const MarkButton = memo(function MarkButton({
  mark: { id, name, lat, lon },
  ordinal,
  isSelected,
  isMovable,
}: {
  mark: ChartMark;
  /** Null unless a route is built; empty for a mark that isn't in it. */
  ordinal: string | null;
  isSelected: boolean;
  isMovable: boolean;
}) {
  const position = formatPositionText(lat, lon);
  const label =
    ordinal === null
      ? (isMovable ? WORDS.mark : WORDS.fixedMark)(name, position)
      : ordinal
        ? WORDS.markInPlan(name, position, ordinal)
        : WORDS.markNotInPlan(name, position);
  return (
    <button
      type="button"
      className={styles.mark}
      aria-label={label}
      aria-pressed={isSelected}
      data-mark={id}
    />
  );
});

interface HeldMark {
  id: string;
  at: LatLon;
  /** The mark has been put down, and stays in its new place until that is stored. */
  isPlaced: boolean;
}

/** Moves a mark by a drag or by the arrow keys. Nothing is stored until it is put down. */
function useMarkMove({
  map,
  marks,
  tapped,
  onMove,
  announce,
  nearest,
}: {
  map: RendererMap;
  marks: readonly ChartMark[];
  /** The mark that was picked here, not in a list. */
  tapped: RefObject<string | null>;
  onMove: MarkLayerProps['onMove'];
  announce(sentence: string): void;
  nearest(press: { clientX: number; clientY: number }): ChartMark | undefined;
}) {
  const [held, setHeld] = useState<HeldMark | null>(null);
  /** The mark under the pointer, how far from it, and where it has been taken. */
  const grabbed = useRef<{ mark: ChartMark; dx: number; dy: number; held: HeldMark | null }>(null);
  const wasDragged = useRef(false);
  const moving = held && !held.isPlaced ? held : null;
  const hold = (id: string, { latitude: lat, longitude: lon }: Position): HeldMark => {
    const next = { id, at: { lat, lon }, isPlaced: false };
    setHeld(next);
    return next;
  };
  const put = async (mark: ChartMark, { id, at }: HeldMark) => {
    const placed = { id, at, isPlaced: true };
    setHeld(placed);
    announce(WORDS.placed(mark.name, formatPositionText(at.lat, at.lon)));
    await onMove?.(id, at.lat, at.lon);
    setHeld((now) => (now === placed ? null : now));
  };
  const cancel = () => {
    const mark = marks.find(({ id }) => id === held?.id);
    grabbed.current = null;
    setHeld(null);
    if (mark) announce(WORDS.cancelled(mark.name));
  };

  const drag = usePointerDrag({
    disabled: !onMove,
    isOnChart: true,
    onStart() {
      wasDragged.current = true;
    },
    onMove(_, { x, y }) {
      if (!grabbed.current) return;
      const { mark, dx, dy } = grabbed.current;
      const on = pointOnMap(map, { clientX: x, clientY: y });
      const at = placeUnder(map, { x: on.x + dx, y: on.y + dy });
      if (at) grabbed.current.held = hold(mark.id, at);
    },
    onEnd() {
      if (grabbed.current?.held) void put(grabbed.current.mark, grabbed.current.held);
    },
    onCancel: cancel,
  });
  const grab = (event: PointerEvent) => {
    wasDragged.current = false;
    grabbed.current = null;
    const mark = markIdOf(event) === null ? null : nearest(event);
    const at = mark && screenView(map).point(positionOf(mark));
    // A finger that moves the chart begins on any mark, unseen, and most of all on one in the middle that
    // a list has led to: it takes along only one that was tapped.
    if (!mark || !at || (event.pointerType === 'touch' && tapped.current !== mark.id)) return;
    const press = pointOnMap(map, event);
    grabbed.current = { mark, dx: at.x - press.x, dy: at.y - press.y, held: null };
    drag.handlers.onPointerDown(event);
  };
  const keepFromMap = (event: { stopPropagation(): void }) => {
    if (onMove && grabbed.current) event.stopPropagation();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const mark = marks.find(({ id }) => id === markIdOf(event));
    if (!mark || !onMove) return;
    const own = moving?.id === mark.id ? moving : null;
    const from = own?.at ?? mark;
    const to = nudgedPlace(map, positionOf(from), event);
    if (to) {
      hold(mark.id, to);
      announce(WORDS.moving(mark.name, formatPositionText(to.latitude, to.longitude)));
    } else if (own && (event.key === 'Enter' || event.key === ' ')) void put(mark, own);
    else return;
    event.preventDefault();
    event.stopPropagation();
  };
  return {
    held,
    cancel: moving && cancel,
    isDragging: drag.dragging,
    grab,
    keepFromMap,
    onKeyDown,
    wasDragged: () => wasDragged.current,
  };
}
