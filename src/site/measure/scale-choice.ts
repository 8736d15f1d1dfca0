import { METRES_PER_NM } from '../../lib/geodesy.ts';

/** The round lengths that a scale may have, in nautical miles. */
const LENGTHS_NM = [
  ...[0.01, 0.025, 0.05, 0.1, 0.25, 0.5, 1, 2, 5, 10, 25, 50, 100, 250, 500, 1000, 2500],
  ...[5000, 10000],
];
export const SCALE_PARTS = 4;

export interface ScaleChoice {
  valueNm: number;
  lengthPx: number;
}

/** The longest round length that fits; null when none does. */
export function chooseScaleLength(
  metresPerPixel: number | null,
  availablePx: number,
): ScaleChoice | null {
  if (metresPerPixel === null || !(metresPerPixel > 0) || !(availablePx > 0)) return null;
  const roomNm = (metresPerPixel * availablePx) / METRES_PER_NM;
  const valueNm = LENGTHS_NM.findLast((length) => length <= roomNm);
  return valueNm === undefined
    ? null
    : { valueNm, lengthPx: (valueNm * METRES_PER_NM) / metresPerPixel };
}

/** To thousandths, without the zeros at the end. */
export const nmText = (value: number): string => `${Math.round(value * 1000) / 1000} nm`;

/** Less than half a pixel can't be seen. */
export const looksTheSame = (a: ScaleChoice | null, b: ScaleChoice | null): boolean =>
  a?.valueNm === b?.valueNm && Math.abs((a?.lengthPx ?? 0) - (b?.lengthPx ?? 0)) < 0.5;
