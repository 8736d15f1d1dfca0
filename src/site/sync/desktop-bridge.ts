/**
 * What a page knows of the desktop application: the object `zuruDevivor` that the chart window puts
 * on its page. Every reader answers null on the web site, and wherever a member lacks an operation
 * that its callers use.
 */

export type BridgeResult<T = unknown> =
  { status: 'ok'; value: T } | { status: 'error'; code: string; message: string };

/**
 * A failure travels as a value with status 'error', so callers have to look at `status` before
 * they read `value`.
 */
type Answer<T = unknown> = Promise<BridgeResult<T>>;
type Unsubscribe = () => void;

/**
 * The first six operations are listed in NEEDED_OF_FILES, and without them the whole bridge reads
 * as null. The optional ones are checked nowhere here, so a caller has to test for each before
 * calling it.
 */
export type FilesBridge = {
  read(path: string): Answer<Uint8Array<ArrayBuffer>>;
  readRange(path: string, offset: number, length: number): Answer<Uint8Array<ArrayBuffer>>;
  size(path: string): Answer<number>;
  write(path: string, bytes: Uint8Array): Answer<null>;
  remove(path: string): Answer<null>;
  exists(path: string): Answer<boolean>;
  /**
   * The `id` in the answer is what the four chunk operations below take to say which open write
   * they mean.
   */
  openWrite?(path: string, append: boolean): Answer<{ id: number; startedAt: number }>;
  writeChunk?(id: number, bytes: Uint8Array): Answer<null>;
  closeWrite?(id: number): Answer<null>;
  abortWrite?(id: number): Answer<null>;
  keepWrite?(id: number): Answer<null>;
  partialSize?(path: string): Answer<number>;
  /**
   * A null inside an 'ok' answer is a third outcome beside a number and an error, and callers have
   * to handle it.
   */
  freeSpace?(): Answer<number | null>;
  digest?(path: string): Answer<string>;
  sweepPartials?(keep: string[]): Answer<number>;
};

export type AuthBridge = {
  begin(): Answer<string>;
  awaitCode(): Answer<string>;
  cancel(): Answer<null>;
};

export type WelcomeBridge = {
  complete(): Answer<null>;
  openLocationSettings(): Answer<null>;
};

export type NmeaEvent = { kind: 'status'; status: unknown } | { kind: 'lines'; lines: string[] };

/**
 * Only the first six operations are needed for readNmeaBridge to answer. The rest differ between
 * applications, and the `offers…` functions below ask about some of them by group.
 */
export type NmeaBridge = {
  endpoint(): Answer;
  setEndpoint(endpoint: { host: string; port: number } | null): Answer;
  status(): Answer;
  start(): Answer;
  stop(): Answer;
  subscribe(handler: (event: NmeaEvent) => void): Unsubscribe;
  /**
   * Counts only together with `setSource`: offersKind ignores the list when the source can't be
   * set.
   */
  kinds?: readonly string[];
  automatic?: boolean;
  source?(): Answer;
  setSource?(source: unknown): Answer;
  devices?(): Answer;
  discover?(): Answer;
  stopDiscovery?(): Answer;
  canInterfaces?(): Answer;
  holdForTargets?(): Answer;
  releaseForTargets?(): Answer;
  mode?(): Answer;
  setMode?(change: { mode: string; excluded?: string[] }): Answer;
  inventory?(): Answer;
  subscribeInventory?(handler: (inventory: unknown) => void): Unsubscribe;
  lookAgain?(): Answer;
  lookOnNetwork?(): Answer;
  pick?(change: { id: string; picked: boolean }): Answer;
  reportUse?(use: unknown): void;
};

export type BasemapBridge = {
  size(): Answer<number>;
  readRange(offset: number, length: number): Answer<Uint8Array<ArrayBuffer>>;
};

export type FullScreenBridge = {
  state(): Answer;
  exit(): Answer;
  reportNight(night: { redNight: boolean; follow: boolean }): void;
  subscribe(handler: (state: unknown) => void): Unsubscribe;
};

export type NavigationBridge = {
  keepNavigation(state: unknown): void;
  /** What was kept across a recovery reload; null when there is nothing. */
  resumeNavigation(): Promise<unknown>;
};

export type NavLightsBridge = {
  notify(notice: { sunsetAt: number; leadMinutes: number }): Answer;
};

export type WindowShownBridge = {
  /** Null until the application has said whether the window is shown. */
  shown(): boolean | null;
  subscribe(handler: (shown: boolean) => void): Unsubscribe;
};

