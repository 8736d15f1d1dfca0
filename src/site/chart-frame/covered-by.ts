import type { PanelInsets } from '../map/canvas/map-camera.ts';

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
