import type { ScreenPoint } from '../../../lib/map/screen-view.ts';

export interface ContextMenuItem {
  id: string;
  label: string;
  ariaLabel?: string;
  /** Spoken after the label. */
  description?: string;
  disabled?: boolean;
  onSelect(): void;
}

type Enabled = Pick<ContextMenuItem, 'disabled'>;

/** The next item that can be chosen, around the ends; -1 when there is none. */
export function nextEnabledIndex(items: readonly Enabled[], from: number, step: 1 | -1): number {
  let index = from;
  for (const _ of items) {
    index = (index + step + items.length) % items.length;
    if (!items[index]?.disabled) return index;
  }
  return -1;
}

export const activeOrFirstEnabled = (items: readonly Enabled[], active: number): number =>
  active >= 0 ? active : nextEnabledIndex(items, -1, 1);

/** What stays free of the menu on each side, in pixels. */
export type MenuReserve = Partial<Record<'top' | 'right' | 'bottom' | 'left', number>>;

const VIEWPORT_MARGIN_PX = 8;

interface Box {
  width: number;
  height: number;
}

/** How far a menu moves left and up to be whole in the window; never so far that its start is cut. */
export function menuCorrection(
  at: ScreenPoint,
  menu: Box,
  viewport: Box,
  reserve: MenuReserve,
): { dx: number; dy: number } {
  const { top = 0, right = 0, bottom = 0, left = 0 } = reserve;
  const along = (start: number, length: number, least: number, most: number) =>
    Math.min(0, Math.max(0 - Math.max(0, start + length - most), least - start));
  const margin = VIEWPORT_MARGIN_PX;
  return {
    dx: along(at.x, menu.width, margin + left, viewport.width - margin - right),
    dy: along(at.y, menu.height, margin + top, viewport.height - margin - bottom),
  };
}
