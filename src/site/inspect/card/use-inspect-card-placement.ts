import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';
import { type LatLon, positionOf } from '../../../lib/geodesy.ts';
import { type ScreenPoint, screenView } from '../../../lib/map/screen-view.ts';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { chromeSpace } from '../../chart-frame/chrome-space.ts';
import { textScale } from '../../ui/text-scale.ts';
import { type InspectCardPlacement, measureChromeInsets, placeInspectCard } from './card-place.ts';

const RESTS_AFTER_MS = 200;

/**
 * Where the card stands; null until it has been measured. It stays where it is while the chart moves,
 * and gives way only when the place that it tells of comes to lie under it.
 */
export function useInspectCardPlacement(
  card: RefObject<HTMLElement | null>,
  pressed: ScreenPoint,
  { lat, lon }: LatLon,
): InspectCardPlacement | null {
  const { map } = useChartScreen();
  const [at, setAt] = useState(pressed);
  const [place, setPlace] = useState<InspectCardPlacement | null>(null);
  useLayoutEffect(() => setAt(pressed), [pressed]);

  useLayoutEffect(() => {
    const element = card.current;
    const chrome = element?.closest('.mirl-chrome');
    const content = element?.firstElementChild;
    if (!element || !chrome || !content) return;
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = chrome;
      const borders = element.offsetHeight - element.clientHeight;
      const size = { width: wantedWidth(width), height: content.scrollHeight + borders };
      const next = placeInspectCard(at, { width, height }, size, measureChromeInsets(chrome));
      setPlace((kept) => (isSame(kept, next) ? kept : next));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(content);
    observer.observe(chrome);
    return () => observer.disconnect();
  }, [card, at]);

  useEffect(() => {
    if (!map) return;
    const giveWay = () => {
      const now = screenView(map).point(positionOf({ lat, lon }));
      const element = card.current;
      if (now && element && isUnder(element, now)) setAt(now);
    };
    // The end of a move is told late, after a drag even only with the next one.
    let resting: ReturnType<typeof setTimeout> | undefined;
    const wait = () => {
      clearTimeout(resting);
      resting = setTimeout(giveWay, RESTS_AFTER_MS);
    };
    map.on('move', wait);
    return () => {
      clearTimeout(resting);
      map.off('move', wait);
    };
  }, [map, card, lat, lon]);
  return place;
}

const CARD_PX = 320;
/** The frame's edges. */
const EDGES_PX = 24;

function wantedWidth(chartWidth: number): number {
  const { controlsWidth } = chromeSpace.get();
  return Math.min(CARD_PX * textScale(), chartWidth - controlsWidth - EDGES_PX);
}

const isSame = (one: InspectCardPlacement | null, other: InspectCardPlacement): boolean =>
  one?.x === other.x &&
  one.y === other.y &&
  one.width === other.width &&
  one.maxHeight === other.maxHeight;

/** Half the gap around the card belongs to it. */
const MARGIN_PX = 17;

function isUnder(element: HTMLElement, { x, y }: ScreenPoint): boolean {
  const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = element;
  return (
    x > left - MARGIN_PX &&
    x < left + width + MARGIN_PX &&
    y > top - MARGIN_PX &&
    y < top + height + MARGIN_PX
  );
}
