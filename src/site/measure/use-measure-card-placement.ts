/*
 * Works out where the measure card stands on the chart and writes that straight to its element.
 * The corner comes from the saved placement, or from the pointer during a drag, and is kept within
 * the room that the chart and its controls leave. After each render the card is put in place, its
 * height is limited and ground is claimed from the rail; what the rail grants comes back as a
 * render and may shorten the card to its figures. The preference is written on a drop, a key press
 * or docking, not while dragging.
 */
import type { Map as RendererMap } from 'maplibre-gl';
import {
  type KeyboardEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import { isSameData } from '../../lib/same-data.ts';
import { chromeSpace } from '../chart-frame/chrome-space.ts';
import { useRailGround } from '../chart-frame/RailPart.tsx';
import type { RailClaim } from '../chart-frame/rail-room.ts';
import { ARROWS } from '../map/overlays/arrow-keys.ts';
import { pointOnMap } from '../map/overlays/map-point.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { usePointerDrag } from '../ui/use-pointer-drag.ts';
import {
  type CardBounds,
  cardCornerAt,
  docksAt,
  heightAboveLine,
  keepInRoom,
  MARGIN_PX,
  placedAt,
  railGroundFor,
} from './card-placement.ts';

const STEP_PX = { standard: 16, far: 64 };

/** Keeps the card where the user has put it, and lets it be moved. */
export function useMeasureCardPlacement(map: RendererMap) {
  const [placement, setPlacement] = usePreference(PREFERENCES.measureCard);
  const chrome = useSyncExternalStore(chromeSpace.subscribe, chromeSpace.get);
  const card = useRef<HTMLElement>(null);
  // Where the card is during a drag, kept apart from the preference, which changes on the drop.
  const [dragged, setDragged] = useState<{ at: ScreenPoint; snaps: boolean } | null>(null);
  const start = useRef<ScreenPoint>({ x: 0, y: 0 });

  // Measured anew at each call, because the container and the card's content can change size
  // between renders.
  const room = (): CardBounds => {
    const { clientWidth, clientHeight } = map.getContainer();
    return {
      chart: { width: clientWidth, height: clientHeight },
      card: wholeSize(card.current),
      controls: chrome.controlsWidth,
      topReserve: chrome.topChromeHeight,
      bottomReserve: chrome.bottomChromeHeight,
      // On a phone on its side, the position stands in the other half.
      leadingTop: chrome.isLow
        ? chrome.railTop
        : Math.max(chrome.railTop, chrome.topChromeHeight + MARGIN_PX),
    };
  };
  const dragTo = ({ dx, dy }: { dx: number; dy: number }, point: ScreenPoint) => {
    const wanted = { x: start.current.x + dx, y: start.current.y + dy };
    const pointer = pointOnMap(map, { clientX: point.x, clientY: point.y });
    // Docking is judged by the corner before it is kept in the room. `keepInRoom` holds x off the
    // edge, so the corrected corner would hide how far the card was pulled.
    return { at: keepInRoom(wanted, room()), snaps: docksAt(wanted.x, pointer.x) };
  };
  const { dragging, handlers } = usePointerDrag({
    onStart() {
      // The corner where the card is seen now. Moves are added to it as a whole, so nothing adds
      // up from one move to the next.
      start.current = cardCornerAt(placement, room());
    },
    onMove: (delta, point) => setDragged(dragTo(delta, point)),
    onEnd(delta, point) {
      const { at, snaps } = dragTo(delta, point);
      // Docking leaves the stored place untouched.
      setPlacement(snaps ? { ...placement, docked: true } : placedAt(at, room()));
    },
  });
  // `dragged` is not cleared on the drop, so it counts just while a drag goes on.
  const shown = dragging ? dragged : null;

  const [claimed, setClaimed] = useState<RailClaim>([]);
  const granted = useRailGround(claimed);
  // Some of the claim was granted but not all: the rail gives way for the figures, not for the
  // whole card.
  const isShort = granted > 0 && granted < claimed.length;

  const put = () => {
    const { x, y } = shown?.at ?? cardCornerAt(placement, room());
    const isInPlace = card.current && !shown && placement.at === 'top';
    // The limit holds for a card in its standard place. One that was moved, or is being dragged,
    // has none, and infinity becomes an empty `maxHeight` below.
    const most = isInPlace ? heightAboveLine({ x, y }, room()) : Number.POSITIVE_INFINITY;
    const figures = card.current ? figuresEnd(card.current) : 0;
    if (card.current) {
      card.current.style.translate = `${x}px ${y}px`;
      // The figures stay in view even where the limit is lower than they need.
      const height = isShort ? figures : Math.max(figures, most);
      card.current.style.maxHeight = Number.isFinite(height) ? `${height}px` : '';
    }
    // Uses the full content height, not the shortened one. Otherwise a shortened card would claim
    // less, be granted it, grow and claim more again.
    const height = Math.min(room().card.height, most);
    const claim = isInPlace ? railGroundFor({ x, y }, height, chrome.railTop, figures) : [];
    // Keeps the old array when nothing differs. `put` runs after each render, so a fresh but equal
    // array would cause renders without end.
    setClaimed((before) => (isSameData(before, claim) ? before : claim));
  };
  // Lets the resize listener stay attached while it calls the `put` of the latest render, with its
  // current placement and grant.
  const latestPut = useRef(put);
  // After every render: what the card says changes its size.
  useLayoutEffect(() => {
    latestPut.current = put;
    put();
  });
  useEffect(() => {
    const again = () => latestPut.current();
    map.on('resize', again);
    return () => void map.off('resize', again);
  }, [map]);

  const onKeyDown = (event: KeyboardEvent) => {
    const arrow = ARROWS[event.key];
    if (!arrow) return;
    // Keeps the arrow from scrolling and from reaching handlers further up.
    event.preventDefault();
    event.stopPropagation();
    const step = event.shiftKey ? STEP_PX.far : STEP_PX.standard;
    const { x, y } = cardCornerAt(placement, room());
    const to = keepInRoom({ x: x + arrow.x * step, y: y + arrow.y * step }, room());
    setPlacement(placedAt(to, room()));
  };
  return {
    card,
    isDocked: placement.docked,
    /** What was opened later needs all of the height; the line on the chart bears its figures, too. */
    hasPlace: claimed.length === 0 || granted > 0,
    dock: () => setPlacement({ ...placement, docked: true }),
    isDragging: dragging,
    isInHalf: chrome.isLow && placement.at === 'top',
    isSnapping: shown?.snaps ?? false,
    handlers,
    onKeyDown,
  };
}

/** The card's size with all that it can scroll to. */
function wholeSize(card: HTMLElement | null): CardBounds['card'] {
  if (!card) return { width: 0, height: 0 };
  const { offsetWidth, offsetHeight, clientHeight, scrollHeight } = card;
  // Offset less client height is the borders (and any horizontal scroll bar). With 300 px of
  // content in a card of 202 px outside and 200 inside, the whole is 302.
  return { width: offsetWidth, height: scrollHeight + offsetHeight - clientHeight };
}

function figuresEnd(card: HTMLElement): number {
  const head = card.querySelector('header');
  // The gap above the header is counted twice, to leave the same beneath it: a 60 px header that
  // starts 9 px down needs 78. Without a header it is 0.
  return head ? head.offsetHeight + 2 * (head.offsetTop + card.clientTop) : 0;
}
