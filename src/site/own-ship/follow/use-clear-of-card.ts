import { type RefObject, useEffect } from 'react';
import { longitudeNear, positionOf } from '../../../lib/geodesy.ts';
import { screenView } from '../../../lib/map/screen-view.ts';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { chromeSpace } from '../../chart-frame/chrome-space.ts';
import { coveredBy } from '../../chart-frame/covered-by.ts';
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
 * the water around her instead: once, and until the card is gone, since the scale is the user's.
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
    /** The user's scale, and the one that shows the mark. */
    let zoomed: { from: number; to: number } | null = null;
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
      const from = map.getZoom();
      zoomed = { from, to: from + Math.log2(part) };
      zoomTo(zoomed.to);
    };
    const zoomTo = (zoom: number) => {
      const { sample } = position.get();
      if (!sample) return;
      // Across the date line she would be a world away.
      const longitude = longitudeNear(sample.longitude, map.getCenter().lng);
      map.easeTo({ zoom, around: [longitude, sample.latitude] });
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
      const panel = coveredBy(element.closest<HTMLElement>('.mirl-chrome'));
      const way = wayOutFromUnder(cardOn(place), boxAround(at, size), {
        left: panel?.leadingInset ?? 0,
        right: place.width - Math.max(controlsWidth, panel?.trailingInset ?? 0),
        top: topChromeHeight,
        bottom: height - Math.max(bottomChromeHeight, panel?.bottomInset ?? 0),
      });
      if (way) map.panBy([-way.x, -way.y]);
    };
    const observer = new ResizeObserver(clear);
    observer.observe(element);
    observer.observe(surface);
    return () => {
      const isKept = zoomed && Math.abs(map.getZoom() - zoomed.to) < 0.01;
      if (zoomed && isKept && follower.getState() === 'following') zoomTo(zoomed.from);
      clearTimeout(waiting);
      observer.disconnect();
    };
  }, [map, follower, position, card, lat, lon, size]);
}
