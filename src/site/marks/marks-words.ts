import { LIVE_FIX_TUNING } from '../../instruments/position-fix/live-bearing.ts';
import { formatFixAge } from '../../instruments/position-fix/position-formats.ts';
import { listed } from '../../lib/listed.ts';
import { hostWords } from '../device/host-words.ts';
import { SAVE_AS_NEW } from '../records/edited-meanwhile.ts';
import { NAME_MAX } from '../records/name-rules.ts';
import type { RangeOrigin, WaypointOrder } from './mark-list.ts';
import { syncSentences } from './sync-words.ts';

const { thisHost, thisHostPossessive, thisView, clearsLocalDataLower } = hostWords;

export const WAYPOINT_SYNC_SENTENCES = syncSentences({
  saved: 'Waypoints saved here',
  items: 'waypoints',
  sync: 'sync',
});

const marks = (count: number): string => `${count} mark${count === 1 ? '' : 's'}`;

export const WAYPOINT_PANEL = {
  title: 'Waypoints',
  hidden: (count: number): string =>
    count === 1
      ? `1 mark is hidden on the chart. It is still saved in ${thisHost} and still listed below.`
      : `${count} marks are hidden on the chart. They are still saved in ${thisHost} and still listed below.`,
  visibilityHead: 'ON THE CHART',
  empty: `No waypoints in ${thisHost} yet. Marks you add here are saved to ${thisHostPossessive} storage; ${clearsLocalDataLower} removes them.`,
  addTitle: 'Add a waypoint',
  add: 'Add waypoint',
  name: 'Name',
  latitude: 'Latitude',
  longitude: 'Longitude',
  note: 'Note',
  useCentre: 'Use the chart centre',
  save: 'Save',
  cancel: 'Cancel',
  badPosition: 'Latitude must be between -90 and 90, and longitude between -180 and 180.',
  unreadable: {
    lat: "That latitude can't be read. Write it like 42°21.4′ N.",
    lon: "That longitude can't be read. Write it like 71°01.8′ W.",
  },
  noCentre: 'The chart has not reported a position yet.',
  unsynced: 'NOT YET UPLOADED',
  heldConflict: 'HELD — ALSO EDITED ELSEWHERE',
  order: 'Order',
  search: 'Search marks',
  searchClear: 'Clear the search',
  searchCount: (shown: number, all: number) => `${shown} of ${all} marks`,
  noMatches: (query: string) => `No marks match “${query}”.`,
  select: (name: string) => `Select ${name}`,
  show: (name: string) => `Show ${name} on the chart`,
  edit: (name: string) => `Edit ${name}`,
  remove: (name: string) => `Delete ${name}`,
  navigate: (name: string) => `Navigate to ${name}`,
  stopNavigating: (name: string) => `Stop navigating to ${name}`,
};

const NOT_SAVED = `That could not be saved: ${thisHost} may be out of room. Removing downloaded charts helps.`;
const GONE = `That waypoint is no longer in ${thisHost}.`;

const FORM_REJECTIONS: Readonly<Record<string, string>> = {
  'empty-name': 'Give the waypoint a name.',
  'bad-position': WAYPOINT_PANEL.badPosition,
  'note-too-long': 'That note is longer than 500 characters. Shorten it and save again.',
  'not-found': GONE,
  'gone-meanwhile': `${GONE} ${SAVE_AS_NEW}`,
};
export const waypointRejectionText = (kind: string): string => FORM_REJECTIONS[kind] ?? NOT_SAVED;

export const ORDER_LABELS: Readonly<Record<WaypointOrder, string>> = {
  recent: 'RECENT',
  name: 'NAME',
  nearest: 'NEAREST',
};

export function waypointSortNote(order: WaypointOrder, origin: RangeOrigin): string {
  if (order === 'recent') return 'Most recently changed first.';
  if (order === 'name') return 'A to Z.';
  const unlike = '— not a distance to sail, and not a route.';
  if (origin.kind === 'no-position') {
    return origin.locating
      ? 'No position yet — waiting for the first fix. Until there is one this list stays in its own order, not in range order.'
      : 'No position, so there is nothing to measure range from. Turn position on from the position bar, or press LOCATE, and this order becomes available.';
  }
  if (origin.kind === 'held') {
    return `Straight-line range from the last position ${thisView} had, measured when the position was last on ${unlike} It does not update. Turn position on to measure from where you are now.`;
  }
  return origin.fixAgeMs > LIVE_FIX_TUNING.liveFixMaxAgeMs
    ? `Straight-line range from ${thisView}'s last position, ${formatFixAge(origin.fixAgeMs)} old ${unlike} The order and the ranges below both come from that one fix and do not update until the next one.`
    : `Straight-line range from ${thisView}'s position ${unlike}`;
}

export const WAYPOINT_WORKSPACE = {
  drop: 'Drop a mark',
  dropCancel: 'Cancel',
  dropHint: (hasKeys: boolean) =>
    hasKeys
      ? 'Click the chart, or move the crosshair with the arrow keys and press Enter.'
      : 'Tap the chart.',
  moveHint: (hasKeys: boolean) =>
    hasKeys
      ? 'Drag a mark to move it, or focus one and use the arrow keys. Enter places it.'
      : 'Tap a mark on the chart, then drag it to move it.',
  clearSelection: 'Clear selection',
  count: marks,
  selectedCount: (count: number) => `${count} selected`,
  deleteSelected: (count: number) => `Delete ${marks(count)}`,
  listLabel: 'Saved marks',
};

const ROUTES_NAMED = 3;

export const MARK_REMOVAL = {
  question: (names: readonly string[]) =>
    `Delete ${names.length === 1 ? names[0] : marks(names.length)}?`,
  /** Of the routes that lead over one of so many marks. */
  routes(names: readonly string[], count: number): string {
    const others = names.length - ROUTES_NAMED;
    const named = others > 1 ? [...names.slice(0, ROUTES_NAMED), `${others} others`] : names;
    const routes = `${names.length === 1 ? 'The route' : 'The routes'} ${listed(named)}`;
    return `${routes} will go on without ${count === 1 ? 'it' : 'them'}.`;
  },
  isFinal: "This can't be undone.",
  keep: 'Keep',
  act: 'Delete',
  failed: (count: number) =>
    count === 1
      ? 'The mark could not be deleted. It is still in the list.'
      : `${marks(count)} could not be deleted. They are still in the list.`,
};

export const MARK_SAVED = {
  head: 'MARK SAVED',
  name: 'Name this mark',
  save: 'Save name',
  addTo: (route: string) => `Add to ${route}`,
  addToLabel: (route: string) => `Add this mark to the end of ${route}`,
  discard: 'Discard',
  discardLabel: (name: string) => `Discard ${name} — deletes the saved mark`,
  dismiss: 'Done',
  dismissLabel: 'Keep this mark and close',
  explainer: 'This is the position you clicked, not a position fix.',
};

const DROP_CARD_REJECTIONS: Readonly<Record<string, string>> = {
  'empty-name': 'A mark needs a name.',
  'name-too-long': `A name can be up to ${NAME_MAX} characters.`,
  full: 'That route already holds as many marks as it can.',
  'not-found': 'That mark is no longer here.',
};
export const dropCardRejectionText = (kind: string): string =>
  DROP_CARD_REJECTIONS[kind] ?? NOT_SAVED;
