import { type Access, ROUTES } from './phone-rights.ts';

/** How the boat's server speaks with phones. */

export const SIGNALK_SPEC_VERSION = '1.7.0';
export const MAX_BODY_BYTES = 65_536;
const REST_PATH = '/signalk/v1/api/';

type Row = (typeof ROUTES)[number];
type NameOf<Each extends Row> = Each extends Row ? `${Each[0]} ${Each[1]}` : never;

export type RouteName = NameOf<Row>;
/** Those that anybody on the network may ask. */
export type OpenRoute = NameOf<Extract<Row, readonly [string, string, 'none']>>;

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
  bad_proof: 403,
  forbidden: 403,
  crew_save_off: 403,
  not_gps_source: 403,
  not_found: 404,
  method_not_allowed: 405,
  hub_full: 409,
  request_expired: 410,
  payload_too_large: 413,
  unsupported_media_type: 415,
  bad_fix: 422,
  locked: 423,
  precondition_required: 428,
  rate_limited: 429,
  not_implemented: 501,
  chart_unavailable: 503,
} as const;

export type HubErrorCode = keyof typeof HTTP_ERRORS;
