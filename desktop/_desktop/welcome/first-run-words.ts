/*
 * Holds the sentences of the first-run page that differ between platforms, in two tables with the
 * same keys. The page looks up its platform once in each and writes the texts out as they are.
 * Location texts are always present, while a note on instruments may be null, and then its line is
 * hidden. The places where a permission can be changed come mostly from shared constants, so that
 * the sentences here agree with other users of those constants.
 */
import type { DesktopPlatform } from '../../../src/desktop-bridge/desktop-bridge.ts';
import { LOCAL_NETWORK_PERMISSION_HOME } from '../../../src/instruments/feeds/network-permission.ts';
import { OS_WORDS } from '../../../src/site/device/host-words.ts';

/** What the first-run window says about the location permission of the machine. */
export type FirstRunWords = {
  /** What the system will ask, and that a refusal can only be undone in its settings. */
  locationPrompt: string;
  /**
   * Stands on the page from the start, together with the prompt and the method, before anything
   * has been asked.
   */
  locationHardware: string;
  locationMethod: string;
  /**
   * Shown from the press of the button until a position or an error arrives.
   */
  locationWaiting: string;
  /**
   * Has to be complete with its full stop: when the settings can't be opened, the page may append
   * another sentence to it.
   */
  locationBlocked: string;
  /**
   * Shown for each failure that is not a refusal, while the button can be pressed again.
   */
  locationRetry: string;
  /**
   * Has to begin with a verb, because it is a button's label and also, in lower case, follows
   * "DUDAriva could not" in an error sentence.
   */
  openLocationSettings: string;
};

/**
 * The Record type demands an entry for each platform, so a new one doesn't compile until all its
 * texts are written. The prompts differ in certainty: macOS and Windows "will ask", the other two
 * only "may". Prompt and blocked text of a platform name the same place from OS_WORDS, since both
 * tell the user where a refusal can be undone.
 */
export const FIRST_RUN_WORDS: Record<DesktopPlatform, FirstRunWords> = {
  mac: {
    locationPrompt: `macOS will ask once, and only once. If you decline, nothing in this app can ask again — the chart simply never shows a position, and the only way back is ${OS_WORDS.mac.locationPermissionHome}.`,
    locationHardware: 'A Mac has no GPS receiver.',
    locationMethod: 'macOS works your position out from the Wi-Fi networks around the machine.',
    locationWaiting: 'Waiting for macOS…',
    locationBlocked: `macOS has location turned off for DUDAriva. It will not ask again — turn it on in ${OS_WORDS.mac.locationPermissionHome}.`,
    locationRetry: 'macOS did not answer in time. Try once more.',
    openLocationSettings: 'Open System Settings',
  },
  windows: {
    locationPrompt: `Windows will ask once, and only once. If you decline, nothing in this app can ask again — the chart simply never shows a position, and the only way back is ${OS_WORDS.windows.locationPermissionHome}.`,
    locationHardware: 'Most PCs have no GPS receiver.',
    locationMethod:
      'Windows usually works your position out from the Wi-Fi networks around the machine.',
    locationWaiting: 'Waiting for Windows…',
    locationBlocked: `Windows has location turned off for DUDAriva. It will not ask again — turn it on in ${OS_WORDS.windows.locationPermissionHome}.`,
    locationRetry: 'Windows did not answer in time. Try once more.',
    openLocationSettings: 'Open Windows Settings',
  },
  linux: {
    locationPrompt: `Your desktop may ask once. If you decline, nothing in this app can ask again — the chart simply never shows a position, and the only way back is ${OS_WORDS.linux.locationPermissionHome}.`,
    locationHardware: 'Most computers have no GPS receiver.',
    locationMethod:
      'Your desktop usually works your position out from the Wi-Fi networks around the machine.',
    locationWaiting: 'Waiting for your desktop…',
    locationBlocked: `Location is turned off for DUDAriva. It will not ask again — turn it on in ${OS_WORDS.linux.locationPermissionHome}.`,
    locationRetry: 'Your desktop did not answer in time. Try once more.',
    openLocationSettings: 'Open location settings',
  },
  unknown: {
    locationPrompt: `This computer may ask once. If you decline, nothing in this app can ask again — the chart simply never shows a position, and the only way back is ${OS_WORDS.unknown.locationPermissionHome}.`,
    locationHardware: 'Most computers have no GPS receiver.',
    locationMethod:
      'This computer usually works your position out from the Wi-Fi networks around it.',
    locationWaiting: 'Waiting for this computer…',
    locationBlocked: `Location is turned off for DUDAriva. It will not ask again — turn it on in ${OS_WORDS.unknown.locationPermissionHome}.`,
    locationRetry: 'This computer did not answer in time. Try once more.',
    openLocationSettings: 'Open location settings',
  },
};

/** The first-run window's notes on instruments; a note that is null is not shown. */
export type FirstRunInstrumentWords = {
  /** Beside the button that looks on the network. */
  networkOnce: string | null;
  /** What a USB gateway needs before the machine can see it. */
  usbOnce: string | null;
  /** When the system refused access to a source that was found. */
  refusedOnce: string | null;
};

/**
 * The three notes appear at different moments: the USB one when the instruments card is set up,
 * the network one only if the bridge can look on the network, and the refusal one when a drawn
 * inventory has a source refused by the system. Only Linux has text for a refusal; elsewhere such
 * a source adds no note. Its advice ends with signing out because a session takes its groups at
 * login, so the command alone changes nothing for a running one.
 */
export const FIRST_RUN_INSTRUMENT_WORDS: Record<DesktopPlatform, FirstRunInstrumentWords> = {
  mac: {
    networkOnce: `macOS may ask whether DUDAriva can find devices on your local network. Allow it, or nothing on the boat's network can be found. It can be changed later in ${LOCAL_NETWORK_PERMISSION_HOME.mac}.`,
    usbOnce:
      "An Actisense USB gateway (NGT-1 or NGX-1) needs Actisense's own driver before a Mac can see it.",
    refusedOnce: null,
  },
  windows: {
    networkOnce:
      "Windows Security may ask whether DUDAriva can use networks. Choose Allow access, keeping the network Windows has ticked, or instruments that broadcast on the boat's network will not be heard. After a Cancel, an administrator can allow it in Windows Defender Firewall with Advanced Security › Inbound Rules: open the DUDAriva rule with a red circle whose protocol is UDP, and choose Allow the connection.",
    usbOnce:
      'An Actisense USB gateway gets its driver from Windows Update: plug it in once while this PC is online.',
    refusedOnce: null,
  },
  linux: {
    networkOnce: null,
    usbOnce: null,
    refusedOnce:
      'This computer refused DUDAriva access to a USB instrument. Serial devices belong to the dialout group (uucp on Arch): add your account to it once with sudo usermod -aG dialout $USER, then sign out and back in.',
  },
  unknown: {
    networkOnce:
      "This computer may ask whether DUDAriva can reach your local network. Allow it, or nothing on the boat's network can be found.",
    usbOnce: null,
    refusedOnce: null,
  },
};
