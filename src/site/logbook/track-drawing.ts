/*
 * Turns the positions of a passage into drawing coordinates for a small preview, and builds the
 * flags that mark its ends. One projection is fitted to all the points; the path and the two ends
 * both go through it, so they meet when they are given the same width and height. The path is then
 * split at gaps and thinned. Coordinates in the path and the flags are rounded to tenths to keep
 * the text short.
 */
import {
  normalizeLongitude,
  type Position,
  toRadians,
  unwrapLongitudes,
} from '../../lib/geodesy.ts';
import { passageSegments } from './passage-model.ts';
import type { PassageRecord } from './passage-record.ts';

/** A track in a small box, and the flags at its ends. */

export const PREVIEW = { width: 380, height: 200, flagSize: 17 } as const;
const PADDING = 14;

export interface Point {
  x: number;
  y: number;
}

export type TrackBounds = [west: number, south: number, east: number, north: number];

/** Null without a point. */
export function boundsOfTrack(points: readonly Position[]): TrackBounds | null {
  if (points.length === 0) return null;
  // Begins inside out, so that the first point sets all four sides.
  const bounds: TrackBounds = [Infinity, Infinity, -Infinity, -Infinity];
  // Raw longitudes on both sides of 180°, such as 179.9 and -179.9, would give a box 359.8° wide.
  for (const { latitude, longitude } of unwrapLongitudes(points)) {
    bounds[0] = Math.min(bounds[0], longitude);
    bounds[1] = Math.min(bounds[1], latitude);
    bounds[2] = Math.max(bounds[2], longitude);
    bounds[3] = Math.max(bounds[3], latitude);
  }
  return bounds;
}

/** Null when there is no track to fit, or no room for one. */
export function projectTrackPreview(
  points: readonly Position[],
  width: number,
  height: number,
  padding = PADDING,
): ((position: Position) => Point) | null {
  // The preview of 380 by 200 with a padding of 14 leaves 352 by 172 for the track.
  const [innerWidth, innerHeight] = [width - 2 * padding, height - 2 * padding];
  if (points.length < 2 || innerWidth <= 0 || innerHeight <= 0) return null;
  const meanLatitude = points.reduce((sum, { latitude }) => sum + latitude, 0) / points.length;
  // A degree of longitude shrinks with the cosine of the latitude: at 60° it is half as long as
  // one of latitude. One mean value does for the whole track.
  const narrowing = Math.cos(toRadians(meanLatitude));
  const origin = points[0]!.longitude;
  const flat = ({ latitude, longitude }: Position) => ({
    // So that a track across 180° stays in one piece.
    x: normalizeLongitude(longitude - origin) * narrowing,
    y: -latitude,
  });
  const bounds = { left: Infinity, right: -Infinity, top: Infinity, bottom: -Infinity };
  for (const point of points) {
    const { x, y } = flat(point);
    bounds.left = Math.min(bounds.left, x);
    bounds.right = Math.max(bounds.right, x);
    bounds.top = Math.min(bounds.top, y);
    bounds.bottom = Math.max(bounds.bottom, y);
  }
  // A track that runs due north has no width; the floor keeps the division below finite.
  const across = Math.max(1e-9, bounds.right - bounds.left);
  const down = Math.max(1e-9, bounds.bottom - bounds.top);
  // One scale for both axes keeps the shape, and the tighter side decides. A track of 0.2 by 0.1
  // in the preview takes the smaller of 1,760 and 1,720, so it is 344 wide and gets 4 more on the
  // left to stand in the middle.
  const scale = Math.min(innerWidth / across, innerHeight / down);
  const left = padding + (innerWidth - across * scale) / 2;
  const top = padding + (innerHeight - down * scale) / 2;
  return (position) => {
    const { x, y } = flat(position);
    return { x: left + (x - bounds.left) * scale, y: top + (y - bounds.top) * scale };
  };
}