export type ChartLinksBridge = { subscribe(handler: (link: string) => void): Unsubscribe };

export type HostNavBridge = {
  publish(course: unknown): unknown;
  onCommand(listener: (command: unknown) => void): Unsubscribe;
  answer(id: string, answer: { ok: boolean }): unknown;
  resume(): Answer;
};

export type HostRecBridge = {
  publish(recording: unknown): unknown;
  append(track: unknown): unknown;
  onCommand(listener: (command: unknown) => void): Unsubscribe;
  answer(id: string, answer: { ok: boolean }): unknown;
  hosting(): Answer;
  onHosting(handler: (hosting: unknown) => void): Unsubscribe;
};

export type HostPublishBridge = { publish(value: unknown): unknown };
export type HostGpsBridge = { subscribe(handler: (message: unknown) => void): Unsubscribe };
/**
 * `label` is not an operation, so NEEDED can't cover it and readHostModeBridge checks it
 * separately.
 */
export type HostModeBridge = { open(): unknown; label: string };

/**
 * Ties each member's name to its type. NEEDED, DesktopBridge and readMember all take their keys
 * from here, so a new member doesn't compile until NEEDED has an entry for it, and a misspelt
 * operation there is refused too.
 */
type Members = {
  nmea: NmeaBridge;
  basemap: BasemapBridge;
  fullScreen: FullScreenBridge;
  recovery: NavigationBridge;
  navLights: NavLightsBridge;
  windowShown: WindowShownBridge;
  hostNav: HostNavBridge;
  hostRec: HostRecBridge;
  hostLook: HostPublishBridge;
  hostSignalK: HostPublishBridge;
  hostGps: HostGpsBridge;
  hostMode: HostModeBridge;
};

/** The operations without which a member is of no use to its callers. */
const NEEDED = {
  nmea: ['endpoint', 'setEndpoint', 'status', 'start', 'stop', 'subscribe'],
  basemap: ['size', 'readRange'],
  fullScreen: ['state', 'exit', 'reportNight', 'subscribe'],
  recovery: ['keepNavigation', 'resumeNavigation'],
  navLights: ['notify'],
  windowShown: ['shown', 'subscribe'],
  hostNav: ['publish', 'onCommand', 'answer', 'resume'],
  hostRec: ['publish', 'append', 'onCommand', 'answer', 'hosting', 'onHosting'],
  hostLook: ['publish'],
  hostSignalK: ['publish'],
  hostGps: ['subscribe'],
  hostMode: ['open'],
} as const satisfies { [Name in keyof Members]: readonly (keyof Members[Name])[] };

/**
 * Stricter in effect than NEEDED: a member that lacks an operation costs only itself, but a gap
 * here makes readDesktopBridge answer null, and with it every reader that goes through readMember.
 */
const NEEDED_OF_FILES = ['read', 'readRange', 'size', 'write', 'remove', 'exists'] as const;

/**
 * The members stay `unknown` on purpose of typing: having passed isDesktopBridge says nothing
 * about them, and only readMember gives them their types after checking their operations.
 */
export type DesktopBridge = {
  kind: 'desktop';
  platform?: unknown;
  files: FilesBridge;
  auth?: AuthBridge;
  welcome?: WelcomeBridge;
} & { [Name in keyof Members]?: unknown };

/**
 * 'unknown' is both a value that the application may give and the fallback of asDesktopPlatform.
 */
export const DESKTOP_PLATFORMS = ['mac', 'windows', 'linux', 'unknown'] as const;
export type DesktopPlatform = (typeof DESKTOP_PLATFORMS)[number];

/** The chart window's bridge, or null: then the page is the web site's. */
export function readDesktopBridge(scope: object = globalThis): DesktopBridge | null {
  // Read as `unknown`, so that nothing can be used before the guard has judged it. Another object
  // can be passed as `scope` in place of the global one.
  const bridge: unknown = Reflect.get(scope, 'zuruDevivor');
  return isDesktopBridge(bridge) ? bridge : null;
}

/**
 * Only an exact match counts: 'mac' stays 'mac', while 'Mac', a number or undefined becomes
 * 'unknown'.
 */
export function asDesktopPlatform(value: unknown): DesktopPlatform {
  return DESKTOP_PLATFORMS.find((platform) => platform === value) ?? 'unknown';
}

