import { COURSE_PATH, ROUTES_PATH } from './hub-course.ts';

/** What phones may ask of the boat's server, and who may. */

export const SIGNALK_SPEC_VERSION = '1.7.0';
export const MAX_CONNECTIONS = 24;
export const MAX_BODY_BYTES = 65_536;
export const STREAM_PATH = '/signalk/v1/stream';
export const VALUES_PATH = '/signalk/v1/api/vessels/self/';
const REST_PATH = '/signalk/v1/api/';

export type Access = 'none' | 'joined' | 'captain';

/** The first row that fits wins. */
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

export type RouteName = `${(typeof ROUTES)[number][0]} ${(typeof ROUTES)[number][1]}`;

export type RouteMatch =
  | { kind: 'ok'; name: RouteName; access: Access; parameter: string }
  | { kind: 'none' }
  | { kind: 'method' };

const PATTERNS = ROUTES.map(([method, template, access]) => ({
  method,
  access,
  name: `${method} ${template}` as RouteName,
  pattern: new RegExp(`^${template.replace('/{path}', '/(.*)').replace(/\{\w+\}/, '([^/]+)')}$`),
}));

export function route(method: string, path: string): RouteMatch {
  if (path.startsWith(REST_PATH) && method !== 'GET') return { kind: 'method' };
  const fitting = PATTERNS.flatMap((row) => {
    const match = row.pattern.exec(path);
    return match ? [{ ...row, parameter: match[1] ?? '' }] : [];
  });
  const row = fitting.find((candidate) => candidate.method === method);
  if (row) return { kind: 'ok', name: row.name, access: row.access, parameter: row.parameter };
  return { kind: fitting.length > 0 ? 'method' : 'none' };
}

export const HTTP_ERRORS = {
  bad_request: 400,
  bad_code: 401,
  unauthorized: 401,
  bad_pass: 403,
  bad_proof: 403,
  forbidden: 403,
  crew_save_off: 403,
  not_gps_source: 403,
  not_found: 404,
  method_not_allowed: 405,
  hub_full: 409,
  request_expired: 410,
  precondition_failed: 412,
  payload_too_large: 413,
  unsupported_media_type: 415,
  bad_fix: 422,
  locked: 423,
  precondition_required: 428,
  rate_limited: 429,
  not_implemented: 501,
  busy: 503,
  chart_unavailable: 503,
} as const;

export type HubErrorCode = keyof typeof HTTP_ERRORS;
