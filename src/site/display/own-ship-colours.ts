import type { BOAT_COLOURS } from '../preferences/table.ts';
import type { ChartLook } from './chart-look.ts';

type BoatColour = (typeof BOAT_COLOURS)[number];

export interface OwnShipColours {
  hull: string;
  /** Around the hull, so that she stands out from whatever lies below. */
  keyline: string;
  track: string;
}

const BY_DAY: Readonly<Record<BoatColour, OwnShipColours>> = {
  red: { hull: '#d0021b', keyline: '#ffffff', track: '#d0021b' },
  black: { hull: '#16191c', keyline: '#ffffff', track: '#16191c' },
  blue: { hull: '#0b3d91', keyline: '#ffffff', track: '#0b3d91' },
};

const BY_NIGHT: Readonly<Record<BoatColour, OwnShipColours>> = {
  red: { hull: '#c4574a', keyline: '#060706', track: '#8a3d34' },
  black: { hull: '#b3a996', keyline: '#060706', track: '#7d7668' },
  blue: { hull: '#7fa3c9', keyline: '#060706', track: '#58728d' },
};

const IN_RED_NIGHT: OwnShipColours = { hull: '#ff2b1a', keyline: '#000000', track: '#a81b0f' };
const ON_PAPER: OwnShipColours = { hull: '#000000', keyline: '#ffffff', track: '#555555' };
const ON_DARK_PAPER: OwnShipColours = { hull: '#ffffff', keyline: '#000000', track: '#555555' };

/** The user's own boat and her track. Red night and electronic paper have no choice to give. */
export function ownShipColours(
  { palette, chartTheme, eink }: ChartLook,
  colour: BoatColour,
): OwnShipColours {
  if (eink) return eink === 'night' ? ON_DARK_PAPER : ON_PAPER;
  if (palette === 'rednight') return IN_RED_NIGHT;
  return (chartTheme === 'night' ? BY_NIGHT : BY_DAY)[colour];
}
