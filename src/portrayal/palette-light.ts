import { EINK_GREYS } from './catalogue/colour-tables.ts';
import { resolveColourToken } from './catalogue/colours.ts';

type Channels = readonly [red: number, green: number, blue: number];

/** The bytes of a colour written as "#rrggbb"; the hash may be left out. */
export function parseHexColour(text: string): Channels {
  const digits = /^#?([0-9a-f]{6})$/i.exec(text)?.[1];
  if (!digits) throw new Error(`palette-light: "${text}" is not a #rrggbb colour`);
  const value = Number.parseInt(digits, 16);
  return [value >> 16, (value >> 8) & 0xff, value & 0xff];
}

export function srgbToLinear(byte: number): number {
  const encoded = byte / 255;
  return encoded <= 0.04045 ? encoded / 12.92 : ((encoded + 0.055) / 1.055) ** 2.4;
}

export function linearToSrgbByte(light: number): number {
  const encoded = light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055;
  return Math.round(Math.min(Math.max(encoded, 0), 1) * 255);
}

/** 0 for black, 1 for white. */
export function relativeLuminance(colour: string): number {
  const [red, green, blue] = parseHexColour(colour);
  return 0.2126 * srgbToLinear(red) + 0.7152 * srgbToLinear(green) + 0.0722 * srgbToLinear(blue);
}

/** The colour under `factor` times the light: its hue stays. */
export function scaleLinearLight(colour: string, factor: number): string {
  const bytes = parseHexColour(colour).map((byte) => linearToSrgbByte(srgbToLinear(byte) * factor));
  return `#${bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}

/** The colour, dimmed to the ceiling when it is brighter. */
export function capLuminance(colour: string, ceiling: number): string {
  const luminance = relativeLuminance(colour);
  return scaleLinearLight(colour, luminance <= ceiling ? 1 : ceiling / luminance);
}

const { INK, DARK, MID, PAPER } = EINK_GREYS;

export function nearestEinkGrey(colour: string): string {
  return nearestGrey(colour, [INK, DARK, MID, PAPER]);
}

/** Never black, which is the ground of the night table. */
export function nearestEinkNightGrey(colour: string): string {
  return nearestGrey(colour, [DARK, MID, PAPER]);
}

/** The nearest grey; of two equally near ones, the first. */
function nearestGrey(colour: string, greys: readonly [string, ...string[]]): string {
  const luminance = relativeLuminance(colour);
  const distance = (grey: string) => Math.abs(relativeLuminance(grey) - luminance);
  return greys.reduce((nearest, grey) => (distance(grey) < distance(nearest) ? grey : nearest));
}

export const NIGHT_INK = resolveColourToken('CHBLK', 'NIGHT');
/** The brightest that anything but the night's ink may be, to spare the eyes. */
export const NIGHT_MUTED_INK = scaleLinearLight(NIGHT_INK, 0.43);

/** The luminance that nothing but ink exceeds, in the tables for dim light. */
export const DUSK_CEILING = relativeLuminance(resolveColourToken('CHBLK', 'DUSK'));
export const NIGHT_CEILING = relativeLuminance(NIGHT_MUTED_INK);
