/*
 * Carries the chart page's calls to the core process over named channels, and the core's pushes
 * back to the page's handlers. On loading it starts the heartbeat, reports the document's
 * visibility and asks whether the window is shown; the finished groups of calls are exposed last.
 * Page values come in as `unknown`, and most groups coerce them to the shape that their channel
 * takes. Requests go through `invoke` and resolve to a `BridgeResult`, while notices go through
 * `tell`, which has no answer and hides a failure to send.
 */
import type { FilesBridge, NmeaBridge } from '../../src/site/sync/desktop-bridge.ts';
import { bridge } from '../shell/bridge.ts';
import { invoke } from './bridge-invoke.ts';
import type { BridgeResult } from './bridge-result.ts';
import {
  AUTH_CHANNELS,
  BASEMAP_CHANNELS,
  CHART_LINK_CHANNEL,
  DISPLAY_CHANNELS,
  FILE_CHANNELS,
  FULL_SCREEN_CHANNELS,
  HEARTBEAT_CHANNEL,
  HEARTBEAT_MS,
  NAV_LIGHTS_CHANNELS,
  NAVIGATION_CHANNELS,
  NAVIGATION_MAX_CHARS,
  NMEA_AUTOMATIC_ARGUMENT,
  NMEA_CAN_ARGUMENT,
  NMEA_CHANNELS,
  OPEN_FILE_CHANNEL,
  OPEN_PANEL_CHANNEL,
  OVERNIGHT_CHANNELS,
  PAGE_FAILED_CHANNEL,
  READY_CHANNELS,
  SURFACE_CHANNEL,
  VISIBILITY_CHANNELS,
  WELCOME_CHANNELS,
} from './channels.ts';
import { startHeartbeat } from './heartbeat.ts';
import { asText, asTexts, coerceSource, isRecord, isTrue, membersOf } from './page-values.ts';
import { platformName } from './platform-name.ts';
import { WindowShown } from './window-shown.ts';

/**
 * The chart window's bridge script. It runs before the page, apart from the page's own scripts, and
 * gives the page one object: `zuruDevivor`.
 */

type Handler<Event> = (event: Event) => void;
/**
 * With `never[]` as parameters, a function with any parameters fits, so the check on `files`
 * concerns only what its members return.
 */
type Request = (...values: never[]) => Promise<BridgeResult>;

// `Reflect.get` gives undefined where there is no global `scheduler`; the bare name would throw.
startHeartbeat(
  () => bridge.notify(HEARTBEAT_CHANNEL),
  Reflect.get(globalThis, 'scheduler'),
  HEARTBEAT_MS,
);

const reportVisibility = () => tell(VISIBILITY_CHANNELS.page, document.visibilityState);
// The event tells only of changes, so the state at the start is reported by hand.
reportVisibility();
document.addEventListener('visibilitychange', reportVisibility);

const windowShown = new WindowShown();
// Listening starts before the question below, so a change in between isn't missed. `take` ignores
// a value it already holds, so hearing the same state twice does no harm.
bridge.listen(VISIBILITY_CHANNELS.changed, (state) => windowShown.take(state));
void invoke(VISIBILITY_CHANNELS.state).then((answer) => {
  // After a failed answer the state stays null until a push brings one.
  if (answer.status === 'ok') windowShown.take(answer.value);
});

const auth = {
  begin: () => invoke(AUTH_CHANNELS.begin),
  awaitCode: () => invoke(AUTH_CHANNELS.awaitCode),
  cancel: () => invoke(AUTH_CHANNELS.cancel),
};

const welcome = {
  complete: () => invoke(WELCOME_CHANNELS.complete),
  openLocationSettings: () => invoke(WELCOME_CHANNELS.openLocationSettings),
};

const openedFiles = {
  subscribe: (handler: Handler<unknown>) =>
    subscribeAndSayReady(OPEN_FILE_CHANNEL, handler, READY_CHANNELS.openFile),
};

const chartLinks = {
  subscribe: (handler: Handler<unknown>) =>
    subscribeAndSayReady(CHART_LINK_CHANNEL, handler, READY_CHANNELS.chartLink),
};

