import { type DistressDevice, distressDeviceOf } from '../../instruments/ais/distress-beacon.ts';

/** Which number the boat's own reports carry, and what became of the one that the user typed. */
export interface OwnMmsiChoice {
  typed: 'mmsi' | 'empty' | 'notMmsi' | 'distress';
  /** The kind of beacon that a typed number belongs to. */
  typedDevice: DistressDevice | null;
  mmsi: number | null;
  source: 'field' | 'profile' | null;
}

/** Nine digits, whatever stands between them. */
export function parseMmsi(value: unknown): number | null {
  const text = typeof value === 'number' || typeof value === 'string' ? String(value) : '';
  const digits = text.replace(/\D/g, '');
  return (digits.length === 9 && Number(digits)) || null;
}

/** A beacon is never taken for the boat: it would be hidden when it calls for help. */
export function ownMmsiChoice(text: string, profile: number | null): OwnMmsiChoice {
  const mmsi = parseMmsi(text);
  const typedDevice = mmsi === null ? null : distressDeviceOf(mmsi);
  if (mmsi !== null && !typedDevice)
    return { typed: 'mmsi', typedDevice: null, mmsi, source: 'field' };
  const typed = typedDevice ? 'distress' : text.trim() === '' ? 'empty' : 'notMmsi';
  const isUsable = profile !== null && distressDeviceOf(profile) === null;
  return {
    typed,
    typedDevice,
    mmsi: isUsable ? profile : null,
    source: isUsable ? 'profile' : null,
  };
}
