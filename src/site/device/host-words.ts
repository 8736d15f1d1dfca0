import {
  type DesktopPlatform,
  readDesktopBridge,
  readDesktopPlatform,
} from '../../desktop-bridge/desktop-bridge.ts';
import { SITE_DOMAIN } from '../addresses/site-links.ts';

/**
 * How the application names what it runs in. Every sentence that speaks of the browser, the window
 * or the machine takes its words from here; capitals in a name say where in a sentence it stands.
 */
export type HostWords = {
  thisHost: string;
  ThisHost: string;
  THIS_HOST: string;
  thisHostPossessive: string;
  thisView: string;
  ThisView: string;
  THIS_VIEW: string;
  aView: string;
  AView: string;
  theView: string;
  aHost: string;
  AHost: string;
  theHostPossessive: string;
  thisPage: string;
  ThisPage: string;
  /** What removes the data kept on this device, as the subject that opens a sentence. */
  ClearsLocalData: string;
  ClearsLocalDataShort: string;
  clearsLocalDataLower: string;
  /** A whole clause: what removes the kept data, and from where. */
  clearingLocalData: string;
  /** Why fixes may stop while the view is hidden. */
  backgroundCaveat: string;
  locationPermissionHome: string;
  productName: string;
  PRODUCT_NAME: string;
};

export const WEB_WORDS: HostWords = {
  thisHost: 'this browser',
  ThisHost: 'This browser',
  THIS_HOST: 'THIS BROWSER',
  thisHostPossessive: "this browser's",
  thisView: 'this tab',
  ThisView: 'This tab',
  THIS_VIEW: 'THIS TAB',
  aView: 'a browser tab',
  AView: 'A browser tab',
  theView: 'the tab',
  aHost: 'a browser',
  AHost: 'A browser',
  theHostPossessive: "the browser's",
  thisPage: 'this page',
  ThisPage: 'This page',
  ClearsLocalData: `Clearing site data for ${SITE_DOMAIN}, or using a private window,`,
  ClearsLocalDataShort: 'Clearing site data',
  clearsLocalDataLower: 'clearing site data',
  clearingLocalData: `Clearing site data for ${SITE_DOMAIN}, or using a private window, removes them from this browser`,
  backgroundCaveat: 'A browser may stop a background tab from receiving fixes without warning',
  locationPermissionHome: "the browser's own site controls",
  productName: 'DUDAriva for Web',
  PRODUCT_NAME: 'DUDARIVA FOR WEB',
};

type OsWords = Pick<
  HostWords,
  | 'clearingLocalData'
  | 'backgroundCaveat'
  | 'locationPermissionHome'
  | 'productName'
  | 'PRODUCT_NAME'
>;

export const OS_WORDS: Record<DesktopPlatform, OsWords> = {
  mac: {
    clearingLocalData:
      "Deleting the app's data folder, or removing the app, removes them from this Mac",
    backgroundCaveat: 'macOS may slow a hidden window, and quitting the app stops it outright',
    locationPermissionHome: 'System Settings › Privacy & Security › Location Services',
    productName: 'DUDAriva for Mac',
    PRODUCT_NAME: 'DUDARIVA FOR MAC',
  },
  windows: {
    clearingLocalData:
      "Deleting the app's data folder, or removing the app, removes them from this PC",
    backgroundCaveat: 'Windows may slow a hidden window, and quitting the app stops it outright',
    locationPermissionHome:
      'Settings › Privacy & security › Location, both system-wide and for this app',
    productName: 'DUDAriva for Windows',
    PRODUCT_NAME: 'DUDARIVA FOR WINDOWS',
  },
  linux: {
    clearingLocalData:
      "Deleting the app's data folder, or removing the app, removes them from this computer",
    backgroundCaveat:
      'The desktop may slow a hidden window, and quitting the app stops it outright',
    locationPermissionHome: "your desktop's location or privacy settings",
    productName: 'DUDAriva for Linux',
    PRODUCT_NAME: 'DUDARIVA FOR LINUX',
  },
  unknown: {
    clearingLocalData:
      "Deleting the app's data folder, or removing the app, removes them from this computer",
    backgroundCaveat: 'The system may slow a hidden window, and quitting the app stops it outright',
    locationPermissionHome: "your computer's location or privacy settings",
    productName: 'DUDAriva for desktop',
    PRODUCT_NAME: 'DUDARIVA FOR DESKTOP',
  },
};

export const DESKTOP_BASE: HostWords = {
  thisHost: 'this app',
  ThisHost: 'This app',
  THIS_HOST: 'THIS APP',
  thisHostPossessive: "this app's",
  thisView: 'this window',
  ThisView: 'This window',
  THIS_VIEW: 'THIS WINDOW',
  aView: 'an app window',
  AView: 'An app window',
  theView: 'the window',
  aHost: 'this app',
  AHost: 'This app',
  theHostPossessive: "the app's",
  thisPage: 'this app',
  ThisPage: 'This app',
  ClearsLocalData: "Deleting the app's data folder, or removing the app,",
  ClearsLocalDataShort: "Deleting the app's data folder",
  clearsLocalDataLower: "deleting the app's data folder",
  ...OS_WORDS.unknown,
};

const WORDS_BY_PLATFORM = new Map<DesktopPlatform, HostWords>();

export function desktopWordsFor(platform: DesktopPlatform): HostWords {
  const known = WORDS_BY_PLATFORM.get(platform);
  if (known) return known;
  const words = { ...DESKTOP_BASE, ...OS_WORDS[platform] };
  WORDS_BY_PLATFORM.set(platform, words);
  return words;
}

export const resolveHostWords = (scope?: object): HostWords =>
  readDesktopBridge(scope) ? desktopWordsFor(readDesktopPlatform(scope)) : WEB_WORDS;

export type RegistryClient = 'web' | 'desktop';

export const resolveRegistryClient = (scope?: object): RegistryClient =>
  readDesktopBridge(scope) ? 'desktop' : 'web';

/** The desktop's words for the machine that this page runs on. */
export const DESKTOP_WORDS = desktopWordsFor(readDesktopPlatform());

export const hostWords = resolveHostWords();

const NAMES_OF_THE_HOST = [
  'ClearsLocalData',
  'thisHostPossessive',
  'thisHost',
  'ThisHost',
] as const satisfies readonly (keyof HostWords)[];

/** A sentence that was written for a browser, as it reads where this page runs. */
export const inHostWords = (text: string): string =>
  NAMES_OF_THE_HOST.reduce((said, name) => said.replaceAll(WEB_WORDS[name], hostWords[name]), text);

export function tableInHostWords<Key extends string>(
  table: Readonly<Record<Key, string>>,
): Readonly<Record<Key, string>> {
  const entries = Object.entries<string>(table).map(([key, text]) => [key, inHostWords(text)]);
  return Object.fromEntries(entries) as Record<Key, string>;
}

/** The key under which tables that differ between web and desktop keep their entries. */
export const registryClient = resolveRegistryClient();
