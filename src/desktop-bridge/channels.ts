import type { BridgeResult } from './bridge-result.ts';
import * as value from './channel-values.ts';

/**
 * Every channel between the pages and the core process: first the names, then in `REQUESTS`,
 * `NOTICES` and `PUSHES` what goes over each. Bridge scripts and pages read this module too, so it
 * imports nothing but how values are read.
 *
 * Request: a page asks and awaits one `BridgeResult`. Notice: a page tells the core something.
 * Push: the core tells one page, or every page.
 */

/** Largest file handed to the chart page. */
export const OPEN_FILE_MAX_BYTES = 25 * 1024 * 1024;

/** How often a live chart page says so. */
export const HEARTBEAT_MS = 2500;

/** Longest text in which the page's navigation is kept over a recovery. */
export const NAVIGATION_MAX_CHARS = 4096;

/** Window argument: the feeds chose their source by themselves when the window was made. */
export const NMEA_AUTOMATIC_ARGUMENT = '--zavo-nmea-automatic';

/** Window argument: phones can be served. */
export const HOST_MODE_ARGUMENT = '--zavo-host-mode';

/** Window argument: NMEA 2000 over SocketCAN is offered. */
export const NMEA_CAN_ARGUMENT = '--zavo-nmea-can';

/** The chart store's folder in the profile folder. */
export const FILES_DIRNAME = 'charts';

export const FILE_CHANNELS = {
  read: 'zavo:files:read',
  readRange: 'zavo:files:read-range',
  size: 'zavo:files:size',
  write: 'zavo:files:write',
  openWrite: 'zavo:files:open-write',
  writeChunk: 'zavo:files:write-chunk',
  closeWrite: 'zavo:files:close-write',
  keepWrite: 'zavo:files:keep-write',
  partialSize: 'zavo:files:partial-size',
  abortWrite: 'zavo:files:abort-write',
  remove: 'zavo:files:remove',
  exists: 'zavo:files:exists',
  freeSpace: 'zavo:files:free-space',
  digest: 'zavo:files:digest',
  sweepPartials: 'zavo:files:sweep-partials',
} as const;

export const UPDATE_CHANNELS = {
  /** Push to the chart window: what the update strip shows. */
  view: 'zavo:update:view',
  /** Notice: a button of the strip. */
  action: 'zavo:update:action',
} as const;

export const AUTH_CHANNELS = {
  begin: 'zavo:auth:begin',
  awaitCode: 'zavo:auth:await-code',
  cancel: 'zavo:auth:cancel',
} as const;

export const WELCOME_CHANNELS = {
  complete: 'zavo:welcome:complete',
  openLocationSettings: 'zavo:welcome:open-location-settings',
} as const;

/** Push: name and text of an opened GPX file. */
export const OPEN_FILE_CHANNEL = 'zavo:file:opened';

/** Push: an arriving chart link. */
export const CHART_LINK_CHANNEL = 'zavo:chart:link';

/** Notices: the page listens now, so what was held for it may come. */
export const READY_CHANNELS = {
  chartLink: 'zavo:chart-link:ready',
  openFile: 'zavo:file:ready',
} as const;

/** Push: a panel chosen in the menu. */
export const OPEN_PANEL_CHANNEL = 'zavo:menu:open-panel';

/** Notice: "chart" while the page shows the chart, else "other". */
export const SURFACE_CHANNEL = 'zavo:menu:surface';

/** Notice: the page could not draw itself. */
export const PAGE_FAILED_CHANNEL = 'zavo:recovery:page-failed';

/** Notice: the page is alive. */
export const HEARTBEAT_CHANNEL = 'zavo:recovery:heartbeat';

export const NAVIGATION_CHANNELS = {
  /** Notice. */
  keep: 'zavo:recovery:navigation-keep',
  resume: 'zavo:recovery:navigation-resume',
} as const;

export const VISIBILITY_CHANNELS = {
  /** Notice: the document's own visibility. */
  page: 'zavo:visibility:page',
  state: 'zavo:visibility:window-state',
  /** Push. */
  changed: 'zavo:visibility:window-changed',
} as const;