/**
 * Answers 'unknown' on the web site as well, since a null bridge has no platform. It can't be used
 * to tell whether the page runs in the application; readDesktopBridge can.
 */
export const readDesktopPlatform = (scope?: object): DesktopPlatform =>
  asDesktopPlatform(readDesktopBridge(scope)?.platform);

/**
 * The readers look at the global object afresh on each call and keep nothing, so two calls may
 * differ if the bridge appears in between.
 */
export const readNmeaBridge = (scope?: object) => readMember('nmea', scope);
export const readDesktopBasemap = (scope?: object) => readMember('basemap', scope);
export const readFullScreenBridge = (scope?: object) => readMember('fullScreen', scope);
export const readNavigationBridge = (scope?: object) => readMember('recovery', scope);
export const readNavLightsBridge = (scope?: object) => readMember('navLights', scope);
export const readWindowShownBridge = (scope?: object) => readMember('windowShown', scope);
export const readHostNavBridge = (scope?: object) => readMember('hostNav', scope);
export const readHostRecBridge = (scope?: object) => readMember('hostRec', scope);
export const readHostLookBridge = (scope?: object) => readMember('hostLook', scope);
export const readHostSignalKBridge = (scope?: object) => readMember('hostSignalK', scope);
export const readHostGpsBridge = (scope?: object) => readMember('hostGps', scope);

/** The label becomes a menu entry, so it must be a short text. */
export function readHostModeBridge(scope?: object): HostModeBridge | null {
  // Without the member the label is undefined, which isn't a filled text, so a single test covers
  // both cases. The length is that of the untrimmed label: 64 characters pass, 65 give null.
  const member = readMember('hostMode', scope);
  const label: unknown = member?.label;
  return isFilledText(label) && label.length <= 64 ? member : null;
}

/** The chart links that arrive from outside; subscribing tells the application that the page listens. */
export function readChartLinksBridge(scope: object = globalThis): ChartLinksBridge | null {
  // Goes past readDesktopBridge, so links are offered even when the object has no `files` or its
  // kind isn't 'desktop'. Going through readMember would add both conditions.
  const bridge: unknown = Reflect.get(scope, 'zuruDevivor');
  const links = isRecord(bridge) ? bridge.chartLinks : null;
  return offers<ChartLinksBridge>(links, ['subscribe']) ? links : null;
}

/**
 * A null bridge is allowed in all four questions and answers false, so callers can pass on what
 * readNmeaBridge gave them.
 */
export const offersSignalK = (nmea: NmeaBridge | null): boolean => offersKind(nmea, 'signalk');
export const offersUdp = (nmea: NmeaBridge | null): boolean => offersKind(nmea, 'udp');
/**
 * The kind alone is not enough here: `canInterfaces` must be there too, besides the `setSource`
 * that offersKind asks for.
 */
export const offersNmea2000 = (nmea: NmeaBridge | null): boolean =>
  offersKind(nmea, 'can') && offers<NmeaBridge>(nmea, ['canInterfaces']);
export const offersAutomatic = (nmea: NmeaBridge | null): boolean =>
  offers<NmeaBridge>(nmea, ['setMode', 'inventory']);

/**
 * Only a literal true counts. An answer of another shape, or a value such as 1 or 'true', reads as
 * not full screen.
 */
export const asFullScreenState = (value: unknown): { fullScreen: boolean } => ({
  fullScreen: isRecord(value) && value.fullScreen === true,
});

/** A phone that the application serves, as the position source of the boat. */
export type HostGpsFix = {
  label: string;
  latitude: number;
  longitude: number;
  at: number;
  /**
   * Filled for 'android-r68-scaled' and null for 'ios-unstated'; `reportedRadiusM` is the other
   * way round. Exactly one of the two is therefore a number in a fix that asHostGpsFix lets
   * through.
   */
  accuracyM: number | null;
  accuracyBasis: 'android-r68-scaled' | 'ios-unstated';
  reportedRadiusM: number | null;
  tier: 'ordinary' | 'degraded';
  basis: string | null;
  speedMps: number | null;
  courseDegreesTrue: number | null;
};

/**
 * `serving: false` is a message in its own right and differs from the null that asHostGpsMessage
 * gives for something it can't read.
 */
export type HostGpsRelay = { serving: false } | { serving: true; fix: HostGpsFix };

/**
 * Null means that the message is malformed, not that serving has ended; a caller that treats both
 * alike would take a garbled message for a stop.
 */
