import type { PanelInsets } from '../map/canvas/map-camera.ts';
import type { ChromeMetrics } from './chrome-metrics.ts';
import { chromeSpace } from './chrome-space.ts';

/** What an open panel takes of the frame's width on each side, wherever it is on its way there. */
export function takenByPanel(frame: Element | null): { left: number; right: number } {
  const panel = frame?.querySelector<HTMLElement>('.mirl-chrome-panel[data-open="true"]');
  if (!panel) return { left: 0, right: 0 };
  const { offsetLeft: from, offsetWidth, offsetParent } = panel;
  const after = (offsetParent?.clientWidth ?? 0) - from;
  return from < after - offsetWidth
    ? { left: from + offsetWidth, right: 0 }
    : { left: 0, right: after };
}

/** How much of the chart is covered by an open panel; the menu is only glanced at. */
export function coveredBy(surface: HTMLElement | null): PanelInsets | undefined {
  const panel = surface?.querySelector<HTMLElement>(
    '.mirl-chrome-panel[data-open="true"]:not([data-side="leading"])',
  );
  if (!surface || !panel) return undefined;
  const { offsetTop: top } = panel;
  if (top > surface.clientHeight / 4) return { bottomInset: surface.clientHeight - top };
  const { left, right } = takenByPanel(surface);
  return left > 0 ? { leadingInset: left } : { trailingInset: right };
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
  const { left, top } = surface.getBoundingClientRect();
  if (surface.querySelector('.mirl-rail-part[data-alarm]')) {
    const vessel = surface.querySelector('[data-layer="ais-card"] > *')?.getBoundingClientRect();
    return coveredByAlarm(chrome, vessel ? vessel.left - left : chrome.width);
  }
  const dock = surface.querySelector('.mirl-dock')?.getBoundingClientRect();
  if (!dock) return coveredByRail(chrome);
  return coveredByCard(chrome, { left: dock.left - left, top: dock.top - top, width: dock.width });
}

/**
 * What comes near may come from any side: she stands in the middle of what the alarm leaves free, and the
 * card of a vessel that begins at `cardLeft`.
 */
export function coveredByAlarm(
  chrome: ChromeMetrics,
  cardLeft = chrome.width,
): PanelInsets | undefined {
  const { width, railWidth } = chrome;
  if (width < 2 * railWidth) return coveredByRail(chrome);
  const isBeside = cardLeft > railWidth + 2 * BOAT_PX.whole;
  return { leadingInset: railWidth, ...(isBeside && { trailingInset: width - cardLeft }) };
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
