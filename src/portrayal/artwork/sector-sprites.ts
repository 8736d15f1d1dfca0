import { SECTOR_ARC_TOKENS, type SectorArcToken } from '../aids/sector-arc-colours.ts';

/*
 * The arcs of sectored lights are laid end to end from ready-made pieces. A piece is drawn around
 * the light, from straight up clockwise; the layers turn it to its bearing.
 */

/** The radius of the middle of the band, in pixels at icon size 1. */
export const SECTOR_ARC_RADIUS = 32;
/** How much longer than the radius a leg is. */
export const SECTOR_ARC_EXTENSION = 1.25;
const SECTOR_LEG_LENGTH = SECTOR_ARC_RADIUS * SECTOR_ARC_EXTENSION;
const SECTOR_ARC_OUTLINE_WIDTH = 4.5;
const SECTOR_ARC_BAND_WIDTH = 2.5;
/** The band of an obscured sector. */
const SECTOR_ARC_THIN_BAND_WIDTH = 1;
/** Degrees by which a piece runs under the next one, so that no gap shows. */
const SECTOR_ARC_OVERLAP = 0.6;
const SECTOR_ARC_MARGIN = 1;

/** The pieces go up in steps of so many degrees. */
export const SECTOR_ARC_STEPS = [64, 8, 1] as const;
export type SectorArcStep = (typeof SECTOR_ARC_STEPS)[number];
/** How many pieces there are of each step: one step, two steps and so on. */
export const SECTOR_ARC_STEP_COUNTS: Readonly<Record<SectorArcStep, number>> = {
  64: 5,
  8: 7,
  1: 7,
};

export const SECTOR_ARC_EXTENTS: readonly number[] = SECTOR_ARC_STEPS.flatMap((step) =>
  Array.from({ length: SECTOR_ARC_STEP_COUNTS[step] }, (_, index) => step * (index + 1)),
);

export const SECTOR_LEG_IMAGE_ID = 'SL:LEG';

export function sectorArcImageId(token: SectorArcToken, extent: number): string {
  return `SL:ARC-${token}-${String(extent).padStart(3, '0')}`;
}

interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** The edges of a piece's picture, as seen from the light. */
export function sectorArcBounds(extent: number): Box {
  const end = extent + SECTOR_ARC_OVERLAP;
  const turns = [90, 180, 270].filter((angle) => angle < end);
  const edges = ringEdges(SECTOR_ARC_OUTLINE_WIDTH);
  const points = [0, end, ...turns].flatMap((angle) =>
    edges.map((radius) => polarPoint(angle, radius)),
  );
  const xs = points.map(([x]) => x);
  const ys = points.map(([, y]) => y);
  const x = Math.floor(Math.min(...xs) - SECTOR_ARC_MARGIN);
  const y = Math.floor(Math.min(...ys) - SECTOR_ARC_MARGIN);
  const w = Math.ceil(Math.max(...xs) + SECTOR_ARC_MARGIN) - x;
  const h = Math.ceil(Math.max(...ys) + SECTOR_ARC_MARGIN) - y;
  return { x, y, w, h };
}

export function sectorArcSvg(token: SectorArcToken, extent: number): string {
  const box = sectorArcBounds(extent);
  const end = extent + SECTOR_ARC_OVERLAP;
  const band = token === 'CHBRN' ? SECTOR_ARC_THIN_BAND_WIDTH : SECTOR_ARC_BAND_WIDTH;
  const ring = (width: number, fill: string) =>
    `<path d="${ringSectorPath(end, ringEdges(width), box)}" fill="${fill}"/>`;
  return svg(box, ring(SECTOR_ARC_OUTLINE_WIDTH, 'CHBLK') + ring(band, token));
}

/** The dashed line along a sector's limit. The light is at its foot. */
export function sectorLegSvg(): string {
  return svg(
    { w: 4, h: SECTOR_LEG_LENGTH },
    `<line x1="2" y1="${SECTOR_LEG_LENGTH}" x2="2" y2="0" stroke="CHBLK" stroke-width="1.3" stroke-dasharray="3.6 1.8"/>`,
  );
}

export const SECTOR_SPRITE_SVGS: Readonly<Record<string, string>> = Object.freeze({
  [SECTOR_LEG_IMAGE_ID]: sectorLegSvg(),
  ...Object.fromEntries(
    SECTOR_ARC_TOKENS.flatMap((token) =>
      SECTOR_ARC_EXTENTS.map((extent) => [
        sectorArcImageId(token, extent),
        sectorArcSvg(token, extent),
      ]),
    ),
  ),
});

function ringEdges(width: number): [inner: number, outer: number] {
  return [SECTOR_ARC_RADIUS - width / 2, SECTOR_ARC_RADIUS + width / 2];
}

/** Degrees clockwise from straight up, around the light. */
function polarPoint(angle: number, radius: number): [x: number, y: number] {
  const radians = (angle * Math.PI) / 180;
  return [radius * Math.sin(radians), -radius * Math.cos(radians)];
}

function ringSectorPath(end: number, [inner, outer]: [number, number], box: Box): string {
  const at = (angle: number, radius: number) => {
    const [x, y] = polarPoint(angle, radius);
    return `${(x - box.x).toFixed(3)} ${(y - box.y).toFixed(3)}`;
  };
  const isLarge = end > 180 ? 1 : 0;
  return [
    `M ${at(0, outer)}`,
    `A ${outer} ${outer} 0 ${isLarge} 1 ${at(end, outer)}`,
    `L ${at(end, inner)}`,
    `A ${inner} ${inner} 0 ${isLarge} 0 ${at(0, inner)}`,
    'Z',
  ].join(' ');
}

function svg({ w, h }: Pick<Box, 'w' | 'h'>, content: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}" viewBox="0 0 ${w} ${h}">${content}</svg>`;
}
