import type { IncomingMessage, ServerResponse } from 'node:http';
import { membersOf, oneOf } from '../../../../src/lib/unknown-values.ts';
import type { CommandOutcome } from '../commands/chart-commands.ts';
import {
  COURSE_PATH,
  type CourseWrite,
  courseCommand,
  ROUTES_PATH,
} from '../commands/hub-course.ts';
import { RECORDING_ACTIONS } from '../commands/hub-recording.ts';
import { isoTime } from '../iso-time.ts';
import { HOST_API_VERSION } from '../networks/hub-advert.ts';
import type { PairingFailure } from '../pairing/hub-pairing.ts';
import { type Admission, MAX_DEVICES } from '../pairing/known-devices.ts';
import type { PairedDevice } from '../pairing/paired-device.ts';
import { parseGpsFix } from '../position/gps-fix-body.ts';
import type { Update } from './hub-deltas.ts';
import { type BodyResult, etag, fail, ifMatch, readJson, send, sendNothing } from './hub-http.ts';
import {
  type OpenRoute,
  type RouteMatch,
  type RouteName,
  SIGNALK_SPEC_VERSION,
} from './hub-protocol.ts';
import type { HubServed } from './hub-served.ts';
import type { Caller } from './hub-stream.ts';
import { STREAM_PATH, VALUES_PATH } from './phone-rights.ts';

/** One request that has found its route. */
export interface Exchange {
  request: IncomingMessage;
  response: ServerResponse;
  match: Extract<RouteMatch, { kind: 'ok' }>;
  query: URLSearchParams;
  served: HubServed;
  /** Null without a token that holds. */
  caller: Caller | null;
  /** The devices that read the stream now. */
  connected: ReadonlySet<string>;
  latest(caller: Caller): { position: Update | null; state: Update };
}

type JoinedExchange = Exchange & { caller: Caller };

export async function answerRoute(exchange: Exchange): Promise<void> {
  const { match, caller, response } = exchange;
  if (isOpen(match.name)) return OPEN_ROUTES[match.name](exchange);
  if (!caller) {
    const wanted = { 'www-authenticate': 'Bearer' };
    return fail(response, 'unauthorized', 'a device token is needed', wanted);
  }
  if (match.access === 'captain' && caller.role !== 'captain') {
    return fail(response, 'forbidden', "a captain's device only");
  }
  return JOINED_ROUTES[match.name]({ ...exchange, caller });
}

type Answer<Given> = (exchange: Given) => void | Promise<void>;

const OPEN_ROUTES: Record<OpenRoute, Answer<Exchange>> = {
  'GET /signalk': ({ response, served }) =>
    send(response, 200, {
      endpoints: {
        v1: {
          version: SIGNALK_SPEC_VERSION,
          'signalk-http': '/signalk/v1/api/',
          'signalk-ws': STREAM_PATH,
        },
      },
      server: { id: 'dudariva-hub', version: served.hubVersion },
    }),
  'GET /zavo/hub/v1/info': ({ response, served: { identity, hubVersion } }) =>
    send(response, 200, {
      api: { min: HOST_API_VERSION, max: HOST_API_VERSION },
      hubId: identity.hubId,
      name: identity.name,
      hubVersion,
      signalK: SIGNALK_SPEC_VERSION,
      maxDevices: MAX_DEVICES,
      continuity: 'continuous',
    }),
  'GET /signalk/v1/stream': ({ response }) =>
    fail(response, 'bad_request', 'use a WebSocket upgrade'),
  'POST /zavo/hub/v1/pair/challenge': ({ response, served }) =>
    send(response, 200, served.pairing.challenge()),
  async 'POST /zavo/hub/v1/pair'(exchange) {
    const body = await bodyOf(exchange);
    if (!body) return;
    const { pairing } = exchange.served;
    const paired = pairing.pairWithCode(body, addressOf(exchange));
    if (paired.ok) admit(exchange, paired.value);
    else refuse(exchange, paired.fail);
  },
  async 'POST /zavo/hub/v1/pair/requests'(exchange) {
    const body = await bodyOf(exchange);
    if (!body) return;
    const asked = exchange.served.pairing.request(body, addressOf(exchange));
    if (asked.ok) send(exchange.response, 202, asked.value);
    else refuse(exchange, asked.fail);
  },
  async 'POST /zavo/hub/v1/pair/requests/{id}/reveal'(exchange) {
    const body = await bodyOf(exchange);
    if (!body) return;
    const { pairing } = exchange.served;
    const revealed = pairing.reveal(exchange.match.parameter, body, addressOf(exchange));
    if (revealed.ok) send(exchange.response, 200, revealed.value);
    else refuse(exchange, revealed.fail);
  },
  'GET /zavo/hub/v1/pair/requests/{id}'(exchange) {
    const polled = exchange.served.pairing.poll(exchange.match.parameter);
    if (!polled.ok) refuse(exchange, polled.fail);
    else if (polled.value.state === 'approved') admit(exchange, polled.value);
    else send(exchange.response, 200, polled.value);
  },
};

