import type { ScreenPoint } from '../../../lib/map/screen-view.ts';
import { chromeSpace } from '../../chart-frame/chrome-space.ts';
import { takenByPanel } from '../../chart-frame/covered-by.ts';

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

export interface InspectCardPlacement extends ScreenPoint {
  width: number;
  /** A longer card is scrolled. */
  maxHeight: number;
}

/** Room for the mark around the point. */
export const CARD_GAP_PX = 34;
const EDGE_PX = 12;
/** With less height than this to read in, a card lies over the frame. */
const LEAST_HEIGHT_PX = 220;
/** Narrower than this, lines are too short to read. */
const LEAST_WIDTH_PX = 220;

/** Beside the point where there is room, else above or below it: the card never lies on it. */
export function placeInspectCard(
  at: ScreenPoint,
  chart: Size,
  card: Size,
  insets: ChromeInsets,
): InspectCardPlacement {
  const right = chart.width - insets.right;
  const after = right - at.x - CARD_GAP_PX;
  const before = at.x - CARD_GAP_PX - insets.left;
  const width = widthBeside(Math.max(before, after), at.y, chart, card, insets);
  if (width !== null) {
    const x = after >= width ? at.x + CARD_GAP_PX : at.x - CARD_GAP_PX - width;
    const [top, bottom] = heightBeside(chart.height, insets);
    const height = Math.min(card.height, bottom - top);
    const below = at.y + CARD_GAP_PX;
    const above = at.y - CARD_GAP_PX - height;
    const wanted = below + height <= bottom ? below : above >= top ? above : at.y - height / 2;
    return {
      x,
      width,
      y: between(top, wanted, bottom - height),
      maxHeight: bottom - top,
    };
  }
  const x = between(insets.left, at.x - card.width / 2, right - card.width);
  const [top, bottom] = heightAround(at.y, chart.height, insets);
  const above = at.y - CARD_GAP_PX - top;
  const below = bottom - at.y - CARD_GAP_PX;
  return below >= Math.min(card.height, above)
    ? { x, y: at.y + CARD_GAP_PX, width: card.width, maxHeight: below }
    : {
        x,
        y: top + above - Math.min(card.height, above),
        width: card.width,
        maxHeight: above,
      };
}

/** The width of a card beside the point; null where it has to go above or below. */
function widthBeside(
  room: number,
  y: number,
  chart: Size,
  card: Size,
  insets: ChromeInsets,
): number | null {
  if (room >= card.width) return card.width;
  const [top, bottom] = heightAround(y, chart.height, insets);
  const isLow = Math.max(y - top, bottom - y) - CARD_GAP_PX < LEAST_HEIGHT_PX;
  return isLow && room >= LEAST_WIDTH_PX ? room : null;
}

type Span = [top: number, bottom: number];

const freeHeight = (height: number, insets: ChromeInsets): Span => [
  insets.top,
  height - insets.bottom,
];
const wholeHeight = (height: number): Span => [EDGE_PX, height - EDGE_PX];

function heightBeside(height: number, insets: ChromeInsets): Span {
  const [top, bottom] = freeHeight(height, insets);
  return bottom - top >= LEAST_HEIGHT_PX ? [top, bottom] : wholeHeight(height);
}

function heightAround(y: number, height: number, insets: ChromeInsets): Span {
  const [top, bottom] = freeHeight(height, insets);
  const most = Math.max(y - top, bottom - y) - CARD_GAP_PX;
  return most >= LEAST_HEIGHT_PX ? [top, bottom] : wholeHeight(height);
}

const between = (least: number, value: number, most: number): number =>
  Math.max(least, Math.min(most, value));

export function measureChromeInsets(chrome: Element): ChromeInsets {
  const box = chrome.getBoundingClientRect();
  const boxOf = (part: string) => chrome.querySelector(part)?.getBoundingClientRect();
  const panel = takenByPanel(chrome);
  const over = (pixels: number) => Math.max(EDGE_PX, pixels);
  return {
    top: over((boxOf('.mirl-top-cluster')?.bottom ?? box.top) - box.top),
    bottom: over(box.bottom - (boxOf('.mirl-bottom-strip')?.top ?? box.bottom)),
    left: over(panel.left),
    right: EDGE_PX + Math.max(chromeSpace.get().controlsWidth, panel.right),
  };
}
