import { isFilledText, isRecord } from '../lib/unknown-values.ts';
import type { BridgeResult } from './bridge-result.ts';
import type { FullScreenView } from './channel-values.ts';
import type {
  Ask,
  AUTH_CHANNELS,
  AWAKE_CHANNELS,
  BASEMAP_CHANNELS,
  DATABASE_CHANNELS,
  DISPLAY_CHANNELS,
  FILE_CHANNELS,
  FULL_SCREEN_CHANNELS,
  NAV_LIGHTS_CHANNELS,
  NMEA_CHANNELS,
  NoticeValue,
  OPEN_FILE_CHANNEL,
  Operations,
  OVERNIGHT_CHANNELS,
  PushValue,
  WELCOME_CHANNELS,
} from './channels.ts';

/**
 * What a page knows of the desktop application: the object `zuruDevivor` that the chart window puts
 * on its page. Every reader answers null on the web site, and wherever a member lacks an operation
 * that its callers use.
 */

export type { BridgeResult };

type Unsubscribe = () => void;
type Subscribe<News> = (handler: (news: News) => void) => Unsubscribe;
/** A member of which an older application may have these operations only. */
type AtLeast<Member, Names extends keyof Member> = Pick<Member, Names> & Partial<Member>;

export type FilesBridge = AtLeast<
  Operations<typeof FILE_CHANNELS>,
  (typeof NEEDED_OF_FILES)[number]
>;

export type AuthBridge = Operations<typeof AUTH_CHANNELS>;
export type WelcomeBridge = Operations<typeof WELCOME_CHANNELS>;

export type NmeaEvent = { kind: 'status'; status: unknown } | { kind: 'lines'; lines: string[] };

type FeedOperations = Omit<Operations<typeof NMEA_CHANNELS>, 'holdTargets' | 'releaseTargets'> & {
  holdForTargets: Ask<typeof NMEA_CHANNELS.holdTargets>;
  releaseForTargets: Ask<typeof NMEA_CHANNELS.releaseTargets>;
  subscribe: Subscribe<NmeaEvent>;
  subscribeInventory: Subscribe<unknown>;
  reportUse(use: NoticeValue<typeof NMEA_CHANNELS.reportUse>): void;
  kinds: readonly string[];
  automatic: boolean;
};

export type NmeaBridge = AtLeast<FeedOperations, (typeof NEEDED_OF_FEEDS)[number]>;
export type BasemapBridge = Operations<typeof BASEMAP_CHANNELS>;

export type FullScreenBridge = Operations<typeof FULL_SCREEN_CHANNELS> & {
  reportNight(night: NoticeValue<typeof FULL_SCREEN_CHANNELS.night>): void;
  subscribe: Subscribe<FullScreenView>;
};

export type NavigationBridge = {
  /** The page could not draw itself. */
  pageFailed(): void;
  keepNavigation(state: unknown): void;
  /** What was kept across a recovery reload; null when there is nothing. */
  resumeNavigation(): Promise<unknown>;
};

export type NavLightsBridge = Operations<typeof NAV_LIGHTS_CHANNELS>;

export type WindowShownBridge = {
  /** Null until the application has said whether the window is shown. */
  shown(): boolean | null;
  subscribe: Subscribe<boolean>;
};

export type ChartLinksBridge = { subscribe: Subscribe<string> };
export type OpenedFilesBridge = {
  subscribe: Subscribe<PushValue<typeof OPEN_FILE_CHANNEL>>;
};

export type MenuBridge = {
  onOpenPanel: Subscribe<string>;
  /** "chart" while the page shows the chart, else "other". */
  reportSurface(surface: string): void;
};

export type OvernightBridge = Omit<
  Operations<typeof OVERNIGHT_CHANNELS>,
  'settle' | 'grantReply'
> & {
  settle(id: string, ok: boolean, note: unknown): ReturnType<Ask<typeof OVERNIGHT_CHANNELS.settle>>;
  subscribe: Subscribe<unknown>;
  /** Lends the page's account to the downloads until the returned function is called. */
  serveGrants(userId: string, handler: (job: unknown) => unknown): Unsubscribe;
};

/** The copy that the application has of the page's database. */
export type DatabaseBridge = Operations<typeof DATABASE_CHANNELS>;