export function asHostGpsMessage(value: unknown): HostGpsRelay | null {
  if (!isRecord(value)) return null;
  // Whatever `fix` came along is dropped, so a stopped relay can't carry a position.
  if (value.serving === false) return { serving: false };
  const fix = value.serving === true ? asHostGpsFix(value.fix) : null;
  // A fix that was refused is null and falls through as the answer, so `serving: true` never goes
  // out without a complete fix.
  return fix && { serving: true, fix };
}

/**
 * All or nothing: one unfit field refuses the whole fix. The answer is built anew from the checked
 * fields, so extra ones in the message don't get through.
 */
function asHostGpsFix(value: unknown): HostGpsFix | null {
  if (!isRecord(value)) return null;
  const { label, latitude, longitude, at, tier, basis, speedMps, courseDegreesTrue } = value;
  const { accuracyM, accuracyBasis, reportedRadiusM } = value;
  // The limits themselves are allowed: latitude 90 and longitude -180 pass, 90.1 is refused.
  if (!isFilledText(label) || !isWithin(latitude, 90) || !isWithin(longitude, 180)) return null;
  if (!isFiniteNumber(at) || (tier !== 'ordinary' && tier !== 'degraded')) return null;
  // Null says that the value is not known and is accepted; a field left out is undefined and
  // refuses the fix.
  if (!isFiniteOrNull(speedMps) || !isFiniteOrNull(courseDegreesTrue)) return null;
  if (!isFiniteOrNull(reportedRadiusM) || (basis !== null && typeof basis !== 'string'))
    return null;
  const common = { label, latitude, longitude, at };
  const motion = { speedMps, courseDegreesTrue };
  // Each kind of phone says how sure it is in its own way, and only in that way.
  if (accuracyBasis === 'android-r68-scaled') {
    // The negated comparison also refuses NaN, which `accuracyM <= 0` would let through.
    if (typeof accuracyM !== 'number' || !(accuracyM > 0) || reportedRadiusM !== null) return null;
    return { ...common, accuracyM, accuracyBasis, reportedRadiusM, tier, basis, ...motion };
  }
  if (accuracyBasis === 'ios-unstated') {
    // The radius was found to be finite or null above, so after this line it is a number greater
    // than 0.
    if (accuracyM !== null || reportedRadiusM === null || reportedRadiusM <= 0) return null;
    // `basis` has to be a text here, whereas the branch above also takes null.
    if (basis === null) return null;
    return { ...common, accuracyM, accuracyBasis, reportedRadiusM, tier, basis, ...motion };
  }
  // An `accuracyBasis` that isn't one of the two is refused, since nothing says how its figures
  // would have to be read.
  return null;
}

/**
 * The type of the answer follows from the name. A missing bridge, a missing member and one that
 * lacks an operation all give the same null.
 */
function readMember<Name extends keyof Members>(name: Name, scope?: object): Members[Name] | null {
  const member = readDesktopBridge(scope)?.[name];
  return offers<Members[Name]>(member, NEEDED[name]) ? member : null;
}

function isDesktopBridge(value: unknown): value is DesktopBridge {
  return (
    isRecord(value) && value.kind === 'desktop' && offers<FilesBridge>(value.files, NEEDED_OF_FILES)
  );
}

/**
 * `offers` comes first because it also rules out null, which makes reading `nmea.kinds` possible.
 */
const offersKind = (nmea: NmeaBridge | null, kind: string): boolean =>
  offers<NmeaBridge>(nmea, ['setSource']) && Array.isArray(nmea.kinds) && nmea.kinds.includes(kind);

/**
 * Proves only that the named operations are functions. That they take and answer what `Member`
 * says is taken on trust from the type argument, so the names passed in have to fit it.
 */
function offers<Member>(value: unknown, operations: readonly string[]): value is Member {
  return isRecord(value) && operations.every((name) => typeof value[name] === 'function');
}

/**
 * Arrays pass as well; the checks on single fields are what sort them out.
 */
const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

const isFilledText = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '';

/**
 * Number.isFinite converts nothing, so '5' is refused along with NaN and the infinities.
 */
const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

const isFiniteOrNull = (value: unknown): value is number | null =>
  value === null || isFiniteNumber(value);

/**
 * Covers both signs: with a limit of 90, -90 and 90 pass.
 */
const isWithin = (value: unknown, limit: number): value is number =>
  isFiniteNumber(value) && Math.abs(value) <= limit;
