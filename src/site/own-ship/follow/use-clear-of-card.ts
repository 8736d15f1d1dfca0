import { type RefObject, useEffect } from 'react';
import { positionOf } from '../../../lib/geodesy.ts';
import { screenView } from '../../../lib/map/screen-view.ts';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { chromeSpace } from '../../chart-frame/chrome-space.ts';
import { useBoatPosition } from '../../position/use-boat-position.ts';
import {
  type Box,
  boxAround,
  type MarkSize,
  partInSight,
  wayOutFromUnder,
} from './clear-of-card.ts';
import { useBoatFollower } from './use-follow-boat.ts';

/** By then the boat has got clear of a new card: she is placed with her next fix. */
const BOAT_PLACED_MS = 1500;

/**
 * Moves the chart when a card opens over the mark that it tells of, or comes to lie there as the screen
 * is turned. While the chart goes with the boat, who keeps clear of the cards herself, it shows more of
 * the water around her instead: once, since the scale is the user's.
 */
export function useClearOfCard(
  card: RefObject<HTMLElement | null>,
  lat: number | undefined,
  lon: number | undefined,
  size: MarkSize,
): void {
  const { map } = useChartScreen();
  const follower = useBoatFollower();
  const position = useBoatPosition();
  useEffect(() => {
    const element = card.current;
    if (!map || !element || lat === undefined || lon === undefined) return;
    const surface = map.getContainer();
    let waiting: ReturnType<typeof setTimeout> | undefined;
    let hasLooked = false;
    const cardOn = ({ left, top }: DOMRect): Box => {
      const box = element.getBoundingClientRect();
      return {
        left: box.left - left,
        right: box.right - left,
        top: box.top - top,
        bottom: box.bottom - top,
      };
    };
    const showMore = () => {
      hasLooked = true;
      const { sample } = position.get();
      const at = screenView(map).point(positionOf({ lat, lon }));
      const boat = sample && screenView(map).point(sample);
      if (!at || !sample || !boat || follower.getState() !== 'following') return;
      const part = partInSight(cardOn(surface.getBoundingClientRect()), at, size, boat);
      if (part === null) return;
      const around: [number, number] = [sample.longitude, sample.latitude];
      map.easeTo({ zoom: map.getZoom() + Math.log2(part), around });
    };
    const clear = () => {
      clearTimeout(waiting);
      if (follower.getState() === 'following') {
        if (!hasLooked) waiting = setTimeout(showMore, BOAT_PLACED_MS);
        return;
      }
      const at = screenView(map).point(positionOf({ lat, lon }));
      if (!at) return;
      const place = surface.getBoundingClientRect();
      const { height, topChromeHeight, bottomChromeHeight, controlsWidth } = chromeSpace.get();
      const way = wayOutFromUnder(cardOn(place), boxAround(at, size), {
        left: 0,
        right: place.width - controlsWidth,
        top: topChromeHeight,
        bottom: height - bottomChromeHeight,
      });
      if (way) map.panBy([-way.x, -way.y]);
    };
    const observer = new ResizeObserver(clear);
    observer.observe(element);
    observer.observe(surface);
    return () => {
      clearTimeout(waiting);
      observer.disconnect();
    };
  }, [map, follower, position, card, lat, lon, size]);
}
