import {
  HOST_MODE_ARGUMENT,
  NMEA_AUTOMATIC_ARGUMENT,
  NMEA_CAN_ARGUMENT,
} from '../../../src/desktop-bridge/channels.ts';
import { ownPlace } from '../../shell/own-files.ts';
import type { Shell, ShellWindow } from '../../shell/shell.ts';

const BRIDGE_SCRIPT = ownPlace('desktop/src/bridges/chart-bridge.ts');

/** What the instrument feeds offer at the moment when a chart window is made. */
export interface FeedOffer {
  canOffered: boolean;
  nmeaAutomatic: boolean;
}

export const NO_FEEDS: FeedOffer = { canOffered: false, nmeaAutomatic: false };

/** The application's main window, without a page; the caller loads one. */
export function createWindow(
  shell: Shell,
  offer: FeedOffer,
  hostModeOffered: boolean,
): ShellWindow {
  const window = shell.createWindow({
    width: 1440,
    height: 900,
    leastWidth: 960,
    leastHeight: 640,
    shown: true,
    background: '#0b1220',
    title: 'DUDAriva',
    menu: true,
    unthrottled: true,
    bridge: BRIDGE_SCRIPT,
    bridgeArguments: [
      ...(offer.canOffered ? [NMEA_CAN_ARGUMENT] : []),
      ...(offer.nmeaAutomatic ? [NMEA_AUTOMATIC_ARGUMENT] : []),
      ...(hostModeOffered ? [HOST_MODE_ARGUMENT] : []),
    ],
  });
  window.page.on('bridge-failed', ({ path, message }) =>
    console.error(`[window] the bridge script ${path} failed: ${message}`),
  );
  return window;
}