const isOpen = (name: RouteName): name is OpenRoute => name in OPEN_ROUTES;

const JOINED_ROUTES: Record<Exclude<RouteName, OpenRoute>, Answer<JoinedExchange>> = {
  'GET /zavo/hub/v1/me'({ response, served: { pairing, feed }, caller: { deviceId } }) {
    const { role, name } = pairing.device(deviceId)!;
    send(response, 200, { deviceId, role, name, gpsSource: feed.picked() === deviceId });
  },
  'DELETE /zavo/hub/v1/devices/self'({ response, served, caller }) {
    served.pairing.leave(caller.deviceId);
    sendNothing(response);
  },
  'GET /zavo/hub/v1/devices': ({ response, served, connected }) =>
    send(response, 200, {
      devices: served.pairing.devices().map((device) => deviceRow(device, connected)),
    }),
  'DELETE /zavo/hub/v1/devices/{deviceId}'({ response, served, match }) {
    if (served.pairing.remove(match.parameter)) sendNothing(response);
    else fail(response, 'not_found', 'no such device');
  },
  'GET /zavo/hub/v1/recording': ({ response, served: { recording } }) =>
    send(response, 200, recording.state(), etag(recording.rev())),
  'POST /zavo/hub/v1/recording': writeRecording,
  'GET /zavo/hub/v1/track': readTrack,
  'POST /zavo/hub/v1/gps': takeFix,
  [`GET ${VALUES_PATH}{path}`]: readValue,
  [`GET ${COURSE_PATH}`]: ({ response, served: { course } }) =>
    send(response, 200, course.info(), etag(course.rev())),
  [`PUT ${COURSE_PATH}/destination`]: writeCourse('destination'),
  [`PUT ${COURSE_PATH}/activeRoute`]: writeCourse('activeRoute'),
  [`PUT ${COURSE_PATH}/activeRoute/nextPoint`]: writeCourse('activeRoute/nextPoint'),
  [`PUT ${COURSE_PATH}/activeRoute/pointIndex`]: writeCourse('activeRoute/pointIndex'),
  [`DELETE ${COURSE_PATH}`]: writeCourse('stop'),
  [`POST ${ROUTES_PATH}`]: writeCourse('push-route'),
  [`GET ${ROUTES_PATH}/{id}`]({ response, served, match }) {
    const route = served.course.route(decoded(match.parameter));
    if (route) send(response, 200, route);
    else fail(response, 'not_found', 'not the active route');
  },
};

/** Null when the body was refused, and the answer has gone out. */
async function bodyOf({ request, response }: Exchange): Promise<object | null> {
  const read: BodyResult = await readJson(request);
  if (read.ok) return read.body;
  fail(response, read.error);
  return null;
}

const addressOf = ({ request }: Exchange): string => request.socket.remoteAddress ?? '';

function admit({ response, served }: Exchange, admission: Admission): void {
  const { hubId, name } = served.identity;
  if (served.pairing.device(admission.deviceId)) {
    send(response, 200, { ...admission, hub: { hubId, name } });
  } else {
    fail(response, 'not_found', 'no such device');
  }
}

const refuse = ({ response }: Exchange, failure: PairingFailure): void =>
  fail(
    response,
    failure.error,
    failure.error,
    failure.error === 'locked' ? { 'retry-after': String(failure.retryAfterS) } : {},
  );

const deviceRow = (
  { deviceId, name, role, pairedAt, lastSeenAt }: PairedDevice,
  connected: ReadonlySet<string>,
) => ({
  deviceId,
  name,
  role,
  pairedAt: isoTime(pairedAt),
  lastSeenAt: isoTime(lastSeenAt),
  connected: connected.has(deviceId),
});

