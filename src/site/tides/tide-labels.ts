import type { TideExtreme } from './tide-extremes.ts';
import type { Box } from './tide-plot.ts';

/** What stands beside a high or low water on the curve. */
export interface TideLabel {
  kind: TideExtreme['kind'];
  x: number;
  y: number;
  value: string;
  time: string;
}

export const LABEL_TEXT = {
  value: { fontSize: 9, lineHeight: 11 },
  time: { fontSize: 8, lineHeight: 10 },
} as const;

/** The mean width of a character, as a share of the font size. */
const CHARACTER_WIDTH = 0.62;
const GAP = 6;
const FARTHER = 3;
const SIDE_MARGIN = 2;
const CLEAR = 3;

/** A place for each label on the plot and clear of the others; null where there is none. */
export function placeTideLabels(labels: readonly TideLabel[], plot: Box): (Box | null)[] {
  const placed: Box[] = [];
  return labels.map((label) => {
    const place = placesFor(label, plot).find(
      (box) => isInHeight(box, plot) && !placed.some((other) => overlap(grown(box), other)),
    );
    if (place) placed.push(place);
    return place ?? null;
  });
}

/** Above a high and below a low first, each near and then farther; none for one too wide. */
function placesFor({ kind, x, y, ...texts }: TideLabel, plot: Box): Box[] {
  const { width, height } = tideLabelSize(texts);
  const farthestLeft = plot.x + SIDE_MARGIN;
  const farthestRight = plot.x + plot.width - SIDE_MARGIN - width;
  if (farthestRight < farthestLeft) return [];
  const left = Math.min(Math.max(x - width / 2, farthestLeft), farthestRight);
  const near = GAP + height / 2;
  const far = GAP + FARTHER + 1.5 * height;
  const outwards = kind === 'high' ? -1 : 1;
  return [near, far, -near, -far].map((away) => ({
    x: left,
    width,
    height,
    y: y + outwards * away - height / 2,
  }));
}

function tideLabelSize({ value, time }: Pick<TideLabel, 'value' | 'time'>) {
  const widthOf = (text: string, fontSize: number) =>
    Math.ceil([...text].length * fontSize * CHARACTER_WIDTH);
  return {
    width: Math.max(
      widthOf(value, LABEL_TEXT.value.fontSize),
      widthOf(time, LABEL_TEXT.time.fontSize),
    ),
    height: LABEL_TEXT.value.lineHeight + LABEL_TEXT.time.lineHeight,
  };
}

const isInHeight = (box: Box, plot: Box): boolean =>
  box.y >= plot.y && box.y + box.height <= plot.y + plot.height;

const grown = ({ x, y, width, height }: Box): Box => ({
  x: x - CLEAR,
  y: y - CLEAR,
  width: width + 2 * CLEAR,
  height: height + 2 * CLEAR,
});

const overlap = (one: Box, other: Box): boolean =>
  one.x < other.x + other.width &&
  other.x < one.x + one.width &&
  one.y < other.y + other.height &&
  other.y < one.y + one.height;
