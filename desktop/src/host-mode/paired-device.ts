import { isFiniteNumber, isRecord, parseJson } from '../../../src/lib/unknown-values.ts';

export const DEVICE_ROLES = ['captain', 'crew'] as const;
export type DeviceRole = (typeof DEVICE_ROLES)[number];

/** A phone or tablet that may read the boat's server. Its token is kept as a digest only. */
export interface PairedDevice {
  deviceId: string;
  name: string;
  role: DeviceRole;
  tokenHash: string;
  /** The thumbprint of the device's key. */
  jkt: string;
  /** The account that its pass names, verified or not. */
  sub: string | null;
  passVerified: boolean;
  /** In seconds; null for a pass that wasn't verified. */
  passExp: number | null;
  pairedAt: number;
  lastSeenAt: number;
}

/** The devices; an empty list when one entry is damaged, since a list with gaps would hide that. */
export function parseDevices(text: string | null): PairedDevice[] {
  const value = parseJson(text);
  if (!Array.isArray(value) || !value.every(isDevice)) return [];
  return value.map((device) => ({ ...device, passExp: device.passExp ?? null }));
}

function isDevice(value: unknown): value is PairedDevice {
  if (!isRecord(value)) return false;
  const { deviceId, name, role, tokenHash, jkt, sub, passVerified, passExp } = value;
  return (
    [deviceId, name, tokenHash, jkt].every((member) => typeof member === 'string') &&
    DEVICE_ROLES.some((known) => known === role) &&
    (sub === null || typeof sub === 'string') &&
    typeof passVerified === 'boolean' &&
    (passExp === undefined || passExp === null || isFiniteNumber(passExp)) &&
    isFiniteNumber(value.pairedAt) &&
    isFiniteNumber(value.lastSeenAt)
  );
}