export const OVERNIGHT_CHANNELS = {
  enqueue: 'zavo:overnight:enqueue',
  pause: 'zavo:overnight:pause',
  resume: 'zavo:overnight:resume',
  cancel: 'zavo:overnight:cancel',
  setWindow: 'zavo:overnight:set-window',
  snapshot: 'zavo:overnight:snapshot',
  settle: 'zavo:overnight:settle',
  /** Push to every window. */
  changed: 'zavo:overnight:changed',
  /** Notices: the page lends its account to the downloads, or no longer. */
  attach: 'zavo:overnight:attach',
  detach: 'zavo:overnight:detach',
  /** Push to the page that lends its account. */
  grantRequest: 'zavo:overnight:grant-request',
  grantReply: 'zavo:overnight:grant-reply',
} as const;

export const NMEA_CHANNELS = {
  endpoint: 'zavo:nmea:endpoint',
  setEndpoint: 'zavo:nmea:set-endpoint',
  source: 'zavo:nmea:source',
  setSource: 'zavo:nmea:set-source',
  devices: 'zavo:nmea:devices',
  discover: 'zavo:nmea:discover',
  canInterfaces: 'zavo:nmea:can-interfaces',
  stopDiscovery: 'zavo:nmea:stop-discovery',
  status: 'zavo:nmea:status',
  start: 'zavo:nmea:start',
  stop: 'zavo:nmea:stop',
  holdTargets: 'zavo:nmea:hold-targets',
  releaseTargets: 'zavo:nmea:release-targets',
  /** Pushes to every window: the feed's state, and its lines. */
  changed: 'zavo:nmea:changed',
  sentences: 'zavo:nmea:sentences',
  /** Notice: what the chart page uses for its position. */
  reportUse: 'zavo:nmea:report-use',
  mode: 'zavo:nmea:mode',
  setMode: 'zavo:nmea:set-mode',
  inventory: 'zavo:nmea:inventory',
  /** Push to every window. */
  inventoryChanged: 'zavo:nmea:inventory-changed',
  lookAgain: 'zavo:nmea:look-again',
  pick: 'zavo:nmea:pick',
  lookOnNetwork: 'zavo:nmea:look-on-network',
} as const;

export const INSTRUMENTS_CHANNELS = {
  counters: 'zavo:instruments:counters',
  chartUse: 'zavo:instruments:chart-use',
  /** Push to the Instruments window. */
  chartUseChanged: 'zavo:instruments:chart-use-changed',
} as const;

export const HOST_CHANNELS = {
  view: 'zavo:host:view',
  /** Push to the Host Mode window, without payload. */
  changed: 'zavo:host:changed',
  act: 'zavo:host:act',
} as const;

/** Channels between the chart page and the boat's server for phones. */
export const HOST_CHART_CHANNELS = {
  /** Notice: the user opens the Host Mode window. */
  open: 'zavo:host-chart:open',
  /** Notices: what the chart shows, and who is signed in. */
  look: 'zavo:host-chart:look',
  account: 'zavo:host-chart:account',
  /** Notice: the position that the page reads from a Signal K server. */
  signalK: 'zavo:host-chart:signalk',
  /** Notice: the page hears, or no longer, what the server sends of one kind. */
  hears: 'zavo:host-chart:hears',
  /** Notices: the course, and the answers to what phones asked of it. */
  course: 'zavo:host-chart:course',
  courseAnswer: 'zavo:host-chart:course-answer',
  resumeCourse: 'zavo:host-chart:resume-course',
  /** Notices: the passage that is recorded, and the answers to what phones asked of it. */
  recording: 'zavo:host-chart:recording',
  recordingAnswer: 'zavo:host-chart:recording-answer',
  track: 'zavo:host-chart:track',
  hosting: 'zavo:host-chart:hosting',
  /** Pushes to the chart page. */
  courseCommand: 'zavo:host-chart:course-command',
  recordingCommand: 'zavo:host-chart:recording-command',
  hostingChanged: 'zavo:host-chart:hosting-changed',
  /** Whether the Host Mode window waits for an answer of the captain. */
  asks: 'zavo:host-chart:asks',
  gps: 'zavo:host-chart:gps',
} as const;