const menu = {
  onOpenPanel: (handler: Handler<unknown>) => bridge.listen(OPEN_PANEL_CHANNEL, handler),
  reportSurface: (surface: unknown) => tell(SURFACE_CHANNEL, surface),
};

const recovery = {
  pageFailed: () => tell(PAGE_FAILED_CHANNEL),
  keepNavigation(state: unknown) {
    // State that can't be written as JSON, or whose text is longer than 4096 UTF-16 units, isn't
    // sent, and the page isn't told.
    const text = toJson(state);
    if (text !== null && text.length <= NAVIGATION_MAX_CHARS) tell(NAVIGATION_CHANNELS.keep, text);
  },
  async resumeNavigation(): Promise<unknown> {
    const answer = await invoke(NAVIGATION_CHANNELS.resume);
    // A failed request, an answer that is no text and text that can't be parsed all give null.
    return answer.status === 'ok' ? fromJson(answer.value) : null;
  },
};

const overnight = {
  snapshot: () => invoke(OVERNIGHT_CHANNELS.snapshot),
  // Any format but "mbtiles", a missing one included, is sent as "pmtiles".
  enqueue(input: unknown) {
    const { userId, bundle, format } = membersOf(input);
    return invoke(OVERNIGHT_CHANNELS.enqueue, {
      userId: asText(userId),
      bundle: asText(bundle),
      format: format === 'mbtiles' ? 'mbtiles' : 'pmtiles',
    });
  },
  pause: (id: unknown) => invoke(OVERNIGHT_CHANNELS.pause, asText(id)),
  resume: (id: unknown) => invoke(OVERNIGHT_CHANNELS.resume, asText(id)),
  cancel: (id: unknown) => invoke(OVERNIGHT_CHANNELS.cancel, asText(id)),
  // Null goes on as null and not as a window with empty members. Otherwise `Number` turns "60"
  // into 60 and a missing minute into NaN.
  setWindow(window: unknown) {
    const { startMinute, endMinute } = membersOf(window);
    return invoke(
      OVERNIGHT_CHANNELS.setWindow,
      window === null ? null : { startMinute: Number(startMinute), endMinute: Number(endMinute) },
    );
  },
  // `ok` and the id are coerced, but the note goes on as it came.
  settle: (id: unknown, ok: unknown, note: unknown) =>
    invoke(OVERNIGHT_CHANNELS.settle, { id: asText(id), ok: isTrue(ok), note }),
  subscribe: (handler: Handler<unknown>) => bridge.listen(OVERNIGHT_CHANNELS.changed, handler),
  serveGrants(userId: unknown, handler: (job: unknown) => unknown) {
    // The listener is in place before `attach` below, so a request that follows at once finds it.
    const end = bridge.listen(OVERNIGHT_CHANNELS.grantRequest, async (request) => {
      const { requestId, job } = membersOf(request);
      const answer = await grant(handler, job);
      // The request's id goes back unchanged, which ties the answer to its question when several
      // are open.
      await invoke(OVERNIGHT_CHANNELS.grantReply, { requestId, answer });
    });
    tell(OVERNIGHT_CHANNELS.attach, asText(userId));
    // Ends the listening first and then withdraws the account, so no grant is served after the
    // detach.
    return () => {
      end();
      tell(OVERNIGHT_CHANNELS.detach);
    };
  },
};

const basemap = {
  size: () => invoke(BASEMAP_CHANNELS.size),
  readRange: (offset: unknown, length: unknown) =>
    invoke(BASEMAP_CHANNELS.readRange, Number(offset), Number(length)),
};

/**
 * `kinds` and `automatic` are plain values, settled from the window's arguments when the script
 * runs; the other members are functions. The `satisfies` at the end makes a missing or surplus
 * member a type error, but doesn't compare signatures.
 */
