/** Pictures of the application on each device, taken by `npm run captures`. */
export interface Screenshot {
  id: 'iphone' | 'android' | 'ipad' | 'web' | 'desktop';
  src: string;
  /** The same for finer displays. */
  src15: string;
  src3: string;
  /** Of the screen on a card, in CSS pixels. */
  width: number;
  height: number;
  alt: string;
  loading: 'eager' | 'lazy';
  /** What the dialog shows. */
  large: { src: string; width: number; height: number };
}

function shot(
  id: Screenshot['id'],
  [width, height]: readonly [number, number],
  enlarged: number,
  loading: Screenshot['loading'],
  alt: string,
): Screenshot {
  const file = (kind: string) => `/shots/dudariva-${id}-chart${kind}.webp`;
  const large = { src: file('-lg'), width: width * enlarged, height: height * enlarged };
  const sources = { src: file(''), src15: file('-1_5x'), src3: file('-3x') };
  return { id, ...sources, width, height, alt, loading, large };
}

export const SCREENSHOTS: readonly Screenshot[] = [
  shot(
    ...(['iphone', [102, 222], 4, 'eager'] as const),
    'DUDAriva on an iPhone: an official NOAA chart of the Beaufort River, South Carolina, with red and green beacons, a fixed bridge and soundings in metres. A boat makes 6.2 knots on a course of 014 degrees.',
  ),
  shot(
    ...(['android', [102, 222], 4, 'eager'] as const),
    'DUDAriva on an Android phone: an official NOAA chart of Chesapeake Bay off Thomas Point, Maryland, with the red and yellow sectors of its lighthouse and soundings in metres. A boat makes 5.4 knots on a course of 335 degrees.',
  ),
  shot(
    ...(['ipad', [232, 174], 5, 'eager'] as const),
    'DUDAriva on an iPad: an official NOAA chart of Port Royal Sound, South Carolina, with its rivers and creeks, and a card with the tide. A boat makes 6.6 knots up the Beaufort River.',
  ),
  shot(
    ...(['web', [306, 192], 4, 'lazy'] as const),
    'DUDAriva in a browser window: an official NOAA chart of Chesapeake Bay off Annapolis, with lit buoys and soundings in metres. A boat makes 5.8 knots towards the harbour.',
  ),
  shot(
    ...(['desktop', [252, 164], 4, 'lazy'] as const),
    'DUDAriva in a desktop window titled “Chart — DUDAriva”: an official NOAA chart of the Beaufort River with its buoyed channel. A boat makes 6.4 knots on a course of 345 degrees.',
  ),
];

export const screenshotById = (id: string | undefined): Screenshot | undefined =>
  SCREENSHOTS.find((each) => each.id === id);
