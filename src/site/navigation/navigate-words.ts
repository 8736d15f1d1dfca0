/*
 * Holds the wording of the navigate panel, its collapsed chip, the stop question and the drift
 * notices, and turns raw seconds and metres into the short figures shown with them. The texts are
 * constants, some filled in with names or host words when called. navigateNote picks at most one
 * note from a solved leg, while the formatters take plain numbers and know nothing of legs.
 * Nothing here keeps state.
 */
import { formatRange, NO_VALUE } from '../../instruments/position-fix/position-formats.ts';
import type { DistanceUnits } from '../../lib/units.ts';
import { hostWords } from '../device/host-words.ts';
import type { MarkDrift, StopKind } from './leg.ts';
import type { NavigationSolution } from './navigation-solution.ts';
import type { TimeToWaypoint } from './speed-average.ts';

/**
 * Shared by the spoken warning, the first caveat and the go-to-point menu, so that the three can't
 * come to differ.
 */
const UNCHECKED = 'DUDAriva does not check what is between you and it.';

export const NAVIGATE_WORDS = {
  heading: 'NAVIGATE',
  panel: (name: string) => `Navigating to ${name}`,
  bearing: 'BTW',
  distance: 'DTW',
  time: 'TTW (AT SOG)',
  crossTrack: 'XTE',
  unchecked: 'COURSE LINE NOT CHECKED',
  uncheckedName: `Course line not checked. DUDAriva has not looked at the water along the track, which may cross land or shoal water. ${UNCHECKED} The full wording is on this panel.`,
  /** The full wording, sentence by sentence. */
  caveats: [
    UNCHECKED,
    'XTE is your distance from the line you set, which stays where it was dropped until you re-drop it.',
    'These are readouts, not a course to steer.',
    `This is ${hostWords.aView}, not a plotter: nothing here runs in the background, sounds an alarm, or watches for you reaching the mark or leaving the line.`,
  ],
  redrop: {
    action: 'RE-DROP',
    name: 'Re-drop the course line from here',
    hint: 'Sets the line again from where you are now. Your cross-track starts over from this position, and the mark does not move.',
  },
  collapse: {
    name: 'Collapse the navigate panel',
    hint: 'The bearing and distance stay on the chart as a tab. Navigation continues.',
  },
  previousLeg: {
    name: 'PREVIOUS LEG',
    hint: 'Going back re-steers the leg before this one, measured from where you are now rather than from the mark before it.',
  },
  nextLeg: {
    name: 'Skip to the next leg',
    hint: 'Skipping moves to the next leg. That leg is measured from the mark you skipped, so your cross-track may jump.',
  },
  leg: (number: number, count: number) => `LEG ${number}/${count}`,
  // A null from means the line starts at the boat and not at an earlier mark.
  legPath: (from: string | null, name: string) => `${from ?? 'Here'} → ${name}`,
  stop: (name: string) => `Stop navigating to ${name}`,
  endRoute: 'End the route',
  // The full stop after the figures is added here, so they must come without one, while a note
  // brings its own punctuation. Without figures the note is dropped, because the sentence already
  // says that there is nothing to read.
  chip: (name: string, figures: string | null, note: string | null) =>
    [
      figures
        ? `Navigating to ${name}. ${figures}.`
        : `Navigating to ${name}, no bearing or distance right now.`,
      ...(figures && note ? [note] : []),
      'Press to reopen the navigate panel.',
    ].join(' '),
} as const;

/**
 * markDrift reports one change at a time, position before name, so a mark that was both moved and
 * renamed gets the text for moved. A new kind of drift won't compile until it has words here.
 */
export const DRIFT_WORDS: Readonly<Record<MarkDrift, string>> = {
  moved:
    'This mark has been moved since you chose it. The readings and the line are still to the position it had then. Choose it again to measure to where it is now.',
  renamed: 'This mark has been renamed since you chose it.',
  gone: `This mark is no longer in ${hostWords.thisHost}. The readings and the line are still to the position it had; nothing is being measured to a mark that exists.`,
};

/**
 * Spread into the mark and point questions, which differ only in their body. Its type also shapes
 * STOP_WORDS, so a key added here has to be written out for the route as well.
 */
const STOP_NAVIGATING = {
  title: 'Stop navigating?',
  keepAction: 'KEEP GOING',
  stopAction: 'STOP',
  panelAction: 'STOP NAVIGATING',
  /** Where there is one line, beside the recording's own STOP. */
  stripAction: 'STOP NAV',
};