/** Gaps are not joined. */
export function trackPreviewPath(
  passage: PassageRecord,
  width: number,
  height: number,
): string | null {
  const project = projectTrackPreview(passage.points, width, height);
  if (!project) return null;
  // Each run begins with its own M, which leaves the gaps open. A single point draws no line.
  const runs = passageSegments(passage).filter((run) => run.length > 1);
  const line = (run: readonly Position[]) =>
    `M${visible(run.map(project))
      .map(({ x, y }) => `${tenths(x)} ${tenths(y)}`)
      .join('L')}`;
  // When no run has two points the text is empty, and callers get null instead.
  return runs.map(line).join('') || null;
}

/** More than this of a run is a scribble anyway: a day at anchor. */
const MOST_PREVIEW_POINTS = 600;

/** Both ends, and between them what is a step away from the point before. */
function visible(points: readonly Point[]): Point[] {
  // Needs at least one point; the caller passes runs of two or more.
  let last = points[0]!;
  const isEnd = (index: number, { length }: readonly Point[]) =>
    index === 0 || index === length - 1;
  const apart = points.filter((point, index) => {
    // Measured from the last point kept, not from the neighbour, so that slow movement adds up: of
    // 0, 0.4, 0.8 and 1.2 the first and the last remain.
    if (!isEnd(index, points) && Math.hypot(point.x - last.x, point.y - last.y) < 1) return false;
    last = point;
    return true;
  });
  // Of 1,500 points each third is kept, and the last one besides: 501 in all. Up to 600 points
  // `every` is 1 and nothing is dropped.
  const every = Math.ceil(apart.length / MOST_PREVIEW_POINTS);
  return apart.filter((_, index) => index % every === 0 || isEnd(index, apart));
}

export function previewEnds(
  { points }: PassageRecord,
  width: number,
  height: number,
): { start: Point; finish: Point } | null {
  // Uses the default padding, as the path does; another one here would move the flags off the
  // line.
  const project = projectTrackPreview(points, width, height);
  const [first, last] = [points[0], points.at(-1)];
  return project && first && last ? { start: project(first), finish: project(last) } : null;
}

export interface PassageFlag {
  /** Pole, flag and foot in one path. */
  silhouette: string;
  haloWidth: number;
  /**
   * The two dark fields of a finish flag, to be drawn over the silhouette; null for a start flag.
   */
  chequer: readonly [Rectangle, Rectangle] | null;
}

interface Rectangle extends Point {
  w: number;
  h: number;
}

/** Null where it would be too small to be told. */
export function passageFlagPath(
  kind: 'start' | 'finish',
  { x, y }: Point,
  size: number,
): PassageFlag | null {
  if (size < 6) return null;
  // Lower limits keep the thin parts visible: at size 17 the pole would be 1.445 wide and gets
  // 1.5.
  const poleWidth = tenths(Math.max(1.5, 0.085 * size));
  const [length, height] = [tenths(0.56 * size), tenths(0.46 * size)];
  const foot = tenths(Math.max(2, 0.13 * size) / 2);
  // The given point is the foot of the pole, and the flag stands above it, to the right.
  const [left, right, top] = [
    tenths(x - poleWidth / 2),
    tenths(x + poleWidth / 2),
    tenths(y - size),
  ];
  const pole = `M${left} ${top}H${right}V${tenths(y)}H${left}Z`;
  // A start flag is a triangle that ends in a point halfway down, a finish flag a rectangle.
  const flag =
    kind === 'start'
      ? `M${right} ${top}l${length} ${tenths(height / 2)}L${right} ${tenths(top + height)}Z`
      : `M${right} ${top}h${length}v${height}h${-length}Z`;
  // Two half circles, because an arc that ends where it begins draws nothing.
  const dot = `M${tenths(x - foot)} ${tenths(y)}a${foot} ${foot} 0 1 0 ${2 * foot} 0a${foot} ${foot} 0 1 0 ${-2 * foot} 0Z`;
  // Half the flag each way, so the two fields take its upper left and lower right quarters.
  const [w, h] = [tenths(length / 2), tenths(height / 2)];
  return {
    silhouette: pole + flag + dot,
    haloWidth: tenths(Math.max(2, 0.105 * size)),
    chequer:
      kind === 'start'
        ? null
        : [
            { x: right, y: top, w, h },
            { x: tenths(right + w), y: tenths(top + h), w, h },
          ],
  };
}

const tenths = (value: number): number => Math.round(value * 10) / 10;