/** Everything that the chart window's bridge script gives its page. */
export type ChartWindowBridge = {
  kind: 'desktop';
  platform: DesktopPlatform;
  auth: AuthBridge;
  welcome: WelcomeBridge;
  openedFiles: OpenedFilesBridge;
  chartLinks: ChartLinksBridge;
  menu: MenuBridge;
  recovery: NavigationBridge;
  overnight: OvernightBridge;
  basemap: BasemapBridge;
  nmea: FeedOperations;
  navLights: NavLightsBridge;
  awake: Operations<typeof AWAKE_CHANNELS>;
  displays: Operations<typeof DISPLAY_CHANNELS>;
  database: DatabaseBridge;
  fullScreen: FullScreenBridge;
  windowShown: WindowShownBridge;
  files: Operations<typeof FILE_CHANNELS>;
  hostNav: HostNavBridge;
  hostRec: HostRecBridge;
  hostLook: HostPublishBridge;
  hostAccount: HostAccountBridge;
  hostSignalK: HostPublishBridge;
  hostGps: HostGpsBridge;
  /** Present in builds that can serve phones. */
  hostMode?: HostModeBridge;
};

export type HostNavBridge = {
  publish(course: unknown): unknown;
  onCommand(listener: (command: unknown) => void): Unsubscribe;
  answer(id: string, answer: { ok: boolean }): unknown;
  resume(): Promise<BridgeResult>;
};

export type HostRecBridge = {
  publish(recording: unknown): unknown;
  append(track: unknown): unknown;
  onCommand(listener: (command: unknown) => void): Unsubscribe;
  answer(id: string, answer: { ok: boolean }): unknown;
  hosting(): Promise<BridgeResult>;
  onHosting(handler: (hosting: unknown) => void): Unsubscribe;
};

/** Null once nobody is signed in. */
export type HostAccountBridge = { publish(account: string | null): unknown };
export type HostPublishBridge = { publish(value: unknown): unknown };
export type HostGpsBridge = { subscribe(handler: (message: unknown) => void): Unsubscribe };
export type HostModeBridge = {
  open(): unknown;
  label: string;
  /** Hears whether the Host Mode window waits for an answer. */
  onAsks?(handler: (asks: boolean) => void): Unsubscribe;
};

type ReadApart = 'kind' | 'platform' | 'files' | 'auth' | 'welcome' | 'openedFiles' | 'chartLinks';
/** What an older application may lack: each has its reader below. */
type Members = Required<Omit<ChartWindowBridge, ReadApart | 'nmea'>> & { nmea: NmeaBridge };

const NEEDED_OF_FILES = ['read', 'readRange', 'size', 'write', 'remove', 'exists'] as const;
const NEEDED_OF_FEEDS = [
  'endpoint',
  'setEndpoint',
  'status',
  'start',
  'stop',
  'subscribe',
] as const;

/** The operations without which a member is of no use to its callers. */
const NEEDED = {
  database: ['opened', 'takeBack', 'takenBackFrom', 'forget'],
  menu: ['onOpenPanel', 'reportSurface'],
  overnight: [
    ...(['snapshot', 'enqueue', 'pause', 'resume', 'cancel', 'setWindow', 'settle'] as const),
    ...(['subscribe', 'serveGrants'] as const),
  ],
  nmea: NEEDED_OF_FEEDS,
  basemap: ['size', 'readRange'],
  fullScreen: ['state', 'exit', 'reportNight', 'subscribe'],
  recovery: ['keepNavigation', 'resumeNavigation'],
  navLights: ['notify'],
  awake: ['watch'],
  displays: ['einkCandidates'],
  windowShown: ['shown', 'subscribe'],
  hostNav: ['publish', 'onCommand', 'answer', 'resume'],
  hostRec: ['publish', 'append', 'onCommand', 'answer', 'hosting', 'onHosting'],
  hostLook: ['publish'],
  hostAccount: ['publish'],
  hostSignalK: ['publish'],
  hostGps: ['subscribe'],
  hostMode: ['open'],
} as const satisfies { [Name in keyof Members]: readonly (keyof Members[Name])[] };

export type DesktopBridge = {
  kind: 'desktop';
  platform?: unknown;
  files: FilesBridge;
  auth?: AuthBridge;
  welcome?: WelcomeBridge;
} & { [Name in keyof Members]?: unknown };

export const DESKTOP_PLATFORMS = ['mac', 'windows', 'linux', 'unknown'] as const;
export type DesktopPlatform = (typeof DESKTOP_PLATFORMS)[number];