export const NAV_LIGHTS_CHANNELS = {
  notify: 'zavo:nav-lights:notify',
} as const;

export const AWAKE_CHANNELS = {
  /** Somebody relies on the chart under way: the computer stays awake for the next minutes. */
  watch: 'zavo:awake:watch',
} as const;

export const FULL_SCREEN_CHANNELS = {
  state: 'zavo:full-screen:state',
  exit: 'zavo:full-screen:exit',
  /** Notice. */
  night: 'zavo:full-screen:night',
  /** Push to the window's own page. */
  changed: 'zavo:full-screen:changed',
} as const;

export const DISPLAY_CHANNELS = {
  einkCandidates: 'zavo:displays:eink-candidates',
} as const;

/** Channels about the copy of the pages' database that is made before each start. */
export const DATABASE_CHANNELS = {
  /** The database has opened whole, and the copy counts. */
  opened: 'zavo:database:opened',
  /** Starts again with the last good copy; false when there is none. */
  takeBack: 'zavo:database:take-back',
  /** When the copy was made that this start began with, or null. */
  takenBackFrom: 'zavo:database:taken-back-from',
  forget: 'zavo:database:forget',
} as const;

export const BASEMAP_CHANNELS = {
  size: 'zavo:basemap:size',
  readRange: 'zavo:basemap:read-range',
} as const;

export interface Request<Values extends unknown[], Answer> {
  /** How the core process reads what the page sent. */
  takes: (sent: readonly unknown[]) => Values;
  /** Whether a value is a successful answer. */
  isAnswer: (value: unknown) => value is Answer;
}

function request<Values extends unknown[], Answer>(
  readers: [...{ [At in keyof Values]: (sent: unknown) => Values[At] }],
  isAnswer: (value: unknown) => value is Answer,
): Request<Values, Answer> {
  return { takes: (sent) => readers.map((read, at) => read(sent[at])) as Values, isAnswer };
}

const { asText, asNumber, numberOf, bytesOf, isTrue, asSent } = value;
const { isAnything, isBoolean, isBytes, isNull, isNumber, isText, orNull } = value;

