/*
 * Works out how large each device frame is and where the screen sits in it, starting from the
 * sizes of the screenshots. The art for a device is scaled until its opening is as high as the
 * capture; a browser frame is simply the capture itself. All this happens at module load, and the
 * shared band is then the largest width and height among the frames. The exported helpers turn
 * these numbers into CSS percentages, so that the drawings can shrink with the page.
 */
import type { CSSProperties } from 'react';
import { SCREENSHOTS } from './shots.ts';

/** Where the screen sits in the drawing of each device, and how large that is drawn. */

export const FRAME_KINDS = ['iphone', 'android', 'ipad', 'mac', 'browser'] as const;
export type FrameKind = (typeof FRAME_KINDS)[number];
export type FrameScale = 'card' | 'popup';

interface Size {
  width: number;
  height: number;
}

interface Slot extends Size {
  left: number;
  top: number;
  radius: number;
}

export interface FrameArt {
  src: string;
  viewBox: Size;
  /** The opening for the screen, in the drawing's own units. */
  aperture: Size & { x: number; y: number };
}

/**
 * Measurements are in the units of each SVG's viewBox, so replacing a drawing means measuring its
 * opening again. The Record type demands an entry for every kind except the browser.
 */
export const FRAME_ART: Readonly<Record<Exclude<FrameKind, 'browser'>, FrameArt>> = {
  iphone: {
    src: '/frames/iphone-17-pro.svg',
    viewBox: { width: 975, height: 1982 },
    aperture: { x: 48.75, y: 41.25, width: 877.5, height: 1899 },
  },
  android: {
    src: '/frames/samsung-titanium-black.svg',
    viewBox: { width: 1437, height: 2999 },
    aperture: { x: 40.1929, y: 36.1289, width: 1345.84, height: 2918.84 },
  },
  ipad: {
    src: '/frames/ipad-pro-landscape.svg',
    viewBox: { width: 1468, height: 1128 },
    aperture: { x: 53, y: 54, width: 1366, height: 1024 },
  },
  mac: {
    src: '/frames/macbook-pro.svg',
    viewBox: { width: 1216, height: 736 },
    aperture: { x: 124.5, y: 19.25, width: 967, height: 628 },
  },
};

/** A capture of another size moves the screen and resizes its frame. */
const SCREEN_SIZES: Readonly<Record<FrameKind, Size & { radius: number }>> = {
  iphone: { ...sizeOf('iphone'), radius: 9.6 },
  android: { ...sizeOf('android'), radius: 4.5 },
  ipad: { ...sizeOf('ipad'), radius: 2 },
  mac: { ...sizeOf('desktop'), radius: 2 },
  browser: { ...sizeOf('web'), radius: (sizeOf('web').width * 43) / 3420 },
};

/**
 * Has to stay a hoisted function declaration, since SCREEN_SIZES above calls it while the module
 * loads. A missing capture therefore fails on import, not at the first drawing.
 */
function sizeOf(id: string): Size {
  const found = SCREENSHOTS.find((shot) => shot.id === id);
  if (!found) {
    throw new Error(`device-frames: shots has no "${id}" capture to size a screen from`);
  }
  return { width: found.width, height: found.height };
}

/** The screen fills the height of the opening and stands in the middle of its width. */
export function fitFrame(art: FrameArt, screen: Size & { radius: number }) {
  // For the mac, a capture of 480 by 314 gives 314 / 628 = 0.5, and so a frame of 608 by 368.
  const scale = screen.height / art.aperture.height;
  const frame = { width: art.viewBox.width * scale, height: art.viewBox.height * scale };
  // Half the difference in width goes to each side. In the same example 62.25 + (483.5 - 480) / 2
  // = 64; a capture wider than the opening makes the second term negative and overlaps both edges
  // equally.
  const left = art.aperture.x * scale + (art.aperture.width * scale - screen.width) / 2;
  return { frame, slot: { left, top: art.aperture.y * scale, ...screen } };
}

export const FRAME_LAYOUTS = Object.fromEntries(
  FRAME_KINDS.map((kind) => [
    kind,
    kind === 'browser'
      ? { frame: SCREEN_SIZES.browser, slot: { left: 0, top: 0, ...SCREEN_SIZES.browser } }
      : fitFrame(FRAME_ART[kind], SCREEN_SIZES[kind]),
  ]),
) as Record<FrameKind, { frame: Size; slot: Slot }>;

const POPUP_BOX: Size = { width: 660, height: 500 };

/**
 * The widest and the tallest frame may be different devices, so the band can be larger than any
 * single one.
 */
const frames = FRAME_KINDS.map((kind) => FRAME_LAYOUTS[kind].frame);

/** The cards lay out their devices in a band of this shape. */
export const MEDIA_BAND: Size = {
  width: Math.max(...frames.map(({ width }) => width)),
  height: Math.max(...frames.map(({ height }) => height)),
};

export const round5 = (value: number): number => Math.round(value * 1e5) / 1e5;
const percent = (part: number, whole: number) => `${round5((part / whole) * 100)}%`;

/**
 * Shares of one common width keep the devices in proportion to each other across cards.
 */
export const bandWidth = (kind: FrameKind): string =>
  percent(FRAME_LAYOUTS[kind].frame.width, MEDIA_BAND.width);

/**
 * The tighter side decides: a 608 by 368 frame gets min(1.086, 1.359), and so fills the 660 width.
 */
export const popupScale = (kind: FrameKind): number => {
  const { width, height } = FRAME_LAYOUTS[kind].frame;
  return Math.min(POPUP_BOX.width / width, POPUP_BOX.height / height);
};

export function frameGeometry(kind: FrameKind, scale: FrameScale) {
  const { width, height } = FRAME_LAYOUTS[kind].frame;
  // Width is the only side set, since the aspect ratio gives the height. Multiplying 62vh by that
  // ratio therefore holds the height to 62% of the viewport.
  const popupWidth = `min(${round5(width * popupScale(kind))}px, calc(62vh * ${round5(width / height)}))`;
  const style: CSSProperties = {
    position: 'relative',
    ...(scale === 'card' ? { width: '100%' } : { width: popupWidth, maxWidth: '100%' }),
    aspectRatio: `${round5(width)} / ${round5(height)}`,
  };
  return {
    style,
    x: (value: number) => percent(value, width),
    y: (value: number) => percent(value, height),
    // CSS takes the two radii as shares of width and height separately. Radius 2 on 480 by 314
    // becomes "0.41667% / 0.63694%", which keeps the corner round.
    r: (value: number, w: number, h: number) => `${percent(value, w)} / ${percent(value, h)}`,
  };
}
