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

export const NOTHING_OPENED_NOTE =
  'If nothing opened, DUDAriva may not be installed on this device.';
