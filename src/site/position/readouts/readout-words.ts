import {
  formatCourse,
  formatKnots,
  NO_VALUE,
} from '../../../instruments/position-fix/position-formats.ts';
import { hostWords } from '../../device/host-words.ts';

const NOT_SUPPLIED = `Not supplied by ${hostWords.thisHost}.`;
const NO_COMPASS =
  "This is the direction of travel, not the vessel's head — there is no compass heading on this client.";

/** What the tiles of speed and course are called, and what they say to those who listen. */
export const MOTION_WORDS = {
  speed: 'SOG',
  speedUnit: 'KN',
  course: 'COG',
  courseUnit: '°T',
  spokenSpeed(metresPerSecond: number | null): string {
    const knots = formatKnots(metresPerSecond);
    return `Speed over ground. ${knots === NO_VALUE ? NOT_SUPPLIED : `${knots} knots.`}`;
  },
  spokenCourse(degrees: number | null): string {
    const course = formatCourse(degrees);
    const said =
      course === NO_VALUE
        ? `${NOT_SUPPLIED} It is reported only while moving.`
        : `${course} degrees true.`;
    return `Course over ground. ${said} ${NO_COMPASS}`;
  },
};

/** How the position bar speaks of what it shows. */
export const CARD_WORDS = {
  asks: 'Where am I.',
  copies: 'Copies the position.',
  withheld: 'Withheld.',
  nothingToCopy: 'No position to copy.',
};