async function takeFix(exchange: JoinedExchange): Promise<void> {
  const { response, served, caller } = exchange;
  const { feed } = served;
  const refuseOther = () => fail(response, 'not_gps_source', "this device is not the boat's GPS");
  if (feed.picked() !== caller.deviceId) return refuseOther();
  const body = await bodyOf(exchange);
  if (!body) return;
  const fix = parseGpsFix(body);
  if (!fix) return fail(response, 'bad_fix', 'not a fix the page describes');
  const taken = feed.accept(caller.deviceId, fix);
  if (taken === 'accepted') sendNothing(response);
  else if (taken === 'not_gps_source') refuseOther();
  else fail(response, 'rate_limited', 'at most one fix a second', { 'retry-after': '1' });
}

function readValue({ response, match, caller, latest }: JoinedExchange): void {
  const wanted = match.parameter.replaceAll('/', '.');
  const { position, state } = latest(caller);
  const update = [position, state].find((one) => one?.values.some(({ path }) => path === wanted));
  const found = update?.values.find(({ path }) => path === wanted);
  if (update && found) {
    const { source: $source, at } = update;
    send(response, 200, { value: found.value, timestamp: isoTime(at), $source });
  } else {
    fail(response, 'not_found', 'not served now');
  }
}

function readTrack({ response, served, caller, query }: JoinedExchange): void {
  const since = query.get('since') ?? '0';
  if (!/^\d{1,9}$/.test(since)) {
    fail(response, 'bad_request', 'since is a point number from 0');
    return;
  }
  const passage = query.get('passage');
  const track = served.recording.track({ role: caller.role, passage, since: Number(since) });
  if (!('error' in track)) send(response, 200, track);
  else if (track.error === 'not_found') fail(response, 'not_found', 'no such passage served');
  else fail(response, 'crew_save_off', "the captain hasn't let crew save the track");
}

interface Revised {
  rev(): string;
}

/** A write names the state that it changes. Whoever has an older one gets the present one. */
function isCurrent(
  { request, response }: Exchange,
  { rev }: Revised,
  state: unknown,
  hint: string,
): boolean {
  const named = ifMatch(request);
  if (named === rev()) return true;
  if (named === null) fail(response, 'precondition_required', hint);
  else send(response, 412, state, etag(rev()));
  return false;
}

async function writeRecording(exchange: JoinedExchange): Promise<void> {
  const { response, served } = exchange;
  const { recording } = served;
  const hint = 'a recording write names its revision in If-Match';
  if (!isCurrent(exchange, { rev: () => recording.rev() }, recording.state(), hint)) return;
  const body = await bodyOf(exchange);
  if (!body) return;
  const action = oneOf(RECORDING_ACTIONS, membersOf(body).action);
  if (!action) return fail(response, 'bad_request', 'action is start, pause, resume or stop');
  if (!recording.allows(action)) {
    return fail(response, 'bad_request', "not an action the recording's state allows");
  }
  const outcome = await recording.command(action);
  answerOutcome(exchange, outcome, "the Host's chart can't do that now", () =>
    send(response, 200, recording.state(), etag(recording.rev())),
  );
}

function writeCourse(write: CourseWrite): Answer<JoinedExchange> {
  return async (exchange) => {
    const { response, served } = exchange;
    const { course } = served;
    const hint = 'a course write names its revision in If-Match';
    if (!isCurrent(exchange, { rev: () => course.rev() }, course.info(), hint)) return;
    const body = write === 'stop' ? {} : await bodyOf(exchange);
    if (!body) return;
    if (write === 'push-route') {
      const pushed = course.pushRoute(body);
      if (pushed) send(response, 201, pushed);
      else fail(response, 'bad_request', 'not a route of 1 to 100 points');
      return;
    }
    const command = courseCommand(write, body, course);
    if (!command) {
      return fail(response, 'bad_request', 'not a course change the Host can make now');
    }
    const outcome = await course.command(command);
    answerOutcome(exchange, outcome, "the Host's chart can't steer to that", () =>
      send(response, 200, course.info(), etag(course.rev())),
    );
  };
}

function answerOutcome(
  { response }: Exchange,
  outcome: CommandOutcome,
  refusal: string,
  onDone: () => void,
): void {
  if (outcome === 'done') onDone();
  else if (outcome === 'refused') fail(response, 'bad_request', refusal);
  else {
    const wait = { 'retry-after': '2' };
    fail(response, 'chart_unavailable', "the Host's chart can't take the change now", wait);
  }
}

/** Decodes a text; one with broken escapes stays as it came. */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
