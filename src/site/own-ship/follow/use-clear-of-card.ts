import { type RefObject, useEffect } from 'react';
import { positionOf } from '../../../lib/geodesy.ts';
import { screenView } from '../../../lib/map/screen-view.ts';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { chromeSpace } from '../../chart-frame/chrome-space.ts';
import { boxAround, type MarkSize, wayOutFromUnder } from './clear-of-card.ts';
import { useBoatFollower } from './use-follow-boat.ts';

/** The column of buttons on the trailing side. */
const CONTROLS_PX = 68;

/**
 * Moves the chart when a card opens over the mark that it tells of, or comes to lie there as the screen
 * is turned. Not while the chart goes with the boat, who keeps clear of the cards herself.
 */
export function useClearOfCard(
  card: RefObject<HTMLElement | null>,
  lat: number | undefined,
  lon: number | undefined,
  size: MarkSize,
): void {
  const { map } = useChartScreen();
  const follower = useBoatFollower();
  useEffect(() => {
    const element = card.current;
    if (!map || !element || lat === undefined || lon === undefined) return;
    const surface = map.getContainer();
    const clear = () => {
      const at = screenView(map).point(positionOf({ lat, lon }));
      if (!at || follower.getState() === 'following') return;
      const { left, top, width } = surface.getBoundingClientRect();
      const box = element.getBoundingClientRect();
      const { height, topChromeHeight, bottomChromeHeight } = chromeSpace.get();
      const way = wayOutFromUnder(
        {
          left: box.left - left,
          right: box.right - left,
          top: box.top - top,
          bottom: box.bottom - top,
        },
        boxAround(at, size),
        {
          left: 0,
          right: width - CONTROLS_PX,
          top: topChromeHeight,
          bottom: height - bottomChromeHeight,
        },
      );
      if (way) map.panBy([-way.x, -way.y]);
    };
    const observer = new ResizeObserver(clear);
    observer.observe(element);
    observer.observe(surface);
    return () => observer.disconnect();
  }, [map, follower, card, lat, lon, size]);
}
