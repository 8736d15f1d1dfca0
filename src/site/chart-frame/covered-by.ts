import type { PanelInsets } from '../map/canvas/map-camera.ts';
import type { ChromeMetrics } from './chrome-metrics.ts';
import { chromeSpace } from './chrome-space.ts';

/** How much of the chart an open panel on its trailing side covers. */
export function coveredBy(surface: HTMLElement | null): PanelInsets | undefined {
  const panel = surface?.querySelector(
    '.mirl-chrome-panel[data-open="true"][data-side="trailing"]',
  );
  if (!surface || !panel) return undefined;
  const { top, right, bottom, width, height } = surface.getBoundingClientRect();
  const panelPlace = panel.getBoundingClientRect();
  if (panelPlace.top - top > height / 4) return { bottomInset: bottom - panelPlace.top };
  const trailingInset = Math.min(width, Math.max(0, right - panelPlace.left));
  return trailingInset > 0 ? { trailingInset } : undefined;
}

/** Half of the boat's symbol, and the least height in which she is seen whole. */
const BOAT_PX = { half: 20, whole: 64 } as const;

/**
 * What a followed boat keeps clear of: an open panel, or the cards of the rail and of a dropped mark
 * where they reach over the middle of a phone.
 */
export function boatCoveredBy(surface: HTMLElement | null): PanelInsets | undefined {
  const panel = coveredBy(surface);
  if (panel || !surface) return panel;
  const chrome = chromeSpace.get();
  const dock = surface.querySelector('.mirl-dock')?.getBoundingClientRect();
  if (!dock) return coveredByRail(chrome);
  const { left, top } = surface.getBoundingClientRect();
  return coveredByCard(chrome, { left: dock.left - left, top: dock.top - top, width: dock.width });
}

export function coveredByRail(chrome: ChromeMetrics): PanelInsets | undefined {
  const { railTop, railBand, railWidth, railHeight } = chrome;
  return coveredByCard(chrome, { left: 0, top: railTop + railBand - railHeight, width: railWidth });
}

/** She then stands between the card and what lies along the upper edge, or beside it, if there is room. */
export function coveredByCard(
  { width, height, topChromeHeight: top }: ChromeMetrics,
  card: { left: number; top: number; width: number },
): PanelInsets | undefined {
  const isBoatClear =
    card.left > width / 2 ||
    card.left + card.width < width / 2 ||
    card.top > height / 2 + BOAT_PX.half;
  if (isBoatClear) return undefined;
  if (card.top - top >= BOAT_PX.whole) return { bottomInset: height - card.top - top };
  return card.left >= BOAT_PX.whole ? { trailingInset: width - card.left } : undefined;
}
