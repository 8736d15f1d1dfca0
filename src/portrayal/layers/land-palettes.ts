import type { ColourTableName } from '../catalogue/colour-tables.ts';

/** The colours of the land behind the coast. */
export interface LandPalette {
  base: string;
  cover: Readonly<Record<'wood' | 'wetland' | 'urban' | 'sand', string>>;
  contour: string;
  contourIndex: string;
  road: string;
  roadMajor: string;
  label: string;
  halo: string;
  shadow: string;
  highlight: string;
  /** The soft band along the coast. */
  fade: string;
  /** Strength of the relief's shading, from 0. */
  exaggeration: number;
}

export const LAND_PALETTES: Readonly<Record<ColourTableName, LandPalette>> = {
  DAY: {
    base: '#d4c69d',
    cover: { wood: '#bcc5a1', wetland: '#b6c0b1', urban: '#cac6bf', sand: '#dbd0af' },
    contour: '#958666',
    contourIndex: '#78694b',
    road: '#c5b691',
    roadMajor: '#beaa7c',
    label: '#5b4f3a',
    halo: '#ded6c3',
    shadow: '#6b5a3e',
    highlight: '#fffaf0',
    fade: '#e8f2f8',
    exaggeration: 0.8,
  },
  DUSK: {
    base: '#4a4433',
    cover: { wood: '#414a38', wetland: '#3f4740', urban: '#4e4a42', sand: '#544c39' },
    contour: '#6b6250',
    contourIndex: '#837961',
    road: '#565040',
    roadMajor: '#635944',
    label: '#c3b898',
    halo: '#2b2820',
    shadow: '#2e2a20',
    highlight: '#8a8068',
    fade: '#16202a',
    exaggeration: 0.45,
  },
  NIGHT: {
    base: '#2a2620',
    cover: { wood: '#242a20', wetland: '#232823', urban: '#2c2925', sand: '#302b22' },
    contour: '#413b30',
    contourIndex: '#524a3b',
    road: '#332f27',
    roadMajor: '#3d382d',
    label: '#7d745e',
    halo: '#15130f',
    shadow: '#1a1712',
    highlight: '#4a4436',
    fade: '#07090b',
    exaggeration: 0.45,
  },
  EINK_COLOR: {
    base: '#f2e2b0',
    cover: { wood: '#d6e0b0', wetland: '#d0dccc', urban: '#e0dacb', sand: '#f2e2b0' },
    contour: '#a08a5a',
    contourIndex: '#6b5a3e',
    road: '#d8c08a',
    roadMajor: '#c49a4a',
    label: '#000000',
    halo: '#ffffff',
    shadow: '#6b5a3e',
    highlight: '#ffffff',
    fade: '#ffffff',
    exaggeration: 0,
  },
  EINK_MONO: {
    base: '#aaaaaa',
    cover: { wood: '#aaaaaa', wetland: '#aaaaaa', urban: '#aaaaaa', sand: '#aaaaaa' },
    contour: '#555555',
    contourIndex: '#555555',
    road: '#ffffff',
    roadMajor: '#ffffff',
    label: '#000000',
    halo: '#ffffff',
    shadow: '#555555',
    highlight: '#ffffff',
    fade: '#ffffff',
    exaggeration: 0,
  },
  EINK_NIGHT: {
    base: '#555555',
    cover: { wood: '#555555', wetland: '#555555', urban: '#555555', sand: '#555555' },
    contour: '#000000',
    contourIndex: '#000000',
    road: '#000000',
    roadMajor: '#000000',
    label: '#aaaaaa',
    halo: '#000000',
    shadow: '#000000',
    highlight: '#555555',
    fade: '#000000',
    exaggeration: 0,
  },
};