export const REQUESTS = {
  [FILE_CHANNELS.read]: request([asText], isBytes),
  [FILE_CHANNELS.readRange]: request([asText, numberOf, numberOf], isBytes),
  [FILE_CHANNELS.size]: request([asText], isNumber),
  [FILE_CHANNELS.write]: request([asText, bytesOf], isNull),
  [FILE_CHANNELS.openWrite]: request([asText, isTrue], value.isFileWriterStart),
  [FILE_CHANNELS.writeChunk]: request([numberOf, bytesOf], isNull),
  [FILE_CHANNELS.closeWrite]: request([numberOf], isNull),
  [FILE_CHANNELS.keepWrite]: request([numberOf], isNull),
  [FILE_CHANNELS.partialSize]: request([asText], isNumber),
  [FILE_CHANNELS.abortWrite]: request([numberOf], isNull),
  [FILE_CHANNELS.remove]: request([asText], isNull),
  [FILE_CHANNELS.exists]: request([asText], isBoolean),
  [FILE_CHANNELS.freeSpace]: request([], orNull(isNumber)),
  [FILE_CHANNELS.digest]: request([asText], isText),
  [FILE_CHANNELS.sweepPartials]: request([value.textsOf], isNumber),

  [AUTH_CHANNELS.begin]: request([], isText),
  [AUTH_CHANNELS.awaitCode]: request([], isText),
  [AUTH_CHANNELS.cancel]: request([], isNull),

  [WELCOME_CHANNELS.complete]: request([], isNull),
  [WELCOME_CHANNELS.openLocationSettings]: request([], isNull),

  [NAVIGATION_CHANNELS.resume]: request([], orNull(isText)),
  [VISIBILITY_CHANNELS.state]: request([], value.isShownState),

  [OVERNIGHT_CHANNELS.enqueue]: request([value.asDownloadOrder], isAnything),
  [OVERNIGHT_CHANNELS.pause]: request([asText], isAnything),
  [OVERNIGHT_CHANNELS.resume]: request([asText], isAnything),
  [OVERNIGHT_CHANNELS.cancel]: request([asText], isAnything),
  [OVERNIGHT_CHANNELS.setWindow]: request([value.asNightWindow], isAnything),
  [OVERNIGHT_CHANNELS.snapshot]: request([], isAnything),
  [OVERNIGHT_CHANNELS.settle]: request([value.asSettled], isAnything),
  [OVERNIGHT_CHANNELS.grantReply]: request([value.asGrantReply], isNull),

  [NMEA_CHANNELS.endpoint]: request([], isAnything),
  [NMEA_CHANNELS.setEndpoint]: request([value.asEndpoint], isAnything),
  [NMEA_CHANNELS.source]: request([], isAnything),
  [NMEA_CHANNELS.setSource]: request([value.coerceSource], isAnything),
  [NMEA_CHANNELS.devices]: request([], isAnything),
  [NMEA_CHANNELS.discover]: request([], isAnything),
  [NMEA_CHANNELS.canInterfaces]: request([], isAnything),
  [NMEA_CHANNELS.stopDiscovery]: request([], isNull),
  [NMEA_CHANNELS.status]: request([], isAnything),
  [NMEA_CHANNELS.start]: request([], isAnything),
  [NMEA_CHANNELS.stop]: request([], isAnything),
  [NMEA_CHANNELS.holdTargets]: request([], isAnything),
  [NMEA_CHANNELS.releaseTargets]: request([], isAnything),
  [NMEA_CHANNELS.mode]: request([], isAnything),
  [NMEA_CHANNELS.setMode]: request([value.asModeChange], isAnything),
  [NMEA_CHANNELS.inventory]: request([], isAnything),
  [NMEA_CHANNELS.lookAgain]: request([], isNull),
  [NMEA_CHANNELS.pick]: request([value.asPick], isAnything),
  [NMEA_CHANNELS.lookOnNetwork]: request([], isAnything),

  [INSTRUMENTS_CHANNELS.counters]: request([], isAnything),
  [INSTRUMENTS_CHANNELS.chartUse]: request([], isAnything),
  [HOST_CHANNELS.view]: request([], isAnything),
  [HOST_CHANNELS.act]: request([asSent], isNull),
  [HOST_CHART_CHANNELS.resumeCourse]: request([], isAnything),
  [HOST_CHART_CHANNELS.track]: request([asSent], orNull(isNumber)),
  [HOST_CHART_CHANNELS.hosting]: request([], isBoolean),

  [NAV_LIGHTS_CHANNELS.notify]: request([value.asNavLightsNotice], value.isNavLightsOutcome),
  [AWAKE_CHANNELS.watch]: request([], isNull),
  [FULL_SCREEN_CHANNELS.state]: request([], value.isFullScreenState),
  [FULL_SCREEN_CHANNELS.exit]: request([], value.isFullScreenState),
  [DISPLAY_CHANNELS.einkCandidates]: request([], isAnything),

  [DATABASE_CHANNELS.opened]: request([], isNull),
  [DATABASE_CHANNELS.takeBack]: request([], isBoolean),
  [DATABASE_CHANNELS.takenBackFrom]: request([], orNull(isNumber)),
  [DATABASE_CHANNELS.forget]: request([], isNull),

  [BASEMAP_CHANNELS.size]: request([], isNumber),
  [BASEMAP_CHANNELS.readRange]: request([asNumber, asNumber], isBytes),
};

