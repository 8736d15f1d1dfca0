/*
 * Holds the menu's wording and works out what a given kind of client has to leave out of it. The
 * table of missing features is keyed by client, and both functions at the end read it, so an entry
 * there is what changes their answers. Capability keys tie the pieces together, and they are
 * compared as plain strings: a misspelt key compiles and simply matches nothing.
 */
import type { RegistryClient } from '../../device/host-words.ts';

export const MENU_COPY = {
  title: 'MENU',
  buttonLabel: 'Menu — switch view',
  viewsEyebrow: 'VIEWS',
  accountEyebrow: 'ACCOUNT',
  accountSignedOut: 'Not signed in',
  accountSignedOutHint: 'SIGN IN TO REACH THE CHART',
  accountSignedInFallback: 'Signed in',
  accountOpenProfile: 'Open your profile',
  navLabel: 'NAV',
  navCurrent: 'You are here',
  /** Of a window that waits for the user. */
  asks: 'NEEDS AN ANSWER',
  report: 'SEND A REPORT',
  absentEyebrow: 'NOT ON THIS CLIENT',
} as const;

export interface AbsentFeature {
  name: string;
  capability: string;
  reason: string;
}

/** What each kind of client can't do, and why. */
export const NOT_ON_THIS_CLIENT: Readonly<Record<RegistryClient, readonly AbsentFeature[]>> = {
  web: [
    {
      name: 'ANCHOR ALARM',
      capability: 'anchor.alarm',
      reason:
        'A browser tab that is backgrounded, throttled or discarded cannot be trusted to run the timer. An alarm that might not fire is worse than no alarm, so this client does not offer one.',
    },
    {
      name: 'FALLING-PRESSURE ALERT',
      capability: 'alert.pressureFall',
      reason:
        'It watches a barometer, and a browser has none — no shipping engine exposes barometric pressure.',
    },
  ],
  desktop: [
    {
      name: 'ANCHOR ALARM',
      capability: 'anchor.alarm',
      reason:
        "Not the browser's reason — this app stays running and could hold the timer. Without an instrument feed, this machine's position usually comes from nearby Wi-Fi, which is not a fix to swing an anchor watch on. With one, whether ZAVO should sound an alarm on an instrument it cannot authenticate or vouch for has not been decided, so it does not.",
    },
    {
      name: 'FALLING-PRESSURE ALERT',
      capability: 'alert.pressureFall',
      reason:
        'It watches a barometer and this machine has none. Unlike a browser, this is not a missing interface that could arrive later — the instrument is not in the machine.',
    },
  ],
};

/** Where the menu would lead if this client offered it. */
const ABSENT_DESTINATIONS = [{ destination: 'ANCHOR', capability: 'anchor.alarm' }] as const;

/**
 * Yields one item for each destination whose capability the client lacks, with the reason taken
 * from the client's own list. For `web` that is a single ANCHOR item carrying the browser's
 * reason. A destination the client does offer maps to an empty array, which flatMap drops.
 */
export const absentDestinations = (client: RegistryClient) =>
  ABSENT_DESTINATIONS.flatMap(({ destination, capability }) => {
    const absent = NOT_ON_THIS_CLIENT[client].find((entry) => entry.capability === capability);
    return absent ? [{ destination, capability, reason: absent.reason }] : [];
  });

/**
 * A client offers this unless its list says otherwise. Neither list names `chart.offlineRegions`
 * at present, so the answer is true for both.
 */
export const offersOfflineRegions = (client: RegistryClient): boolean =>
  !NOT_ON_THIS_CLIENT[client].some(({ capability }) => capability === 'chart.offlineRegions');
