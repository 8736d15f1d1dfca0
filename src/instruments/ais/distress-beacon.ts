/** Beacons that send by AIS, told by the first three digits of their MMSI. */

export type DistressDevice = 'sart' | 'mob' | 'epirb';
export type DistressMode = 'active' | 'test';

const DEVICES: ReadonlyMap<number, DistressDevice> = new Map([
  [970, 'sart'],
  [972, 'mob'],
  [974, 'epirb'],
]);

/** What a beacon states as its navigational status while somebody tests it. */
const TEST_STATUS = 15;

export const distressDeviceOf = (mmsi: number): DistressDevice | null =>
  DEVICES.get(Math.floor(mmsi / 1_000_000)) ?? null;

export const isDistressMmsi = (mmsi: number): boolean => distressDeviceOf(mmsi) !== null;

export interface AisDistress {
  device: DistressDevice;
  mode: DistressMode;
}

/** Null for everything that is no beacon. */
export function aisDistressOf(target: {
  mmsi: number;
  navigationalStatus: number | null;
}): AisDistress | null {
  const device = distressDeviceOf(target.mmsi);
  return device && { device, mode: target.navigationalStatus === TEST_STATUS ? 'test' : 'active' };
}
