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
 * What a followed boat keeps clear of: an open panel, or the cards of the rail where they reach over the
 * middle of an upright phone.
 */
export const boatCoveredBy = (surface: HTMLElement | null): PanelInsets | undefined =>
  coveredBy(surface) ?? coveredByRail(chromeSpace.get());

/** She then stands between the cards and what lies along the upper edge, if there is room for her. */
export function coveredByRail(chrome: ChromeMetrics): PanelInsets | undefined {
  const { width, height, topChromeHeight: top, railTop, railBand, railWidth, railHeight } = chrome;
  const cardsTop = railTop + railBand - railHeight;
  const isBoatClear = railWidth < width / 2 || cardsTop > height / 2 + BOAT_PX.half;
  return isBoatClear || cardsTop - top < BOAT_PX.whole
    ? undefined
    : { bottomInset: height - cardsTop - top };
}
