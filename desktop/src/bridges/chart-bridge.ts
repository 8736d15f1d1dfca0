/*
 * Connects the chart page with the application in both directions. Pushes are heard once for each
 * channel from the time the script loads, and go to an emitter, a queue, the shown state or the
 * update strip; the page's subscriptions attach to these, not to the channels. What the page calls
 * goes out as a request, which settles with a result, or as a notice, which gets no answer. Where
 * the application waits for the page to listen, the handler is attached before the notice that
 * says so.
 */
import {
  asHostLook,
  asSettled,
  type HeardKind,
} from '../../../src/desktop-bridge/channel-values.ts';
import {
  AUTH_CHANNELS,
  AWAKE_CHANNELS,
  BASEMAP_CHANNELS,
  CHART_LINK_CHANNEL,
  type CHART_PUSHES,
  DATABASE_CHANNELS,
  DISPLAY_CHANNELS,
  FILE_CHANNELS,
  FULL_SCREEN_CHANNELS,
  HEARTBEAT_CHANNEL,
  HEARTBEAT_MS,
  HOST_CHART_CHANNELS,
  HOST_MODE_ARGUMENT,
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
  type PushValue,
  READY_CHANNELS,
  SURFACE_CHANNEL,
  UPDATE_CHANNELS,
  VISIBILITY_CHANNELS,
  WELCOME_CHANNELS,
} from '../../../src/desktop-bridge/channels.ts';
import type { ChartWindowBridge, NmeaEvent } from '../../../src/desktop-bridge/desktop-bridge.ts';
import { parseJson } from '../../../src/lib/unknown-values.ts';
import { bridge } from '../../shell/bridge.ts';
import { Emitter } from '../../shell/events.ts';
import { ArrivalQueue } from '../arrivals/arrival-queue.ts';
import { platformName } from '../channels/platform-name.ts';
import { ask, hear, invoke, operationsOf, tell } from './bridge-invoke.ts';
import { startHeartbeat } from './heartbeat.ts';
import { createUpdateStrip } from './update-strip.ts';
import { WindowShown } from './window-shown.ts';

/**
 * The chart window's bridge script. It runs before the page, apart from the page's own scripts, and
 * gives the page one object: `zuruDevivor`.
 */

startHeartbeat(() => tell(HEARTBEAT_CHANNEL), Reflect.get(globalThis, 'scheduler'), HEARTBEAT_MS);

const reportVisibility = () => tell(VISIBILITY_CHANNELS.page, document.visibilityState);
// The event below tells only changes, so the state at the start is reported by hand.
reportVisibility();
document.addEventListener('visibilitychange', reportVisibility);

/** What the page may subscribe to. */
const news = new Emitter<{
  chartLink: string;
  panel: string;
  overnight: unknown;
  grantRequest: PushValue<typeof OVERNIGHT_CHANNELS.grantRequest>;
  /**
   * Status and sentences share one event, so a single subscription hears both; the inventory has
   * its own.
   */
  feed: NmeaEvent;
  inventory: unknown;
  fullScreen: PushValue<typeof FULL_SCREEN_CHANNELS.changed>;
  courseCommand: unknown;
  recordingCommand: unknown;
  hosting: boolean;
  hostAsks: boolean;
  hostGps: unknown;
}>();
/** The page may show something else than the chart when one comes. */
const openedFiles = new ArrivalQueue<PushValue<typeof OPEN_FILE_CHANNEL>>();
const windowShown = new WindowShown();

const updateStrip = createUpdateStrip(document, {
  onAction: (id) => tell(UPDATE_CHANNELS.action, id),
});

hear<keyof typeof CHART_PUSHES>({
  // A view can come before the document has a body to hold the strip.
  [UPDATE_CHANNELS.view]: (view) => whenThereIsABody(() => updateStrip.render(view)),
  [OPEN_FILE_CHANNEL]: (file) => openedFiles.offer(file),
  [CHART_LINK_CHANNEL]: (link) => news.emit('chartLink', link),
  [OPEN_PANEL_CHANNEL]: (panel) => news.emit('panel', panel),
  [VISIBILITY_CHANNELS.changed]: (state) => windowShown.take(state),
  [OVERNIGHT_CHANNELS.changed]: (snapshot) => news.emit('overnight', snapshot),
  [OVERNIGHT_CHANNELS.grantRequest]: (request) => news.emit('grantRequest', request),
  [NMEA_CHANNELS.changed]: (status) => news.emit('feed', { kind: 'status', status }),
  [NMEA_CHANNELS.sentences]: (lines) => news.emit('feed', { kind: 'lines', lines }),
  [NMEA_CHANNELS.inventoryChanged]: (inventory) => news.emit('inventory', inventory),
  [FULL_SCREEN_CHANNELS.changed]: (state) => news.emit('fullScreen', state),
  [HOST_CHART_CHANNELS.courseCommand]: (command) => news.emit('courseCommand', command),
  [HOST_CHART_CHANNELS.recordingCommand]: (command) => news.emit('recordingCommand', command),
  [HOST_CHART_CHANNELS.hostingChanged]: (isHosting) => news.emit('hosting', isHosting),
  [HOST_CHART_CHANNELS.asks]: (asks) => news.emit('hostAsks', asks),
  [HOST_CHART_CHANNELS.gps]: (relay) => news.emit('hostGps', relay),
});

