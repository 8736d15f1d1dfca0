import { COURSE_PATH, ROUTES_PATH } from '../commands/hub-course.ts';

export const STREAM_PATH = '/signalk/v1/stream';
export const VALUES_PATH = '/signalk/v1/api/vessels/self/';

/** Whose token is needed: nobody's, that of any phone aboard, or that of a captain's phone. */
export type Access = 'none' | 'joined' | 'captain';

/** What a phone may ask of the boat's computer. The first row that fits wins. */
export const ROUTES = [
  ['GET', '/signalk', 'none'],
  ['GET', '/zavo/hub/v1/info', 'none'],
  ['POST', '/zavo/hub/v1/pair/challenge', 'none'],
  ['POST', '/zavo/hub/v1/pair', 'none'],
  ['POST', '/zavo/hub/v1/pair/requests', 'none'],
  ['POST', '/zavo/hub/v1/pair/requests/{id}/reveal', 'none'],
  ['GET', '/zavo/hub/v1/pair/requests/{id}', 'none'],
  ['GET', '/zavo/hub/v1/me', 'joined'],
  ['DELETE', '/zavo/hub/v1/devices/self', 'joined'],
  ['GET', '/zavo/hub/v1/devices', 'captain'],
  ['DELETE', '/zavo/hub/v1/devices/{deviceId}', 'captain'],
  ['GET', '/zavo/hub/v1/recording', 'joined'],
  ['POST', '/zavo/hub/v1/recording', 'captain'],
  ['GET', '/zavo/hub/v1/track', 'joined'],
  ['POST', '/zavo/hub/v1/gps', 'joined'],
  // Only says that it is a stream; to read that, a phone must be aboard.
  ['GET', STREAM_PATH, 'none'],
  ['GET', `${VALUES_PATH}{path}`, 'joined'],
  ['GET', COURSE_PATH, 'joined'],
  ['PUT', `${COURSE_PATH}/destination`, 'captain'],
  ['PUT', `${COURSE_PATH}/activeRoute`, 'captain'],
  ['PUT', `${COURSE_PATH}/activeRoute/nextPoint`, 'captain'],
  ['PUT', `${COURSE_PATH}/activeRoute/pointIndex`, 'captain'],
  ['DELETE', COURSE_PATH, 'captain'],
  ['POST', ROUTES_PATH, 'captain'],
  ['GET', `${ROUTES_PATH}/{id}`, 'joined'],
] as const satisfies readonly (readonly [string, string, Access])[];
