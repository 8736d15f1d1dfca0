import type { TideCurvePoint } from './tide-sample.ts';

export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Where times and heights lie in a drawing of the tide. */
export interface TidePlot {
  area: Box;
  xAt(time: number): number;
  yAt(heightMeters: number): number;
}

const INSET = 10;
const BAND_BELOW = 16;
const LABEL_BAND = 36;
const LEAST_MARGIN_METERS = 0.05;

/** Null when there is nothing to draw, or no room for it. */
export function tidePlot(
  { width, height }: Pick<Box, 'width' | 'height'>,
  { start, end }: { start: number; end: number },
  points: readonly TideCurvePoint[],
): TidePlot | null {
  const area = {
    x: INSET,
    y: INSET,
    width: width - 2 * INSET,
    height: height - 2 * INSET - BAND_BELOW,
  };
  if (points.length < 2 || area.width <= 0 || area.height <= 0) return null;
  const labelBand = Math.min(LABEL_BAND, Math.max(0, (area.height - 1) / 2));
  const innerHeight = Math.max(1, area.height - 2 * labelBand);
  const heights = points.map(({ heightMeters }) => heightMeters);
  const [lowest, highest] = [Math.min(...heights), Math.max(...heights)];
  const margin = Math.max((highest - lowest) * 0.1, LEAST_MARGIN_METERS);
  const range = highest - lowest + 2 * margin;
  return {
    area,
    xAt(time) {
      const share = (time - start) / (end - start);
      return area.x + area.width * Math.min(1, Math.max(0, share));
    },
    yAt(heightMeters) {
      const share = (heightMeters - lowest + margin) / range;
      return area.y + labelBand + innerHeight * (1 - share);
    },
  };
}