/** The application sends what phones ask, and their positions, only while the page hears it. */
function hearing(kind: HeardKind, end: () => void): () => void {
  // Callers pass `news.on(…)` as an argument, so the listener is already in place when this notice
  // goes out. At the end the listener goes first and the notice follows.
  tell(HOST_CHART_CHANNELS.hears, { kind, on: true });
  return () => {
    end();
    tell(HOST_CHART_CHANNELS.hears, { kind, on: false });
  };
}

// Asks for the state at the start, since pushes tell only changes. `invoke` settles even on
// failure, so no catch is needed; an error leaves the state as it was.
void invoke(VISIBILITY_CHANNELS.state).then((answer) => {
  if (answer.status === 'ok') windowShown.take(answer.value);
});

/**
 * Taken out of the rest because the page knows these two as `holdForTargets` and
 * `releaseForTargets`.
 */
const { holdTargets, releaseTargets, ...feeds } = operationsOf(NMEA_CHANNELS);
// The page answers grants by the handler that it lends, and by that alone.
const { grantReply, ...overnight } = operationsOf(OVERNIGHT_CHANNELS);

const zuruDevivor = {
  kind: 'desktop',
  platform: platformName(bridge.system),
  auth: operationsOf(AUTH_CHANNELS),
  welcome: operationsOf(WELCOME_CHANNELS),
  // The core process holds what arrives until a page says that it listens.
  openedFiles: {
    subscribe(handler) {
      // The handler has to be attached before the notice: the application may send what it holds
      // as soon as it hears that the page is ready.
      openedFiles.attach(handler);
      tell(READY_CHANNELS.openFile);
      // From here on the queue holds what arrives, until the next subscription.
      return () => openedFiles.detach();
    },
  },
  chartLinks: {
    subscribe(handler) {
      const end = news.on('chartLink', handler);
      tell(READY_CHANNELS.chartLink);
      return end;
    },
  },
  menu: {
    onOpenPanel: (handler) => news.on('panel', handler),
    reportSurface: (surface) => tell(SURFACE_CHANNEL, surface),
  },
  recovery: {
    pageFailed: () => tell(PAGE_FAILED_CHANNEL),
    keepNavigation(state) {
      const text = toJson(state);
      // The limit is on the JSON text, not on the state. A longer text is not sent at all, since a
      // cut one could not be parsed again.
      if (text !== null && text.length <= NAVIGATION_MAX_CHARS)
        tell(NAVIGATION_CHANNELS.keep, text);
    },
    async resumeNavigation() {
      const answer = await invoke(NAVIGATION_CHANNELS.resume);
      // A failed request and text that can't be parsed both give null, so the page has one case to
      // handle.
      return answer.status === 'ok' ? parseJson(answer.value) : null;
    },
  },
  overnight: {
    ...overnight,
    // Stands after the spread so that it replaces the operation of the same name. It packs three
    // arguments into one object with plain values: 7, 'yes', 'odd' become id '7', ok false, note
    // 'odd'.
    settle: (id, ok, note) => invoke(OVERNIGHT_CHANNELS.settle, asSettled({ id, ok, note })),
    subscribe: (handler) => news.on('overnight', handler),
    serveGrants(userId, handler) {
      // The reply carries the `requestId` of its request, so handlers may overlap and finish in
      // any order.
      const end = news.on('grantRequest', async ({ requestId, job }) => {
        const answer = await grant(handler, job);
        await grantReply({ requestId, answer });
      });
      // Sent after the listener is in place, so a grant request that follows at once is heard.
      tell(OVERNIGHT_CHANNELS.attach, userId);
      return () => {
        end();
        tell(OVERNIGHT_CHANNELS.detach);
      };
    },
  },
  basemap: operationsOf(BASEMAP_CHANNELS),
  nmea: {
    ...feeds,
    holdForTargets: holdTargets,
    releaseForTargets: releaseTargets,
    kinds: [
      ...['tcp', 'serial', 'signalk', 'udp'],
      ...(bridge.windowArguments.includes(NMEA_CAN_ARGUMENT) ? ['can'] : []),
    ],
    automatic: bridge.windowArguments.includes(NMEA_AUTOMATIC_ARGUMENT),
    subscribeInventory: (handler) => news.on('inventory', handler),
    subscribe: (handler) => news.on('feed', handler),
    reportUse: (use) => tell(NMEA_CHANNELS.reportUse, use),
  },
  database: operationsOf(DATABASE_CHANNELS),
  navLights: operationsOf(NAV_LIGHTS_CHANNELS),
  awake: operationsOf(AWAKE_CHANNELS),
  displays: operationsOf(DISPLAY_CHANNELS),
  fullScreen: {
    ...operationsOf(FULL_SCREEN_CHANNELS),
    reportNight: (night) => tell(FULL_SCREEN_CHANNELS.night, night),
    subscribe: (handler) => news.on('fullScreen', handler),
  },
  windowShown: { shown: windowShown.shown, subscribe: windowShown.subscribe },
  files: operationsOf(FILE_CHANNELS),
  hostNav: {
    publish: (course) => tell(HOST_CHART_CHANNELS.course, course),
    onCommand: (listener) => hearing('course', news.on('courseCommand', listener)),
    // Only `ok` is taken from the result; whatever else it holds stays in the page.
    answer: (id, { ok }) => tell(HOST_CHART_CHANNELS.courseAnswer, { id, ok }),
    resume: ask(HOST_CHART_CHANNELS.resumeCourse),
  },
  hostRec: {
    publish: (recording) => tell(HOST_CHART_CHANNELS.recording, recording),
    append: ask(HOST_CHART_CHANNELS.track),
    onCommand: (listener) => hearing('recording', news.on('recordingCommand', listener)),
    answer: (id, { ok }) => tell(HOST_CHART_CHANNELS.recordingAnswer, { id, ok }),
    hosting: ask(HOST_CHART_CHANNELS.hosting),
    onHosting: (handler) => news.on('hosting', handler),
  },
  hostLook: { publish: (look) => tell(HOST_CHART_CHANNELS.look, asHostLook(look)) },
  hostAccount: { publish: (account) => tell(HOST_CHART_CHANNELS.account, account) },
  hostSignalK: { publish: (fix) => tell(HOST_CHART_CHANNELS.signalK, fix) },
  hostGps: { subscribe: (handler) => hearing('gps', news.on('hostGps', handler)) },
  ...(bridge.windowArguments.includes(HOST_MODE_ARGUMENT) && {
    hostMode: {
      label: 'Host Mode',
      // Spreading `false` adds nothing, so `hostMode` is absent unless the window was started with
      // its argument, and the page can test for it.
      open: () => tell(HOST_CHART_CHANNELS.open),
      onAsks: (handler: (asks: boolean) => void) => hearing('asks', news.on('hostAsks', handler)),
    },
  }),
} satisfies ChartWindowBridge;

// Comes once the object is complete and the pushes are heard.
bridge.expose('zuruDevivor', zuruDevivor);

/**
 * The latest drawing that waits for a body, or null when none has come.
 */
let waiting: (() => void) | null = null;

/** Does the last of what came before the page had a body, once it has one. */
function whenThereIsABody(draw: () => void): void {
  if (document.body) {
    draw();
    return;
  }
  // One listener is enough, because it looks up `waiting` when it runs. Three views that come
  // before the body thus lead to one drawing, that of the third.
  if (!waiting) document.addEventListener('DOMContentLoaded', () => waiting?.(), { once: true });
  waiting = draw;
}

/** A page that can't answer has no application for the asked user. */
async function grant(handler: (job: unknown) => unknown, job: unknown): Promise<unknown> {
  try {
    // The `await` matters: without it a rejected promise would leave the function past the catch,
    // and the request would get no reply.
    return await handler(job);
  } catch {
    return { kind: 'no-app' };
  }
}

function toJson(value: unknown): string | null {
  try {
    // `JSON.stringify` gives undefined for undefined or a function, and throws for a circle; both
    // become null here.
    return JSON.stringify(value) ?? null;
  } catch {
    return null;
  }
}
