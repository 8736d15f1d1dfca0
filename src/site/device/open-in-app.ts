import { APP_STORE_URL, DESKTOP_DOWNLOAD_URLS } from '../addresses/site-links.ts';
import type { DeviceKind } from './device-kind.ts';

const OPENS_APP_LINKS: ReadonlySet<DeviceKind> = new Set([
  'iphone',
  'ipad',
  'mac',
  'windows',
  'linux',
]);

/** How a device opens a link into the application, or null where none can. */
export const openInAppRoute = (device: DeviceKind): 'dudariva-scheme' | null =>
  OPENS_APP_LINKS.has(device) ? 'dudariva-scheme' : null;

const { macArm64, macX64, windows, linux, linuxArm64 } = DESKTOP_DOWNLOAD_URLS;
const OFFERED: Partial<Record<DeviceKind, boolean>> = {
  iphone: APP_STORE_URL !== '',
  ipad: APP_STORE_URL !== '',
  mac: macArm64 !== '' || macX64 !== '',
  windows: windows !== '',
  linux: linux !== '' || linuxArm64 !== '',
};

/** Whether this site has an application for the device. Another site's may be installed nevertheless. */
export const isAppOffered = (device: DeviceKind): boolean => OFFERED[device] ?? false;

export const NOTHING_OPENED_NOTE =
  'If nothing opened, DUDAriva may not be installed on this device.';
