/**
 * Every channel between the pages and the core process. Bridge scripts and pages read this list too,
 * so it imports nothing.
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

export const NAV_LIGHTS_CHANNELS = {
  notify: 'zavo:nav-lights:notify',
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

export const BASEMAP_CHANNELS = {
  size: 'zavo:basemap:size',
  readRange: 'zavo:basemap:read-range',
} as const;
