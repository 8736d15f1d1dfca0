import { normalizeBearing } from './orientation.ts';

/** The tape of directions over a chart that is seen from the deck. */

export const PX_PER_DEGREE = 6;
const [FIRST, LAST, TICK_STEP, LABEL_STEP] = [-90, 450, 5, 30];
const CARDINALS: Readonly<Record<number, string>> = { 0: 'N', 90: 'E', 180: 'S', 270: 'W' };
const DEGREES_PER_WHEEL_UNIT = 0.1;

export interface TapeTick {
  degree: number;
  x: number;
  label: string | null;
}

export const TAPE_TICKS: readonly TapeTick[] = Array.from(
  { length: (LAST - FIRST) / TICK_STEP + 1 },
  (_, index) => {
    const degree = FIRST + index * TICK_STEP;
    const turned = normalizeBearing(degree);
    const label = CARDINALS[turned] ?? threeDigits(turned);
    return { degree, x: tapeX(degree), label: degree % LABEL_STEP === 0 ? label : null };
  },
);

export const TAPE_WIDTH_PX = (LAST - FIRST) * PX_PER_DEGREE;

/** How far the tape is moved so that the bearing lies under the mark. */
export const tapeOffset = (bearing: number): number => -tapeX(normalizeBearing(bearing));

export const wholeDegrees = (bearing: number): number =>
  Math.round(normalizeBearing(bearing)) % 360;

export const bearingText = (bearing: number): string => `${threeDigits(wholeDegrees(bearing))}°`;

export const draggedBearing = (start: number, movedPx: number): number =>
  normalizeBearing(start - movedPx / PX_PER_DEGREE);

const KEY_TURNS: Readonly<Record<string, number>> = { ArrowRight: 1, ArrowLeft: -1 };

/** Null for a key that doesn't turn the view. */
export function keyedBearing(bearing: number, key: string, shift: boolean): number | null {
  const turn = KEY_TURNS[key];
  return turn === undefined ? null : normalizeBearing(bearing + turn * (shift ? 10 : 1));
}

/** Only a wheel that moves sideways turns the view. */
export function wheeledBearing(
  bearing: number,
  { deltaX, deltaY }: { deltaX: number; deltaY: number },
): number | null {
  if (deltaX === 0 || Math.abs(deltaX) <= Math.abs(deltaY)) return null;
  return normalizeBearing(bearing + deltaX * DEGREES_PER_WHEEL_UNIT);
}

function tapeX(degree: number): number {
  return (degree - FIRST) * PX_PER_DEGREE;
}

function threeDigits(degree: number): string {
  return String(degree).padStart(3, '0');
}