/** What the page sends with a notice. */
export const NOTICES = {
  [UPDATE_CHANNELS.action]: asText,
  [READY_CHANNELS.chartLink]: value.nothing,
  [READY_CHANNELS.openFile]: value.nothing,
  [SURFACE_CHANNEL]: asText,
  [PAGE_FAILED_CHANNEL]: value.nothing,
  [HEARTBEAT_CHANNEL]: value.nothing,
  [NAVIGATION_CHANNELS.keep]: asText,
  [VISIBILITY_CHANNELS.page]: asText,
  [OVERNIGHT_CHANNELS.attach]: asText,
  [OVERNIGHT_CHANNELS.detach]: value.nothing,
  [NMEA_CHANNELS.reportUse]: value.asPositionUse,
  [FULL_SCREEN_CHANNELS.night]: value.asNight,
  [HOST_CHART_CHANNELS.open]: value.nothing,
  [HOST_CHART_CHANNELS.look]: value.asHostLook,
  [HOST_CHART_CHANNELS.account]: value.asAccountId,
  [HOST_CHART_CHANNELS.signalK]: asSent,
  [HOST_CHART_CHANNELS.hears]: value.asHeardKind,
  [HOST_CHART_CHANNELS.course]: asSent,
  [HOST_CHART_CHANNELS.courseAnswer]: value.asCommandAnswer,
  [HOST_CHART_CHANNELS.recording]: asSent,
  [HOST_CHART_CHANNELS.recordingAnswer]: value.asCommandAnswer,
};

/** Pushes to every window. */
const FEED_PUSHES = {
  [NMEA_CHANNELS.changed]: asSent,
  [NMEA_CHANNELS.sentences]: value.asTexts,
  [NMEA_CHANNELS.inventoryChanged]: asSent,
};

/** What each window's bridge hears of the core process. */
export const CHART_PUSHES = {
  ...FEED_PUSHES,
  [UPDATE_CHANNELS.view]: asSent,
  [OPEN_FILE_CHANNEL]: value.asOpenedFile,
  [CHART_LINK_CHANNEL]: asText,
  [OPEN_PANEL_CHANNEL]: asText,
  [VISIBILITY_CHANNELS.changed]: value.asShownState,
  [OVERNIGHT_CHANNELS.changed]: asSent,
  [OVERNIGHT_CHANNELS.grantRequest]: value.asGrantRequest,
  [FULL_SCREEN_CHANNELS.changed]: value.asFullScreenState,
  [HOST_CHART_CHANNELS.courseCommand]: asSent,
  [HOST_CHART_CHANNELS.recordingCommand]: asSent,
  [HOST_CHART_CHANNELS.hostingChanged]: isTrue,
  [HOST_CHART_CHANNELS.asks]: isTrue,
  [HOST_CHART_CHANNELS.gps]: asSent,
};

export const INSTRUMENTS_PUSHES = {
  ...FEED_PUSHES,
  [INSTRUMENTS_CHANNELS.chartUseChanged]: value.asPositionUse,
};

export const HOST_PUSHES = {
  [HOST_CHANNELS.changed]: value.nothing,
};

export const PUSHES = { ...CHART_PUSHES, ...INSTRUMENTS_PUSHES, ...HOST_PUSHES };

export type RequestChannel = keyof typeof REQUESTS;
export type NoticeChannel = keyof typeof NOTICES;
export type PushChannel = keyof typeof PUSHES;

/** What a page gives with a request, and what a good answer holds. */
export type RequestValues<Channel extends RequestChannel> = ReturnType<
  (typeof REQUESTS)[Channel]['takes']
>;
export type AnswerValue<Channel extends RequestChannel> =
  (typeof REQUESTS)[Channel] extends Request<infer _, infer Answer> ? Answer : never;

export type NoticeValue<Channel extends NoticeChannel> = ReturnType<(typeof NOTICES)[Channel]>;
export type PushValue<Channel extends PushChannel> = ReturnType<(typeof PUSHES)[Channel]>;

/** Notices and pushes carry one value, or none. */
export type OneOrNone<Value> = [Value] extends [undefined] ? [] : [value: Value];

/** The operation by which a page makes a request. */
export type Ask<Channel extends RequestChannel> = (
  ...values: RequestValues<Channel>
) => Promise<BridgeResult<AnswerValue<Channel>>>;

/** An operation for each request of a channel table; its notices and pushes have none. */
export type Operations<Table extends Readonly<Record<string, string>>> = {
  [Name in keyof Table as Table[Name] extends RequestChannel ? Name : never]: Ask<
    Extract<Table[Name], RequestChannel>
  >;
};

export const isRequest = (channel: string): channel is RequestChannel => channel in REQUESTS;
