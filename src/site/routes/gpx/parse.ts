import { isValidPosition } from '../../../instruments/position-fix/live-bearing.ts';
import { positionOf } from '../../../lib/geodesy.ts';
import { ROUTE_MAX_MARKS } from '../route-columns.ts';

/**
 * What a GPX file holds of marks and routes. A route is taken whole or refused whole; tracks are
 * counted and left behind.
 */

export const MAX_BYTES = 8 * 1024 * 1024;
export const MAX_ROUTE_POINTS = ROUTE_MAX_MARKS;

export interface GpxPoint {
  name: string | null;
  lat: number;
  lon: number;
  note: string | null;
  hadSymbol: boolean;
}

export interface GpxRoute {
  name: string | null;
  points: GpxPoint[];
}

export interface GpxRefusedPoint {
  /** Its place among the items of its kind, from 0. */
  index: number;
  name: string | null;
  detail: string;
}

export interface GpxRefusedRoute {
  name: string | null;
  reason:
    | { kind: 'no-points' }
    | { kind: 'too-many-points'; count: number; max: number }
    | { kind: 'bad-point'; point: GpxRefusedPoint };
}

export type GpxNote =
  | { kind: 'tracks-not-imported'; trackCount: number; pointCount: number }
  | { kind: (typeof EXTRAS)[number]['note']; count: number };

export interface GpxReading {
  routes: GpxRoute[];
  waypoints: GpxPoint[];
  rejectedRoutes: GpxRefusedRoute[];
  rejectedWaypoints: GpxRefusedPoint[];
  notes: GpxNote[];
  creator: string | null;
  version: string | null;
}

export type GpxFailure =
  | { kind: 'empty' }
  | { kind: 'too-large'; bytes: number; max: number }
  | { kind: 'unreasonable'; detail: string }
  | { kind: 'not-xml'; detail: string }
  | { kind: 'not-gpx'; rootName: string };

/** What points carry and marks don't, in the order in which it is told. */
const EXTRAS = [
  { element: 'ele', note: 'elevations-dropped' },
  { element: 'time', note: 'times-dropped' },
  { element: 'extensions', note: 'extensions-ignored' },
  { element: 'sym', note: 'symbols-not-kept' },
] as const;

const ENTITY_DETAIL =
  'an XML entity declaration, which no GPX file needs and which can be used to expand a small file into an enormous one';

export function parseGpx(
  text: string,
): { ok: true; reading: GpxReading } | { ok: false; failure: GpxFailure } {
  const failed = (failure: GpxFailure) => ({ ok: false as const, failure });
  if (text.trim() === '') return failed({ kind: 'empty' });
  const bytes = new TextEncoder().encode(text).length;
  if (bytes > MAX_BYTES) return failed({ kind: 'too-large', bytes, max: MAX_BYTES });
  if (/<!ENTITY(?!\w)/i.test(text)) return failed({ kind: 'unreasonable', detail: ENTITY_DETAIL });
  const xml = readXml(text);
  if ('detail' in xml) return failed({ kind: 'not-xml', detail: xml.detail });
  const { root } = xml;
  if (nameOf(root) !== 'gpx') {
    return failed({ kind: 'not-gpx', rootName: root?.localName ?? 'nothing' });
  }
  return { ok: true, reading: readRoot(root) };
}

function readXml(text: string): { root: Element } | { detail: string } {
  try {
    // A declaration has to come first; some files have a byte order mark or an empty line before it.
    const document = new DOMParser().parseFromString(text.trim(), 'text/xml');
    const problem = document.querySelector('parsererror');
    if (problem) return { detail: problem.textContent?.trim() || 'the file is not valid XML' };
    return { root: document.documentElement };
  } catch (failure) {
    return { detail: (failure instanceof Error && failure.message) || 'unreadable' };
  }
}

