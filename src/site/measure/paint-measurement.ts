import type { Position } from '../../lib/geodesy.ts';
import { type ScreenPoint, type ScreenView, svgPath } from '../../lib/map/screen-view.ts';
import { placeSpanLabels, spanLabelAnchor } from './span-labels.ts';

export const SEGMENTS = 64;
/** Beyond the edge, the middle of a span may still bear its figures. */
const MIDDLE_REACH_PX = 24;

/** Puts what stands on the page already where the map has it now. Runs with every movement of the map. */
export function paintMeasurement(
  layer: Element,
  view: ScreenView,
  points: readonly Position[],
  /** Along the great circle, from each point to the next. */
  paths: readonly (readonly Position[])[],
): void {
  const ends = points.map(view.point);
  for (const [index, handle] of layer.querySelectorAll<HTMLElement>('[data-handle]').entries())
    put(handle, ends[index] ?? null);

  const middles = paths.map((path) => withinReach(view, view.point(path[SEGMENTS / 2]!)));
  const labels = placeSpanLabels(
    middles.map((middle, index) => ({ lengthPx: lengthOf(ends[index], ends[index + 1]), middle })),
  );
  for (const [index, group] of layer.querySelectorAll('g').entries()) {
    const line = svgPath([longest(view.line(paths[index] ?? []))]);
    for (const path of group.children) path.setAttribute('d', line);
  }
  for (const [index, label] of layer.querySelectorAll<HTMLElement>('[data-label]').entries()) {
    const [start, end, middle] = [ends[index], ends[index + 1], middles[index]];
    const mode = labels[index] ?? 'none';
    label.dataset.mode = mode;
    put(
      label,
      start && end && middle && mode !== 'none' ? spanLabelAnchor(start, end, middle) : null,
    );
  }
}

function put(element: HTMLElement, at: ScreenPoint | null): void {
  element.style.visibility = at ? 'visible' : 'hidden';
  if (at) element.style.transform = `translate(${at.x}px, ${at.y}px)`;
}

function withinReach({ width, height }: ScreenView, at: ScreenPoint | null): ScreenPoint | null {
  const reach = MIDDLE_REACH_PX;
  const isNear =
    at && at.x >= -reach && at.y >= -reach && at.x <= width + reach && at.y <= height + reach;
  return isNear ? at : null;
}

const lengthOf = (a: ScreenPoint | null | undefined, b: ScreenPoint | null | undefined): number =>
  a && b ? Math.hypot(a.x - b.x, a.y - b.y) : 0;

/** A line around the back of the globe shows one piece. */
const longest = (pieces: readonly ScreenPoint[][]): ScreenPoint[] =>
  pieces.reduce((most, piece) => (piece.length > most.length ? piece : most), []);
