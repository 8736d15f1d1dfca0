import { toLat, toLon } from '../../sample-harbour/frame.ts';
import { armour, type Bits } from '../../src/instruments/ais/ais-message.fixture.ts';
import { sentence } from './sentences.ts';
import type { Motion } from './tracks.ts';

/** AIS messages, as a receiver hears them over the radio (VDM) or a transponder sends them (VDO). */

export interface Station {
  mmsi: number;
  name: string;
  callSign?: string;
  /** As AIS numbers them: 36 sailing, 37 pleasure craft, 60 to 69 passengers, 70 to 79 cargo. */
  shipType?: number;
  /** 0 under way, 1 at anchor, 5 moored, 14 a distress beacon, 15 one under test. */
  status?: number;
}

export interface Report {
  station: Station;
  motion: Motion;
  /** The second of the minute at which the position was taken. */
  second: number;
}

/** Position of a class A station, or of a distress beacon. */
export const classAPosition = ({ station, motion, second }: Report): string[] =>
  sentences([
    ...head(1, station),
    [station.status ?? 0, 4],
    // The rate of turn is not known.
    [-128, 8],
    ...motionFields(motion),
    [Math.round(motion.courseTrue) % 360, 9],
    [second, 6],
    [0, 25],
  ]);

export const classAStatic = (station: Station): string[] =>
  sentences([
    ...head(5, station),
    [0, 32],
    [station.callSign ?? '', 42],
    [station.name.toUpperCase(), 120],
    [station.shipType ?? 0, 8],
    [0, 30],
    [1, 4],
    [0, 28],
    ['', 120],
    [0, 2],
  ]);

export const classBPosition = ({ station, motion, second }: Report, own = false): string[] =>
  sentences(
    [
      ...head(18, station),
      [0, 8],
      ...motionFields(motion),
      // No heading.
      [511, 9],
      [second, 6],
      [0, 29],
    ],
    own,
  );

/** A class B station's name; its type and call sign come in a message of their own. */
export const classBStatic = (station: Station): string[] => [
  ...sentences([...head(24, station), [0, 2], [station.name.toUpperCase(), 120]]),
  ...sentences([
    ...head(24, station),
    [1, 2],
    [station.shipType ?? 0, 8],
    [0, 42],
    [station.callSign ?? '', 42],
    [0, 36],
  ]),
];

const head = (type: number, { mmsi }: Station): Bits[] => [
  [type, 6],
  [0, 2],
  [mmsi, 30],
];

const motionFields = ({ at: [x, y], courseTrue, knots }: Motion): Bits[] => [
  [Math.round(knots * 10), 10],
  [1, 1],
  [Math.round(toLon(x) * 600_000), 28],
  [Math.round(toLat(y) * 600_000), 27],
  [Math.round(courseTrue * 10) % 3600, 12],
];

/** Characters of payload in one sentence. */
const MOST_CHARACTERS = 60;

function sentences(fields: readonly Bits[], own = false): string[] {
  const { payload, fillBits } = armour(fields);
  const parts = payload.match(new RegExp(`.{1,${MOST_CHARACTERS}}`, 'g')) ?? [];
  return parts.map((part, index) => {
    const isLast = index === parts.length - 1;
    const place = `${parts.length},${index + 1},${parts.length > 1 ? 1 : ''}`;
    const body = `AIVD${own ? 'O' : 'M'},${place},${own ? '' : 'A'},${part}`;
    return sentence(`${body},${isLast ? fillBits : 0}`, '!');
  });
}