/** The question before navigation ends, wherever it is ended. */
export const STOP_WORDS: Readonly<
  Record<StopKind, Readonly<typeof STOP_NAVIGATING> & { readonly body: string }>
> = {
  mark: {
    ...STOP_NAVIGATING,
    body: 'Your course line and its cross-track go away. The mark stays in your waypoints.',
  },
  point: {
    ...STOP_NAVIGATING,
    body: 'This point was never saved. Stopping removes it along with the line to it.',
  },
  route: {
    title: 'End the route?',
    body: 'You stop steering the plan. The route stays saved, and you can follow it again.',
    keepAction: 'KEEP GOING',
    stopAction: 'END ROUTE',
    panelAction: 'END ROUTE',
    stripAction: 'END ROUTE',
  },
};

/** What the chart's menu says of going to a point. */
export const GO_TO_POINT_COPY = {
  action: 'Go to this point',
  label: 'Navigate to this point without saving it',
  hint: `Draws a course line to this point. The point is not saved and goes away when you stop navigating, or when ${hostWords.thisView} is closed or you reload it.`,
  caveat: UNCHECKED,
  said: (position: string) => `Navigating to a point at ${position}. It is not saved.`,
};

/** What the readings need to be understood; null when they speak for themselves. */
export function navigateNote({
  live,
  isOffCourse,
  timeToWaypoint,
}: NavigationSolution): string | null {
  if (live.kind !== 'live') return null;
  // Comes before the time notes: a boat that is off course while her speed is still being measured
  // gets this sentence, not "Measuring speed…".
  if (isOffCourse) return 'Not making toward the waypoint — TTW assumes you are.';
  // Kinds with no entry, such as 'no-fix', end up as null.
  return TIME_NOTES[timeToWaypoint.kind] ?? null;
}

const TIME_NOTES: Partial<Record<TimeToWaypoint['kind'], string>> = {
  'warming-up': 'Measuring speed…',
  'below-floor': 'Too slow for a time estimate.',
  'no-speed': 'This position source gives no speed, so there is no time estimate.',
};

/** 45s, 12m, 1h 5m, 2d 3h */
export function formatTimeToGo(seconds: number): string {
  // Has to come first. NaN fails each comparison below and would be written "NaNd NaNh".
  if (!Number.isFinite(seconds) || seconds < 0) return NO_VALUE;
  // Rounded before the unit is chosen, so 59.5 becomes 60 and reads 1m, never 60s.
  const whole = Math.round(seconds);
  // Anything under half a second rounds to 0 and is still shown as 1s.
  if (whole < 60) return `${Math.max(1, whole)}s`;
  // From here on the rest is cut off, not rounded: 119 seconds read 1m.
  const minutes = Math.floor(whole / 60);
  if (minutes < 60) return `${minutes}m`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return twoUnits(hours, 'h', minutes % 60, 'm');
  // Minutes are dropped once there are days: 90,060 seconds are 25 h 1 min and read 1d 1h.
  return twoUnits(Math.floor(hours / 24), 'd', hours % 24, 'h');
}

const twoUnits = (large: number, largeUnit: string, small: number, smallUnit: string): string =>
  small === 0 ? `${large}${largeUnit}` : `${large}${largeUnit} ${small}${smallUnit}`;

/** Closer to the line than this, there is no side. */
const ON_LINE_M = 2;

/** 120 m R */
export function crossTrackText(metres: number | null, units: DistanceUnits): string {
  // The && hands null on as it is, for formatRange to write as a missing value.
  const distance = formatRange(metres && Math.abs(metres), units);
  // Put as a negated >= so that NaN also gets no side. 1.9 gives "2 m" and 2 gives "2 m R".
  if (metres === null || !(Math.abs(metres) >= ON_LINE_M)) return distance;
  return `${distance} ${metres > 0 ? 'R' : 'L'}`;
}

/**
 * Says in words what crossTrackText abbreviates, and has to use the same ON_LINE_M limit so that
 * screen and speech agree about the side.
 */
export function crossTrackSpoken(metres: number | null, units: DistanceUnits): string {
  if (metres === null || !Number.isFinite(metres)) return 'Cross-track error unknown';
  const distance = `Cross-track error ${formatRange(Math.abs(metres), units)}`;
  if (Math.abs(metres) < ON_LINE_M) return `${distance}, on the intended track`;
  return `${distance}, ${metres > 0 ? 'right' : 'left'} of the intended track`;
}
