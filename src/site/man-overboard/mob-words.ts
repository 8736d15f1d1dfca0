import {
  LIVE_FIX_TUNING,
  type MobMark,
  type MobSolution,
  mobFixAgeMs,
} from '../../instruments/position-fix/live-bearing.ts';
import {
  formatBearingTrue,
  formatDurationWords,
  formatRange,
} from '../../instruments/position-fix/position-formats.ts';
import { formatDegreesMinutes } from '../../lib/degrees.ts';
import { type DistanceUnits, formatDistance } from '../../lib/units.ts';
import { hostWords } from '../device/host-words.ts';
import { liveStateSentence } from '../position/words/stopped-bearing-words.ts';
import { PRESS_TIMINGS } from '../ui/pointer-tuning.ts';

export const MOB_WORDS = {
  face: 'MOB',
  name: 'Man overboard',
  hint: `Hold for ${PRESS_TIMINGS.mobMs / 1000} second to mark a man overboard, or press Enter to confirm.`,
  confirmName: 'Confirm man overboard',
  confirmQuestion: 'MARK MAN OVERBOARD AT THE CURRENT POSITION?',
  mark: 'MARK',
  cancel: 'CANCEL',
  title: 'MAN OVERBOARD',
  bearing: 'BRG',
  range: 'RNG',
  elapsed: 'ELAPSED',
  dropped: 'DROPPED',
  position: 'POSITION',
  noPosition: 'NO POSITION WAS AVAILABLE',
  noPositionNote: `VEVErer had no position for the boat when you pressed, so this mark is a TIME and nothing else. It will not be filled in from a fix more than ${LIVE_FIX_TUNING.liveFixMaxAgeMs / 1000} s later — that would be a mark where the boat is by then, not where it was. If the position is off, the position bar turns it on; hold MOB again once there is a position to mark.`,
  measuredFrom: `Bearing and range are measured from ${hostWords.thisView}'s own position back to the mark. They are a readout, not a course to steer.`,
  caveat: [
    'The mark is where the boat was when you pressed it, not where the person is now. Wind and current move a person in the water and VEVErer does not model that.',
    'This is a mark and a bearing. VEVErer does not signal anyone, does not reach rescue services or other vessels, and cannot see the water in between.',
    `This is ${hostWords.aView}, not a plotter. It stops when ${hostWords.theView} stops — nothing here runs in the background, sounds an alarm, or keeps watch while you are looking elsewhere. The time and the position are recorded; the bearing and range are only as live as ${hostWords.thisView} is.`,
  ].join(' '),
  clear: 'CLEAR MARK',
  clearName: 'Clear the man-overboard mark',
  clearQuestion: 'Clear the man-overboard mark?',
  clearNote:
    'The mark and the bearing and range back to it go with it. This says nothing about the person in the water.',
  keep: 'KEEP THE MARK',
} as const;

type PositionedMark = Extract<MobMark, { kind: 'positioned' }>;

/** The card in one go, for who hears it. */
export function mobSummary(mark: MobMark, way: MobSolution, units: DistanceUnits): string {
  const where =
    way.live.kind === 'live'
      ? `Bearing ${formatBearingTrue(way.bearingDegreesTrue)}, range ${formatRange(way.distanceMeters, units)}.`
      : liveStateSentence(way.live);
  const since = `${formatDurationWords(way.elapsedSeconds)} since the mark was dropped.`;
  const position = markPosition(mark);
  const place = position ? `Mark position ${position}.` : `${MOB_WORDS.noPosition}.`;
  const limits = mobLimitLines(mark, units).map((line) => `${line}.`);
  return [`${MOB_WORDS.title}.`, where, since, place, ...limits].join(' ');
}

export const markPosition = (mark: MobMark): string | null =>
  mark.kind === 'positioned' ? formatDegreesMinutes(mark.latitude, mark.longitude) : null;

/** Why the person may be elsewhere than the mark, short enough to show on every card. */
export function mobLimitLines(mark: MobMark, units: DistanceUnits): string[] {
  if (mark.kind === 'timed') return [];
  const { tier, accuracyM } = mark;
  const isCoarse = tier !== 'ordinary' && accuracyM !== null;
  return [
    isFromOtherTime(mark) && `MARK FROM A FIX ${fixAge(mark).toUpperCase()}`,
    isCoarse && `MARK ±${formatDistance(accuracyM, units).toUpperCase()}`,
    tier === 'unusable' && accuracyM === null && 'MARK UNCERTAIN',
  ].filter((line) => line !== false);
}

const isFromOtherTime = ({ droppedAt, fixAt }: PositionedMark) =>
  Math.abs(droppedAt - fixAt) > LIVE_FIX_TUNING.staleFixMs;

/** A mark that was made anew has a later fix. */
function fixAge(mark: PositionedMark): string {
  const seconds = (ms: number) => Math.round(ms / 1000);
  const ageMs = mobFixAgeMs(mark);
  return ageMs > 0 ? `${seconds(ageMs)} s old` : `${seconds(mark.fixAt - mark.droppedAt)} s later`;
}

const UNSTATED =
  'How far out that position could be was not stated by whatever supplied it, so the mark has no circle and no figure. It is a point, and how close a point it is is unknown.';

/** How far the mark can be trusted, as far as there is something to say. */
export function mobLimitNotes(mark: PositionedMark, units: DistanceUnits): string[] {
  const accuracy = accuracyNote(mark, units);
  return [
    ...(isFromOtherTime(mark)
      ? [`Taken from a fix ${fixAge(mark)} — the boat moved in between.`]
      : []),
    ...(accuracy ? [accuracy] : []),
  ];
}

function accuracyNote({ tier, accuracyM }: PositionedMark, units: DistanceUnits): string | null {
  if (accuracyM === null)
    return tier === 'unusable'
      ? `${UNSTATED} What was reported alongside it was poor enough that VEVErer withholds the position as a readout. The mark is kept because a mark is worth more than none.`
      : UNSTATED;
  const accuracy = `±${formatDistance(accuracyM, units)}`;
  switch (tier) {
    case 'ordinary':
      return null;
    case 'degraded':
      return `That position was stated to ${accuracy}. The mark is that circle, not a point.`;
    case 'unusable':
      return `That position was stated to ${accuracy} — wide enough that VEVErer withholds it as a readout. The mark is kept because a mark this coarse is still worth more than none, but it is a neighbourhood, not a waypoint.`;
  }
}
