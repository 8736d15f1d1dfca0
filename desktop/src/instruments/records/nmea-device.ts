import {
  DEFAULT_NMEA_BAUD,
  NMEA_BAUD_CHOICES,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { membersOf, oneOf } from '../../../../src/lib/unknown-values.ts';
import { asNumber } from './nmea-endpoint.ts';

const MAX_PATH_CHARS = 256;

/** How each system names the devices that can be a serial adapter. */
const PATH_SHAPE = {
  darwin: /^\/dev\/cu\.[\w.-]+$/,
  linux: /^\/dev\/(tty(USB|ACM)\d+|serial\/by-id\/[\w.:-]+)$/,
  win32: /^(\\\\\.\\)?COM\d{1,3}$/,
  other: null,
} as const;
export type Platform = keyof typeof PATH_SHAPE;

export const platformOf = (system: string): Platform =>
  oneOf(['darwin', 'linux', 'win32'], system) ?? 'other';

export interface SerialDevice {
  path: string;
  baud: number;
}

export type DeviceRefusal =
  | 'emptyPath'
  | 'pathTooLong'
  | 'pathHasIllegalCharacters'
  | 'pathTraverses'
  | 'pathNotADevice'
  | 'baudNotOffered';

type DeviceResult = { ok: true; device: SerialDevice } | { ok: false; reason: DeviceRefusal };

/** A serial device and its speed, from a page or a file. */
export function readDevice(value: unknown, platform: Platform): DeviceResult {
  const given = membersOf(value);
  const path = typeof given.path === 'string' ? given.path.trim() : '';
  const baud = oneOf(NMEA_BAUD_CHOICES, asNumber(given.baud ?? DEFAULT_NMEA_BAUD));
  const reason = pathRefusal(path, platform);
  if (reason) return { ok: false, reason };
  return baud ? { ok: true, device: { path, baud } } : { ok: false, reason: 'baudNotOffered' };
}

function pathRefusal(path: string, platform: Platform): DeviceRefusal | null {
  if (path === '') return 'emptyPath';
  if (path.length > MAX_PATH_CHARS) return 'pathTooLong';
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
  if (/[\s,\u0000-\u001f\u007f]/.test(path)) return 'pathHasIllegalCharacters';
  if (path.includes('..')) return 'pathTraverses';
  return PATH_SHAPE[platform]?.test(path) ? null : 'pathNotADevice';
}
