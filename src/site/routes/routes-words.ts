import { counted } from '../../lib/counted.ts';
import { syncSentences } from '../marks/sync-words.ts';

export const ROUTE_SYNC_SENTENCES = syncSentences({
  saved: 'Routes you save here',
  items: 'routes',
  sync: 'route sync',
});

const NAME_NEEDED = 'A route needs a name.';
const ROUTE_FULL = 'A route holds at most 100 marks.';
const NOT_COUNTED = 'not on this device, so';

export const ROUTES_WORDS = {
  title: 'Routes',
  newRoute: 'New route',
  allRoutes: (count: number) => `All routes (${count})`,
  noRoutes: 'No routes yet. A route is a list of your marks in the order you mean to sail them.',
  /** No length is given where the marks haven't arrived on this device. */
  markCount: (count: number, total: string | null) =>
    `${count === 1 ? '1 mark' : `${count} marks`}${total ? ` · ${total}` : ''}`,
  search: 'Search routes and marks',
  searchClear: 'Clear the search',
  searchCount: (shown: number, all: number) => `${shown} of ${all} routes`,
  noMatches: (query: string) => `No routes match “${query}”.`,
  matchedMark: (name: string) => `Holds the mark “${name}”`,
  cancel: 'Cancel',

  legs: 'Legs',
  noRouteOpen: 'Choose a route to see its legs, or create one.',
  total: 'Mark to mark',
  totalExplainer:
    'The sum of the legs between marks. It does not include getting to the first one, which depends on where you start.',
  firstLeg: 'The run to the first mark depends on where you are',
  marksNotHere: (count: number) =>
    count === 1
      ? `1 mark in this route is ${NOT_COUNTED} it is not drawn and not counted in the total below.`
      : `${count} marks in this route are ${NOT_COUNTED} they are not drawn and not counted in the total below.`,
  noMarksHere:
    "None of this route's marks are on this device, so there is nothing to draw. It is not an empty route.",
  mark: 'MARK',
  bearing: 'BRG',
  distance: 'DIST',
  moveUp: (name: string) => `Move up: ${name}`,
  moveDown: (name: string) => `Move down: ${name}`,
  removeFromRoute: (name: string) => `Remove from route: ${name}`,
  addMark: 'Add mark',
  reverse: 'Reverse',
  full: ROUTE_FULL,

  duplicate: 'Duplicate',
  duplicateLabel: (name: string) => `Duplicate ${name} as a new variant`,
  duplicated: (name: string) => `${name} created. The route you copied is unchanged.`,
  more: (name: string) => `More for ${name}`,
  rename: 'Rename',
  remove: 'Delete route',
  removeQuestion: (name: string) => `Delete ${name}? Its marks stay.`,
  removeKeep: 'Keep',
};

export const BUILDING_WORDS = {
  eyebrow: 'BUILDING ON THE CHART',
  emptyTitle: 'No marks yet',
  emptyBody: (hasMouse: boolean) =>
    hasMouse
      ? 'Click a mark on the chart to make it the first. Right-click open water to drop a new mark there.'
      : 'Tap a mark on the chart to make it the first. Press and hold open water to drop a new mark there.',
  prompt: (hasMouse: boolean) =>
    hasMouse
      ? 'Click a mark on the chart to add it. Click one already in the plan to select it.'
      : 'Tap a mark on the chart to add it. Tap one already in the plan to select it.',
  appended: (name: string, count: number) => `${name} added as mark ${count}.`,
  selected: (name: string, place: number, count: number) =>
    `${name} selected. Mark ${place} of ${count}.`,
  full: 'This plan already holds 100 marks, which is the most it can.',
};

export const REORDER_WORDS = {
  hint: (hasMouse: boolean) =>
    hasMouse
      ? 'Drag a leg to reorder it, or press Space on its handle and use the arrow keys.'
      : 'Drag a leg by its handle to reorder it.',
  handle: (name: string) => `Reorder ${name}. Space to lift, arrow keys to move.`,
  lifted: (name: string, place: number, count: number) =>
    `${name} lifted. Position ${place} of ${count}. Arrow keys to move, Space to drop, Escape to cancel.`,
  dropped: (name: string, place: number) => `${name} dropped at position ${place}.`,
  cancelled: (name: string) => `Move cancelled. ${name} is back where it was.`,
};

export const FOLLOW_WORDS = {
  start: 'Activate',
  startLabel: (name: string) => `Activate ${name}`,
  stop: 'End route',
  stopLabel: (name: string) => `End ${name}`,
  next: 'Next leg',
  previous: 'Previous leg',
  leg: (number: number, count: number) => `Leg ${number} of ${count}`,
  hint: 'Activating shows bearing and distance to one mark at a time. It does not watch you against the line, and it does not switch legs for you.',
};

const REJECTIONS: Readonly<Record<string, string>> = {
  'empty-name': NAME_NEEDED,
  full: ROUTE_FULL,
  'no-such-index': 'That mark is no longer where it was. The list has been refreshed.',
  'not-found': 'That route is no longer on this device.',
};
export const routeRejectionText = (kind: string): string =>
  REJECTIONS[kind] ?? 'That could not be saved.';

export const GPX_FILE_WORDS = {
  reading: (name: string) => `Reading ${name}…`,
  notGpx: (name: string) => `${name} is not a GPX file. This reads GPX.`,
  imported: (marks: number, routes: number) =>
    `Imported ${counted(marks, 'mark')} and ${counted(routes, 'route')}.`,
  unreadable: 'VEVErer could not read that file.',
  unwritable: 'VEVErer could not write that file.',
  routeGone: REJECTIONS['not-found'] ?? '',
  marksMissing: (count: number) =>
    `${count} of this route's marks ${count === 1 ? 'is' : 'are'} not on this device, so the file would describe a shorter route than the one you have. Nothing was written.`,
};
