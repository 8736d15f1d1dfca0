import { counted } from '../../../lib/counted.ts';
import { listed } from '../../../lib/listed.ts';
import { hostWords } from '../../device/host-words.ts';
import type { GpxFailure, GpxNote, GpxRefusedPoint, GpxRefusedRoute } from './parse.ts';
import { type ImportOutcome, type ImportPlan, isNew } from './transfer.ts';

/** What the user is told of files that come and go. */

export const IMPORT_TITLE = 'Import a GPX file';
export const IMPORT_PRIVACY = `The file itself is never uploaded — it is read here, in ${hostWords.thisHost}. What it holds becomes your own marks and routes. Routes reach your account when route sync is on, their marks when waypoint sync is on.`;
export const NOTHING_IN_FILE =
  'This is a GPX file and there is nothing in it VEVErer can import — no routes and no marks.';
export const IMPORTED_ROUTE_CAVEAT =
  'A route from a file is a line somebody else drew, against some other chart. VEVErer has not looked at the water along any of it, and a leg may cross land or shoal water.';
export const EXPORT_TITLE = 'Export as GPX';
export const EXPORT_PRIVACY =
  'The file is written on this device. Nothing is uploaded — you choose where it goes next.';

export const summary = (marks: number, routes: number): string =>
  [marks > 0 && counted(marks, 'mark'), routes > 0 && counted(routes, 'route')]
    .filter(Boolean)
    .join(' · ') || 'Nothing';

export function failureText(failure: GpxFailure): string {
  switch (failure.kind) {
    case 'empty':
      return 'This file is empty — there are no bytes in it to read.';
    case 'too-large':
      return `This file is ${formatMegabytes(failure.bytes)}. VEVErer reads GPX files up to ${formatMegabytes(failure.max)} at a time. A file this size is usually a track log rather than a passage plan, and VEVErer does not import tracks.`;
    case 'not-xml':
      return 'This does not read as XML all the way through, so VEVErer cannot tell what is in it. A GPX file is text and it starts with <gpx>. Nothing was imported — if it was downloaded or sent to you, ask for it again.';
    case 'not-gpx':
      return `This is an XML file, but it starts with <${failure.rootName}> where a GPX file starts with <gpx>. Try exporting it as GPX from wherever it came from.`;
    case 'unreasonable':
      return `VEVErer stopped reading this file: it contains ${failure.detail}. Nothing was imported.`;
  }
}

export function refusedRouteText({ name, reason }: GpxRefusedRoute): string {
  const route = name === null ? 'An unnamed route' : quoted(name);
  switch (reason.kind) {
    case 'no-points':
      return `${route} was not imported: there are no points in it.`;
    case 'too-many-points':
      return `${route} was not imported: it has ${reason.count} points and VEVErer holds ${reason.max} in one route. It was NOT shortened — a route missing its last ${reason.count - reason.max} marks would state legs you did not draw.`;
    case 'bad-point':
      return `${route} was not imported: ${pointName(reason.point, 'point')} could not be read — ${reason.point.detail}. The whole route was refused rather than imported without it, because a route missing a mark states a leg nobody drew. Fix that point and import again.`;
  }
}

export function noteText(note: GpxNote): string {
  switch (note.kind) {
    case 'tracks-not-imported':
      return `${counted(note.trackCount, 'track')} (${note.pointCount.toLocaleString()} points) ${note.trackCount === 1 ? 'was' : 'were'} not imported. A track is a record of where a boat has been; a route is where you mean to go. VEVErer does not turn one into the other, and a track has far more points than a route can hold.`;
    case 'elevations-dropped':
      return `${counted(note.count, 'point')} carried an elevation. VEVErer marks hold a position only, so it was not kept.`;
    case 'times-dropped':
      return `${counted(note.count, 'point')} carried a timestamp from the other app. It was not kept.`;
    case 'extensions-ignored':
      return `${counted(note.count, 'point')} carried extra fields from another app. VEVErer read the position, the name and the note, and ignored the rest.`;
    case 'symbols-not-kept':
      return `${counted(note.count, 'mark')} carried a symbol from the other app. VEVErer draws one mark glyph, so the symbol was not kept.`;
  }
}

/** What the user had of the file before; nothing when all of it is new. */
export function savedBeforeText({ marks, routes }: ImportPlan): string[] {
  const [known, knownRoutes] = [marks, routes].map(
    (all) => all.filter((one) => !isNew(one)).length,
  );
  if (!known && !knownRoutes) return [];
  const parts = [known && counted(known, 'mark'), knownRoutes && counted(knownRoutes, 'route')];
  const are = (known ?? 0) + (knownRoutes ?? 0) === 1 ? 'was' : 'were';
  return [
    `${listed(parts.filter((part) => typeof part === 'string'))} of this file ${are} here already.`,
  ];
}

export function importNotes(plan: ImportPlan, outcome: ImportOutcome): string[] {
  const unnamed = plan.marks.filter((mark) => mark.namedForYou && isNew(mark)).length;
  const { routesWritten, failures } = outcome;
  return [
    ...plan.refusedRoutes.map(refusedRouteText),
    ...plan.refusedMarks.map(
      (mark) => `${pointName(mark, 'Mark')} was not imported: ${mark.detail}.`,
    ),
    ...failures.map((failure) => `Could not save ${failure}.`),
    ...(plan.marksAddedForRoutes > 0
      ? [
          `${counted(plan.marksAddedForRoutes, 'mark')} added so the imported routes had something to point at. A VEVErer route is a list of your marks, in order — it holds no positions of its own.`,
        ]
      : []),
    ...(routesWritten > 0
      ? [
          `${counted(routesWritten, 'route')} saved in ${hostWords.thisHost}. Routes reach your account when route sync is on, their marks when waypoint sync is on.`,
        ]
      : []),
    ...(unnamed > 0
      ? [
          `${counted(unnamed, 'mark')} had no name in the file, so VEVErer named ${unnamed === 1 ? 'it' : 'them'} for you.`,
        ]
      : []),
    ...plan.notes.map(noteText),
  ];
}

const quoted = (name: string): string => `“${name}”`;

const pointName = ({ index, name }: GpxRefusedPoint, noun: string): string =>
  name === null ? `${noun} ${index + 1}` : quoted(name);

function formatMegabytes(bytes: number): string {
  const size = bytes / 1024 ** 2;
  return `${size >= 10 ? Math.round(size) : size.toFixed(1)} MB`;
}
