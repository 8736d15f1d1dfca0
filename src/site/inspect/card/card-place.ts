import type { ScreenPoint } from '../../../lib/map/screen-view.ts';

interface Size {
  width: number;
  height: number;
}

/** What the frame takes from each edge of the chart, in pixels. */
export interface ChromeInsets {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

export interface CardPlace extends ScreenPoint {
  /** A longer card is scrolled. */
  maxHeight: number;
}

/** Room for the mark around the point. */
export const CARD_GAP_PX = 34;
const EDGE_PX = 12;
/** With less height than this to read in, a card lies over the frame. */
const LEAST_HEIGHT_PX = 260;

/** Beside the point where there is room, else above or below it: the card never lies on it. */
export function placeCard(
  at: ScreenPoint,
  chart: Size,
  card: Size,
  insets: ChromeInsets,
): CardPlace {
  const right = chart.width - insets.right - card.width;
  const trailing = at.x + CARD_GAP_PX;
  const leading = at.x - CARD_GAP_PX - card.width;
  const beside = trailing <= right ? trailing : leading >= insets.left ? leading : null;
  if (beside !== null) {
    const bottom = chart.height - insets.bottom;
    const height = Math.min(card.height, bottom - insets.top);
    const below = at.y + CARD_GAP_PX;
    const above = at.y - CARD_GAP_PX - height;
    const wanted =
      below + height <= bottom ? below : above >= insets.top ? above : at.y - height / 2;
    return {
      x: beside,
      y: between(insets.top, wanted, bottom - height),
      maxHeight: bottom - insets.top,
    };
  }
  const x = between(insets.left, at.x - card.width / 2, right);
  const [top, bottom] = heightAround(at.y, chart.height, insets);
  const above = at.y - CARD_GAP_PX - top;
  const below = bottom - at.y - CARD_GAP_PX;
  return below >= Math.min(card.height, above)
    ? { x, y: at.y + CARD_GAP_PX, maxHeight: below }
    : { x, y: top + above - Math.min(card.height, above), maxHeight: above };
}

function heightAround(y: number, height: number, insets: ChromeInsets): [number, number] {
  const free: [number, number] = [insets.top, height - insets.bottom];
  const most = Math.max(y - free[0], free[1] - y) - CARD_GAP_PX;
  return most >= LEAST_HEIGHT_PX ? free : [EDGE_PX, height - EDGE_PX];
}

const between = (least: number, value: number, most: number): number =>
  Math.max(least, Math.min(most, value));

/** The buttons at the trailing edge. */
const CONTROLS_PX = 68;

export function readChromeInsets(chrome: Element): ChromeInsets {
  const box = chrome.getBoundingClientRect();
  const boxOf = (part: string) => chrome.querySelector(part)?.getBoundingClientRect();
  const panel = '.mirl-chrome-panel[data-open="true"]';
  const over = (pixels: number | undefined) => Math.max(EDGE_PX, pixels ?? 0);
  return {
    top: over((boxOf('.mirl-top-cluster')?.bottom ?? box.top) - box.top),
    bottom: over(box.bottom - (boxOf('.mirl-bottom-strip')?.top ?? box.bottom)),
    left: over((boxOf(`${panel}[data-side="leading"]`)?.right ?? box.left) - box.left),
    right:
      EDGE_PX +
      Math.max(
        CONTROLS_PX,
        box.right - (boxOf(`${panel}[data-side="trailing"]`)?.left ?? box.right),
      ),
  };
}