function readRoot(root: Element): GpxReading {
  const children = [...root.children];
  const waypoints = elements(children, 'wpt');
  const readWaypoints = waypoints.map(readPoint);
  const routes = elements(children, 'rte').map(readRoute);
  const routePoints = elements(children, 'rte').flatMap((route) => childrenOf(route, 'rtept'));
  return {
    routes: routes.filter((route) => 'points' in route),
    waypoints: readWaypoints.filter((point) => 'lat' in point),
    rejectedRoutes: routes.filter((route) => 'reason' in route),
    rejectedWaypoints: readWaypoints.filter((point) => 'detail' in point),
    notes: [...trackNote(elements(children, 'trk')), ...extraNotes([...waypoints, ...routePoints])],
    creator: root.getAttribute('creator')?.trim() ?? null,
    version: root.getAttribute('version')?.trim() ?? null,
  };
}

function readRoute(route: Element): GpxRoute | GpxRefusedRoute {
  const name = textOf(route, 'name');
  const elementsOfRoute = childrenOf(route, 'rtept');
  const count = elementsOfRoute.length;
  if (count === 0) return { name, reason: { kind: 'no-points' } };
  if (count > MAX_ROUTE_POINTS) {
    return { name, reason: { kind: 'too-many-points', count, max: MAX_ROUTE_POINTS } };
  }
  const points = elementsOfRoute.map(readPoint);
  const bad = points.find((point) => 'detail' in point);
  if (bad) return { name, reason: { kind: 'bad-point', point: bad } };
  return { name, points: points.filter((point) => 'lat' in point) };
}

function readPoint(point: Element, index: number): GpxPoint | GpxRefusedPoint {
  const [given, comment, description] = ['name', 'cmt', 'desc'].map((tag) => textOf(point, tag));
  const name = given ?? comment ?? description ?? null;
  const refuse = (detail: string): GpxRefusedPoint => ({ index, name, detail });
  const [latText, lonText] = ['lat', 'lon'].map((axis) => point.getAttribute(axis)?.trim());
  if (latText === undefined && lonText === undefined) return refuse('it has no position');
  if (latText === undefined || lonText === undefined) {
    return refuse('it is missing half its position');
  }
  const [lat, lon] = [readGpxNumber(latText), readGpxNumber(lonText)];
  if (lat === null || lon === null) {
    return refuse(
      `its position is not a number VEVErer can read (lat "${latText}", lon "${lonText}")`,
    );
  }
  if (!isValidPosition(positionOf({ lat, lon })))
    return refuse(`its position is off the planet (${lat}, ${lon})`);
  // Converters write the name of a point again as its comment and its description.
  const note = [description, comment].find((text) => text && text !== name) ?? null;
  return { name, lat, lon, note, hadSymbol: childrenOf(point, 'sym').length > 0 };
}

function readGpxNumber(text: string): number | null {
  const value = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(text) ? Number(text) : Number.NaN;
  return Number.isFinite(value) ? value : null;
}

function trackNote(tracks: readonly Element[]): GpxNote[] {
  const points = tracks
    .flatMap((track) => childrenOf(track, 'trkseg'))
    .reduce((sum, segment) => sum + childrenOf(segment, 'trkpt').length, 0);
  if (tracks.length === 0) return [];
  return [{ kind: 'tracks-not-imported', trackCount: tracks.length, pointCount: points }];
}

const extraNotes = (points: readonly Element[]): GpxNote[] =>
  EXTRAS.flatMap(({ element, note }) => {
    const count = points.filter((point) => childrenOf(point, element).length > 0).length;
    return count > 0 ? [{ kind: note, count }] : [];
  });

function textOf(parent: Element, tag: string): string | null {
  return childrenOf(parent, tag)[0]?.textContent?.trim() || null;
}

function childrenOf(parent: Element, tag: string): Element[] {
  return elements([...parent.children], tag);
}

function elements(among: readonly Element[], tag: string): Element[] {
  return among.filter((element) => nameOf(element) === tag);
}

function nameOf(element: Element | null): string | undefined {
  return element?.localName.toLowerCase();
}
