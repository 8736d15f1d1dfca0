/*
 * Checks the path and speed of a serial adapter against the rules of one platform. `deviceOn`
 * builds the two field schemas, which `readDevice` parses on their own and a larger record can
 * spread among its fields. The caller gets path and speed together, or a single reason for the
 * refusal.
 */
import * as v from 'valibot';
import {
  DEFAULT_NMEA_BAUD,
  NMEA_BAUD_CHOICES,
  type NmeaSource,
} from '../../../../src/instruments/feeds/feed-records.ts';
import { oneOf } from '../../../../src/lib/unknown-values.ts';
import { numberOrText, type Refused, readOrRefuse, trimmedText } from './read-or-refuse.ts';

/** How each system names the devices that can be a serial adapter. */
const PATH_SHAPE = {
  darwin: /^\/dev\/cu\.[\w.-]+$/,
  linux: /^\/dev\/(tty(USB|ACM)\d+|serial\/by-id\/[\w.:-]+)$/,
  win32: /^(\\\\\.\\)?COM\d{1,3}$/,
  other: null,
} as const;
export type Platform = keyof typeof PATH_SHAPE;

/**
 * A system beyond these three becomes `other`, whose shape is null, so no path passes there.
 */
export const platformOf = (system: string): Platform =>
  oneOf(['darwin', 'linux', 'win32'], system) ?? 'other';

/** A serial device that can be set, and its speed. */
export const deviceOn = (platform: Platform) => ({
  path: v.pipe(
    trimmedText,
    v.nonEmpty('emptyPath'),
    v.maxLength(256, 'pathTooLong'),
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
    v.regex(/^[^\s,\u0000-\u001f\u007f]*$/, 'pathHasIllegalCharacters'),
    v.excludes('..', 'pathTraverses'),
    v.check((path) => PATH_SHAPE[platform]?.test(path) ?? false, 'pathNotADevice'),
  ),
  baud: v.pipe(
    v.nullish(numberOrText, DEFAULT_NMEA_BAUD),
    v.picklist(NMEA_BAUD_CHOICES, 'baudNotOffered'),
  ),
});

export type SerialDevice = Pick<Extract<NmeaSource, { kind: 'serial' }>, 'path' | 'baud'>;

export function readDevice(
  value: unknown,
  platform: Platform,
): { ok: true; device: SerialDevice } | Refused {
  // `path` stands before `baud`, so when both are wrong the reason given is the path's.
  const result = readOrRefuse(v.object(deviceOn(platform)), value);
  return result.ok ? { ok: true, device: result.read } : result;
}
