import * as v from 'valibot';
import { finite, readerOf } from '../../../../src/lib/schema.ts';
import { isRecord, parseJson } from '../../../../src/lib/unknown-values.ts';

const DEVICE_ROLES = ['captain', 'crew'] as const;
export type DeviceRole = (typeof DEVICE_ROLES)[number];

/** A phone or tablet that may read the boat's server. Its token is kept as a digest only. */
const PAIRED_DEVICE = v.object({
  deviceId: v.string(),
  name: v.string(),
  role: v.picklist(DEVICE_ROLES),
  tokenHash: v.string(),
  /** The thumbprint of the device's key. */
  jkt: v.string(),
  /** The account that its pass names, verified or not. */
  sub: v.nullable(v.string()),
  passVerified: v.boolean(),
  /** In seconds; null for a pass that wasn't verified. */
  passExp: v.optional(v.nullable(finite), null),
  /** The captain has picked it as the boat's GPS. */
  isGps: v.optional(v.boolean()),
  pairedAt: finite,
  lastSeenAt: finite,
});

export type PairedDevice = v.InferOutput<typeof PAIRED_DEVICE>;

/** What another release keeps in an entry stays there. */
const readDevices = readerOf(
  v.array(v.pipe(v.custom<object>(isRecord), v.looseObject(PAIRED_DEVICE.entries))),
);

/** The devices; an empty list when one entry is damaged, since a list with gaps would hide that. */
export const parseDevices = (text: string | null): PairedDevice[] =>
  readDevices(parseJson(text)) ?? [];
