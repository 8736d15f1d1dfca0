import { ROUTE_CAVEAT } from '../route-model.ts';

/** Marks and routes as a GPX 1.1 file. */

const GPX_CREATOR = 'VEVErer';
export const GPX_MIME = 'application/gpx+xml';

const GPX_NAMESPACE = 'http://www.topografix.com/GPX/1/1';
const SCHEMA_INSTANCE = 'http://www.w3.org/2001/XMLSchema-instance';

export interface GpxExportPoint {
  id: string;
  name: string;
  lat: number;
  lon: number;
  note?: string | null;
}

export interface GpxExport {
  title?: string;
  waypoints?: readonly GpxExportPoint[];
  routes?: readonly { name: string; points: readonly GpxExportPoint[] }[];
  now?: number;
}

export function writeGpx({
  title = '',
  waypoints = [],
  routes = [],
  now = Date.now(),
}: GpxExport): string {
  const marks = new Map<string, GpxExportPoint>();
  for (const mark of [...waypoints, ...routes.flatMap(({ points }) => points)]) {
    if (!marks.has(mark.id)) marks.set(mark.id, mark);
  }
  const head = [
    `version="1.1" creator="${escapeGpxText(GPX_CREATOR)}" xmlns="${GPX_NAMESPACE}"`,
    `xmlns:xsi="${SCHEMA_INSTANCE}"`,
    `xsi:schemaLocation="${GPX_NAMESPACE} ${GPX_NAMESPACE}/gpx.xsd"`,
  ].join(' ');
  const lines = [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<gpx ${head}>`,
    '  <metadata>',
    ...(title === '' ? [] : [text(2, 'name', title)]),
    text(2, 'desc', ROUTE_CAVEAT),
    text(2, 'time', new Date(now).toISOString()),
    '  </metadata>',
    ...[...marks.values()].flatMap((mark) => point(1, 'wpt', mark)),
    ...routes.flatMap((route) => [
      '  <rte>',
      text(2, 'name', route.name),
      ...route.points.flatMap((mark) => point(2, 'rtept', mark)),
      '  </rte>',
    ]),
    '</gpx>',
  ];
  return `${lines.join('\n')}\n`;
}

export function gpxFilename(name: string, now = Date.now()): string {
  const slug = name
    .toLowerCase()
    .replace(/[\p{Cc}]/gu, '')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 48);
  return `${slug || 'route'}-${new Date(now).toISOString().slice(0, 10)}.gpx`;
}

/** The same for two places that a file can't tell apart. */
export const placeInFile = ({ lat, lon }: Pick<GpxExportPoint, 'lat' | 'lon'>): string =>
  `lat="${formatCoordinate(lat)}" lon="${formatLongitude(lon)}"`;

function point(level: number, tag: string, mark: GpxExportPoint): string[] {
  const { name, note } = mark;
  const indent = '  '.repeat(level);
  return [
    `${indent}<${tag} ${placeInFile(mark)}>`,
    text(level + 1, 'name', name),
    ...(note ? [text(level + 1, 'desc', note)] : []),
    `${indent}</${tag}>`,
  ];
}

const text = (level: number, tag: string, content: string): string =>
  `${'  '.repeat(level)}<${tag}>${escapeGpxText(content)}</${tag}>`;

const formatCoordinate = (degrees: number): string =>
  degrees.toFixed(7).replace(/0+$/, '').replace(/\.$/, '.0');

/** The schema ends just before 180° east. */
const formatLongitude = (degrees: number): string =>
  formatCoordinate(degrees).replace(/^180\.0$/, '-180.0');

const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
};

/** Without the characters that no XML file may hold. */
const escapeGpxText = (content: string): string =>
  content
    .replace(/(?![\t\n\r])[\p{Cc}\uFFFE\uFFFF]/gu, '')
    .replace(/[&<>"']/g, (character) => ENTITIES[character]!);