const nmea = {
  endpoint: () => invoke(NMEA_CHANNELS.endpoint),
  // Null is sent as null; anything else becomes a host and port, with a port of "10110" sent as
  // the number 10110.
  setEndpoint(endpoint: unknown) {
    const { host, port } = membersOf(endpoint);
    return invoke(
      NMEA_CHANNELS.setEndpoint,
      endpoint === null ? null : { host: asText(host), port: Number(port) },
    );
  },
  source: () => invoke(NMEA_CHANNELS.source),
  setSource: (source: unknown) =>
    invoke(NMEA_CHANNELS.setSource, source === null ? null : coerceSource(source)),
  devices: () => invoke(NMEA_CHANNELS.devices),
  discover: () => invoke(NMEA_CHANNELS.discover),
  stopDiscovery: () => invoke(NMEA_CHANNELS.stopDiscovery),
  kinds: [
    ...['tcp', 'serial', 'signalk', 'udp'],
    ...(bridge.windowArguments.includes(NMEA_CAN_ARGUMENT) ? ['can'] : []),
  ],
  canInterfaces: () => invoke(NMEA_CHANNELS.canInterfaces),
  status: () => invoke(NMEA_CHANNELS.status),
  start: () => invoke(NMEA_CHANNELS.start),
  stop: () => invoke(NMEA_CHANNELS.stop),
  holdForTargets: () => invoke(NMEA_CHANNELS.holdTargets),
  releaseForTargets: () => invoke(NMEA_CHANNELS.releaseTargets),
  automatic: bridge.windowArguments.includes(NMEA_AUTOMATIC_ARGUMENT),
  mode: () => invoke(NMEA_CHANNELS.mode),
  setMode(change: unknown) {
    const { mode, excluded } = membersOf(change);
    return invoke(NMEA_CHANNELS.setMode, { mode: asText(mode), excluded: asTexts(excluded) });
  },
  inventory: () => invoke(NMEA_CHANNELS.inventory),
  lookAgain: () => invoke(NMEA_CHANNELS.lookAgain),
  lookOnNetwork: () => invoke(NMEA_CHANNELS.lookOnNetwork),
  pick(change: unknown) {
    const { id, picked } = membersOf(change);
    return invoke(NMEA_CHANNELS.pick, { id: asText(id), picked: isTrue(picked) });
  },
  subscribeInventory: (handler: Handler<unknown>) =>
    bridge.listen(NMEA_CHANNELS.inventoryChanged, handler),
  // Two channels feed one handler, and `kind` tells it whether a status or lines came. The
  // returned function ends both.
  subscribe(handler: Handler<unknown>) {
    const ends = [
      bridge.listen(NMEA_CHANNELS.changed, (status) => handler({ kind: 'status', status })),
      bridge.listen(NMEA_CHANNELS.sentences, (lines) =>
        handler({ kind: 'lines', lines: asTexts(lines) }),
      ),
    ];
    return () => {
      for (const end of ends) end();
    };
  },
  reportUse(use: unknown) {
    // Members are read before the value is known to be a record; one that isn't is reported as
    // null. A missing tier also becomes null and doesn't pass through `asText`.
    const { source, stream, stale, held, tier } = membersOf(use);
    tell(
      NMEA_CHANNELS.reportUse,
      isRecord(use)
        ? {
            source: asText(source),
            stream: asText(stream),
            stale: isTrue(stale),
            held: isTrue(held),
            tier: tier === undefined || tier === null ? null : asText(tier),
          }
        : null,
    );
  },
} satisfies Record<keyof NmeaBridge, unknown>;

const navLights = {
  notify(input: unknown) {
    const { sunsetAt, leadMinutes } = membersOf(input);
    return invoke(NAV_LIGHTS_CHANNELS.notify, {
      sunsetAt: Number(sunsetAt),
      leadMinutes: Number(leadMinutes),
    });
  },
};

const displays = {
  einkCandidates: () => invoke(DISPLAY_CHANNELS.einkCandidates),
};

const fullScreen = {
  state: () => invoke(FULL_SCREEN_CHANNELS.state),
  exit: () => invoke(FULL_SCREEN_CHANNELS.exit),
  reportNight(input: unknown) {
    const { redNight, follow } = membersOf(input);
    tell(FULL_SCREEN_CHANNELS.night, { redNight: isTrue(redNight), follow: isTrue(follow) });
  },
  // The handler gets a new object with one boolean, whatever else the push contained.
  subscribe: (handler: Handler<{ fullScreen: boolean }>) =>
    bridge.listen(FULL_SCREEN_CHANNELS.changed, (state) =>
      handler({ fullScreen: isTrue(membersOf(state).fullScreen) }),
    ),
};

