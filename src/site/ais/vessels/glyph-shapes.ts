/** The marks of AIS, in pixels; a hull's bow points up. The page and the chart draw them alike. */

export interface GlyphShape {
  width: number;
  height: number;
  outline: string;
  /** The radius of the dot that marks the reported position. */
  dotRadius: number;
}

export type VesselShape = 'hull' | 'block';
/** By the class of the transponder: ships carry A, smaller craft B. */
export type VesselForm = 'ship' | 'craft';

export const VESSEL_SHAPES: Readonly<Record<VesselShape, Record<VesselForm, GlyphShape>>> = {
  hull: {
    ship: {
      width: 11,
      height: 27,
      dotRadius: 1.1,
      outline: 'M5.5 1.5L9.5 9.5V25.5H1.5V9.5Z',
    },
    craft: {
      width: 9,
      height: 19,
      dotRadius: 0.9,
      outline: 'M4.5 1.5L7.5 7.5V17.5H1.5V7.5Z',
    },
  },
  block: {
    ship: { width: 11, height: 11, dotRadius: 1.1, outline: 'M1.5 1.5h8v8h-8Z' },
    craft: { width: 9, height: 9, dotRadius: 0.9, outline: 'M1.5 1.5h6v6h-6Z' },
  },
};

export const ATON_SHAPE = {
  width: 15,
  height: 15,
  dotRadius: 1.25,
  outline: 'M7.5 0.5L14.5 7.5L7.5 14.5L0.5 7.5Z',
  cross: 'M7.5 3.5V11.5M3.5 7.5H11.5',
} as const satisfies GlyphShape & { cross: string };

export const DISTRESS_SHAPE = {
  width: 21,
  height: 21,
  dotRadius: 1.1,
  outline: 'M2.5 10.5a8 8 0 1 0 16 0a8 8 0 1 0 -16 0Z',
  cross: 'M4.84 4.84L16.16 16.16M16.16 4.84L4.84 16.16',
} as const satisfies GlyphShape & { cross: string };

/** Around a vessel for which an alarm stands: larger than any mark of the chart, to be found at a glance. */
export const ALARM_RING = { size: 54, width: 4 } as const;

export const BRACKETS = {
  size: 30,
  path: 'M1.5 8.5V1.5H8.5M21.5 1.5H28.5V8.5M28.5 21.5V28.5H21.5M8.5 28.5H1.5V21.5',
} as const;
