import { asRecord } from '../../../../src/lib/unknown-values.ts';
import { isIPv4Literal } from '../networks/hub-net-identity.ts';
import type { NetworkIdentity } from '../networks/network-identity.ts';
import type { DBusConnection } from './hub-dbus.ts';

/** What NetworkManager, where it runs, knows of each interface of a Linux computer. */

export const NETWORK_MANAGER = 'org.freedesktop.NetworkManager';
export const NETWORK_MANAGER_PATH = '/org/freedesktop/NetworkManager';
const NM_DEVICE_TYPE: Readonly<Record<number, 'ethernet' | 'wifi'>> = { 1: 'ethernet', 2: 'wifi' };
const NM_AP_FLAGS_PRIVACY = 1;
/** Keys, passwords and certificates; encryption that anybody gets isn't among them. */
const NM_KEY_MGMT_NEEDS_CREDENTIALS = 0x100 | 0x200 | 0x400 | 0x2000;

export type KnownInterface = Pick<NetworkIdentity, 'link' | 'router' | 'ssid' | 'open'>;

export async function nmDevices(bus: DBusConnection): Promise<Map<string, KnownInterface>> {
  const known = new Map<string, KnownInterface>();
  const manager = await getAll(bus, NETWORK_MANAGER_PATH, NETWORK_MANAGER);
  const devices = manager.get('Devices');
  for (const path of Array.isArray(devices) ? devices : []) {
    if (!isPath(path)) continue;
    const device = await getAll(bus, path, `${NETWORK_MANAGER}.Device`);
    const name = device.get('Interface');
    if (typeof name !== 'string') continue;
    const link = NM_DEVICE_TYPE[Number(device.get('DeviceType'))] ?? 'other';
    const router = await routerOf(bus, device.get('Ip4Config'));
    const access = link === 'wifi' ? await accessPointOf(bus, path) : { ssid: null, open: null };
    known.set(name, { link, router, ...access });
  }
  return known;
}

async function routerOf(bus: DBusConnection, config: unknown): Promise<string | null> {
  if (!isPath(config)) return null;
  const gateway = (await getAll(bus, config, `${NETWORK_MANAGER}.IP4Config`)).get('Gateway');
  return isIPv4Literal(gateway) ? gateway : null;
}

async function accessPointOf(
  bus: DBusConnection,
  device: string,
): Promise<Pick<KnownInterface, 'ssid' | 'open'>> {
  const wireless = await getAll(bus, device, `${NETWORK_MANAGER}.Device.Wireless`);
  const path = wireless.get('ActiveAccessPoint');
  if (!isPath(path)) return { ssid: null, open: null };
  const point = await getAll(bus, path, `${NETWORK_MANAGER}.AccessPoint`);
  const name = point.get('Ssid');
  const isNamed = name instanceof Uint8Array && name.length > 0;
  return {
    ssid: isNamed ? Buffer.from(name).toString('utf8') : null,
    open: nmOpen(point.get('Flags'), point.get('WpaFlags'), point.get('RsnFlags')),
  };
}

/** Whether anybody can join; null when the access point doesn't tell. */
export function nmOpen(flags: unknown, wpa: unknown, rsn: unknown): boolean | null {
  if (typeof flags !== 'number' || typeof wpa !== 'number' || typeof rsn !== 'number') return null;
  if ((wpa | rsn) & NM_KEY_MGMT_NEEDS_CREDENTIALS) return false;
  return !(flags & NM_AP_FLAGS_PRIVACY && wpa === 0 && rsn === 0);
}

/** The properties of an object by name. */
async function getAll(
  bus: DBusConnection,
  path: string,
  iface: string,
): Promise<Map<unknown, unknown>> {
  const [pairs] = await bus.call({
    destination: NETWORK_MANAGER,
    path,
    iface: 'org.freedesktop.DBus.Properties',
    member: 'GetAll',
    signature: 's',
    body: [iface],
  });
  if (!Array.isArray(pairs)) return new Map();
  return new Map(pairs.map(([name, variant]: unknown[]) => [name, asRecord(variant)?.value]));
}

/** "/" stands for none. */
const isPath = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith('/') && value !== '/';