/**
 * Paths, ids, offsets and bytes go on as the page gave them; only `append` and the list of files
 * to keep are shaped here. The `satisfies` requires every member of `FilesBridge` to be present
 * and to return a promise of a `BridgeResult`.
 */
const files = {
  read: (path: unknown) => invoke(FILE_CHANNELS.read, path),
  readRange: (path: unknown, offset: unknown, length: unknown) =>
    invoke(FILE_CHANNELS.readRange, path, offset, length),
  size: (path: unknown) => invoke(FILE_CHANNELS.size, path),
  write: (path: unknown, bytes: unknown) => invoke(FILE_CHANNELS.write, path, bytes),
  openWrite: (path: unknown, append: unknown) =>
    invoke(FILE_CHANNELS.openWrite, path, isTrue(append)),
  writeChunk: (id: unknown, bytes: unknown) => invoke(FILE_CHANNELS.writeChunk, id, bytes),
  closeWrite: (id: unknown) => invoke(FILE_CHANNELS.closeWrite, id),
  keepWrite: (id: unknown) => invoke(FILE_CHANNELS.keepWrite, id),
  partialSize: (path: unknown) => invoke(FILE_CHANNELS.partialSize, path),
  abortWrite: (id: unknown) => invoke(FILE_CHANNELS.abortWrite, id),
  remove: (path: unknown) => invoke(FILE_CHANNELS.remove, path),
  exists: (path: unknown) => invoke(FILE_CHANNELS.exists, path),
  freeSpace: () => invoke(FILE_CHANNELS.freeSpace),
  digest: (path: unknown) => invoke(FILE_CHANNELS.digest, path),
  // Anything but an array is sent as an empty list. The entries themselves aren't checked here.
  sweepPartials: (keep: unknown) =>
    invoke(FILE_CHANNELS.sweepPartials, Array.isArray(keep) ? [...keep] : []),
} satisfies Record<keyof FilesBridge, Request>;

/**
 * Only two functions of `windowShown` are handed out, so the page can't call `take` and change the
 * state. Both are arrow functions and work apart from their instance.
 */
const zuruDevivor = {
  kind: 'desktop',
  platform: platformName(bridge.system),
  auth,
  welcome,
  openedFiles,
  chartLinks,
  menu,
  recovery,
  overnight,
  basemap,
  nmea,
  navLights,
  displays,
  fullScreen,
  windowShown: { shown: windowShown.shown, subscribe: windowShown.subscribe },
  files,
};
export type ZuruDevivor = typeof zuruDevivor;

// Comes after all the groups, since a `const` can't be read before its line has run.
bridge.expose('zuruDevivor', zuruDevivor);

/** A notice never fails the page: one that can't be sent is dropped. */
function tell(channel: string, ...payload: unknown[]): void {
  try {
    bridge.notify(channel, ...payload);
  } catch {
    // Nobody waits for an answer.
  }
}

/** The core process holds what arrives until a page says that it listens. */
function subscribeAndSayReady(channel: string, handler: Handler<unknown>, ready: string) {
  // The handler must be listening before `ready` is sent, or what the core held back could arrive
  // with nobody to take it.
  const end = bridge.listen(channel, handler);
  tell(ready);
  return end;
}

/** A page that can't answer has no application for the asked user. */
async function grant(handler: (job: unknown) => unknown, job: unknown): Promise<unknown> {
  try {
    // The `await` is needed here: without it a rejected promise would pass by the `catch` and
    // leave the request without a reply.
    return await handler(job);
  } catch {
    return { kind: 'no-app' };
  }
}

function toJson(value: unknown): string | null {
  try {
    // `JSON.stringify` returns undefined for undefined or a function, and throws on a cycle or a
    // BigInt; both end as null.
    return JSON.stringify(value) ?? null;
  } catch {
    return null;
  }
}

function fromJson(text: unknown): unknown {
  // `JSON.parse` would first turn other values into text, so a number, for one, would come through
  // as if it had been kept.
  if (typeof text !== 'string') return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
