/*
 * Turns a count of seconds into the lines heard in that second. `ownShip` places the boat; `own`
 * puts its position, depth and heading into sentences, `busLines` writes it for a bus, and
 * `withOthers` adds the AIS reports of other stations. The count decides where everything is,
 * while `at` only supplies the clock time that the lines state. Nothing is stored here between
 * calls, so a caller may start at any second.
 */
import { ahead, type Point, toLat, toLon } from '../../sample-harbour/frame.ts';
import { CHANNEL } from '../../sample-harbour/plan.ts';
import {
  classAPosition,
  classAStatic,
  classBPosition,
  classBStatic,
  type Station,
} from './ais-sentences.ts';
import { busLines } from './bus-lines.ts';
import { depthSentence, type FixMode, headingSentence, positionSentences } from './sentences.ts';
import { along, type Motion, moored, type Track, through } from './tracks.ts';

/**
 * What a boat's instruments say in the sample harbour. Every scenario follows the boat up the ship
 * channel into the inner harbour; most add something that an application has to get right.
 */
export interface Scenario {
  words: string;
  /** What is heard in this second; nothing when the receiver is silent. */
  heard(seconds: number, at: Date): string[];
}

const BERTH: Point = [700, 560];
/** Long enough to see everything, and then from seaward again. */
export const PASSAGE_SECONDS = 1_800;
const KNOTS = 14;
const passage = along([...CHANNEL, BERTH], KNOTS);
/**
 * Second 1,800 is second 0 again: the boat starts anew from seaward.
 */
const ownShip: Track = (seconds) => passage(seconds % PASSAGE_SECONDS);

const OWN: Station = { mmsi: 338_123_456, name: 'Trial Boat', callSign: 'WTB12', shipType: 37 };

interface Other {
  station: Station;
  track: Track;
  /**
   * Chooses the kind of position and static messages in `withOthers`.
   */
  class: 'A' | 'B';
}

const GIANT: Station = {
  mmsi: 367_001_230,
  name: 'Wexcombe Trader',
  callSign: 'WXT1',
  shipType: 70,
};
const FERRY: Station = {
  mmsi: 367_001_240,
  name: 'Halyard Ferry',
  callSign: 'WHF2',
  shipType: 60,
};
const YACHT: Station = { mmsi: 338_200_001, name: 'Blue Petrel', callSign: 'WBP3', shipType: 36 };

/** Where the boat is after five minutes, and the course it steers there. */
const MEETING_SECONDS = 300;
const meeting = passage(MEETING_SECONDS);
/**
 * A straight course that is timed to meet the boat. `degrees` is relative to the boat's own
 * course, and `missMetres` shifts the point passed at second 300 ahead of the boat, or astern when
 * negative. Adding 360 keeps the course from going below zero: 30 with -70 gives 320.
 */
const crossing = (degrees: number, knots: number, missMetres: number): Track =>
  through(
    ahead(meeting.at, meeting.courseTrue, missMetres),
    MEETING_SECONDS,
    (meeting.courseTrue + degrees + 360) % 360,
    knots,
  );

/**
 * `withOthers` and `mooredBoats` are called while this object is being built, which works because
 * function declarations further down are already usable; as constants they would not be.
 */