/** The chart window's bridge, or null: then the page is the web site's. */
export function readDesktopBridge(scope: object = globalThis): DesktopBridge | null {
  const bridge: unknown = Reflect.get(scope, 'zuruDevivor');
  return isDesktopBridge(bridge) ? bridge : null;
}

export function asDesktopPlatform(value: unknown): DesktopPlatform {
  return DESKTOP_PLATFORMS.find((platform) => platform === value) ?? 'unknown';
}

export const readDesktopPlatform = (scope?: object): DesktopPlatform =>
  asDesktopPlatform(readDesktopBridge(scope)?.platform);

export const readMenuBridge = (scope?: object) => readMember('menu', scope);
export const readOvernightBridge = (scope?: object) => readMember('overnight', scope);
export const readNmeaBridge = (scope?: object) => readMember('nmea', scope);
export const readDesktopBasemap = (scope?: object) => readMember('basemap', scope);
export const readFullScreenBridge = (scope?: object) => readMember('fullScreen', scope);
export const readNavigationBridge = (scope?: object) => readMember('recovery', scope);
export const readNavLightsBridge = (scope?: object) => readMember('navLights', scope);
export const readAwakeBridge = (scope?: object) => readMember('awake', scope);
export const readDatabaseBridge = (scope?: object) => readMember('database', scope);
export const readDisplaysBridge = (scope?: object) => readMember('displays', scope);
export const readWindowShownBridge = (scope?: object) => readMember('windowShown', scope);
export const readHostNavBridge = (scope?: object) => readMember('hostNav', scope);
export const readHostRecBridge = (scope?: object) => readMember('hostRec', scope);
export const readHostLookBridge = (scope?: object) => readMember('hostLook', scope);
export const readHostAccountBridge = (scope?: object) => readMember('hostAccount', scope);
export const readHostSignalKBridge = (scope?: object) => readMember('hostSignalK', scope);
export const readHostGpsBridge = (scope?: object) => readMember('hostGps', scope);

/** The label becomes a menu entry, so it must be a short text. */
export function readHostModeBridge(scope?: object): HostModeBridge | null {
  const member = readMember('hostMode', scope);
  const label: unknown = member?.label;
  return isFilledText(label) && label.length <= 64 ? member : null;
}

/** The chart links that arrive from outside; subscribing tells the application that the page listens. */
export function readChartLinksBridge(scope: object = globalThis): ChartLinksBridge | null {
  const bridge: unknown = Reflect.get(scope, 'zuruDevivor');
  const links = isRecord(bridge) ? bridge.chartLinks : null;
  return offers<ChartLinksBridge>(links, ['subscribe']) ? links : null;
}

/** The files that the user opens with the application; subscribing asks for those that have waited. */
export function readOpenedFilesBridge(scope: object = globalThis): OpenedFilesBridge | null {
  const bridge: unknown = Reflect.get(scope, 'zuruDevivor');
  const files = isRecord(bridge) ? bridge.openedFiles : null;
  return offers<OpenedFilesBridge>(files, ['subscribe']) ? files : null;
}

export const offersSignalK = (nmea: NmeaBridge | null): boolean => offersKind(nmea, 'signalk');
export const offersUdp = (nmea: NmeaBridge | null): boolean => offersKind(nmea, 'udp');
export const offersNmea2000 = (nmea: NmeaBridge | null): boolean =>
  offersKind(nmea, 'can') && offers<NmeaBridge>(nmea, ['canInterfaces']);
export const offersAutomatic = (nmea: NmeaBridge | null): boolean =>
  offers<NmeaBridge>(nmea, ['setMode', 'inventory']);

function readMember<Name extends keyof Members>(name: Name, scope?: object): Members[Name] | null {
  const member = readDesktopBridge(scope)?.[name];
  return offers<Members[Name]>(member, NEEDED[name]) ? member : null;
}

function isDesktopBridge(value: unknown): value is DesktopBridge {
  return (
    isRecord(value) && value.kind === 'desktop' && offers<FilesBridge>(value.files, NEEDED_OF_FILES)
  );
}

const offersKind = (nmea: NmeaBridge | null, kind: string): boolean =>
  offers<NmeaBridge>(nmea, ['setSource']) && Array.isArray(nmea.kinds) && nmea.kinds.includes(kind);

function offers<Member>(value: unknown, operations: readonly string[]): value is Member {
  return isRecord(value) && operations.every((name) => typeof value[name] === 'function');
}