export const SCENARIOS = {
  passage: {
    words: 'a passage up the channel: position, depth and heading',
    heard: (seconds, at) => own(seconds, at),
  },
  bus: {
    words: 'the passage on an NMEA 2000 bus, through a gateway that writes YD RAW',
    heard: (seconds, at) => busLines(ownShip(seconds), at),
  },
  jump: {
    words: 'a GPS that jumps 3 km away for ten seconds of every minute',
    // 2,400 metres east and 1,800 north make 3,000 in a straight line. Seconds 50 to 59 of each
    // minute are struck.
    heard: (seconds, at) => own(seconds, at, seconds % 60 >= 50 ? { east: 2400, north: 1800 } : {}),
  },
  silence: {
    words: 'a GPS that goes silent for half a minute of every one and a half',
    // Sound for seconds 0 to 59, then nothing for 60 to 89; depth and heading stop as well.
    heard: (seconds, at) => (seconds % 90 >= 60 ? [] : own(seconds, at)),
  },
  simulated: {
    words: 'a receiver that says that its fixes are simulated',
    heard: (seconds, at) => own(seconds, at, { mode: 'S' }),
  },
  traffic: {
    words: 'vessels on crossing courses, one of them close after five minutes',
    heard: withOthers([
      { station: GIANT, class: 'A', track: crossing(90, 12, 60) },
      { station: FERRY, class: 'A', track: crossing(-70, 18, -900) },
      { station: YACHT, class: 'B', track: crossing(160, 5, 300) },
    ]),
  },
  overtaking: {
    words: 'a ship that comes up from astern and passes close by',
    heard: withOthers([{ station: GIANT, class: 'A', track: crossing(0, 22, 40) }]),
  },
  distress: {
    words: 'a distress beacon in the water near the channel',
    heard: withOthers([
      {
        station: { mmsi: 970_123_456, name: 'SART ACTIVE', status: 14 },
        class: 'A',
        track: moored(ahead(meeting.at, 20, 900)),
      },
    ]),
  },
  beacontest: {
    words: 'a distress beacon that is only being tested',
    heard: withOthers([
      {
        station: { mmsi: 972_123_456, name: 'MOB TEST', status: 15 },
        class: 'A',
        track: moored(ahead(meeting.at, 20, 900)),
      },
    ]),
  },
  ownreport: {
    words: `the boat’s own AIS report, also as others hear it (MMSI ${OWN.mmsi})`,
    // The first report is the transponder's own (VDO), in every second. The same station then
    // comes as a received one (VDM), its position every 5 seconds and its name every 30, so an
    // application has to know it by its MMSI.
    heard: (seconds, at) => [
      ...own(seconds, at),
      ...classBPosition(ownReport(seconds, at), true),
      ...(seconds % 5 === 0 ? classBPosition(ownReport(seconds, at)) : []),
      ...(seconds % 30 === 0 ? classBStatic(OWN) : []),
    ],
  },
  moored: {
    words: 'an inner harbour full of moored boats: 120 AIS targets',
    heard: withOthers(mooredBoats(120)),
  },
} as const satisfies Record<string, Scenario>;

/** The boat's own position for receivers that don't speak in sentences. */
export function ownPosition(seconds: number) {
  // The place on the track itself, without the shift that `jump` adds to its sentences.
  const { at, courseTrue, knots } = ownShip(seconds);
  return { latitude: toLat(at[1]), longitude: toLon(at[0]), courseTrue, knots };
}

function own(
  seconds: number,
  at: Date,
  { east = 0, north = 0, mode }: { east?: number; north?: number; mode?: FixMode } = {},
): string[] {
  const motion = ownShip(seconds);
  const [x, y] = motion.at;
  // Only the stated position is shifted; course, speed, depth and heading go on as if nothing had
  // happened.
  const stated: Motion = { ...motion, at: [x + east, y + north] };
  // The depth swings between 10 and 12, the heading by up to 2 degrees about the course. Adding
  // 360 before the remainder turns a heading of -1 into 359.
  return [
    ...positionSentences(stated, at, mode),
    depthSentence(11 + Math.sin(seconds / 20)),
    headingSentence((motion.courseTrue + 2 * Math.sin(seconds / 7) + 360) % 360),
  ];
}

const ownReport = (seconds: number, at: Date) => ({
  station: OWN,
  motion: ownShip(seconds),
  second: at.getUTCSeconds(),
});

/** Stations report in turn, so that a receiver hears a few in every second. */
function withOthers(others: readonly Other[]): Scenario['heard'] {
  return (seconds, at) => [
    ...own(seconds, at),
    ...others.flatMap((other, index) => {
      const { station, track } = other;
      // Wrapped like the boat's own track, so that the meeting at second 300 comes again at second
      // 2,100.
      const motion = track(seconds % PASSAGE_SECONDS);
      // A beacon lies still, but its status of 14 or 15 keeps it at 5 seconds. A status of 0 or
      // none counts as nothing special, so a still boat reports every 30.
      const everySeconds = motion.knots > 0 || station.status ? 5 : 30;
      // The index shifts each station's turn: with 30 seconds, number 7 reports at seconds 23 and
      // 53.
      const isTurn = (every: number) => (seconds + index) % every === 0;
      const isClassA = other.class === 'A';
      const position = isClassA ? classAPosition : classBPosition;
      return [
        ...(isTurn(everySeconds) ? position({ station, motion, second: at.getUTCSeconds() }) : []),
        ...(isTurn(60) ? (isClassA ? classAStatic(station) : classBStatic(station)) : []),
      ];
    }),
  ];
}

function mooredBoats(count: number): Other[] {
  // Rows of twelve, 70 metres apart both ways: index 13 lies at [970, 970], and the last, 119, at
  // [1670, 1530]. The index also makes each MMSI unique.
  return Array.from({ length: count }, (_, index) => ({
    station: { mmsi: 338_300_000 + index, name: `Moored ${index + 1}`, shipType: 36 },
    class: 'B' as const,
    track: moored([900 + (index % 12) * 70, 900 + Math.floor(index / 12) * 70]),
  }));
}
